import { html, nothing } from 'lit';
import drawn from '#common/icons.json';
import { inlineStyle } from './properties.ts';

/**
 * An icon by its stored class names ("ti ti-search", or "fa fa-search" in older pages); nothing for the empty text. Without a size
 * it goes with the letters around it.
 */
export function glyph(classes: string | undefined, size?: number, color?: string): unknown {
  const name = glyphName(classes);
  if (!name) return nothing;
  const style = size === undefined && !color ? nothing : inlineStyle({ fontSize: size === undefined ? size : `${size}px`, color });
  // The icons of the application itself are there at once, and spare most pages the font.
  if (Object.hasOwn(drawn, name) && !name.endsWith('-filled')) {
    return html`<svg class="kind-glyph" viewBox="0 0 24 24" style=${style}><path d=${drawn[name as keyof typeof drawn]} /></svg>`;
  }
  return ofFont(name, style);
}

/** An icon that always comes from the font, whose weight and stroke then count. */
export const fontGlyph = (classes: string, size: number): unknown => ofFont(glyphName(classes), inlineStyle({ fontSize: `${size}px` }));

function ofFont(name: string, style: unknown): unknown {
  fontSheet ??= addFontSheet();
  return html`<i class="kind-glyph ti ti-${name}" style=${style}></i>`;
}

let fontSheet: Promise<unknown> | undefined;

/** Without its rule for the font itself: a full page knows that by then, and would lay out all its texts anew for another one. */
async function addFontSheet(): Promise<void> {
  const [{ default: css }] = await Promise.all([
    import('@tabler/icons-webfont/dist/tabler-icons.min.css?inline'),
    import('#common/fonts/icon-faces.css'),
  ]);
  const textContent = css.replace(/@font-face\s*{[^}]*}/, '');
  document.head.append(Object.assign(document.createElement('style'), { textContent }));
}

/** Resolves when all icons that were drawn so far are visible. */
export async function whenGlyphsShow(): Promise<void> {
  await fontSheet?.then(() => document.fonts.load('1em tabler-icons')).catch(reportError);
}

/** The name in the icon font. Nothing else of the stored text reaches the page: any class of the window could stand in it. */
export function glyphName(classes = ''): string {
  const [, font, name = ''] = /(?:^|\s)(ti|fa)-(?!(?:fw|lg|\dx|solid|regular|brands)\b)([a-z0-9-]+)/.exec(classes) ?? [];
  if (font !== 'fa') return name;
  const plain = name.replace(/-o$/, '').replace(/^angle-/, 'chevron-');
  return olderNames.get(plain) ?? plain;
}

const olderNames = new Map(
  Object.entries({
    bars: 'menu-2',
    'check-circle': 'circle-check',
    'check-square': 'square-check',
    close: 'x',
    cog: 'settings',
    comment: 'message-circle',
    'ellipsis-h': 'dots',
    'ellipsis-v': 'dots-vertical',
    envelope: 'mail',
    gear: 'settings',
    image: 'photo',
    'map-marker': 'map-pin',
    picture: 'photo',
    play: 'player-play',
    'plus-circle': 'circle-plus',
    'question-circle': 'help',
    'sign-in': 'login',
    'sign-out': 'logout',
    times: 'x',
  }),
);
