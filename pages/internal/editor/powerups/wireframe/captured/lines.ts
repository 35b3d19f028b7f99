import { HSIZE } from '../drawing/widgets/text.ts';
import type { StyledRun } from '../drawing/words/rich-text.ts';
import { type PageElement, paintedBox } from './elements.ts';
import { availableFamily } from './fonts.ts';
import { alignOf, type CapturedAlign, fontSizeIn, inkOf, isInvisible, styleNumber, weightOf } from './styles.ts';

/** What must be alike in words that stand in one text. */
export interface Type {
  readonly text: string | undefined;
  readonly font: string;
  readonly weight: number;
  readonly italic: boolean;
  readonly underline: boolean;
}

/** Words in one line, as the page shows them. */
export interface CapturedLine {
  runs: StyledRun[];
  x: number;
  y: number;
  w: number;
  h: number;
  size: number;
  bold: boolean;
  els: PageElement[];
  type: Type;
  align: CapturedAlign;
  /** The line is read from the right. */
  fromRight?: boolean;
  /** No blank parts it from the line before: the page broke a word. */
  glued?: boolean;
  /** The position among all words of the page. */
  order: number;
  /** The words in another type that it goes on from, and how far away these end. */
  prev?: CapturedLine;
  gap?: number;
}

export const lineWords = ({ runs }: Pick<CapturedLine, 'runs'>): string => runs.map(({ t }) => t).join('');
export const lineMiddle = ({ y, h }: Pick<CapturedLine, 'y' | 'h'>): number => y + h / 2;

/** The words of an element in the lines in which they stand; those that are cut off or beside the page are left out. */
export function textLines(el: PageElement, width: number): CapturedLine[] {
  const { st } = el;
  if (isInvisible(st)) return [];
  const [size, weight] = [fontSizeIn(st), weightOf(st)];
  const bold = weight >= 600;
  const type = {
    text: inkOf(st),
    font: availableFamily(st),
    weight,
    italic: st.fontStyle === 'italic' || st.fontStyle === 'oblique',
    underline: st.textDecoration === 'underline',
  };
  return el.texts.flatMap(({ text = '', textBounds = [] }) => {
    let read = 0;
    return textBounds.flatMap((line): CapturedLine[] => {
      const { x, y, w, h } = paintedBox(line.bounds ?? {});
      const words = (textBounds.length === 1 ? text : (line.text ?? '')).replace(/\s+/g, ' ').trim();
      const start = text.indexOf(words, read);
      const glued = read > 0 && start === read;
      if (start >= 0) read = start + words.length;
      const middle = y + h / 2;
      const isBeside = x + w <= 0 || y + h <= 0 || x >= width;
      const isCut = middle < el.y - 2 || middle > el.y + el.h + 2;
      if (!words || w <= 1 || h <= 1 || isBeside || isCut) return [];
      const box = { x, y, w: Math.min(w, width - x), h };
      return [{ runs: [{ t: words, b: bold }], ...box, size, bold, els: [el], type, align: 'left', glued, order: el.i }];
    });
  });
}

/** How a line hangs in its element. */
export function alignIn(l: CapturedLine, el: PageElement): CapturedAlign {
  const own = alignOf(el.st);
  if (own !== 'left') return own;
  const [left, right] = [el.x + styleNumber(el.st.paddingLeft), el.x + el.w - styleNumber(el.st.paddingRight)];
  // One line that starts at the edge tells it for all.
  if (el.lines.some(({ x }) => Math.abs(x - left) <= 2)) return 'left';
  const isCentred = right - left > l.w + 16 && Math.abs(l.x + l.w / 2 - (left + right) / 2) <= 4;
  return isCentred ? 'center' : 'left';
}

/** Puts together what stands in one line: with `look`, only words in one type, and what is in another one goes on from them. */
export function joinInline(lines: readonly CapturedLine[], look?: unknown): CapturedLine[] {
  const rows: { middle: number; h: number; lines: CapturedLine[] }[] = [];
  for (const line of lines.toSorted((one, other) => lineMiddle(one) - lineMiddle(other))) {
    const row = rows.at(-1);
    if (row && lineMiddle(line) - row.middle < Math.max(3, 0.35 * Math.min(row.h, line.h))) row.lines.push(line);
    else rows.push({ middle: lineMiddle(line), h: line.h, lines: [line] });
  }
  return rows.flatMap((row) => {
    const kept: CapturedLine[] = [];
    const fromRight = runFromRight(row.lines);
    for (const line of row.lines.toSorted((one, other) => one.x - other.x)) {
      const host = kept.at(-1);
      const gap = host ? line.x - host.x - host.w : Infinity;
      line.fromRight = fromRight;
      if (!host || !isNear(host, line, gap)) kept.push(line);
      else if (!look || isAlike(host, line)) join(host, line);
      else kept.push(Object.assign(line, { prev: host, gap }));
    }
    return kept;
  });
}

