/** A rectangle of a page, in its units. */
interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

const start = '<component ';
const end = '</component>';

/** A page with fewer components is there before anybody would miss it. */
const many = 15_000;
/** The most components that show at first. More are in view only from so far off that the smaller ones are dots. */
const most = 2000;

/** What a stored page tells before it is read. */
export interface PageOutline {
  /** The boxes of the components, the bottom one first. */
  readonly boxes: readonly Box[];
  /** The text of the same page without its components. */
  readonly empty: string;
  /** The text with only what can be seen in this part of the page, and what lies furthest out: so the page has its whole extent. */
  textWithin(view: Box): string;
}

/** Missing for a page with fewer components than `least`, and for one that is not as the editor writes it. */
export function pageOutlineOf(text: string, least = many): PageOutline | undefined {
  const found = lookThrough(text);
  const { starts } = found;
  if (starts.length < least) return undefined;
  found.boxes ??= starts.map((start) => boxAt(text, start));
  const { boxes } = found;
  const textWith = (wanted: ReadonlySet<Box>) => {
    // Behind the top one stands the rest of the page.
    const isIn = (box: Box, index: number) => wanted.has(box) || index === boxes.length - 1;
    const kept = boxes.map((box, index) => (isIn(box, index) ? text.slice(starts[index], starts[index + 1]) : ''));
    return text.slice(0, starts[0]) + kept.join('');
  };
  return {
    boxes,
    empty: textWith(new Set()),
    textWithin: (view) => textWith(new Set([...thinned(boxes.filter((box) => areOverlapping(box, view))), ...outermost(boxes)])),
  };
}

/** What was found in a text. */
interface Found {
  readonly text: string;
  readonly starts: readonly number[];
  boxes?: readonly Box[];
}

/** The last text that was gone through, as long as there is room for it: whoever shows a large page asks several times. */
let last = new WeakRef<Found>({ text: '', starts: [] });

/** The index at which each component of a stored or copied page begins; none if they do not follow each other. */
export const componentStarts = (text: string): readonly number[] => lookThrough(text).starts;

const id = /<component [^>]*? cid="([^"&]+)"/y;

/** The lasting ids of the components in such a text, each of which has one of its own there. */
export function componentIds(text: string): ReadonlySet<string> | undefined {
  const starts = componentStarts(text);
  const ids = new Set(
    starts.map((start) => {
      id.lastIndex = start;
      return id.exec(text)?.[1] ?? '';
    }),
  );
  return ids.size === starts.length && !ids.has('') ? ids : undefined;
}

/** The same text without the components that have these lasting ids. */
export function withoutComponents(text: string, ids: ReadonlySet<string>): string {
  const kept: string[] = [];
  let from = 0;
  for (const start of componentStarts(text)) {
    id.lastIndex = start;
    if (!ids.has(id.exec(text)?.[1] ?? '')) continue;
    kept.push(text.slice(from, start));
    from = text.indexOf(end, start) + end.length;
  }
  return kept.join('') + text.slice(from);
}

function lookThrough(text: string): Found {
  const known = last.deref();
  if (known?.text === text) return known;
  const found = { text, starts: findStarts(text) };
  last = new WeakRef<Found>(found);
  return found;
}

function findStarts(text: string): number[] {
  const starts: number[] = [];
  if (!/^<(?:component type="Page"|(?:mindcove|lattico)copy[ >])/.test(text)) return starts;
  for (let at = text.indexOf(start, start.length); at !== -1; at = text.indexOf(start, at + start.length)) {
    if (starts.length > 0 && !isEndBefore(text, at)) return [];
    starts.push(at);
  }
  return starts;
}

/** `startsWith` takes six times as long in a long text, and thousands of slices have the browser clear its memory meanwhile. */
function isEndBefore(text: string, at: number): boolean {
  for (let index = 1; index <= end.length; index++) if (text.charCodeAt(at - index) !== end.charCodeAt(end.length - index)) return false;
  return true;
}

const place = /<component [^>]*? x="([^"]*)" y="([^"]*)" w="([^"]*)" h="([^"]*)"/y;

function boxAt(text: string, start: number): Box {
  place.lastIndex = start;
  const [, x, y, width, height] = place.exec(text) ?? [];
  return { x: Number(x) || 0, y: Number(y) || 0, width: Number(width) || 0, height: Number(height) || 0 };
}

const areOverlapping = (one: Box, other: Box) =>
  one.x < other.x + other.width && one.x + one.width > other.x && one.y < other.y + other.height && one.y + one.height > other.y;

/** The largest of too many, and some of the others from everywhere. */
function thinned(boxes: readonly Box[]): readonly Box[] {
  if (boxes.length <= most) return boxes;
  const bySize = boxes.toSorted((one, other) => areaOf(other) - areaOf(one));
  const step = Math.ceil((2 * boxes.length) / most);
  return bySize.filter((_box, index) => index < most / 2 || index % step === 0);
}

const areaOf = ({ width, height }: Box) => width * height;

/** The boxes that reach furthest to each side. */
const outermost = (boxes: readonly Box[]): Box[] =>
  [(box: Box) => -box.x, (box: Box) => -box.y, (box: Box) => box.x + box.width, (box: Box) => box.y + box.height].map((reach) =>
    boxes.reduce((one, other) => (reach(other) > reach(one) ? other : one)),
  );
