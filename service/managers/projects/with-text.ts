import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { largestPage } from '#contract/records/PageRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { oneAtATime } from '../../base/one-at-a-time.ts';
import { Refusal } from '../../Refusal.ts';

const unpack = promisify(gunzip);
const inTurn = oneAtATime();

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
