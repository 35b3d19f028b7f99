import { runsFromRight } from '#common/utils/from-right.ts';
import { wideLetter } from '#common/utils/line-ends.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { HSIZE } from '../drawing/widgets/text.ts';
import { lineH, type Measured, textWidth } from '../drawing/words/measure.ts';
import { richMarkup, type StyledRun } from '../drawing/words/rich-text.ts';
import { boxArea, holdsBox, type PageElement } from './elements.ts';
import { drawnWidth } from './fonts.ts';
import { alignIn, type CapturedLine, headKey, joinInline, lineMiddle, lineWords, startsFromRight } from './lines.ts';
import type { CapturedAlign } from './styles.ts';

/** Lines that one widget shows, from the top. */
export type Paragraph = readonly [CapturedLine, ...CapturedLine[]];

/** Puts the words of a page together: what stands in one line, and lines that follow one another. */
export function paragraphsOf(els: readonly PageElement[]): Paragraph[] {
  return blocksOf(els).flatMap((lines) => {
    const joined = joinInline(lines, true);
    const rows = grouped(joined, (line) => joined.find((other) => isBeside(other, line)) ?? line);
    const paragraphs: [CapturedLine, ...CapturedLine[]][] = [];
    for (const row of [...rows.values()].toSorted(([one], [other]) => (one?.y ?? 0) - (other?.y ?? 0))) {
      const [line, other] = row;
      const before = paragraphs.findLast((paragraph) => line && isNext(paragraph, line));
      if (line && !other && before) before.push(line);
      else paragraphs.push(...row.map((each): [CapturedLine] => [each]));
    }
    for (const row of rows.values()) if (row.length > 1) for (const line of row) line.align = 'left';
    return paragraphs;
  });
}

const isBeside = (one: CapturedLine, other: CapturedLine) => Math.abs(lineMiddle(one) - lineMiddle(other)) < 0.5 * Math.min(one.h, other.h);

/** Words that belong together: those of an element and of what stands within it, and what goes on at the distance of a blank. */
function blocksOf(els: readonly PageElement[]): CapturedLine[][] {
  const written = els.filter(({ lines }) => lines.length > 0);
  const above = new Map<PageElement, PageElement>();
  const rootOf = (el: PageElement): PageElement => {
    const next = above.get(el);
    return next ? rootOf(next) : el;
  };
  const unite = (one: PageElement, other: PageElement) => {
    const [first, second] = [rootOf(one), rootOf(other)];
    if (first !== second) above.set(second, first);
  };
  for (const [index, el] of written.entries()) {
    const holder = written.slice(0, index).findLast((other) => boxArea(other) >= boxArea(el) && holdsBox(other, el));
    if (holder) unite(holder, el);
  }
  const lines = written.flatMap((el) => el.lines).toSorted((one, other) => lineMiddle(one) - lineMiddle(other) || one.x - other.x);
  for (const [index, line] of lines.entries()) {
    for (let next = index + 1; next < lines.length && lineMiddle(lines[next] as CapturedLine) - lineMiddle(line) < 3; next++) {
      const other = lines[next] as CapturedLine;
      const gap = Math.max(other.x - line.x - line.w, line.x - other.x - other.w);
      const isPlain = [line, other].every(({ els: [el] }) => el && !el.fill && !el.border);
      if (isPlain && gap >= -2 && gap <= 0.35 * Math.min(line.size, other.size))
        unite(line.els[0] as PageElement, other.els[0] as PageElement);
    }
  }
  return [...grouped(written, rootOf).values()].map((block) => block.flatMap((el) => el.lines));
}

const edges: Readonly<Record<CapturedAlign, (line: CapturedLine) => number>> = {
  left: ({ x }) => x,
  center: ({ x, w }) => x + w / 2,
  right: ({ x, w }) => x + w,
};

/** Whether a line goes on a paragraph: alike, in step, and from the same edge. */
function isNext(paragraph: Paragraph, line: CapturedLine): boolean {
  const last = paragraph.at(-1) as CapturedLine;
  const [first, second] = paragraph;
  const pitch = lineMiddle(line) - lineMiddle(last);
  const { type, size, align } = last;
  const isAlike = Object.entries(type).every(([key, value]) => line.type[key as keyof typeof type] === value) && size === line.size;
  return (
    isAlike &&
    line.els.some((el) => last.els.includes(el)) &&
    align === line.align &&
    pitch >= 0.9 * size &&
    pitch <= 2.4 * size &&
    (!second || Math.abs(pitch - lineMiddle(second) + lineMiddle(first)) <= 1) &&
    Math.abs(edges[align](line) - edges[align](last)) <= 2
  );
}

