import { colord } from 'colord';
import { mixHex } from '#contract/powerups/design/colors.ts';

/** What a theme paints with. Any of them may be a gradient in the theme of a single widget. */
export interface ThemePalette {
  /** The colour behind the screen's content. */
  readonly bg: string;
  /** The whole page, where that differs. */
  readonly paper?: string;
  readonly text: string;
  readonly muted: string;
  /** Bars that stand for words. */
  readonly placeholder: string;
  readonly line: string;
  /** Pale lines. */
  readonly soft: string;
  readonly strong: string;
  /** Handles and page dots. */
  readonly mark: string;
  readonly icon: string;
  readonly accent: string;
  /** Quiet fills, the second the stronger one. */
  readonly fill: string;
  readonly fill2: string;
  /** The background of a field in which one types. */
  readonly field: string;
  /** Dialogs, sheets and cards. */
  readonly surface: string;
  /** Keys, and the chosen one of several segments. */
  readonly raised: string;
  /** A switch that is on, where that is not the accent. */
  readonly on?: string;
  readonly inverse: string;
  readonly inverseText: string;
  readonly shadowInk?: string;
}

/** A palette follows from its ground and its ink; a theme names what differs. */
function palette(bg: string, ink: string, own: Partial<ThemePalette> = {}): ThemePalette {
  const tone = (share: number) => mixHex(bg, ink, share);
  const isDark = colord(bg).isDark();
  return {
    bg,
    field: bg,
    surface: isDark ? tone(0.05) : bg,
    raised: isDark ? tone(0.28) : bg,
    fill: tone(0.06),
    fill2: tone(0.13),
    placeholder: tone(0.2),
    soft: tone(0.26),
    mark: tone(0.45),
    muted: tone(0.7),
    strong: tone(0.7),
    line: tone(0.88),
    icon: tone(0.88),
    text: ink,
    accent: ink,
    inverse: ink,
    inverseText: bg,
    ...own,
  };
}

export const palettes = {
  outline: { light: palette('#ffffff', '#1f2933'), dark: palette('#1b1f24', '#e8ebee') },
  sketch: {
    light: palette('#fffefa', '#2d3138', { accent: '#33618f' }),
    dark: palette('#26332e', '#f1f3ee', { accent: '#f5d777' }),
  },
  hifi: {
    light: palette('#ffffff', '#17191f', { accent: '#2f5fe0', line: '#b4bbc7', soft: '#dce0e6', shadowInk: '#0f1b33' }),
    dark: palette('#121419', '#f0f2f5', { accent: '#7b9dff', line: '#515967', soft: '#323843' }),
  },
  android: {
    light: palette('#fdf8fd', '#1d1b20', { accent: '#68539f', line: '#7b7581', fill: '#f2ecf5', fill2: '#e5dcf5', surface: '#f6f1f8' }),
    dark: palette('#151318', '#e7e0e8', { accent: '#d2bcfd', line: '#948e99', fill: '#221f25', fill2: '#4a4358', surface: '#2b282e' }),
  },
  fluent: {
    light: palette('#ffffff', '#232323', {
      accent: '#1266b4',
      line: '#b5b5b5',
      soft: '#d6d6d6',
      // Quiet fills also lie on the paper.
      paper: '#f4f4f4',
      fill: '#e9e9e9',
      fill2: '#dcdcdc',
    }),
    dark: palette('#272727', '#ffffff', { accent: '#5aabee', line: '#5e5e5e', soft: '#3f3f3f', paper: '#1f1f1f' }),
  },
  glass: {
    light: palette('#f1f2f7', '#0b0b0d', {
      accent: '#0a72e8',
      on: '#33b856',
      line: '#9c9ea8',
      soft: '#cdced6',
      field: '#ffffff',
      surface: '#ffffff',
      raised: '#ffffff',
    }),
    dark: palette('#0b0b0e', '#ffffff', { accent: '#3b92ff', on: '#35c45c', line: '#6c6c74', soft: '#36363b' }),
  },
  poster: {
    light: palette('#fff8ea', '#141414', {
      accent: '#e5482d',
      line: '#141414',
      soft: '#141414',
      fill: '#ffe9b0',
      fill2: '#c8e6dc',
      surface: '#ffffff',
    }),
  },
} as const satisfies Readonly<Record<string, { light: ThemePalette; dark?: ThemePalette }>>;
