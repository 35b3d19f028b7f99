import { clamp } from '#contract/clamp.ts';
import { cleanEl, type DesignElement, type DesignPage, type ElementOf, FONT_NAME, hex6, textColorFor } from '#contract/powerups/design.ts';
import { cellsIn, colourPart, hearParts, type LinePart, tellParts, textPart, unmarked } from '../lines/parts.ts';
import type { ContentLine } from '../writer.ts';
import { boxFromWords, boxInWords } from './design-boxes.ts';
import { freePlaceOnPage } from './free-place-on-page.ts';
import { addText, isChangeableText } from './page-texts.ts';
import { countLines } from './poster.ts';

// The page of a design as lines, from its top to its foot, with places and sizes in percent of the page:
// "Concert | size: 8 | colour: #111111 | font: Inter | at: 10 40", "picture: A choir | at: 0 0 | area: 100 30".

export const aboutPages = [
  'Places and sizes are in percent of the page, from its corner at the left and the top.',
  'A new line is a text, which takes the look and the place below the one above it where it says nothing else, or begins with "picture: " and what it shows, "shape: " and "rectangle", "circle", "triangle", "star" or the like, "QR code: " and what it says,',
  '"table: " and its cells, with ";" between them and "\\n" between its rows, or "map: " and the codes of countries with their values, "ES 12; FR", or "the world".',
].join(' ');

const marks = { image: 'picture: ', shape: 'shape: ', table: 'table: ', qr: 'QR code: ', map: 'map: ' } as const;
type BoxType = keyof typeof marks;
type Told = Extract<DesignElement, { type: 'text' | BoxType }>;

const isTold = (element: DesignElement): element is Told =>
  isChangeableText(element) || (Object.hasOwn(marks, element.type) && !element.hidden && !element.lock);

const rounded = (value: number) => Number(value.toFixed(1));
const numbersIn = (text: string) => (text.match(/-?\d+(?:\.\d+)?/g) ?? []).map(Number);

type Look = LinePart<Told>;

const withoutMark = (text: string, type: BoxType) => (text.startsWith(marks[type]) ? text.slice(marks[type].length) : text);

/** A text is as large as its letters, and all else as its box. */
function partsOf(page: Pick<DesignPage, 'w' | 'h'>, type: Told['type']): readonly Look[] {
  const pair = (name: string, across: 'x' | 'w', down: 'y' | 'h'): Look => ({
    name,
    say: (element) => `${rounded((100 * element[across]) / page.w)} ${rounded((100 * element[down]) / page.h)}`,
    hear(element, text) {
      const [one, other] = numbersIn(text);
      if (one !== undefined) element[across] = Math.round((one * page.w) / 100);
      if (other !== undefined) element[down] = Math.round((other * page.h) / 100);
    },
  });
  const place = pair('at', 'x', 'y');
  /** What is no plain colour is not told. */
  const colour = (key: 'color' | 'fill'): Look => ({
    ...colourPart<Told>(key as keyof Told, 'colour', null),
    say: (element) => hex6(Reflect.get(element, key)),
  });
  if (type === 'text')
    return [
      textPart<Told>('text' as keyof Told),
      {
        name: 'size',
        say: (element) => rounded((100 * Number(Reflect.get(element, 'size'))) / page.h),
        hear(element, text) {
          const [share] = numbersIn(text);
          if (element.type !== 'text' || !share) return;
          const size = Math.max(1, Math.round((clamp(share, 0.5, 60) * page.h) / 100));
          element.h = Math.round((element.h * size) / element.size);
          element.size = size;
        },
      },
      colour('color'),
      {
        name: 'font',
        say: (element) => Reflect.get(element, 'font'),
        hear: (element, font) => void Object.assign(element, FONT_NAME.test(font) && { font }),
      },
      place,
    ];
  const area = pair('area', 'w', 'h');
  const words: Look = {
    say: (element) => marks[type] + boxInWords(element),
    hear: (element, text) => void Object.assign(element, boxFromWords(element, withoutMark(text, type))),
  };
  if (type === 'image' || type === 'qr') return [words, place, area];
  return [words, colour(type === 'shape' ? 'fill' : 'color'), place, area];
}

