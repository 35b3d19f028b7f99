import { PDFDocument } from '@cantoo/pdf-lib';
import type { DesignElement, DesignPage, PaperSize } from '#contract/powerups/design.ts';
import { type MadeSvg, makeSvg, raster, scaledPageSize } from './file-maker.ts';

/** A millimetre in points. */
const point = 72 / 25.4;
/** What the browser prints of a pixel, in points. */
const pixel = 0.75;
/** The pixels for each unit of the page, where the browser cannot print into a file and the page becomes a picture. */
const pictureScale = 2;

/** A page, and how large it is printed. */
export interface Printed {
  readonly page: DesignPage;
  readonly paper: PaperSize;
}

interface Given {
  readonly pages: readonly Printed[];
  readonly title: string;
  /** Makes a PDF of an SVG that is so many pixels large, with its texts as text. */
  readonly print?: ((svg: string, width: number, height: number) => Promise<Uint8Array>) | undefined;
}

/** Makes a PDF whose pages are as large as they are to be printed. Texts stay texts, and shapes stay shapes. */
export async function makePdf({ pages, title, print }: Given): Promise<{ file: Blob; missing: MadeSvg['missing'] }> {
  const document = await PDFDocument.create();
  const missing = new Set<string>();
  for (const page of pages) for (const address of await addPage(document, page, print)) missing.add(address);
  document.setTitle(title);
  document.setCreator('Quazel');
  document.setProducer('Quazel');
  return { file: new Blob([await document.save()], { type: 'application/pdf' }), missing: [...missing] };
}

/** Answers the pictures that it lacks. */
async function addPage(document: PDFDocument, { page, paper }: Printed, print: Given['print']): Promise<MadeSvg['missing']> {
  const [width, height] = [paper.width * point, paper.height * point];
  const box = { x: 0, y: 0, width, height };
  const sheet = document.addPage([width, height]);
  const { w, h } = scaledPageSize(page, print ? 1 : pictureScale);
  const { svg, missing } = await makeSvg({ ...page, els: page.els.flatMap(withWords) }, { scale: w / page.w });
  if (!print) sheet.drawImage(await document.embedJpg(await (await raster(svg, w, h, 'image/jpeg')).arrayBuffer()), box);
  else {
    const drawn = (await PDFDocument.load(await print(svg, w, h))).getPage(0);
    const top = drawn.getHeight();
    sheet.drawPage(await document.embedPage(drawn, { left: 0, top, right: w * pixel, bottom: top - h * pixel }), box);
  }
  return missing;
}

/** The browser prints what has a shadow as a picture: the same words lie on it as a text. */
function withWords(element: DesignElement): DesignElement[] {
  const { shadow, ...plain } = element;
  const isSolid = element.op === undefined || element.op === 1;
  return shadow && element.type === 'text' && isSolid ? [element, { ...plain, id: `${element.id}-words` } as DesignElement] : [element];
}
