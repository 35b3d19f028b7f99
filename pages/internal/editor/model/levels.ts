import { longestRise } from './LayerParts.ts';

/** No component of a page lies as high as this by itself: whatever is lifted so far shows over all of them. */
export const overAll = 400_000;

/** Up to so many components have their positions for levels. */
const some = 1000;

/**
 * The levels of a stack, bottom first, from those that its members had before: 0 for new ones. Of thousands, as many as possible keep theirs, as
 * the browser styles each component anew whose level changes.
 */
export function levelsOf(present: readonly number[]): readonly number[] {
  if (present.length <= some) return present.map((_, index) => index + 1);
  if (present.every((level, index) => level > (present[index - 1] ?? 0))) return present;
  const gap = Math.max(1, Math.floor(overAll / 2 / present.length));
  const levels: number[] = [];
  /** Puts those in between that come next; answers whether there was room. */
  const fill = (count: number, above: number) => {
    const below = levels.at(-1) ?? 0;
    const step = Math.min(gap, (above - below) / (count + 1));
    for (let place = 1; place <= count; place++) levels.push(Math.floor(below + step * place));
    return step >= 1;
  };
  const known = [...present.entries()].filter(([, level]) => level > 0);
  const staying = Array.from(longestRise(known.map(([, level]) => level)), (at) => known[at] as [index: number, level: number]);
  const hasRoom = staying.every(([index, level]) => fill(index - levels.length, level) && levels.push(level));
  if (staying.length > 0 && hasRoom && fill(present.length - levels.length, overAll)) return levels;
  // Frames come in beneath all else, and most things on top: there is room for both.
  return present.map((_, index) => overAll / 4 + index * gap);
}