/** The lines in which a model reads a page of a design. Each stands for the element with the index `of`. */
export function linesOfPage(page: DesignPage): ContentLine[] {
  const told = page.els.filter(isTold).sort((one, other) => one.y - other.y);
  return told.map((element) => ({
    text: tellParts(element, partsOf(page, element.type)),
    of: page.els.indexOf(element),
  }));
}

/** Writes into the page what its lines say otherwise. What has no line any more goes; new things stand below the one that they follow. */
export function writePageLines(page: DesignPage, lines: readonly ContentLine[]): void {
  const old = [...page.els];
  const before = linesOfPage(page);
  const stays = new Set(lines.map(({ of }) => of));
  page.els = old.filter((element, index) => !isTold(element) || stays.has(index));
  const knownOf = ({ of }: ContentLine) => {
    const element = typeof of === 'number' ? old[of] : undefined;
    return element && isTold(element) ? element : undefined;
  };
  const texts = lines.map(knownOf).filter((known) => known?.type === 'text');
  if (lines.some(({ hasMoved }) => hasMoved)) reorder(texts, page.h, lines[0]?.hasMoved);
  // Each is told where it stood, so nothing moves before all have been heard.
  const grown = new Map<Told, number>();
  for (const line of lines) {
    const known = knownOf(line);
    if (!known || line.text === before.find(({ of }) => of === line.of)?.text) continue;
    const { y, h } = known;
    hearParts(known, line.text, partsOf(page, known.type));
    if (known.h > h && known.y === y) grown.set(known, y + h);
  }
  let last: ElementOf<'text'> | undefined = page.els.find(isChangeableText);
  for (const line of lines) {
    const known = knownOf(line);
    if (!known) {
      if (!addBox(page, line.text)) last = addWords(page, line.text, last);
      continue;
    }
    const foot = grown.get(known);
    if (known.type === 'text' && foot !== undefined) growText(known);
    if ((known.type === 'text' || known.type === 'table') && foot !== undefined) makeRoom(page, known, foot);
    if (known.type === 'text') last = known;
  }
}

/** Larger words take more lines. */
function growText(text: ElementOf<'text'>): void {
  const lines = text.text.split('\n').reduce((count, line) => count + countLines(line, text.w / text.size), 0);
  text.h = Math.max(text.h, Math.round(lines * text.size * text.lh));
}

/** What stood below the old foot of something that has grown goes down as far as it must, and all of it up where the page ends. */
function makeRoom(page: DesignPage, grown: ElementOf<'text'> | ElementOf<'table'>, foot: number): void {
  const isAcross = (one: Told, { x, w }: Told) => x < one.x + one.w && x + w > one.x;
  const below = page.els.filter((each): each is Told => isTold(each) && each !== grown && each.y >= foot - grown.size * 0.2);
  /** The elements that have moved or grown, each with the lower edge that it had. */
  const moved = new Map<Told, number>([[grown, foot]]);
  for (const element of below.sort((one, other) => one.y - other.y)) {
    const above = [...moved].filter(([each, before]) => isAcross(each, element) && before - grown.size * 0.2 <= element.y);
    const free = above.map(([each, before]) => each.y + each.h + Math.min(element.y - before, page.h * 0.04));
    const y = Math.round(Math.max(element.y, ...free));
    if (y === element.y) continue;
    moved.set(element, element.y + element.h);
    element.y = y;
  }
  const last = Math.max(...[...moved.keys()].map(({ y, h }) => y + h));
  const up = Math.min(last - page.h * 0.97, grown.y - page.h * 0.03);
  if (up > 0) for (const element of moved.keys()) element.y = Math.round(element.y - up);
}

