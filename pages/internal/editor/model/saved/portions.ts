import type { Box } from '#common/utils/geometry.ts';

const start = '<component ';
const end = '</component>';

/** How many components are read at once: that takes less than a frame. */
const atOnce = 500;

/**
 * Cuts the stored text of a large page into several, each with some of its components: read one after another, they are the page. One that is
 * not as we write it stays whole, as its components may lie in each other.
 */
export function inPortions(text: string): string[] {
  const starts = startsOf(text);
  if (starts.length <= atOnce) return [text];
  const cuts = starts.filter((_start, index) => index % atOnce === 0);
  // The page itself, with its groups, is around the last of them.
  const last = text.slice(0, starts[0]) + text.slice(cuts.at(-1));
  return [...cuts.slice(1).map((cut, index) => text.slice(cuts[index], cut)), last];
}

/** What a stored page tells before it is read. */
export interface PageOutline {
  /** The boxes of the components, the bottom one first. */
  readonly boxes: readonly Box[];
  /** The text of the same page with the components of only some of these boxes, and the top one. */
  textWith(wanted: ReadonlySet<Box>): string;
}

/** Missing for a page with fewer components than `least`, and for one that is not as we write it. */
export function pageOutlineOf(text: string, least: number): PageOutline | undefined {
  const starts = startsOf(text);
  if (starts.length < least) return undefined;
  const boxes = starts.map((start) => boxAt(text, start));
  const textWith: PageOutline['textWith'] = (wanted) => {
    const isIn = (box: Box, index: number) => wanted.has(box) || index === boxes.length - 1;
    const kept = boxes.map((box, index) => (isIn(box, index) ? text.slice(starts[index], starts[index + 1]) : ''));
    return text.slice(0, starts[0]) + kept.join('');
  };
  return { boxes, textWith };
}

const place = /<component [^>]*? x="([^"]*)" y="([^"]*)" w="([^"]*)" h="([^"]*)"/y;

function boxAt(text: string, start: number): Box {
  place.lastIndex = start;
  const [, x, y, width, height] = place.exec(text) ?? [];
  return { x: Number(x) || 0, y: Number(y) || 0, width: Number(width) || 0, height: Number(height) || 0 };
}

/** The index at which each component of a stored page begins; none if they do not follow each other. */
function startsOf(text: string): number[] {
  const starts: number[] = [];
  if (!text.startsWith(`${start}type="Page"`)) return starts;
  for (let at = text.indexOf(start, start.length); at !== -1; at = text.indexOf(start, at + start.length)) {
    // `startsWith` takes six times as long in a long text.
    if (starts.length > 0 && text.slice(at - end.length, at) !== end) return [];
    starts.push(at);
  }
  return starts;
}
