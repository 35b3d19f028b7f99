import { encode } from 'modern-gif';

/** One frame of a GIF, with colours of its own. */
export interface GifFrame {
  readonly width: number;
  readonly height: number;
  readonly delay: number;
  readonly data: Uint8ClampedArray<ArrayBuffer>;
}

const extension = 0x21;
const graphicControl = 0xf9;
/** A table of 256 colours follows. */
const ownColors = 0x87;
const [headSize, tableSize, controlSize, descriptorSize] = [13, 768, 8, 10];

addEventListener('message', async ({ data: { width, height, delay, data } }: MessageEvent<GifFrame>) => {
  const gif = new Uint8Array(await encode({ width, height, frames: [{ data, delay }], format: 'arrayBuffer' }));
  // The frame of a picture of its own takes its colours along.
  let at = headSize + tableSize;
  while (gif[at] === extension && gif[at + 1] !== graphicControl) at = endOfBlocks(gif, at + 2);
  const colors = gif.subarray(headSize, headSize + tableSize);
  const [control, descriptor] = [at + controlSize, at + controlSize + descriptorSize];
  gif[descriptor - 1] = ownColors;
  postMessage(new Blob([gif.subarray(at, control), gif.subarray(control, descriptor), colors, gif.subarray(descriptor, -1)]));
});

function endOfBlocks(gif: Uint8Array, from: number): number {
  let at = from;
  while (gif[at]) at += 1 + (gif[at] as number);
  return at + 1;
}
