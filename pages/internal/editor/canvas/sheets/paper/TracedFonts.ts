import { type PDFContext, type PDFDict, type PDFDocument, PDFName, type PDFRef } from '@cantoo/pdf-lib';
import { contours } from 'd3-contour';
import type { PaintedBox } from '#contract/paint-object.ts';
import { simplifyLine } from '#contract/powerups/strategy-shapes.ts';

/** The pixels of the height in which a letter is traced. */
const em = 96;
const room = em / 2;
/** The units of a letter on paper. */
const units = 1000;
const scale = units / em;
/** A font of a PDF that needs no table has no more letters. */
const mostLetters = 255;

/** A line of text in one font. */
export interface TextLine {
  readonly text: string;
  readonly bounds: PaintedBox;
  readonly size: number;
  /** What comes in CSS before the size of a font, and after it. */
  readonly style: string;
  readonly family: string;
  /** Where it ends with an ellipsis, if it does. */
  readonly end?: number | undefined;
  /** It is as wide as its letters are, and ends where its bounds do. */
  readonly isAtEnd?: boolean;
}

interface Letter {
  readonly font: TracedFont;
  readonly code: number;
  /** In units. */
  readonly width: number;
}

interface TracedFont {
  readonly name: string;
  readonly letters: ({ readonly text: string } & TracedLetter)[];
}

interface TracedLetter {
  readonly width: number;
  /** Left, foot, right and top. */
  readonly edges: readonly [number, number, number, number];
  readonly drawing: string;
}

interface Face {
  readonly css: string;
  /** How much of the height of a line is above its foot. */
  readonly above: number;
  readonly letters: Map<string, Letter>;
  font: TracedFont | undefined;
}

/**
 * The letters of a PDF that a page writes by itself. No page can read the fonts of its machine, but it can draw them: each letter is traced
 * once, whatever its font and script, and stands in the PDF as text that can be searched and copied.
 */
export class TracedFonts {
  private readonly faces = new Map<string, Face>();
  private readonly fonts: TracedFont[] = [];
  private readonly pictures = new Map<string, string>();
  private readonly canvas = document.createElement('canvas');
  private readonly context = this.canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;

  /** Clear letters paint nothing: they lie over a picture of the words. */
  constructor(private readonly areClear = false) {}

  /** The operators that write a line, and its foot. */
  write({ text, bounds, size, style, family, end, isAtEnd = false }: TextLine): { readonly operators: string; readonly foot: number } {
    const face = this.faceOf(`${style} ${em}px ${family}`);
    const foot = bounds.top + bounds.height * face.above;
    const lengthOf = (letters: readonly Letter[]) => (letters.reduce((sum, { width }) => sum + width, 0) * size) / units;
    let letters = clustersOf(text).map((cluster) => this.letterOf(face, cluster));
    // Pairs of letters stand closer, and justified ones farther apart.
    const spacing = letters.length > 0 && !isAtEnd ? (bounds.width - lengthOf(letters)) / letters.length : 0;
    const left = isAtEnd ? bounds.left + bounds.width - lengthOf(letters) : bounds.left;
    if (end !== undefined && bounds.left + bounds.width > end + 0.5) {
      const dots = this.letterOf(face, '…');
      let free = end - bounds.left - lengthOf([dots]);
      const kept = letters.filter((letter) => {
        free -= lengthOf([letter]) + spacing;
        return free >= 0;
      });
      letters = [...kept, dots];
    }
    const parts = [`BT 1 0 0 -1 ${short(left)} ${short(foot)} Tm ${short(spacing)} Tc`];
    for (let index = 0; index < letters.length; ) {
      const { font } = letters[index] as Letter;
      let codes = '';
      for (; letters[index]?.font === font; index++) codes += (letters[index] as Letter).code.toString(16).padStart(2, '0');
      parts.push(`/${font.name} ${short(size)} Tf <${codes}> Tj`);
    }
    return { operators: `${parts.join(' ')} ET`, foot };
  }

  /** Puts them into a document, and answers them by their names. */
  async embed(document: PDFDocument): Promise<Record<string, PDFRef>> {
    const { context } = document;
    const pictures: Record<string, PDFRef> = {};
    for (const [address, name] of this.pictures) pictures[name] = (await document.embedPng(address)).ref;
    const resources = context.register(context.obj({ XObject: pictures }));
    return Object.fromEntries(this.fonts.map((font) => [font.name, context.register(fontObject(context, font, resources))]));
  }

  private faceOf(css: string): Face {
    const known = this.faces.get(css);
    if (known) return known;
    this.context.font = css;
    const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = this.context.measureText('x');
    const face = { css, above: above / (above + below), letters: new Map<string, Letter>(), font: undefined };
    this.faces.set(css, face);
    return face;
  }

  private letterOf(face: Face, text: string): Letter {
    const known = face.letters.get(text);
    if (known) return known;
    if (!face.font || face.font.letters.length === mostLetters) {
      face.font = { name: `${this.areClear ? 'C' : 'F'}${this.fonts.length}`, letters: [] };
      this.fonts.push(face.font);
    }
    const { font } = face;
    const traced = this.trace(face, text);
    font.letters.push({ text: asSeen(text), ...traced });
    const letter = { font, code: font.letters.length, width: traced.width };
    face.letters.set(text, letter);
    return letter;
  }

