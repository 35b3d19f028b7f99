import { concatTransformationMatrix, drawObject, PDFDocument, type PDFPage, popGraphicsState, pushGraphicsState } from '@cantoo/pdf-lib';
import type { CanvasCrop, CaptureResult } from '@zumer/snapdom';
import { otherWork } from '#common/utils/other-work.ts';
import type { DrawnSheet, Sheet } from '#contract/main/sheets.ts';
import type { EditorController } from '../EditorController.ts';
import { photograph, showHere } from './draw-here.ts';

/** The points for each unit of a page, as where a browser prints it. */
const pointsPerUnit = 0.75;
/** The pixels of one picture. A larger page has several. */
const mostPixels = 16_000_000;
const widest = 8000;
/** The pixels of a page: with these, the letters of a document of a hundred sheets are still sharp. */
const mostOnPage = 400_000_000;
const look = { dpr: 1, backgroundColor: '#ffffff' };
/** Other browsers may show the fonts and pictures in a picture late, which `toCanvas()` waits for. */
const drawsFromOne = navigator.vendor === 'Google Inc.';

/** A PDF that a visitor's browser makes. None prints into a file by itself, so its pages are pictures. */
export const printHere = (editor: EditorController, sheet: Sheet, scale: number, signal?: AbortSignal): Promise<DrawnSheet> =>
  showHere(editor, sheet, async (stage) => {
    const document = await PDFDocument.create();
    do {
      signal?.throwIfAborted();
      const picture = await photograph(stage.element, signal);
      const { w0, h0 } = picture.meta;
      await fill(document.addPage([w0 * pointsPerUnit, h0 * pointsPerUnit]), picture, scale, signal);
    } while (sheet.isOnPages && stage.turnPages());
    return new Uint8Array(await document.save());
  });

/** Lays the picture onto the page in parts, side by side and one below the other. */
async function fill(page: PDFPage, picture: CaptureResult, wanted: number, signal?: AbortSignal): Promise<void> {
  const { contentX, contentY, w0: width, h0: height } = picture.meta;
  // Parts of whole pixels meet without a seam.
  const scale = Math.max(1, Math.floor(4 * Math.min(wanted, Math.sqrt(mostOnPage / (width * height))))) / 4;
  const stepFor = (pixels: number) => 4 * Math.max(1, Math.floor(pixels / scale / 4));
  const across = Math.min(width, stepFor(widest));
  const down = stepFor(mostPixels / (across * scale));
  const isInParts = across < width || down < height;
  const draw = isInParts && drawsFromOne ? await partsOf(picture, scale) : (crop: CanvasCrop) => picture.toCanvas({ ...look, crop, scale });
  for (let y = 0; y < height; y += down) {
    for (let x = 0; x < width; x += across) {
      signal?.throwIfAborted();
      const size = { width: Math.min(across, width - x), height: Math.min(down, height - y) };
      const image = await embed(page, await draw({ x: contentX + x, y: contentY + y, ...size }));
      const [left, bottom, wide, high] = [x, height - y - size.height, size.width, size.height].map((length) => length * pointsPerUnit);
      const place = concatTransformationMatrix(wide as number, 0, 0, high as number, left as number, bottom as number);
      page.pushOperators(pushGraphicsState(), place, drawObject(image), popGraphicsState());
    }
  }
}

/** Lays the picture out once, and draws any part of it. `toCanvas()` does both for each part, which on a large board takes most of the time. */
async function partsOf(picture: CaptureResult, scale: number): Promise<(part: CanvasCrop) => HTMLCanvasElement> {
  const [width, height] = [picture.meta.vbW * scale, picture.meta.vbH * scale];
  const whole = await picture.toImg({ width, height });
  // Its fonts come right after it.
  await otherWork();
  return (part) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: part.width * scale, height: part.height * scale });
    const context = canvas.getContext('2d');
    if (!context) throw new Error('This browser has no room for so large a picture');
    context.fillStyle = look.backgroundColor;
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(whole, -part.x * scale, -part.y * scale, width, height);
    return canvas;
  };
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