/** Adds a text in the look of the one above, as far as the line says nothing else. */
function addWords(page: DesignPage, line: string, above: ElementOf<'text'> | undefined): ElementOf<'text'> {
  const [words = ''] = cellsIn(line);
  const added = addText(page, unmarked(words), above);
  const { y } = added;
  hearParts(added, [line, ...unsaid(line, added, page)].join(' | '), partsOf(page, 'text'));
  if (added.y === y) makeRoom(page, added, y);
  return added;
}

/** What a line leaves open is as it comes. */
const unsaid = (line: string, element: Told, page: DesignPage): string[] => {
  const names = cellsIn(line).map((cell) => cell.split(':')[0]);
  return cellsIn(tellParts(element, partsOf(page, element.type)))
    .slice(1)
    .filter((cell) => !names.includes(cell.split(':')[0]));
};

/** The sizes of new elements, in shares of the shorter side of the page. */
const sizes: Readonly<Partial<Record<BoxType, readonly [w: number, h: number]>>> = { table: [0.8, 0.3], qr: [0.2, 0.2], map: [0.8, 0.4] };

/** A picture waits for the one that is drawn for it. All of them lie behind the words. Answers whether the line is one of a box. */
function addBox(page: DesignPage, line: string): boolean {
  const type = (Object.keys(marks) as BoxType[]).find((each) => line.startsWith(marks[each]));
  if (!type) return false;
  const short = Math.min(page.w, page.h);
  const [w, h] = (sizes[type] ?? [0.3, 0.3]).map((share) => Math.round(share * short)) as [number, number];
  const ink = textColorFor(page);
  const look = type === 'shape' ? { fill: ink } : { fill: 'none', headFill: 'none', color: ink };
  const empty = cleanEl({ type, x: (page.w - w) / 2, y: page.h * 0.1, w, h, ...look });
  const [words = ''] = cellsIn(line);
  const added = empty && cleanEl({ ...empty, ...boxFromWords(empty, unmarked(withoutMark(words, type))) });
  if (!added || !isTold(added) || added.type === 'text') return false;
  if (added.type === 'table') Object.assign(added, tableLook(added, page));
  const isPlaced = /\|\s*at:/.test(line);
  hearParts(added, [line, ...unsaid(line, added, page)].join(' | '), partsOf(page, type));
  if (added.type === 'table') added.size = Math.min(added.size, Math.round(added.h / added.rows.length / 1.5));
  if (!isPlaced && type !== 'image' && type !== 'shape') Object.assign(added, freePlaceOnPage(page, added));
  const first = page.els.findIndex(isChangeableText);
  page.els.splice(first < 0 ? page.els.length : first, 0, added);
  return true;
}

/** The looks of a new table: with lines, and in colours that suit the page. */
function tableLook({ rows }: ElementOf<'table'>, page: DesignPage): Partial<ElementOf<'table'>> {
  const [size, ink] = [Math.round(Math.min(page.w, page.h) * 0.028), textColorFor(page)];
  const look = { size, h: Math.round(rows.length * size * 2.2), headColor: ink, stroke: ink, sw: Math.max(1, Math.round(size * 0.05)) };
  // A row with a price in it is no head.
  return rows[0]?.some((cell) => /\d/.test(cell)) ? { ...look, header: false } : look;
}

/** Texts whose lines have moved stand in that order, with the room between them that there was. */
function reorder(texts: readonly ElementOf<'text'>[], pageHeight: number, isFirstMoved = false): void {
  const placed = [...texts].sort((one, other) => one.y - other.y);
  const [top] = texts;
  // Among the texts it is the first already: it was to stand at the top of the page.
  if (top && isFirstMoved && texts.every((text, index) => text === placed[index])) {
    top.y = Math.min(top.y, Math.round(pageHeight * 0.06));
    return;
  }
  const gaps = placed.map(({ y, h }, index) => (placed[index + 1]?.y ?? y + h) - y - h);
  let y = placed[0]?.y ?? 0;
  for (const [index, text] of texts.entries()) {
    text.y = Math.round(y);
    y += text.h + (gaps[index] ?? 0);
  }
}
