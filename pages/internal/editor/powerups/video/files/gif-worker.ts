import { encode } from 'modern-gif';
import type { ChangedPart } from './changed-part.ts';

/** One frame of a GIF, with colours of its own. */
export interface GifFrame extends ChangedPart {
  readonly delay: number;
}

const extension = 0x21;
const graphicControl = 0xf9;
/** A table of 256 colours follows. */
const ownColors = 0x87;
/** The next frame is drawn over this one. */
const staysBeneath = 1 << 2;
const isTransparent = 1;
const [headSize, tableSize, controlSize, descriptorSize] = [13, 768, 8, 10];

// Nobody outside hears of a promise that fails in a worker.
addEventListener('message', ({ data }: MessageEvent<GifFrame>) => void write(data).catch(reportError));

async function write({ left, top, width, height, delay, data }: GifFrame): Promise<void> {
  const gif = new Uint8Array(await encode({ width, height, frames: [{ data, delay }], format: 'arrayBuffer' }));
  // The frame of a picture of its own takes its colours along.
  let at = headSize + tableSize;
  while (gif[at] === extension && gif[at + 1] !== graphicControl) at = endOfBlocks(gif, at + 2);
  const colors = gif.subarray(headSize, headSize + tableSize);
  const [control, descriptor] = [at + controlSize, at + controlSize + descriptorSize];
  gif[descriptor - 1] = ownColors;
  const flags = gif[at + 3] ?? 0;
  gif[at + 3] = (flags & isTransparent) | staysBeneath;
  for (const [index, byte] of [left & 255, left >> 8, top & 255, top >> 8].entries()) gif[control + 1 + index] = byte;
  postMessage(new Blob([gif.subarray(at, control), gif.subarray(control, descriptor), colors, gif.subarray(descriptor, -1)]));
}

function endOfBlocks(gif: Uint8Array, from: number): number {
  let at = from;
  while (gif[at]) at += 1 + (gif[at] as number);
  return at + 1;
}
