// Nobody outside hears of a promise that fails in a worker.
addEventListener('message', ({ data }: MessageEvent<Uint8ClampedArray<ArrayBuffer>>) => void pack(data).catch(reportError));

/** Answers the colours of these pixels, without what shines through, as a PDF has them. */
async function pack(pixels: Uint8ClampedArray<ArrayBuffer>): Promise<void> {
  const { readable, writable } = new CompressionStream('deflate');
  const writer = writable.getWriter();
  // All at once: through a `Blob`, which hands on a little at a time, it would take almost twice as long.
  void writer.write(colorsOf(pixels));
  void writer.close();
  const bytes = new Uint8Array(await new Response(readable).arrayBuffer());
  postMessage(bytes, { transfer: [bytes.buffer] });
}

/** Takes four pixels at a time, which are three words without their fourth bytes. */
function colorsOf({ buffer, length }: Uint8ClampedArray<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const pixels = new Uint32Array(buffer);
  const colors = new Uint32Array(Math.ceil(pixels.length / 4) * 3);
  for (let from = 0, to = 0; from < pixels.length; from += 4, to += 3) {
    const second = pixels[from + 1] as number;
    const third = pixels[from + 2] as number;
    colors[to] = ((pixels[from] as number) & 0xff_ff_ff) | (second << 24);
    colors[to + 1] = ((second >>> 8) & 0xff_ff) | (third << 16);
    colors[to + 2] = ((third >>> 16) & 0xff) | ((pixels[from + 3] as number) << 8);
  }
  return new Uint8Array(colors.buffer, 0, (length / 4) * 3);
}
