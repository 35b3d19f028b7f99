import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import { largestPage, type OpenPageRecord } from '#contract/records/PageRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { oneAtATime } from '../../base/one-at-a-time.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { longestPlain } from '../../store/Pages.ts';

const unpack = promisify(gunzip);
const pack = promisify(gzip);
const inTurn = oneAtATime();

/** The number of characters from which on a text is sent compressed. To compress a shorter one takes longer than to send it. */
const long = 2 ** 20;
/** The same of a text that is stored, which takes room for years. */
const longToKeep = 2 ** 10;

interface Sent {
  readonly data: string;
  readonly compressedData?: string | undefined;
}

/**
 * Does something with the text of a page. What comes compressed may be a thousand times as large: of that, one is in memory at a time, and
 * `workPacked` takes one that is very long as it is.
 */
export async function withText<Result>(
  { user }: Caller,
  { data, compressedData }: Sent,
  work: (text: string) => Result | Promise<Result>,
  workPacked?: (compressedData: string) => Promise<Result>,
): Promise<Result> {
  if (!compressedData) return work(data);
  return inTurn(async () => {
    const text = await expand(compressedData, workPacked && longestPlain);
    return text === undefined && workPacked ? workPacked(compressedData) : work(text ?? '');
  }, user.username);
}

/** The page with its text as it is. */
export async function unpacked<Page extends Sent>(page: Page): Promise<Page> {
  const { compressedData } = page;
  return compressedData ? { ...page, data: (await expand(compressedData)) ?? '', compressedData: undefined } : page;
}

/** Nothing for a text that is longer than `longest`, in bytes. */
async function expand(compressedData: string, longest?: number): Promise<string | undefined> {
  try {
    return String(await unpack(Buffer.from(compressedData, 'base64'), { maxOutputLength: longest ?? largestPage, chunkSize: 2 ** 18 }));
  } catch (error) {
    const isTooLarge = (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE';
    if (isTooLarge && longest) return undefined;
    throw new Refusal(isTooLarge ? 'This page is too large for the service.' : 'This page is damaged.');
  }
}

/** A text to keep: a page becomes a fortieth of itself. Packed as for sending, it would take half as much room again, or twice as much. */
export const packedToKeep = (text: string): Promise<Required<Sent>> => packed(text, longToKeep, 6);

/** A long text as `compressedData`, which is a small part of it, and any other as `data`. */
async function packed(text: string, least = long, level = 1): Promise<Required<Sent>> {
  if (text.length < least) return { data: text, compressedData: '' };
  return { data: '', compressedData: (await pack(text, { level })).toString('base64') };
}

/** On its way as JSON it would take all memory of a server, which is there for others, too. */
const refuseOldWindow = async () => {
  throw new Refusal('This page is too large for a window that was opened long ago. Please load it again.');
};

/** A page as a window takes it. As JSON, a large one would take both of them seconds in which they answer nobody. */
export async function toSend(caller: Caller, page: OpenPageRecord | null, takesCompressed = false): Promise<OpenPageRecord | null> {
  if (!page) return null;
  const { compressedData, ...plain } = page;
  if (!takesCompressed) return withText(caller, page, (data) => ({ ...plain, data }), publicAddress && refuseOldWindow);
  return compressedData ? page : { ...page, ...(await packed(page.data)) };
}
