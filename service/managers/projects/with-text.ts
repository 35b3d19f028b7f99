import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import { largestPage, type OpenPageRecord } from '#contract/records/PageRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { oneAtATime } from '../../base/one-at-a-time.ts';
import { Refusal } from '../../Refusal.ts';

const unpack = promisify(gunzip);
const pack = promisify(gzip);
const inTurn = oneAtATime();

/** In characters. A shorter text is sent sooner than compressed. */
const long = 2 ** 20;

interface Sent {
  readonly data: string;
  readonly compressedData?: string | undefined;
}

/** Does something with the text of a page. What comes compressed may be a thousand times as large: of that, one is in memory at a time. */
export async function withText<Result>(
  { user }: Caller,
  { data, compressedData }: Sent,
  work: (text: string) => Result | Promise<Result>,
): Promise<Result> {
  if (!compressedData) return work(data);
  return inTurn(async () => work(await expand(compressedData)), user.username);
}

async function expand(compressedData: string): Promise<string> {
  try {
    return String(await unpack(Buffer.from(compressedData, 'base64'), { maxOutputLength: largestPage, chunkSize: 2 ** 18 }));
  } catch (error) {
    const isTooLarge = (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE';
    throw new Refusal(isTooLarge ? 'This page is too large for the service.' : 'This page is damaged.');
  }
}

/** A large page for a window that `takesCompressed`: as JSON it would take both of them seconds, in which they answer nobody. */
export async function packed(page: OpenPageRecord | null, takesCompressed = false): Promise<OpenPageRecord | null> {
  if (!page || !takesCompressed || page.data.length < long) return page;
  return { ...page, data: '', compressedData: (await pack(page.data, { level: 1 })).toString('base64') };
}
