import { componentStarts } from '#contract/page-outline.ts';

/** How many components are read at once: that takes less than a frame. */
const atOnce = 500;

/**
 * Cuts the stored text of a large page into several, each with some of its components: read one after another, they are the page. One that is
 * not as we write it stays whole, as its components may lie in each other.
 */
export function inPortions(text: string): string[] {
  const starts = componentStarts(text);
  if (starts.length <= atOnce) return [text];
  const cuts = starts.filter((_start, index) => index % atOnce === 0);
  // The page itself, with its groups, is around the last of them.
  const last = text.slice(0, starts[0]) + text.slice(cuts.at(-1));
  return [...cuts.slice(1).map((cut, index) => text.slice(cuts[index], cut)), last];
}
