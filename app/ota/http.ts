import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';

export function httpGet(url: string, timeoutMs: number): Promise<Buffer> {
  return request(url, timeoutMs, async (response) => Buffer.from(await response.arrayBuffer()));
}

/** The body of the first address that answers with something that `read` accepts; undefined when none does. */
export async function readFirst<Result>(
  urls: string[],
  timeoutMs: number,
  read: (body: Buffer) => Result,
  onFailure: (url: string, error: unknown) => void,
): Promise<Result | undefined> {
  for (const url of urls) {
    try {
      return read(await httpGet(url, timeoutMs));
    } catch (error) {
      onFailure(url, error);
    }
  }
  return undefined;
}

/** Tells the progress whenever its whole percent changes, and only where the length is known. A failure leaves no file. */
export async function download(
  url: string,
  dest: string,
  onProgress: (percent: number) => void,
  { timeoutMs = 30 * 60_000, largest = Number.POSITIVE_INFINITY } = {},
): Promise<string> {
  async function* counted(response: Response): AsyncGenerator<Uint8Array> {
    const length = Number(response.headers.get('content-length'));
    let [received, told] = [0, 0];
    for await (const piece of response.body as unknown as AsyncIterable<Uint8Array>) {
      received += piece.length;
      if (received > largest) throw new Error('download is larger than announced');
      const percent = length > 0 ? Math.min(100, Math.round((100 * received) / length)) : 0;
      if (percent !== told) onProgress(percent);
      told = percent;
      yield piece;
    }
  }
  try {
    await request(url, timeoutMs, (response) => pipeline(counted(response), createWriteStream(dest)));
    return dest;
  } catch (error) {
    await rm(dest, { force: true });
    throw error;
  }
}

/** The time counts for the whole transfer. */
async function request<Result>(url: string, timeoutMs: number, read: (response: Response) => Promise<Result>): Promise<Result> {
  const signal = AbortSignal.timeout(timeoutMs);
  try {
    const response = await fetch(url, { signal, cache: 'no-store' });
    if (response.status < 400) return await read(response);
    await response.body?.cancel();
    throw new Error(`HTTP ${response.status}`);
  } catch (error) {
    throw signal.aborted ? new Error('timed out') : error;
  }
}