function isNear(host: CapturedLine, line: CapturedLine, gap: number): boolean {
  const [small, large] = [Math.min(host.size, line.size), Math.max(host.size, line.size)];
  return small >= 0.7 * large && gap >= -2 && gap <= 0.8 * large;
}

function isAlike({ type: one, size }: CapturedLine, { type: other, size: otherSize }: CapturedLine): boolean {
  return (
    one.text === other.text &&
    one.font === other.font &&
    one.weight === other.weight &&
    one.italic === other.italic &&
    one.underline === other.underline &&
    Math.abs(size - otherSize) < 1
  );
}

/** Puts the words of the second line, which stands to the right, to those of the first. */
export function join(host: CapturedLine, l: CapturedLine): void {
  const space = l.x - host.x - host.w >= 0.15 * l.size;
  const [right, bottom] = [Math.max(host.x + host.w, l.x + l.w), Math.max(host.y + host.h, l.y + l.h)];
  const [x, y] = [Math.min(host.x, l.x), Math.min(host.y, l.y)];
  Object.assign(host, {
    runs: withRuns(host, l, space),
    x,
    y,
    w: right - x,
    h: bottom - y,
    bold: host.bold && l.bold,
    els: [...host.els, ...l.els],
    order: Math.max(host.order, l.order),
    align: host.align === 'left' ? l.align : host.align,
  });
}

const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/g;

export const startsFromRight = (words: string): boolean => (/\p{L}/u.exec(words)?.[0] ?? '').search(rightToLeft) >= 0;

const isReversed = ({ t }: StyledRun) => t.search(rightToLeft) >= 0;

/** Words that run the other way than their line stand in the order in which these are read. */
function withRuns({ runs, fromRight }: CapturedLine, l: CapturedLine, space: boolean): StyledRun[] {
  const isForeign = l.runs.some(isReversed) !== (fromRight === true);
  const at = fromRight ? (isForeign ? firstOwn(runs) : 0) : isForeign ? runs.findLastIndex((run) => !isReversed(run)) + 1 : runs.length;
  const [before, after] = [runs.slice(0, at), runs.slice(at)];
  const added = l.runs.map((run) => ({ ...run }));
  const [first, last] = [added[0], added.at(-1)];
  if (space && first && before.length > 0 && !before.at(-1)?.t.endsWith(' ')) Object.assign(first, { t: ` ${first.t}` });
  if (space && last && after.length > 0 && !after[0]?.t.startsWith(' ')) Object.assign(last, { t: `${last.t} ` });
  return [...before, ...added, ...after];
}

const firstOwn = (runs: readonly StyledRun[]) => (runs.some(isReversed) ? runs.findIndex(isReversed) : runs.length);

/** Whether the lines run from the right: as the page says, or else by the script of most letters. */
function runFromRight(lines: readonly CapturedLine[]): boolean {
  const said = lines.flatMap(({ els }) => els.flatMap(({ st }) => st.direction ?? []));
  if (said.length > 0) return said.includes('rtl');
  const words = lines.map(lineWords).join('');
  return 2 * (words.match(rightToLeft)?.length ?? 0) > (words.match(/\p{L}/gu)?.length ?? 0);
}

const HEAD = Object.entries(HSIZE) as [keyof typeof HSIZE, number][];

/** The level of a heading; nothing for any other line. */
export function headKey({ size, els: [first] }: Pick<CapturedLine, 'size' | 'els'>): keyof typeof HSIZE | undefined {
  if (!first || weightOf(first.st) < 500 || size < (/^h[1-6]$/.test(first.type) ? 15 : 18)) return undefined;
  const away = ([, other]: (typeof HEAD)[number]) => Math.abs(other - size);
  const nearest = HEAD.reduce((best, each) => (away(each) < away(best) ? each : best));
  return away(nearest) <= 3 ? nearest[0] : undefined;
}
