import { hex6, isColor } from '#contract/powerups/design.ts';
import { coverOf } from './reading.ts';

/** Words, names and addresses, which may look like colours. */
const colorless = new Set(
  'id type g name link text font src poster prompt data label unit series icon shape mask kind from to rows mfor m events style'.split(' '),
);

type Change = (color: string, isText: boolean) => string | undefined;

/**
 * A copy of anything that elements hold, in which each colour may be another one; how much it lets through stays. Whatever has the name
 * `color` colours letters and lines, as do all with `isText`.
 */
export function walkColors<Tree>(tree: Tree, change: Change, isText = false): Tree {
  const next = (value: unknown, isLettering: boolean): unknown =>
    isColor(value) ? changed(value, change(value, isLettering)) : walkColors(value, change, isText);
  if (Array.isArray(tree)) return tree.map((each) => next(each, isText)) as Tree;
  if (!tree || typeof tree !== 'object') return tree;
  const entries = Object.entries(tree).map(([key, value]) => [key, colorless.has(key) ? value : next(value, isText || key === 'color')]);
  return Object.fromEntries(entries) as Tree;
}

function changed(before: string, after: string | undefined): string {
  const cover = coverOf(before);
  if (after === undefined || cover === 1) return after ?? before;
  return `${hex6(after)}${Math.round(cover * 255)
    .toString(16)
    .padStart(2, '0')}`;
}
