/** UTF-8, gzip, Base64. */
export async function compress(text: string): Promise<string> {
  const bytes = await new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).arrayBuffer();
  return btoa(Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join(''));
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

const unpack = (data: string, format: CompressionFormat) =>
  new Response(new Blob([Uint8Array.fromBase64(data)]).stream().pipeThrough(new DecompressionStream(format))).text();
