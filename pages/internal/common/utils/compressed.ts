/** UTF-8, gzip, Base64. */
export async function compress(text: string): Promise<string> {
  const bytes = await new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).arrayBuffer();
  return btoa(Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join(''));
}

export async function textOf({ data, compressedData }: { data?: string | null; compressedData?: string | null }): Promise<string> {
  if (data || !compressedData) return data ?? '';
  const bytes = Uint8Array.from(atob(compressedData), (letter) => letter.charCodeAt(0));
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).text();
}
