const start = '<component ';
const end = '</component>';

/** So many components are read at once: that takes less than a frame. */
const atOnce = 500;

/**
 * Cuts the stored text of a large page into several, each with some of its components: read one after another, they are the page. One that is
 * not as we write it stays whole, as its components may lie in each other.
 */
export function inPortions(text: string): string[] {
  const starts = startsOf(text);
  if (!starts) return [text];
  const [first = 0] = starts;
  const cuts = starts.filter((_start, index) => index % atOnce === 0);
  const last = cuts.at(-1) ?? first;
  // The page itself, with its groups, is around the last of them.
  return [...cuts.slice(1).map((cut, index) => text.slice(cuts[index], cut)), text.slice(0, first) + text.slice(last)];
}

/** Where the components of a large page begin, if they follow each other. */
function startsOf(text: string): number[] | undefined {
  if (!text.startsWith(`${start}type="Page"`)) return undefined;
  const starts: number[] = [];
  for (let at = text.indexOf(start, start.length); at !== -1; at = text.indexOf(start, at + start.length)) {
    // For a long text `startsWith` takes six times as long.
    if (starts.length > 0 && text.slice(at - end.length, at) !== end) return undefined;
    starts.push(at);
  }
  return starts.length > atOnce ? starts : undefined;
}