  private trace({ css }: Face, text: string): TracedLetter {
    const { canvas, context } = this;
    context.font = css;
    const advance = context.measureText(text).width;
    const width = Math.round(advance * scale);
    // Readers leave out a letter that takes no room.
    const box = [0, -0.2 * units, width, 0.8 * units] as const;
    if (this.areClear || !text.trim()) return { width, edges: box, drawing: `${width} 0 ${box.join(' ')} d1` };
    // A new size clears the canvas, and forgets the font.
    Object.assign(canvas, { width: Math.ceil(advance) + 2 * room, height: 2 * em + room });
    context.font = css;
    const foot = em + room;
    context.fillText(text, room, foot);
    const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
    // Fonts may also have them in one colour, as letters.
    if (isPicture.test(text) && data.some((value, index) => value > 0 && index % 4 < 3)) {
      const address = canvas.toDataURL();
      const name = this.pictures.get(address) ?? `E${this.pictures.size}`;
      this.pictures.set(address, name);
      const [wide, high, left, low] = [canvas.width, canvas.height, -room, foot - canvas.height].map((length) =>
        Math.round(length * scale),
      ) as [number, number, number, number];
      const edges = [left, low, left + wide, low + high] as const;
      return { width, edges, drawing: `${width} 0 d0 q ${wide} 0 0 ${high} ${left} ${low} cm /${name} Do Q` };
    }
    const ink = Array.from({ length: data.length / 4 }, (_, index) => data[4 * index + 3] as number);
    const { coordinates } = contours().size([canvas.width, canvas.height]).contour(ink, 128);
    const rings = coordinates.flat().map((ring) => {
      const points = ring.map(([x = 0, y = 0]) => ({ x: Math.round((x - room) * scale), y: Math.round((foot - y) * scale) }));
      // It ends where it begins: a line between the two would be none.
      const half = points.length >> 1;
      return [points.slice(0, half + 1), points.slice(half)].flatMap((part) =>
        simplifyLine(part, 1.2).map((index) => part[index] as (typeof part)[number]),
      );
    });
    const [across, up] = [rings.flat().map(({ x }) => x), rings.flat().map(({ y }) => y)];
    const edges = [Math.min(0, ...across), Math.min(0, ...up), Math.max(0, ...across), Math.max(0, ...up)] as const;
    const outlines = rings.map((ring) => `${ring.map(({ x, y }, index) => `${x} ${y} ${index === 0 ? 'm' : 'l'}`).join(' ')} h`);
    return { width, edges, drawing: `${width} 0 ${edges.join(' ')} d1 ${outlines.join(' ')} f*` };
  }
}

/** Letters that stand for themselves are traced one by one. In other scripts they join, so that a word is one drawing, or a line from the right. */
function clustersOf(text: string): string[] {
  if (isPlain.test(text)) return Array.from(segmenter.segment(text), ({ segment }) => segment);
  return isFromRight.test(text) ? [text] : text.split(/(?<=\s)|(?=\s)/);
}
const fromRight = '[\\p{Script=Hebrew}\\p{Script=Arabic}\\p{Script=Syriac}\\p{Script=Thaana}\\p{Script=Nko}\\p{Script=Adlam}]';
const isFromRight = new RegExp(fromRight, 'u');

/** The letters as one sees them from the left, in which order readers of a PDF expect them. */
const asSeen = (text: string) => text.replace(runsFromRight, (run) => [...run].reverse().join(''));
const runsFromRight = new RegExp(`${fromRight}(?:[\\s\\p{P}\\p{M}]*${fromRight})*`, 'gu');
const segmenter = new Intl.Segmenter();
const isPlain =
  /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Common}\p{Script=Inherited}]*$/u;
const isPicture = /\p{Emoji_Presentation}|\uFE0F/u;

/**
 * Some readers tell from the width of an `m` how large the letters of such a font are, and so which of them stand in one line. Without one they
 * take the first, which may be a whole line in Arabic.
 */
const usualWidth = 600;

function fontObject(context: PDFContext, { letters }: TracedFont, resources: PDFRef): PDFDict {
  const names = letters.map((_, index) => `g${index + 1}`);
  const drawings = [`${usualWidth} 0 0 0 0 0 d1`, ...letters.map(({ drawing }) => drawing)].map((drawing, index) => [
    names[index - 1] ?? 'm',
    context.register(context.flateStream(drawing)),
  ]);
  const codes = letters.map(
    ({ text }, index) => `<${hex(index + 1, 2)}> <${Array.from({ length: text.length }, (_, at) => hex(text.charCodeAt(at), 4)).join('')}>`,
  );
  const blocks = Array.from({ length: Math.ceil(codes.length / 100) }, (_, index) => codes.slice(100 * index, 100 * index + 100));
  const table = `/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CMapName /Letters def /CMapType 2 def
1 begincodespacerange <00> <ff> endcodespacerange
${blocks.map((block) => `${block.length} beginbfchar\n${block.join('\n')}\nendbfchar`).join('\n')}
endcmap CMapName currentdict /CMap defineresource pop end end`;
  const font = context.obj({
    Type: 'Font',
    Subtype: 'Type3',
    FontBBox: [0, 1, 2, 3].map((side) => (side < 2 ? Math.min : Math.max)(...letters.map(({ edges }) => edges[side] as number))),
    FontMatrix: [1 / units, 0, 0, 1 / units, 0, 0],
    CharProcs: Object.fromEntries(drawings),
    FirstChar: 0,
    LastChar: letters.length,
    Widths: [usualWidth, ...letters.map(({ width }) => width)],
    ToUnicode: context.register(context.flateStream(table)),
    Resources: resources,
  });
  font.set(PDFName.of('Encoding'), context.obj({ Type: 'Encoding', Differences: [0, 'm', ...names] }));
  return font;
}

const hex = (value: number, digits: number) => value.toString(16).padStart(digits, '0');

/** A length as a PDF has it. */
export const short = (length: number): string => String(Math.round(length * 100) / 100);
