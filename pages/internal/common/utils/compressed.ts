import { giveWay, takeTurns } from './next-frame.ts';

/** How many characters are compressed at once, which takes less than a frame. */
const step = 2 ** 19;
/** How many bytes are unpacked at once: a page is up to fifty times as long as they are. */
const packedStep = 2 ** 14;

/** UTF-8, gzip, Base64. The user is answered while a long text is compressed. */
export async function compress(text: string): Promise<string> {
  const packed = encoded(text).pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(packed).arrayBuffer()).toBase64();
}

/** UTF-8. All of a long text at once would hold the window up. */
const encoded = (text: string): ReadableStream<Uint8Array<ArrayBuffer>> =>
  inTurns(text.length, step, (from, to) => text.slice(from, to)).pipeThrough(new TextEncoderStream());

/** Parts of something so long, between which the user is answered. */
function inTurns<Part>(length: number, size: number, part: (from: number, to: number) => Part): ReadableStream<Part> {
  let at = 0;
  return new ReadableStream<Part>({
    async pull(controller) {
      if (at > 0) await takeTurns();
      controller.enqueue(part(at, at + size));
      at += size;
      if (at >= length) controller.close();
    },
  });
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
  const bytes = Uint8Array.fromBase64(data);
  const packed = inTurns(bytes.length, packedStep, (from, to) => bytes.subarray(from, to));
  // A `Response` takes longer to put a long text together.
  const pieces: string[] = [];
  for await (const piece of packed.pipeThrough(new DecompressionStream(format)).pipeThrough(new TextDecoderStream())) pieces.push(piece);
  const text = pieces.join('');
  // To put a long one together takes as long as to look through it, which comes next.
  if (pieces.length > 1) await giveWay();
  return text;
}
