import type { LookSpec } from '#contract/powerups/wireframe.ts';
import type { Measured } from '../words/measure.ts';
import { isHexColor, readableInk } from './colors.ts';
import { palettes, type ThemePalette } from './palettes.ts';
import { isFontName } from './style.ts';

interface Shape extends Measured {
  readonly label: string;
  /** The font of its words. */
  readonly family: string;
  /** Whether widgets may have colours of their own. */
  readonly styleable: boolean;
  readonly lineW: number;
  readonly radius: number;
  /** Buttons are round at both ends. */
  readonly pill?: boolean;
  /** Lines wobble as if drawn by hand. */
  readonly sketch?: true;
  /** A shadow is a solid copy. */
  readonly shadow?: 'hard';
}

const inter = 'Inter Variable';

export const THEMES: Readonly<Record<keyof typeof palettes, Shape>> = {
  outline: { label: 'Outline', family: inter, styleable: false, lineW: 1.5, radius: 6 },
  sketch: { label: 'Hand-drawn', family: 'Architects Daughter', charW: 1.12, styleable: true, lineW: 1.6, radius: 8, sketch: true },
  hifi: { label: 'Hi-fi', family: inter, styleable: true, lineW: 1, radius: 8 },
  android: { label: 'Android', family: 'Roboto', styleable: true, lineW: 1, radius: 12, pill: true },
  fluent: { label: 'Fluent', family: 'Open Sans', styleable: true, lineW: 1, radius: 4 },
  glass: { label: 'Glass', family: inter, styleable: true, lineW: 0.6, radius: 14, pill: true },
  poster: { label: 'Poster', family: inter, styleable: true, lineW: 2.5, radius: 0, upper: true, tracking: 0.2, shadow: 'hard' },
};

export type ThemeId = keyof typeof THEMES;

/** What a widget is drawn in. */
export interface WireframeTheme extends Required<ThemePalette>, Omit<Shape, 'label' | 'family'> {
  readonly id: ThemeId;
  /** Another one for each theme that draws otherwise. */
  readonly key: string;
  /** The font families, as CSS lists them. */
  readonly font: string;
  readonly dark: boolean;
  /** Words on the accent. */
  readonly accentText: string;
  /** Words are drawn as blocks. */
  readonly blocks?: boolean;
  /** Drawn for the editor, which also shows what is there and has no look, such as an empty box. */
  readonly edit?: boolean;
  /** The background that the widget's own style sets. */
  readonly setSurface?: string;
  /** The size of the widget's main words, and how its own style draws them. */
  readonly pSize?: number;
  readonly pColor?: string;
  readonly pWeight?: number;
  readonly pItalic?: boolean;
}

const isTheme = (theme: unknown): theme is ThemeId => typeof theme === 'string' && Object.hasOwn(THEMES, theme);
const paletteOf = (theme: ThemeId): { light: ThemePalette; dark?: ThemePalette } => palettes[theme];

/** Whether widgets may have colours of their own in a theme. */
export const styleable = (theme: string): boolean => isTheme(theme) && THEMES[theme].styleable;

/** A whole look from what is known of one; a bare text is its theme. */
export function lookSpec(spec?: unknown): LookSpec & { theme: ThemeId } {
  const wanted: { [Key in keyof LookSpec]?: unknown } = typeof spec === 'string' ? { theme: spec } : Object(spec);
  const theme = isTheme(wanted.theme) ? wanted.theme : 'outline';
  const { accent, font } = wanted;
  return {
    theme,
    mode: wanted.mode === 'dark' && paletteOf(theme).dark ? 'dark' : 'light',
    accent: typeof accent === 'string' && isHexColor(accent) ? accent.trim().toLowerCase() : '',
    font: typeof font === 'string' && isFontName(font) ? font.trim() : '',
  };
}

/** Anything that says how to draw: a whole look, a part of one, the name of a theme, or a theme that was made before. */
export type WireframeLook = Partial<LookSpec> | string | WireframeTheme;

const made = new Map<string, WireframeTheme>();

/** A theme under its key, made at its first use. */
export function remembered(key: string, make: () => Omit<WireframeTheme, 'key'>): WireframeTheme {
  let theme = made.get(key);
  if (!theme) {
    theme = { ...make(), key };
    made.set(key, theme);
  }
  return theme;
}

/** The theme of a look: the same object each time. */
export function look(spec?: WireframeLook): WireframeTheme {
  if (typeof spec === 'object' && 'key' in spec) return spec;
  const { theme: id, mode, accent, font } = lookSpec(spec);
  return remembered(`${id}/${mode}/${accent}/${font}`, () => {
    const { label: _, family, ...shape } = THEMES[id];
    const palette = paletteOf(id)[mode] ?? paletteOf(id).light;
    const main = accent || palette.accent;
    return {
      paper: palette.bg,
      on: main,
      shadowInk: '#000000',
      ...palette,
      accent: main,
      ...shape,
      id,
      accentText: readableInk(main),
      dark: mode === 'dark',
      ...fontFields(font || family),
    };
  });
}

export interface Flags {
  blocks?: boolean;
  edit?: boolean;
}

/** The theme of a look with words as blocks, or for the editor. */
export function themeFor(spec?: WireframeLook, { blocks = false, edit = false }: Flags = {}): WireframeTheme {
  const theme = look(spec);
  if (!blocks && !edit) return theme;
  return remembered(`${theme.key}${blocks ? ':blocks' : ''}${edit ? ':edit' : ''}`, () => ({ ...theme, blocks, edit }));
}

/** The system's own font stands in until this one has arrived, and for the signs that it lacks. */
export const fontFields = (family: string): Pick<WireframeTheme, 'font' | 'metricFont'> => ({
  font: `'${family.replaceAll("'", String.raw`\'`)}', ${/\b(mono|courier|consolas|menlo)\b/i.test(family) ? 'monospace' : 'system-ui, sans-serif'}`,
  metricFont: family,
});
