import { type DesignFill, hex6, isColor } from '#contract/powerups/design.ts';
import type { PageGround } from '../../design/library/builders.ts';
import { coverOf } from '../../design/themes/reading.ts';

/** The colours of ready-made pieces on a ground. */
export interface PieceColors {
  /** Whether the ground is dark. */
  readonly dk: boolean;
  readonly ink: string;
  readonly sub: string;
  readonly card: string;
  readonly edge: string;
  readonly soft: string;
  readonly acc: string;
  readonly acc2: string;
}

const dark: PieceColors = {
  dk: true,
  ink: '#ffffff',
  sub: '#c7d2e0',
  card: '#1d2433',
  edge: '#334055',
  soft: '#2a3245',
  acc: '#2f80d8',
  acc2: '#7fb6f0',
};
const light: PieceColors = {
  dk: false,
  ink: '#111418',
  sub: '#475467',
  card: '#ffffff',
  edge: '#e4e7ec',
  soft: '#eef1f5',
  acc: '#1c7ce2',
  acc2: '#bcd9f5',
};

/** The colours of pieces that suit a scene. Without a colour of its own a scene counts as light. */
export function look({ bg }: Pick<PageGround, 'bg'>): PieceColors {
  const [red, green, blue] = rgbOf(mainColor(bg)) ?? [255, 255, 255];
  return (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255 < 0.45 ? dark : light;
}

function mainColor(fill: DesignFill): string {
  if (typeof fill === 'string') return fill;
  return fill.type === 'pattern' ? fill.bg : (fill.stops[Math.floor(fill.stops.length / 2)]?.c ?? 'none');
}

/** The red, green and blue of a colour, from 0 to 255 each; nothing for what is no colour, or hardly shows. */
export function rgbOf(color: string): readonly [red: number, green: number, blue: number] | undefined {
  if (!isColor(color) || coverOf(color) <= 0.4) return undefined;
  const number = Number.parseInt(hex6(color).slice(1), 16);
  return [number >> 16, (number >> 8) & 255, number & 255];
}
