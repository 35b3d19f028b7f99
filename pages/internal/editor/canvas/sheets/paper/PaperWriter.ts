import { drawObject, type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { otherWork } from '#common/utils/other-work.ts';
import type { SheetLayout } from '#contract/main/sheets.ts';
import type { SheetStage } from '../SheetStage.ts';
import { boxPath } from './boxes.ts';
import { wordsOn } from './clear-words.ts';
import { cutPages, type PageStretch, type RepeatedHead } from './cut-pages.ts';
import { makeElements } from './own-marks.ts';
import { Pictures } from './Pictures.ts';
import { ElementPainter, type Painted } from './paint-elements.ts';
import { short, TracedFonts } from './TracedFonts.ts';

/** The points for each unit of a page, as where a browser prints it. */
export const pointsPerUnit = 0.75;
/** In units. */
const margin = 32;

type Size = Pick<SheetLayout, 'width' | 'height'>;

/**
 * Writes elements into a PDF as a browser would print them, for one that prints into no file: words as text, lines as lines. Only what is no box
 * with words is a picture. Call `finish()` at last.
 */
export class PaperWriter {
  private readonly fonts = new TracedFonts();
  private readonly clearFonts = new TracedFonts(true);
  private readonly shares = new Set<number>();
  private readonly pictures: Pictures;
  /** All pages share them. */
  private readonly resources;

  constructor(
    private readonly document: PDFDocument,
    private readonly signal: AbortSignal | undefined,
  ) {
    this.pictures = new Pictures(document, signal);
    this.resources = document.context.register(document.context.obj({}));
  }

  /** Writes what takes many pages. */
  async writePages(stage: SheetStage, layout: Size): Promise<void> {
    for (let size: Size | undefined = layout; size; size = stage.turnPages()) {
      const { manyPages: paper } = stage;
      const { top, left, height } = paper.getBoundingClientRect();
      const painted = await this.paint(paper, { top, left });
      const whole = painted.filter(({ isWhole }) => isWhole);
      for (const stretch of cutPages(height, size.height, whole, headsIn(paper, top))) this.addPage(stretch, painted, size);
      await otherWork();
    }
  }

  /** Writes an element over what a page has already, at its place on the sheet. */
  async writeOver(page: PDFPage, sheet: Element, element: Element): Promise<void> {
    this.lay(page, operatorsOf(await this.paint(element, sheet.getBoundingClientRect())));
  }

  /** Lays the words of a sheet over the picture of it that a page has, unseen: they can be searched and copied. */
  async writeClear(page: PDFPage, sheet: Element): Promise<void> {
    this.lay(page, await wordsOn(sheet, this.clearFonts, this.signal));
  }

  private lay(page: PDFPage, operators: string): void {
    const { context } = this.document;
    const box = [0, 0, page.getWidth(), page.getHeight()];
    const content = `${pointsPerUnit} 0 0 ${-pointsPerUnit} 0 ${short(page.getHeight())} cm\n${operators}`;
    const form = context.flateStream(content, { Type: 'XObject', Subtype: 'Form', BBox: box, Resources: this.resources });
    page.pushOperators(drawObject(page.node.newXObject('Form', context.register(form))));
  }

  async finish(): Promise<void> {
    const { context } = this.document;
    const shares = Array.from(this.shares, (alpha) => [`A${alpha}`, { Type: 'ExtGState', ca: alpha / 255 }]);
    const Font = { ...(await this.fonts.embed(this.document)), ...(await this.clearFonts.embed(this.document)) };
    const all = { Font, XObject: this.pictures.all, ExtGState: Object.fromEntries(shares) };
    context.assign(this.resources, context.obj(all));
  }

  private async paint(element: Element, corner: Pick<DOMRect, 'left' | 'top'>): Promise<Painted[]> {
    this.signal?.throwIfAborted();
    makeElements(element);
    const { painted, pictured } = new ElementPainter(element, corner, this.fonts, this.shares);
    const { filter } = getComputedStyle(element);
    for (const each of pictured) each.painted.operators = await this.pictures.take(each, filter);
    return painted.sort((one, other) => one.level - other.level);
  }

  private addPage({ top, bottom, head }: PageStretch, painted: readonly Painted[], { width, height }: Size): void {
    const { document, resources } = this;
    const { context } = document;
    const [wide, high] = [width + 2 * margin, height + 2 * margin].map((length) => length * pointsPerUnit) as [number, number];
    const show = (from: number, to: number, at: number) => {
      const room = boxPath({ left: -margin, top: at, width: width + 2 * margin, height: to - from });
      const shown = painted.filter((each) => each.top < to && each.bottom > from);
      return `q ${room} W n 1 0 0 1 0 ${short(at - from)} cm\n${operatorsOf(shown)}\nQ`;
    };
    const start = `${pointsPerUnit} 0 0 ${-pointsPerUnit} ${margin * pointsPerUnit} ${short(high - margin * pointsPerUnit)} cm`;
    const above = head ? show(head.top, head.bottom, 0) : '';
    const content = [start, above, show(top, bottom, head ? head.bottom - head.top : 0)].join('\n');
    const page = document.addPage([wide, high]);
    page.node.set(PDFName.of('Contents'), context.register(context.flateStream(content)));
    page.node.set(PDFName.of('Resources'), resources);
  }
}

/** Says in which colour something is painted only where that is another one than before. */
function operatorsOf(painted: readonly Painted[]): string {
  let ink = '';
  const parts = painted.flatMap((each) => {
    if (!each.operators) return [];
    const isSame = each.ink === ink;
    ink = each.ink;
    return isSame ? each.operators : [each.ink, each.operators];
  });
  return parts.join('\n');
}

/** The browser repeats them on each page. */
function headsIn(paper: Element, corner: number): RepeatedHead[] {
  const heads = [...paper.querySelectorAll('thead')].filter((head) => getComputedStyle(head).display === 'table-header-group');
  return heads.map((head) => {
    const [{ top, bottom }, table] = [head.getBoundingClientRect(), (head.parentElement as Element).getBoundingClientRect()];
    return { top: top - corner, bottom: bottom - corner, end: table.bottom - corner };
  });
}
