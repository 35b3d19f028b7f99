import { takeTurns } from './next-frame.ts';

/** How many characters are compressed at once, which takes less than a frame. */
const step = 2 ** 19;

/** UTF-8, gzip, Base64. The user is answered while a long text is compressed. */
export async function compress(text: string): Promise<string> {
  let at = 0;
  const pieces = new ReadableStream<string>({
    async pull(controller) {
      if (at > 0) await takeTurns();
      controller.enqueue(text.slice(at, at + step));
      at += step;
      if (at >= text.length) controller.close();
    },
  });
  const packed = pieces.pipeThrough(new TextEncoderStream()).pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(packed).arrayBuffer()).toBase64();
}

export async function decompressedText({
  data,
  compressedData,
}: {
  data?: string | null;
  compressedData?: string | null;
}): Promise<string> {
  return data || !compressedData ? (data ?? '') : unpack(compressedData, 'gzip');
}

/** UTF-8, deflate, Base64. */
export const decompressData = (data: string): Promise<string> => unpack(data, 'deflate');

async function unpack(data: string, format: CompressionFormat): Promise<string> {
  const packed = new Blob([Uint8Array.fromBase64(data)]).stream();
  // A `Response` takes longer to put a long text together.
  const pieces: string[] = [];
  for await (const piece of packed.pipeThrough(new DecompressionStream(format)).pipeThrough(new TextDecoderStream())) pieces.push(piece);
  return pieces.join('');
}
