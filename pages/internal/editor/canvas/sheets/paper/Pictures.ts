import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { photograph } from '../draw-here.ts';
import type { Pictured } from './paint-elements.ts';
import { short } from './TracedFonts.ts';

/** The pixels for each unit of a page. */
const sharpness = 2;

/** The pictures in a PDF that a page writes. An icon that stands in each row of a table is taken once. */
export class Pictures {
  readonly all: Record<string, PDFRef> = {};
  private readonly names = new Map<string, string>();

  constructor(
    private readonly document: PDFDocument,
    private readonly signal: AbortSignal | undefined,
  ) {}

  /** Takes a picture of an element, through a filter, and answers how it is painted. */
  async take({ element, bounds: { left, top, width, height }, cut }: Pictured, filter: string): Promise<string> {
    const { color, fontSize } = getComputedStyle(element);
    const key = [element.outerHTML, color, fontSize, width, height, filter].join(' ');
    const name = this.names.get(key) ?? `P${this.names.size}`;
    if (!this.names.has(key)) this.all[name] = await this.embed(element, filter);
    this.names.set(key, name);
    return `q ${cut ? `${cut} W n ` : ''}${[width, 0, 0, -height, left, top + height].map(short).join(' ')} cm /${name} Do Q`;
  }

  private async embed(element: HTMLElement, filter: string): Promise<PDFRef> {
    const picture = await photograph(element, this.signal);
    const { contentX: x, contentY: y, w0: width, h0: height } = picture.meta;
    const taken = await picture.toCanvas({ dpr: 1, scale: sharpness, crop: { x, y, width, height } });
    const canvas = Object.assign(document.createElement('canvas'), { width: taken.width, height: taken.height });
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    context.filter = filter;
    context.drawImage(taken, 0, 0);
    const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
    let isOpaque = true;
    for (let index = 3; index < data.length && isOpaque; index += 4) isOpaque = data[index] === 255;
    // A photograph would be ten times as large otherwise.
    const { ref } = isOpaque
      ? await this.document.embedJpg(canvas.toDataURL('image/jpeg', 0.9))
      : await this.document.embedPng(canvas.toDataURL());
    return ref;
  }
}
