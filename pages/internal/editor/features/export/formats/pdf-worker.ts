import { PageSizes, PDFDocument, PDFHexString, PDFName, type PDFPage, rgb } from '@cantoo/pdf-lib';
import type { PageArea } from '#contract/main/sheets.ts';
import type { ExportLinkTarget } from '../links.ts';
import { type Dimensions, fitInto } from './fit.ts';
import type { Paper } from './pdf.ts';

/** A document, and what comes into it. */
export interface PDFOrder {
  readonly title: string;
  /** Stands on a page before all others. */
  readonly heading?: string | undefined;
  /** Without it each page has its own size. */
  readonly paper?: Paper | undefined;
  /** In their order. Files without a size come with all their pages. */
  readonly sheets: readonly (PrintedPage | Uint8Array<ArrayBuffer>)[];
  /** The links can be seen. */
  readonly showHighlights?: boolean | undefined;
}

export interface PrintedPage extends Dimensions {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly scale?: number | undefined;
  readonly links?: readonly { readonly box: PageArea; readonly target: ExportLinkTarget }[];
}

/** The position of a printed page in the document, in points: its upper left corner, from the lower left one. */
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

// Nobody outside hears of a promise that fails in a worker.
addEventListener('message', ({ data }: MessageEvent<PDFOrder>) => void bind(data).catch(reportError));

async function bind({ title, heading, paper, sheets, showHighlights = false }: PDFOrder): Promise<void> {
  const document = await PDFDocument.create();
  if (heading) document.addPage(PageSizes.Letter).drawText(heading, { x: 170, y: PageSizes.Letter[1] - 350 - 22, size: 30 });
  const placed = new Map<PrintedPage, Placed>();
  for (const sheet of sheets) {
    if (sheet instanceof Uint8Array) await placeWhole(document, sheet, paper);
    else placed.set(sheet, await place(document, sheet, paper));
  }
  const all = [...placed.values()];
  for (const [{ links = [] }, { sheet, left, top, scale }] of placed) {
    for (const { box, target } of links) {
      const [width, height] = [box.width * scale, box.height * scale];
      const [x, y] = [left + box.x * scale, top - box.y * scale - height];
      const link = { Type: 'Annot', Subtype: 'Link', Rect: [x, y, x + width, y + height], Border: [0, 0, 0], ...aimOf(target, all) };
      sheet.node.addAnnot(document.context.register(document.context.obj(link)));
      if (showHighlights)
        sheet.drawRectangle({ x, y, width, height, color: highlight, opacity: 0.15, borderColor: highlight, borderWidth: 1 });
    }
  }
  document.setTitle(title);
  document.setCreator('Quazel');
  document.setProducer('Quazel');
  const bytes = new Uint8Array(await document.save());
  postMessage(bytes, { transfer: [bytes.buffer] });
}

async function place(document: PDFDocument, page: PrintedPage, paper?: Paper): Promise<Placed> {
  const { sheet: size, left, top, scale, width, height } = layOnSheet(page, paper);
  const sheet = document.addPage(size);
  const printed = (await PDFDocument.load(page.bytes)).getPage(0);
  const edge = printed.getHeight();
  const points = pointsPerUnit * (page.scale ?? 1);
  const shown = { left: 0, top: edge, right: page.width * points, bottom: edge - page.height * points };
  sheet.drawPage(await document.embedPage(printed, shown), { x: left, y: top - height, width, height });
  return { sheet, left, top, scale };
}

async function placeWhole(document: PDFDocument, bytes: Uint8Array, paper?: Paper): Promise<void> {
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
