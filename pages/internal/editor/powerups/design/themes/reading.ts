import { contrast, type DesignElement, type DesignFill, fillColor, fillColors, hex6, mixHex } from '#contract/powerups/design.ts';

// What letters and icons stand on, and in which colours they can be read there.

interface Ground {
  readonly els: readonly DesignElement[];
  readonly bg: DesignFill;
}

/** How much a colour covers, from 0 to 1. */
export function coverOf(color: string): number {
  const text = color.trim();
  if (text.startsWith('#')) return text.length === 9 ? Number.parseInt(text.slice(7), 16) / 255 : 1;
  const share = text.match(/[\d.]+%?/g)?.[3];
  return share ? Math.min(1, Number.parseFloat(share) / (share.endsWith('%') ? 100 : 1)) : 1;
}

export const isSeeThrough = (element: DesignElement): boolean =>
  element.type === 'shape' && fillColors(element.fill).some((color) => coverOf(color) < 1);

/** All colours that a fill shows over a large part of its box. */
const spread = (fill: DesignFill): string[] =>
  typeof fill === 'object' && fill.type === 'pattern' ? [fillColor(fill) ?? ''] : fillColors(fill);

/** The colours behind the middle of an element; nothing where a picture or a drawing lies there, which cannot be judged. */
export function backdropOf({ els, bg }: Ground, index: number): string[] | undefined {
  const element = els[index];
  if (!element) return undefined;
  const [x, y] = [element.x + element.w / 2, element.y + element.h / 2];
  const below = () => groundAt({ els: els.slice(0, index), bg }, x, y);
  const hasPlate = (element.type === 'text' || element.type === 'icon') && element.bg;
  return hasPlate ? seen([hasPlate.color], 1, below) : below();
}

function groundAt({ els, bg }: Ground, x: number, y: number): string[] | undefined {
  const holds = (other: DesignElement) => x >= other.x && x <= other.x + other.w && y >= other.y && y <= other.y + other.h;
  const isGround = (other: DesignElement) => {
    if (other.type === 'shape') return other.fill !== 'none' && (other.op ?? 1) >= 0.6;
    return /^(image|map|chart|table|clip)$/.test(other.type);
  };
  const at = els.findLastIndex((other) => !other.hidden && holds(other) && isGround(other));
  const ground = els[at];
  // What shows nothing of its own lies on a white board.
  if (!ground) return bg === 'none' ? ['#ffffff'] : seen(spread(bg), 1, () => ['#ffffff']);
  return ground.type === 'shape'
    ? seen(spread(ground.fill), ground.op ?? 1, () => groundAt({ els: els.slice(0, at), bg }, x, y))
    : undefined;
}

/** Colours as they look where something shines through them. Over what cannot be judged only those count that cover most of it. */
function seen(colors: readonly string[], op: number, below: () => string[] | undefined): string[] | undefined {
  const covers = colors.map((color) => coverOf(color) * op);
  if (covers.every((cover) => cover === 1)) return colors.map(hex6);
  const grounds = below();
  if (!grounds) return covers.every((cover) => cover >= 0.6) ? colors.map(hex6) : undefined;
  return colors.flatMap((color, index) => grounds.map((ground) => mixHex(ground, color, covers[index] ?? 1)));
}

/** The colour that contrasts more with another one: `pale` behind or around dark letters, `deep` for light ones. */
export const against = (color: string, pale: string, deep: string): string =>
  contrast(color, pale) >= contrast(color, deep) ? pale : deep;

/** The contrast of a colour with the worst of all its grounds. */
export const leastContrast = (color: string, grounds: readonly string[]): number =>
  Math.min(...grounds.map((ground) => contrast(color, ground)));

/** The contrast that an element needs to be read. Large letters and icons need less. */
export function neededContrast(element: DesignElement): number {
  if (element.type !== 'text') return element.type === 'chart' || element.type === 'table' ? 4.5 : 3;
  const { size, weight = 400 } = element;
  return size >= 36 || (size >= 24 && weight >= 700) ? 3 : 4.5;
}
