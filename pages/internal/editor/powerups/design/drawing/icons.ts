import type { ElementOf } from '#contract/powerups/design.ts';
import { sought } from '#editor/components/library/sought.ts';
import { LoadedOnce } from './LoadedOnce.ts';
import { joinMarkup, type Markup, none, tag } from './markup.ts';
import { shapeMarkup } from './outlines.ts';

/**
 * The icons by their slugs: tags, the category that the library lists them under, and path data on a grid of 24 by 24, of the lines and of
 * what is filled.
 */
export type IconSet = Readonly<Record<string, { readonly t: string; readonly c: string; readonly d: string; readonly f?: string }>>;

const set = new LoadedOnce<IconSet>(async () => (await import('virtual:icon-set')).default);
let found = new Map<string, string>();

/** Names that designs use for icons of the set. */
const aliases = new Map(
  Object.entries({
    'at-sign': 'at',
    comment: 'message-circle',
    envelope: 'mail',
    layers: 'stack-2',
    lightbulb: 'bulb',
    'location-dot': 'map-pin',
    play: 'player-play',
    smartphone: 'device-mobile',
    'thumbs-up': 'thumb-up',
  }),
);

export const iconsReady = (): boolean => set.value !== undefined;
/** Loads the icons. Rejects when they cannot be had. */
export const getIcons = (): Promise<void> => set.get();
export const loadIcons = (callback: () => void): void => set.load(callback);

/** @public */
export function setIcons(icons: IconSet): void {
  found = new Map();
  set.set(icons);
}

export const designIconNames = (): string[] => Object.keys(set.value ?? {});
/** The tags by which an icon is found besides its name. */
export const iconTags = (slug: string): string => set.value?.[slug]?.t ?? '';

/** Searches the icons: first come those that are called so, then those with such a tag. Without a word it finds all. */
export function findIcons(text: string): string[] {
  const words = sought(text);
  const name = words.replaceAll(/\s+/g, '-');
  const isTagged = (each: string) => !each.includes(name) && ` ${iconTags(each).toLowerCase()}`.includes(` ${words}`);
  const all = designIconNames();
  return words ? [...all.filter((each) => each.includes(name)), ...all.filter(isTagged)] : all;
}

export const iconCategory = (slug: string): string => set.value?.[slug]?.c ?? '';

/** A name as the set spells it. */
export const iconSlug = (name: string): string =>
  name
    .trim()
    .replace(/([a-z\d])([A-Z])/g, '$1-$2')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '');

/** The icon to draw for a name, which may be one that the set lacks. */
export function iconFor(name: string): string {
  const slug = iconSlug(name);
  const icons = set.value;
  if (!icons || Object.hasOwn(icons, slug)) return slug;
  const known = found.get(slug) ?? aliasIn(icons, slug) ?? closest(icons, slug);
  found.set(slug, known);
  return known;
}

const aliasIn = (icons: IconSet, slug: string) => {
  const alias = aliases.get(slug);
  return alias && Object.hasOwn(icons, alias) ? alias : undefined;
};

function closest(icons: IconSet, slug: string): string {
  const words = slug.split('-').filter(({ length }) => length > 1);
  let [best, highest] = ['', 0];
  for (const [name, { t }] of Object.entries(icons)) {
    const listed = `${name} ${t}`.toLowerCase().split(/[\s-]+/);
    const score = words.reduce((sum, word, index) => sum + likeness(word, listed) * (index ? 1 : 1.2), 0);
    if (score > highest || (score > 0 && score === highest && name.length < best.length)) [best, highest] = [name, score];
  }
  return best || (Object.hasOwn(icons, 'circle') ? 'circle' : (Object.keys(icons)[0] ?? ''));
}

function likeness(word: string, listed: readonly string[]): number {
  const place = listed.indexOf(word);
  if (place >= 0) return 3 - 0.02 * Math.min(place, 20);
  return word.length > 3 && listed.some((other) => other.length > 3 && (other.startsWith(word) || word.startsWith(other))) ? 1 : 0;
}

/** Draws an icon in the middle of its box. Until the set has arrived, a pale square stands in. */
export function iconElementSvg({ x, y, w, h, icon, color, sw = 2, bg }: ElementOf<'icon'>): Markup {
  const side = Math.min(w, h) * (bg ? 0.6 : 1);
  const [left, top] = [x + (w - side) / 2, y + (h - side) / 2];
  const ground = bg ? shapeMarkup(bg.shape === 'circle' ? 'ellipse' : 'rect', x, y, w, h, Math.min(w, h) * 0.22, { fill: bg.color }) : none;
  const drawing = set.value?.[iconFor(icon)];
  if (!drawing) loadIcons(() => {});
  const transform = `translate(${left.toFixed(2)} ${top.toFixed(2)}) scale(${(side / 24).toFixed(4)})`;
  const lines = { fill: 'none', stroke: color, 'stroke-width': sw, 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
  const glyph = drawing
    ? joinMarkup([
        drawing.f ? tag('path', { d: drawing.f, transform, fill: color }) : none,
        tag('path', { d: drawing.d, transform, ...lines }),
      ])
    : tag('rect', { x: left, y: top, width: side, height: side, rx: side * 0.2, fill: color, opacity: 0.12 });
  return joinMarkup([ground, glyph]);
}
