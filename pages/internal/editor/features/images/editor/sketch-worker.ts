import { contextOf, Sketcher } from './Sketcher.ts';

export interface SketchOrder {
  readonly picture: ImageBitmap;
  readonly greyscale: boolean;
  /** How far the picture becomes a drawing, from 0 to 1. */
  readonly sketchiness: number;
}

// Answers with the texts of its progress, and then with the drawing.
addEventListener('message', ({ data: { picture, greyscale, sketchiness } }: MessageEvent<SketchOrder>) => {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  contextOf(canvas).drawImage(picture, 0, 0);
  const sketcher = new Sketcher((_value, text) => postMessage(text));
  Object.assign(sketcher, { edgeAmount: 1 + 5 * sketchiness, strokeAlpha: 0.06 + 0.24 * sketchiness });
  sketcher.transformCanvas(canvas, greyscale);
  const drawing = canvas.transferToImageBitmap();
  postMessage(drawing, { transfer: [drawing] });
});
