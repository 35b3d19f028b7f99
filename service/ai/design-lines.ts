/*
 * Turns the texts, pictures and shapes of a design page into lines and writes changed lines back
 * into the page, in place. `linesOfPage` gives each line the index of its element in `page.els` as
 * `of`, and `writePage` finds the element by it, so the page must hold the same elements in the
 * same order in between. `partsOf` serves both directions: `say` reads a value from an element,
 * and `hear` puts one into it.
 */
import { clamp } from '#contract/clamp.ts';
import { cleanEl, type DesignElement, type DesignPage, type ElementOf, FONT_NAME, hex6, textColorFor } from '#contract/powerups/design.ts';
import { colourIn } from './colour-in.ts';
import { addText, isText } from './page-texts.ts';
import { hearParts, type Part, tellParts } from './parts.ts';
import { linesOf } from './poster.ts';
import type { Line } from './writer.ts';

// The page of a design as lines, from its top to its foot, with places and sizes in percent of the page:
// "Concert | size: 8 | colour: #111111 | font: Inter | at: 10 40", "picture: A choir | at: 0 0 | area: 100 30".

type Told = ElementOf<'text'> | ElementOf<'image'> | ElementOf<'shape'>;

/**
 * A hidden or locked picture or shape gets no line, so no change of lines can alter or remove it.
 */
const isTold = (element: DesignElement): element is Told =>
  isText(element) || ((element.type === 'image' || element.type === 'shape') && !element.hidden && !element.lock);

const marks = { text: '', image: 'picture: ', shape: 'shape: ' } as const;

const rounded = (value: number) => Number(value.toFixed(1));
const numbersIn = (text: string) => (text.match(/-?\d+(?:\.\d+)?/g) ?? []).map(Number);

type Look = Part<Told>;

/** A text is as large as its letters, and all else as its box. */
function partsOf(page: Pick<DesignPage, 'w' | 'h'>, type: Told['type']): readonly Look[] {
  const place: Look = {
    name: 'at',
    say: ({ x, y }) => `${rounded((100 * x) / page.w)} ${rounded((100 * y) / page.h)}`,
    hear(element, text) {
      const [x, y] = numbersIn(text);
      if (x !== undefined) element.x = Math.round((x * page.w) / 100);
      if (y !== undefined) element.y = Math.round((y * page.h) / 100);
    },
  };
  const colour = (say: (element: Told) => unknown, key: 'color' | 'fill'): Look => ({
    name: 'colour',
    say: (element) => hex6(say(element)),
    // Where no colour is found, `Object.assign` gets nothing to copy and the element keeps its
    // own.
    hear: (element, text) => void Object.assign(element, colourIn(text) && { [key]: colourIn(text) }),
  });
  if (type === 'text')
    return [
      { say: (element) => Reflect.get(element, 'text'), hear: (element, text) => void Object.assign(element, { text }) },
      {
        name: 'size',
        say: (element) => rounded((100 * Number(Reflect.get(element, 'size'))) / page.h),
        hear(element, text) {
          const [share] = numbersIn(text);
          if (element.type !== 'text' || !share) return;
          const size = Math.max(1, Math.round((clamp(share, 0.5, 60) * page.h) / 100));
          // The height follows the letters and needs the old size, so it comes before `size` is
          // set. On a page 1000 high, "size: 14" makes 140 of a size of 80, and a height of 100
          // becomes 175.
          element.h = Math.round((element.h * size) / element.size);
          element.size = size;
        },
      },
      colour((element) => Reflect.get(element, 'color'), 'color'),
      {
        name: 'font',
        say: (element) => Reflect.get(element, 'font'),
        hear: (element, font) => void Object.assign(element, FONT_NAME.test(font) && { font }),
      },
      place,
    ];
  const area: Look = {
    name: 'area',
    say: ({ w, h }) => `${rounded((100 * w) / page.w)} ${rounded((100 * h) / page.h)}`,
    hear(element, text) {
      // One number counts for both: "area: 30" is 30 percent of the width and 30 percent of the
      // height, which is a square on a square page only. A zero changes nothing.
      const [w, h = w] = numbersIn(text);
      if (w && h) Object.assign(element, { w: Math.round((w * page.w) / 100), h: Math.round((h * page.h) / 100) });
    },
  };
  const field = type === 'image' ? 'prompt' : 'shape';
  const words: Look = {
    say: (element) => marks[type] + (Reflect.get(element, field) || (type === 'image' ? (element.name ?? 'photo') : '')),
    hear: (element, text) => void Object.assign(element, { [field]: text.replace(/^\w+:\s*/, '') }),
  };
  return type === 'image' ? [words, place, area] : [words, colour((element) => Reflect.get(element, 'fill'), 'fill'), place, area];
}

/** By the index of each element. */
export function linesOfPage(page: DesignPage): Line[] {
  const told = page.els.filter(isTold).sort((one, other) => one.y - other.y);
  return told.map((element) => ({
    text: tellParts(element, partsOf(page, element.type)),
    plain: element.type === 'text' ? element.text.replaceAll('\n', ' / ') : '',
    of: page.els.indexOf(element),
  }));
}

