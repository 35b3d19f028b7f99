import { PageSizes, PDFDocument, PDFHexString, PDFName, type PDFPage, rgb } from '@cantoo/pdf-lib';
import type { DrawnPage, Job } from '../Job.ts';
import { type ExportLinkTarget, linksOf } from '../links.ts';
import { tellPlayedOnly } from '../missing.ts';
import { type Dimensions, fitInto } from './fit.ts';

export interface Paper {
  readonly size: 'A4' | 'A3' | 'Letter' | 'Legal';
  readonly orientation: 'portrait' | 'landscape';
}

/** The position of a drawn page in the document, in points: its upper left corner, from the lower left one. */
interface Placed {
  readonly sheet: PDFPage;
  readonly left: number;
  readonly top: number;
  readonly scale: number;
}

/** Readers refuse a larger page. */
const largest = { width: 14_400, height: 14_400 };
const paperMargin = 28;
/** The points in each unit of a page that the browser has printed. */
const pointsPerUnit = 0.75;
const highlight = rgb(0.1, 0.45, 0.95);

/** A page unit is a point, unless the pages are fitted to paper. That of a local project begins with a title page. */
export async function writePDF(job: Job): Promise<Blob> {
  const document = await PDFDocument.create();
  const title = job.editor.projectObj?.drawingType === 'mindcove' ? 'Mindcove project' : 'UI wireframe project';
  if (qz_main.FILEMODE) document.addPage(PageSizes.Letter).drawText(title, { x: 170, y: PageSizes.Letter[1] - 350 - 22, size: 30 });
  for (const drawn of await job.draw('pdf')) {
    await place(document, drawn, job.options.paper);
    await placeWhole(document, drawn, job.options.paper);
  }
  return finish(document, job);
}

/** Exports a PDF whose links work as in the prototype: they lead to a page of the same document, or to the web. */
export async function exportInteractivePDF(job: Job): Promise<Blob> {
  const { editor, options } = job;
  const document = await PDFDocument.create();
  const pages = await job.draw('pdf');
  tellPlayedOnly(job.pages);
  const placed: Placed[] = [];
  for (const drawn of pages) placed.push(await place(document, drawn));
  for (const [index, drawn] of pages.entries()) {
    const { sheet, left, top, scale } = placed[index] as Placed;
    for (const { box, target } of linksOf(editor, drawn, pages)) {
      const [width, height] = [box.width * scale, box.height * scale];
      const [x, y] = [left + box.x * scale, top - box.y * scale - height];
      const link = { Type: 'Annot', Subtype: 'Link', Rect: [x, y, x + width, y + height], Border: [0, 0, 0], ...aimOf(target, placed) };
      sheet.node.addAnnot(document.context.register(document.context.obj(link)));
      if (options.showHighlights)
        sheet.drawRectangle({ x, y, width, height, color: highlight, opacity: 0.15, borderColor: highlight, borderWidth: 1 });
    }
  }
  for (const drawn of pages) await placeWhole(document, drawn);
  return finish(document, job);
}

async function place(document: PDFDocument, drawn: DrawnPage, paper?: Paper): Promise<Placed> {
  const { sheet: size, left, top, scale, width, height } = layOnSheet(drawn, paper);
  const sheet = document.addPage(size);
  const printed = (await PDFDocument.load(drawn.bytes)).getPage(0);
  const edge = printed.getHeight();
  const points = pointsPerUnit * (drawn.scale ?? 1);
  const shown = { left: 0, top: edge, right: drawn.width * points, bottom: edge - drawn.height * points };
  sheet.drawPage(await document.embedPage(printed, shown), { x: left, y: top - height, width, height });
  return { sheet, left, top, scale };
}

/** What shows only in part on a page follows it. */
async function placeWhole(document: PDFDocument, { whole }: DrawnPage, paper?: Paper): Promise<void> {
  for (const bytes of whole.flatMap((each) => [each.bytes, ...(each.more ?? [])])) {
    const source = await PDFDocument.load(bytes);
    // Its links would lead from where they were printed.
    for (const { node } of source.getPages()) node.delete(PDFName.of('Annots'));
    for (const page of await document.copyPages(source, source.getPageIndices())) {
      const size = { width: page.getWidth() / pointsPerUnit, height: page.getHeight() / pointsPerUnit };
      const { sheet, left, top, height, scale } = layOnSheet(size, paper);
      page.scaleContent(scale / pointsPerUnit, scale / pointsPerUnit);
      page.setMediaBox(-left, height - top, ...sheet);
      document.addPage(page);
    }
  }
}

/** The size of a page for something of this size, and where that lies on it. */
function layOnSheet(drawn: Dimensions, paper?: Paper): Omit<Placed, 'sheet'> & Dimensions & { readonly sheet: [number, number] } {
  const own = fitInto(drawn, largest);
  const [shorter, longer] = PageSizes[paper?.size ?? 'A4'];
  const onPaper: [number, number] = paper?.orientation === 'landscape' ? [longer, shorter] : [shorter, longer];
  const sheet: [number, number] = paper ? onPaper : [own.width, own.height];
  const margin = paper ? paperMargin : 0;
  const { width, height, scale } = fitInto(drawn, { width: sheet[0] - 2 * margin, height: sheet[1] - 2 * margin });
  return { sheet, left: (sheet[0] - width) / 2, top: sheet[1] - margin, scale, width, height };
}

function aimOf(target: ExportLinkTarget, placed: readonly Placed[]) {
  // In this form no bracket in the address can end the text.
  if ('url' in target) return { A: { S: 'URI', URI: PDFHexString.of(new TextEncoder().encode(target.url).toHex()) } };
  const { sheet, left, top, scale } = placed[target.index] as Placed;
  return { Dest: [sheet.ref, 'XYZ', left + target.x * scale, top - target.y * scale, null] };
}

async function finish(document: PDFDocument, { title }: Job): Promise<Blob> {
  document.setTitle(title);
  document.setCreator('Quazel');
  document.setProducer('Quazel');
  return new Blob([await document.save()], { type: 'application/pdf' });
}
