import { concatTransformationMatrix, drawObject, PDFDocument, type PDFPage, popGraphicsState, pushGraphicsState } from '@cantoo/pdf-lib';
import type { CaptureResult } from '@zumer/snapdom';
import type { DrawnSheet, Sheet } from '#contract/main/sheets.ts';
import type { EditorController } from '../EditorController.ts';
import { photograph, showHere } from './draw-here.ts';

/** The points for each unit of a page, as where a browser prints it. */
const pointsPerUnit = 0.75;
/** The pixels of one picture. A larger page has several. */
const mostPixels = 16_000_000;
/** The pixels of a page: with these, the letters of a document of a hundred sheets are still sharp. */
const mostOnPage = 400_000_000;

/** A PDF that a visitor's browser makes. None prints into a file by itself, so its pages are pictures. */
export const printHere = (editor: EditorController, sheet: Sheet, scale: number, signal?: AbortSignal): Promise<DrawnSheet> =>
  showHere(editor, sheet, async (stage) => {
    const document = await PDFDocument.create();
    do {
      signal?.throwIfAborted();
      const picture = await photograph(stage.element);
      const { w0, h0 } = picture.meta;
      await fill(document.addPage([w0 * pointsPerUnit, h0 * pointsPerUnit]), picture, scale);
    } while (sheet.isOnPages && stage.turnPages());
    return new Uint8Array(await document.save());
  });

/** Lays the picture onto the page in parts, one below the other. */
async function fill(page: PDFPage, picture: CaptureResult, wanted: number): Promise<void> {
  const { contentX: x, contentY: y, w0: width, h0: height } = picture.meta;
  const scale = Math.min(wanted, Math.sqrt(mostOnPage / (width * height)));
  const most = Math.max(1, Math.floor(mostPixels / (width * scale * scale)));
  for (let top = 0; top < height; top += most) {
    const part = Math.min(most, height - top);
    const crop = { x, y: y + top, width, height: part };
    const image = await embed(page, await picture.toCanvas({ crop, scale, dpr: 1, backgroundColor: '#ffffff' }));
    const [across, up, bottom] = [width * pointsPerUnit, part * pointsPerUnit, (height - top - part) * pointsPerUnit] as const;
    const place = concatTransformationMatrix(across, 0, 0, up, 0, bottom);
    page.pushOperators(pushGraphicsState(), place, drawObject(image), popGraphicsState());
  }
}

/** The browser packs the pixels itself: to read a PNG picture and pack that again would take ten times as long. */
async function embed(page: PDFPage, canvas: HTMLCanvasElement) {
  const { width: Width, height: Height } = canvas;
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, Width, Height).data ?? new Uint8ClampedArray();
  const colors = new Uint8Array(Width * Height * 3);
  for (let from = 0, to = 0; from < pixels.length; from += 4, to += 3) {
    colors[to] = pixels[from] as number;
    colors[to + 1] = pixels[from + 1] as number;
    colors[to + 2] = pixels[from + 2] as number;
  }
  const packed = new Response(new Blob([colors]).stream().pipeThrough(new CompressionStream('deflate')));
  const { context } = page.doc;
  const about = { Type: 'XObject', Subtype: 'Image', Width, Height, ColorSpace: 'DeviceRGB', BitsPerComponent: 8, Filter: 'FlateDecode' };
  return page.node.newXObject('Image', context.register(context.stream(new Uint8Array(await packed.arrayBuffer()), about)));
}