/** Writes into the page what its lines say otherwise. What has no line any more goes; new things stand below the one that they follow. */
export function writePage(page: DesignPage, lines: readonly Line[]): void {
  // New boxes and removed elements shift the indexes in `page.els`. This copy keeps them as `of`
  // means them, and holds the same element objects.
  const old = [...page.els];
  // Read before anything moves. Lines that still say the same are not heard again, so their
  // elements keep exact pixels instead of the rounded percentages.
  const before = linesOfPage(page);
  const stays = new Set(lines.map(({ of }) => of));
  page.els = old.filter((element, index) => !isTold(element) || stays.has(index));
  reorder(lines, old);
  let last: ElementOf<'text'> | undefined = page.els.find(isText);
  for (const { of, text } of lines) {
    const known = typeof of === 'number' ? old[of] : undefined;
    if (known && isTold(known)) {
      const { y, h } = known;
      if (text !== before.find((line) => line.of === of)?.text) hearParts(known, text, partsOf(page, known.type));
      // Room is made just for a text that has become taller and was not given another height on
      // the page. `y + h` is where it ended before.
      if (known.type === 'text' && known.h > h && known.y === y) makeRoom(page, known, y + h);
      if (known.type === 'text') last = known;
    } else if (!/^(?:picture|photo|image|shape|circle|rect\w*):/i.test(text)) last = addWords(page, text, last);
    else addBox(page, text);
  }
}

/** Larger words take more lines: what stands below them goes down, and all of it up where the page ends. */
function makeRoom(page: DesignPage, grown: ElementOf<'text'>, foot: number): void {
  const lines = grown.text.split('\n').reduce((count, text) => count + linesOf(text, grown.w / grown.size), 0);
  grown.h = Math.max(grown.h, Math.round(lines * grown.size * grown.lh));
  // A box may begin a fifth of the letter size above the old foot and still count as beneath, if
  // it overlaps the text sideways. With size 140 and a foot at 400, that is from 372 on.
  const isBeneath = ({ x, y, w }: Told) => y >= foot - grown.size * 0.2 && x < grown.x + grown.w && x + w > grown.x;
  const below = page.els.filter(isTold).filter((element) => element !== grown && isBeneath(element));
  const by = grown.y + grown.h - foot;
  for (const element of below) element.y = Math.round(element.y + by);
  const last = Math.max(...[grown, ...below].map(({ y, h }) => y + h));
  // The way up is what reaches beyond 97 percent of the page, but no more than leaves 3 percent
  // free above the text. On a page of 1000 with the lowest foot at 1100, a text at 300 goes up by
  // 130, and one at 100 by just 70.
  const up = Math.min(last - page.h * 0.97, grown.y - page.h * 0.03);
  if (up > 0) for (const element of [grown, ...below]) element.y = Math.round(element.y - up);
}

/** In the look of the text above, as far as the line says nothing else. */
function addWords(page: DesignPage, line: string, above: ElementOf<'text'> | undefined): ElementOf<'text'> {
  const [words = ''] = line.split('|');
  const added = addText(page, words.trim().replaceAll(' / ', '\n'), above);
  // Heard after the look of the text above has been taken over, so that what the line names itself
  // wins.
  hearParts(added, line, partsOf(page, 'text'));
  return added;
}

const shapes: Readonly<Record<string, string>> = { circle: 'ellipse', rectangle: 'rect', square: 'rect', box: 'rect' };

/** A picture waits for the one that is drawn for it. Both lie behind the words. */
function addBox(page: DesignPage, line: string): void {
  const [, mark = '', words = ''] = /^(\w+):\s*([^|]*)/.exec(line) ?? [];
  const type = /^(?:picture|photo|image)$/i.test(mark) ? 'image' : 'shape';
  const name = words.trim().toLowerCase().split(' ').at(-1) ?? '';
  const side = Math.round(Math.min(page.w, page.h) * 0.3);
  const look =
    type === 'image'
      ? { prompt: words.trim() }
      : { shape: shapes[name] ?? shapes[mark.toLowerCase()] ?? (name || 'rect'), fill: colourIn(line) ?? textColorFor(page) };
  const added = cleanEl({ type, x: (page.w - side) / 2, y: page.h * 0.1, w: side, h: side, ...look });
  if (!added || !isTold(added)) return;
  const rest = line.split('|').slice(1);
  // The first part is told anew from the finished element: "shape: red circle | at: 10 40" is
  // heard with "shape: ellipse" in front, or its raw words would replace the shape just found.
  hearParts(added, [tellParts(added, partsOf(page, type)).split('|')[0], ...rest].join('|'), partsOf(page, type));
  const first = page.els.findIndex(isText);
  page.els.splice(first < 0 ? page.els.length : first, 0, added);
}

/** Texts whose lines have moved stand in that order, with the room between them that there was. */
function reorder(lines: readonly Line[], old: readonly DesignElement[]): void {
  if (!lines.some(({ hasMoved }) => hasMoved)) return;
  const texts = lines.flatMap(({ of }) => {
    const element = typeof of === 'number' ? old[of] : undefined;
    return element && isText(element) ? element : [];
  });
  const placed = [...texts].sort((one, other) => one.y - other.y);
  // Gaps belong to positions, not to texts; the last is 0. With A at 100, 50 high, and B at 200,
  // 100 high, the gap is 50. In the order B, A, B goes to 100 and A to 250.
  const gaps = placed.map(({ y, h }, index) => (placed[index + 1]?.y ?? y + h) - y - h);
  let y = placed[0]?.y ?? 0;
  for (const [index, text] of texts.entries()) {
    text.y = Math.round(y);
    y += text.h + (gaps[index] ?? 0);
  }
}