function grouped<Item, Key>(items: readonly Item[], keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

/** What sets each line in its place in its element; asked before lines are joined. */
export function hangLines(els: readonly PageElement[]): void {
  for (const el of els) for (const line of el.lines) line.align = alignIn(line, el);
}

const anchors = { center: 'middle', right: 'end' } as const;

/** What runs from the right and stood at the left stays there. */
const anchorOf = (align: CapturedAlign, text: string) => (align === 'left' ? runsFromRight(text) && 'left' : anchors[align]);

/** The widget for a paragraph. `font` is that of the whole screen. */
export function textNode(paragraph: Paragraph, font: string): Omit<WireframeNode, 'id'> {
  const [first] = paragraph;
  const last = paragraph.at(-1) as CapturedLine;
  const { size, type, align } = first;
  const level = headKey(first);
  const base = level ? HSIZE[level] : 14;
  const tracking = trackingOf(paragraph, font);
  const pitch = (lineMiddle(last) - lineMiddle(first)) / (paragraph.length - 1);
  const leading = paragraph.length > 1 ? Math.round((pitch / size) * 100) / 100 : undefined;
  const measured: Measured = { metricFont: type.font || font, tracking };
  const { text, w } = wrapped(paragraph, size, measured, type.weight >= 600);
  const anchor = anchorOf(align, text);
  const high = lineH(base, { textScale: size / base, leading });
  const edge = edges[align](first);
  const weight = Math.min(800, Math.max(300, Math.round(type.weight / 100) * 100));
  return {
    type: level ? 'heading' : 'text',
    x: edge - { left: 0, center: w / 2, right: w }[align],
    y: lineMiddle(first) - high / 2,
    w,
    h: high * paragraph.length,
    props: { text, ...(level && { level }), ...(anchor && { align: anchor }) },
    style: {
      text: type.text,
      size,
      ...(weight !== (level ? 700 : 400) && { weight }),
      ...(type.italic && { italic: true }),
      ...(type.font && type.font !== font && { font: type.font }),
      ...(leading && { leading }),
      ...(tracking && { tracking }),
    },
  };
}

/** The room between letters that makes words as wide as they were, also where another font stands in. */
function trackingOf(lines: Paragraph, font: string): number {
  const [{ size, type }] = lines;
  const look = { size, weight: type.weight, italic: type.italic, font: type.font || font };
  const away = lines.reduce((sum, line) => sum + line.w - drawnWidth(lineWords(line), look), 0);
  const letters = lines.reduce((sum, line) => sum + lineWords(line).length, 0);
  return Math.abs(away) > lines.length ? Math.round((away / letters) * 100) / 100 : 0;
}

/** The words of lines as one text, and a width at which it breaks where the page broke it. */
function wrapped(lines: Paragraph, size: number, theme: Measured, isBold: boolean): { text: string; w: number } {
  const widthOf = (words: string) => textWidth(words, size, theme, false, isBold);
  const needed = Math.max(...lines.map((line) => Math.max(line.w, widthOf(lineWords(line))))) + 1;
  // What would still fit into the line before was put into the next one by the page itself.
  const breaks = lines.slice(1).map((line, index) => {
    const [word = ''] = lineWords(line).split(' ');
    const before = lines[index] as CapturedLine;
    const isGlued = line.glued === true;
    const isWide = isGlued && wideLetter.test(word);
    const width = widthOf(`${lineWords(before)}${isGlued ? '' : ' '}${isWide ? [...word][0] : word}`);
    return { width, sign: isGlued && !isWide ? '\n' : width <= needed * 1.01 ? '\n' : isGlued ? '' : ' ' };
  });
  const free = Math.min(...breaks.flatMap(({ sign, width }) => (sign === '\n' ? [] : width)), needed * 1.08 + 6);
  const runs = lines.flatMap((line, index): StyledRun[] => [
    { t: breaks[index - 1]?.sign ?? '' },
    // A line that begins with a foreign word would be taken for one that runs from the left.
    { t: line.fromRight && !startsFromRight(lineWords(line)) ? '\u200f' : '' },
    ...line.runs.map(({ t }) => ({ t, u: line.type.underline })),
  ]);
  return { text: richMarkup(runs), w: (needed + free) / 2 };
}
