import { runsFromRight } from '#common/utils/from-right.ts';
import { breakableLetters, lineEnds } from '#common/utils/line-ends.ts';
import { rounded } from '#contract/powerups/design/fields.ts';
import { runsOf, type TextRun } from '#contract/powerups/design/marks.ts';
import type { DesignPage, ElementOf } from '#contract/powerups/design.ts';
import { curveOf } from './curve.ts';
import { runStyle } from './fonts.ts';
import { fontLoads, measure } from './measure.ts';

type TextElement = ElementOf<'text'>;

export interface TextLine {
  /** The words. */
  t: string;
  runs: TextRun[];
  w: number;
  /** What stands before the first line of a list's item. */
  marker?: string;
  /** The item of a list has its marker at the right. */
  isFromRight?: boolean;
}

export interface TextLayout {
  readonly lines: readonly Readonly<TextLine>[];
  /** How far the lines of a list stand in. */
  readonly indent: number;
}

/** The layouts by all that they follow from: a text is asked for its height, and then for its lines. */
const layouts = new Map<string, TextLayout>();

/** The lines of a text in its box. */
export function layoutText(element: TextElement): TextLayout {
  const { text, w, font, size, weight, italic, upper, ls, list } = element;
  const key = [fontLoads(), w, font, size, weight, italic, upper, ls, list, text].join('|');
  const layout = layouts.get(key) ?? layOut(element);
  if (layouts.size > 2000) layouts.clear();
  layouts.set(key, layout);
  return layout;
}

function layOut(element: TextElement): TextLayout {
  const paragraphs = paragraphsOf(element);
  const indent = indentOf(element, paragraphs.length);
  let number = 0;
  const lines = paragraphs.flatMap((runs) => {
    const [first, ...others] = breakLines(runs, element, Math.max(1, element.w - indent));
    if (!element.list || !first?.t.trim()) return first ? [first, ...others] : [];
    number++;
    const isFromRight = runsFromRight(runs.map(({ t }) => t).join(''));
    const figure = isFromRight ? `.${number}` : `${number}.`;
    return [{ ...first, marker: element.list === 'number' ? figure : '•' }, ...others].map((line) => ({ ...line, isFromRight }));
  });
  return { lines, indent };
}

/** The height of a text: whole lines, or the band of an arc. */
export const textHeight = (element: TextElement): number =>
  rounded(Math.max(1, curveOf(element)?.h ?? layoutText(element).lines.length * element.size * element.lh));

/** The width of a text without a box that breaks its lines. */
export function textWidth(element: TextElement): number {
  const curve = curveOf(element);
  if (curve) return curve.w;
  const paragraphs = paragraphsOf(element);
  return indentOf(element, paragraphs.length) + Math.max(...paragraphs.map((runs) => widthOf(runs, element)));
}

/** Gives every text of a page the height that its words need, and one on an arc also the width. */
export function fitTextHeights({ els }: Pick<DesignPage, 'els'>): void {
  for (const element of els) {
    if (element.type !== 'text') continue;
    element.h = textHeight(element);
    const width = rounded(curveOf(element)?.w ?? element.w);
    element.x = rounded(element.x + (element.w - width) / 2);
    element.w = width;
  }
}

function paragraphsOf({ text, upper }: TextElement): TextRun[][] {
  const paragraphs: TextRun[][] = [[]];
  for (const run of runsOf(upper ? text.toUpperCase() : text))
    for (const [index, t] of run.t.split('\n').entries()) {
      if (index > 0) paragraphs.push([]);
      if (t) paragraphs.at(-1)?.push({ ...run, t });
    }
  return paragraphs;
}

function indentOf({ list, size, ...face }: TextElement, count: number): number {
  if (!list) return 0;
  return list === 'bullet' ? size * 1.1 : measure(`${'0'.repeat(String(count).length)}.`, { ...face, size }) + size * 0.45;
}

function widthOf(runs: readonly TextRun[], element: TextElement): number {
  const { font, size, ls } = element;
  const letteringOf = (run: TextRun) => (run.b || run.i ? { font, size, ls, ...runStyle(element, run) } : element);
  return runs.reduce((sum, run) => sum + measure(run.t, letteringOf(run)), 0);
}

function breakLines(runs: readonly TextRun[], element: TextElement, room: number): TextLine[] {
  const text = runs.map(({ t }) => t).join('');
  const lineOf = (from: number, to: number): TextLine => {
    const own = slice(runs, from, from + text.slice(from, to).trimEnd().length);
    return { t: own.map(({ t }) => t).join(''), runs: own, w: widthOf(own, element) };
  };
  const whole = lineOf(0, text.length);
  if (whole.w <= room) return [whole];
  const [lines, line]: [TextLine[], { from: number; to: number; w: number }] = [[], { from: 0, to: 0, w: 0 }];
  const finish = () => lines.push(lineOf(line.from, line.to));
  const widthTo = (from: number, to: number) => widthOf(slice(runs, from, to), element);
  // The space after a word may stand out.
  const wordTo = (from: number, to: number) => widthTo(from, from + text.slice(from, to).trimEnd().length);
  const add = (from: number, to: number) => {
    const [whole, free] = [widthTo(from, to), room + 0.01 - line.w];
    if (line.to > line.from && whole > free && wordTo(from, to) > free) {
      finish();
      Object.assign(line, { from, w: 0 });
    }
    Object.assign(line, { to, w: line.w + whole });
  };
  for (const [from, to] of piecesOf(text)) {
    // A word that is wider than the whole box is broken anywhere.
    const letters = wordTo(from, to) > room ? breakableLetters(text.slice(from, to)) : [text.slice(from, to)];
    letters.reduce((at, { length }) => {
      add(at, at + length);
      return at + length;
    }, from);
  }
  finish();
  return lines;
}

/** The pieces between the places where a line may end. */
function piecesOf(text: string): [from: number, to: number][] {
  const pieces: [number, number][] = [];
  let from = 0;
  for (const end of lineEnds(text)) {
    // "and/or" and "km/h" are read as one word.
    if (/\p{L}[/|]$/u.test(text.slice(Math.max(0, end - 3), end)) && /^\p{L}/u.test(text.slice(end, end + 2))) continue;
    pieces.push([from, end]);
    from = end;
  }
  return pieces;
}

/** The runs between two places of their text. */
function slice(runs: readonly TextRun[], from: number, to: number): TextRun[] {
  let start = 0;
  return runs.flatMap((run) => {
    const t = run.t.slice(Math.max(0, from - start), Math.max(0, to - start));
    start += run.t.length;
    return t ? { ...run, t } : [];
  });
}
