import type { WebFace } from '#contract/web-fonts.ts';

export interface SampleOrder {
  readonly family: string;
  /** The same as CSS names it. */
  readonly font: string;
  readonly faces: readonly WebFace[];
  /** How many pixels there are to a unit. */
  readonly scale: number;
}

/** The height of the letters; a line is twice as high. */
const size = 17;
/** A worker has fonts of its own. */
const { fonts } = globalThis as unknown as { fonts: FontFaceSet };

// Answers with the picture, or with nothing where the letters cannot be had.
addEventListener('message', async ({ data, ports: [port] }: MessageEvent<SampleOrder>) => {
  port?.postMessage(await draw(data).catch(() => undefined));
});

async function draw({ family, font: name, faces, scale }: SampleOrder): Promise<Blob> {
  for (const { url, ...descriptors } of faces) fonts.add(new FontFace(name.slice(1, -1), `url(${JSON.stringify(url)})`, descriptors));
  const font = `${size}px ${name}, sans-serif`;
  await fonts.load(font, family);
  const canvas = new OffscreenCanvas(1, 1);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.font = font;
  const { width, fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = context.measureText(family);
  // Swashes reach beyond the last letter.
  Object.assign(canvas, { width: Math.ceil((width + size / 2) * scale), height: Math.round(2 * size * scale) });
  context.scale(scale, scale);
  context.font = font;
  context.fillText(family, 0, Math.round(size + (above - below) / 2));
  return canvas.convertToBlob();
}
