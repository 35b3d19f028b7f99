import { takeTurns } from './next-frame.ts';

/** How many characters are compressed at once, which takes less than a frame. */
const step = 2 ** 19;
/** How many bytes are unpacked at once: a page is up to fifty times as long as they are. */
const packedStep = 2 ** 14;

/** The number of characters from which on a text is remembered. */
const long = 2 ** 20;
/** The long texts that came or went last: a page that is saved is kept as a revision too, and one that is looked at may be restored. */
let recent: readonly { readonly text: string; readonly packed: string }[] = [];

/** UTF-8, gzip, Base64. The user is answered while a long text is compressed. */
export async function compress(text: string): Promise<string> {
  const known = recent.find((each) => each.text === text);
  if (known) return known.packed;
  const compressed = encoded(text).pipeThrough(new CompressionStream('gzip'));
  const packed = new Uint8Array(await new Response(compressed).arrayBuffer()).toBase64();
  remember(text, packed);
  return packed;
}

function remember(text: string, packed: string): void {
  if (text.length >= long) recent = [{ text, packed }, ...recent].slice(0, 2);
}

/** UTF-8. All of a long text at once would hold the window up. */
export const encoded = (text: string): ReadableStream<Uint8Array<ArrayBuffer>> =>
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
  if (data || !compressedData) return data ?? '';
  const known = recent.find(({ packed }) => packed === compressedData);
  if (known) return known.text;
  const text = await unpack(compressedData, 'gzip');
  remember(text, compressedData);
  return text;
}

/** UTF-8, deflate, Base64. */
export const decompressData = (data: string): Promise<string> => unpack(data, 'deflate');

async function unpack(data: string, format: CompressionFormat): Promise<string> {
  const bytes = Uint8Array.fromBase64(data);
  const packed = inTurns(bytes.length, packedStep, (from, to) => bytes.subarray(from, to));
  // A `Response` takes longer to put a long text together.
  const pieces: string[] = [];
  for await (const piece of packed.pipeThrough(new DecompressionStream(format)).pipeThrough(new TextDecoderStream())) pieces.push(piece);
  return pieces.join('');
}
