/*
 * Holds the palettes and the two steps that carry a design from its own colours to theirs. A
 * colour is split into hue, saturation and lightness, which decide its role, and the role is then
 * painted with what a palette has for it. Which accent a colour stands for is left to the caller,
 * so accents are plain indexes until they are painted.
 */
import { hex6, mixHex } from '#contract/powerups/design.ts';

/** Colours that go together. Whatever recolours a design takes them from here. */
export interface DesignPalette {
  readonly name: string;
  /** The paper is dark. */
  readonly dark?: true;
  /**
   * Indexes past the end wrap round when painted, so there must be at least one.
   */
  readonly accents: readonly string[];
  readonly ink: string;
  readonly muted: string;
  readonly soft: string;
  readonly paper: string;
}

export const PALETTES: readonly DesignPalette[] = [
  {
    name: 'Sea',
    accents: ['#0b6e99', '#f2994a', '#2a9d8f', '#e76f51'],
    ink: '#10303f',
    muted: '#5b7886',
    soft: '#dcebf1',
    paper: '#f8fcfd',
  },
  {
    name: 'Leaf',
    accents: ['#2f7d4f', '#e9b949', '#7fb069', '#c8553d'],
    ink: '#1d3325',
    muted: '#617768',
    soft: '#e1eddf',
    paper: '#fafdf8',
  },
  {
    name: 'Clay',
    accents: ['#c2512f', '#2b6777', '#e0a458', '#7d4f50'],
    ink: '#3a2018',
    muted: '#85695d',
    soft: '#f4e4d8',
    paper: '#fffaf5',
  },
  {
    name: 'Berry',
    accents: ['#b5306e', '#5b3a8c', '#f08a5d', '#3d8b8b'],
    ink: '#35152a',
    muted: '#83637a',
    soft: '#f6e0ec',
    paper: '#fffafd',
  },
  {
    name: 'Iris',
    accents: ['#5b4fd0', '#e8618c', '#2fa4c7', '#f4b942'],
    ink: '#1f1b45',
    muted: '#69668f',
    soft: '#e6e4fa',
    paper: '#fbfbff',
  },
  {
    name: 'Candy',
    accents: ['#ef476f', '#118ab2', '#ffb703', '#06a77d'],
    ink: '#2b2d42',
    muted: '#70738d',
    soft: '#ffe6ec',
    paper: '#ffffff',
  },
  {
    name: 'Slate',
    accents: ['#334155', '#64748b', '#0ea5e9', '#94a3b8'],
    ink: '#0f172a',
    muted: '#64748b',
    soft: '#e2e8f0',
    paper: '#ffffff',
  },
  {
    name: 'Night',
    dark: true,
    accents: ['#7dd3fc', '#fbbf24', '#a78bfa', '#34d399'],
    ink: '#f1f5f9',
    muted: '#a5b4c8',
    soft: '#26344d',
    paper: '#101a2e',
  },
  {
    name: 'Ember',
    dark: true,
    accents: ['#ff8a5b', '#ffd166', '#ea5455', '#7bdff2'],
    ink: '#fff3ea',
    muted: '#cbb0a4',
    soft: '#45302b',
    paper: '#241815',
  },
  {
    name: 'Forest',
    dark: true,
    accents: ['#8fd694', '#f7d070', '#5cc8c2', '#f08080'],
    ink: '#eef7ee',
    muted: '#a3bba8',
    soft: '#24402f',
    paper: '#12241a',
  },
];

/** Hue in degrees, saturation and lightness from 0 to 1; nothing for what is no colour. */
export function hsl(colour: unknown): { h: number; s: number; l: number } | undefined {
  const hex = hex6(colour);
  if (!hex) return undefined;
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255) as [number, number, number];
  const [most, least] = [Math.max(r, g, b), Math.min(r, g, b)];
  const [l, d] = [(most + least) / 2, most - least];
  // Greys have no hue, and leaving here also keeps black and white from a division by zero below.
  if (d === 0) return { h: 0, s: 0, l };
  // The hue counts sixths of the circle from red. Reds that lean to blue come out negative, so a
  // turn is added: #ff0080 gives about -0.5, then 5.5, which is 330 degrees.
  const sixth = most === r ? ((g - b) / d + 6) % 6 : most === g ? (b - r) / d + 2 : (r - g) / d + 4;
  return { h: sixth * 60, s: d / (1 - Math.abs(2 * l - 1)), l };
}

/** What a colour is for: one of the accents, a tint of one, or a part that every palette has. */
export type ColorRole = { readonly accent: number } | { readonly tint: number } | 'ink' | 'muted' | 'soft' | 'paper';

/**
 * It may keep state, as a caller can number hues in the order they come, so it is asked only for
 * accents and tints.
 */
type IndexOf = (hex: string) => number;

/** The role of a colour. `accentOf` says which accent it stands for. */
export function roleOf(colour: unknown, accentOf: IndexOf): ColorRole | undefined {
  const parts = hsl(colour);
  if (!parts) return undefined;
  const { s, l } = parts;
  if (s > 0.25 && l > 0.12 && l < 0.9) return { accent: accentOf(hex6(colour)) };
  if (s > 0.25 && l >= 0.9) return { tint: accentOf(hex6(colour)) };
  // Greys get here, and so do strong colours too dark for an accent: #1a0000 is fully saturated,
  // but its lightness of 0.05 makes it ink.
  if (l < 0.3) return 'ink';
  if (l < 0.65) return 'muted';
  return l < 0.96 ? 'soft' : 'paper';
}

/** The colour that a palette has for it. */
export function paint(role: ColorRole | undefined, palette: DesignPalette): string | undefined {
  if (role === undefined) return undefined;
  if (typeof role === 'string') return palette[role];
  const accent = (index: number) => palette.accents[index % palette.accents.length] as string;
  if ('accent' in role) return accent(role.accent);
  // A tint is mostly ground: three quarters paper on a dark palette, and 88 parts in 100 white on
  // a light one, whatever its paper.
  return palette.dark ? mixHex(accent(role.tint), palette.paper, 0.75) : mixHex(accent(role.tint), '#ffffff', 0.88);
}
