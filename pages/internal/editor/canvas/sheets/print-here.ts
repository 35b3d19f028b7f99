import { concatTransformationMatrix, drawObject, PDFDocument, type PDFPage, popGraphicsState, pushGraphicsState } from '@cantoo/pdf-lib';
import type { CanvasCrop, CaptureResult } from '@zumer/snapdom';
import { otherWork } from '#common/utils/other-work.ts';
import { Workers } from '#common/utils/Workers.ts';
import type { DrawnSheet, Sheet } from '#contract/main/sheets.ts';
import type { EditorController } from '../EditorController.ts';
import { photograph, showHere } from './draw-here.ts';
import { PaperWriter, pointsPerUnit } from './paper/PaperWriter.ts';
import type { SheetStage } from './SheetStage.ts';

/** The pixels of one picture. A larger page has several. */
const mostPixels = 16_000_000;
const widest = 8000;
/** The pixels of a page: with these, the letters of a document of a hundred sheets are still sharp. */
const mostOnPage = 400_000_000;
/** The components of one picture: the browser reads it at once, and the window waits for that. */
const mostInPicture = 800;
/** For shadows, in page units. */
const room = 200;
const look = { dpr: 1, backgroundColor: '#ffffff' };
/** Other browsers may show the fonts and pictures in a picture late, which `toCanvas()` waits for. */
const drawsFromOne = navigator.vendor === 'Google Inc.';

/**
 * A PDF that a visitor's browser makes, which prints into no file by itself: a picture of the page, under its words, which can be searched, and its
 * long texts and tables as text.
 */
export const printHere = (editor: EditorController, sheet: Sheet, scale: number, signal?: AbortSignal): Promise<DrawnSheet> =>
  showHere(editor, sheet, async (stage, layout) => {
    const document = await PDFDocument.create();
    const writer = new PaperWriter(document, signal);
    if (sheet.isOnPages) await writer.writePages(stage, layout);
    else {
      const written = stage.writable;
      for (const { style } of written) style.display = 'none';
      const page = await photographPage(document, stage, scale, signal);
      await writer.writeClear(page, stage.element);
      for (const { style } of written) style.display = '';
      for (const element of written) await writer.writeOver(page, stage.element, element);
    }
    await writer.finish();
    return new Uint8Array(await document.save());
  });

async function photographPage(document: PDFDocument, stage: SheetStage, scale: number, signal?: AbortSignal): Promise<PDFPage> {
  const packers: Packers = new Workers(openPacker, 2);
  try {
    const { offsetWidth: width, offsetHeight: height } = stage.element;
    const page = document.addPage([width * pointsPerUnit, height * pointsPerUnit]);
    await fill(page, stage.element, { scale, packers, signal });
    return page;
  } finally {
    packers.end();
  }
}

/** They pack the pixels of a part while the next is drawn, which takes as long. Each holds more than 100 MB. */
type Packers = Workers<Uint8ClampedArray, Uint8Array<ArrayBuffer>>;
const openPacker = () => new Worker(new URL('./pack-pixels-worker.ts', import.meta.url), { type: 'module' });

interface Filling {
  readonly scale: number;
  readonly packers: Packers;
  readonly signal: AbortSignal | undefined;
}

/** Lays the picture onto the page in parts, side by side and one below the other. */
async function fill(page: PDFPage, sheet: HTMLElement, { scale: wanted, packers, signal }: Filling): Promise<void> {
  const { offsetWidth: width, offsetHeight: height } = sheet;
  // Parts of whole pixels meet without a seam.
  const scale = Math.max(1, Math.floor(4 * Math.min(wanted, Math.sqrt(mostOnPage / (width * height))))) / 4;
  const stepFor = (pixels: number) => 4 * Math.max(1, Math.floor(pixels / scale / 4));
  const across = Math.min(width, stepFor(widest));
  const down = stepFor(mostPixels / (across * scale));
  const isInParts = across < width || down < height;
  const places = placesOn(sheet);
  const strips = Math.max(1, Math.ceil(places.length / mostInPicture));
  const strip = down * Math.ceil(height / down / strips);
  const parts: Promise<void>[] = [];
  let draw!: (crop: CanvasCrop) => HTMLCanvasElement | Promise<HTMLCanvasElement>;
  let [contentX, contentY] = [0, 0];
  for (let y = 0; y < height; y += down) {
    if (y % strip === 0) {
      const far = places.filter(({ top, bottom }) => bottom < y - room || top > y + strip + room);
      const picture = await photograph(sheet, signal, new Set(far.map(({ element }) => element)));
      ({ contentX, contentY } = picture.meta);
      draw = isInParts && drawsFromOne ? await partsOf(picture, scale) : (crop) => picture.toCanvas({ ...look, crop, scale });
    }
    for (let x = 0; x < width; x += across) {
      signal?.throwIfAborted();
      const size = { width: Math.min(across, width - x), height: Math.min(down, height - y) };
      await packers.whenFree();
      const canvas = await draw({ x: contentX + x, y: contentY + y, ...size });
      const [left, bottom, wide, high] = [x, height - y - size.height, size.width, size.height].map((length) => length * pointsPerUnit);
      const place = concatTransformationMatrix(wide as number, 0, 0, high as number, left as number, bottom as number);
      const lay = async () => {
        const image = await embed(page, canvas, packers);
        page.pushOperators(pushGraphicsState(), place, drawObject(image), popGraphicsState());
      };
      const laid = lay();
      // Should one fail, the next that waits for its turn says so.
      laid.catch(() => {});
      parts.push(laid);
      await otherWork();
    }
  }
  await Promise.all(parts);
}

/** The components of a sheet, with all that they show. */
function placesOn(sheet: Element): { readonly element: Element; readonly top: number; readonly bottom: number }[] {
  const corner = sheet.getBoundingClientRect().top;
  const components = [...sheet.querySelectorAll('.qzWFCompCls')].filter(({ parentElement }) => !parentElement?.closest('.qzWFCompCls'));
  return components.map((element) => {
    const boxes = [element, ...element.querySelectorAll('*')].map((each) => each.getBoundingClientRect());
    const [top, bottom] = [Math.min(...boxes.map((box) => box.top)), Math.max(...boxes.map((box) => box.bottom))];
    return { element, top: top - corner, bottom: bottom - corner };
  });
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
async function embed(page: PDFPage, canvas: HTMLCanvasElement, packers: Packers) {
  await otherWork();
  const { width: Width, height: Height } = canvas;
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, Width, Height).data ?? new Uint8ClampedArray();
  const packed = await packers.run(pixels, [pixels.buffer]);
  const { context } = page.doc;
  const about = { Type: 'XObject', Subtype: 'Image', Width, Height, ColorSpace: 'DeviceRGB', BitsPerComponent: 8, Filter: 'FlateDecode' };
  return page.node.newXObject('Image', context.register(context.stream(packed, about)));
}
