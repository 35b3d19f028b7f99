import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { StringDecoder } from 'node:string_decoder';
import { promisify } from 'node:util';
import { createGunzip, createGzip, gzip } from 'node:zlib';
import { pageOutlineOf } from '#contract/page-outline.ts';
import { largestPage } from '#contract/records/PageRecord.ts';
import { Refusal } from '../../Refusal.ts';
import { unpackedNow } from '../../store/searched.ts';
import { openSqlite } from '../../store/sqlite.ts';
import { type Ballot, ballotReader, mayHoldBallots } from '../votes/ballots.ts';
import type { Mend } from '../votes/VoteGuard.ts';

// Very long pages are stored as windows send and take them. What has to be known of their texts is found here, beside the service, and piece
// by piece: with a single letter that is not Latin a text takes twice its size in memory, and as much again for each step on its way.

/** In characters: longer than any name that is looked for, so that none is lost where two pieces meet. */
const longestName = 1000;

export interface ReadPage {
  /** In bytes, unpacked. */
  readonly size: number;
  readonly ballots: readonly Ballot[];
  /** It has signs that no window can read. */
  readonly isBroken: boolean;
}

/** Refuses what is no page, or is too large. */
export async function readPackedPage(compressedData: string): Promise<ReadPage> {
  let [size, end, mayHold, isBroken] = [0, '', false, false];
  for await (const bytes of bytesOf(compressedData)) {
    size += bytes.length;
    isBroken ||= bytes.includes(0);
    const piece = bytes.toString('latin1');
    mayHold ||= mayHoldBallots(end + piece);
    end = piece.slice(-longestName);
  }
  if (!mayHold) return { size, ballots: [], isBroken };
  const { parser, ballots } = ballotReader();
  for await (const piece of textOf(compressedData)) parser.write(piece);
  parser.end();
  return { size, ballots, isBroken };
}

interface Wanted {
  readonly text: string;
  readonly words: readonly string[];
  readonly pattern: RegExp;
}

/** Those of the words that stand in the text, and what matches the pattern, each once. */
export async function namesInPackedPage({ text, words, pattern }: Wanted): Promise<string[]> {
  const found = new Set<string>();
  let end = '';
  for await (const next of textOf(text)) {
    const piece = end + next;
    for (const word of words) if (piece.includes(word)) found.add(word);
    for (const [name] of piece.matchAll(pattern)) found.add(name);
    end = next.slice(-longestName);
  }
  return [...found];
}

/** The same page with other words in some places, and without signs that no window can read. */
export async function mendPackedPage({ text, mends }: { readonly text: string; readonly mends: readonly Mend[] }): Promise<string> {
  const packing = createGzip({ level: 1 });
  const [packed] = await Promise.all([buffer(packing), pipeline(mended(textOf(text), mends), packing)]);
  return packed.toString('base64');
}

async function* mended(pieces: AsyncIterable<string>, mends: readonly Mend[]): AsyncGenerator<string> {
  const due = mends.toSorted(([one], [other]) => one - other);
  let [at, done] = [0, 0];
  for await (const piece of pieces) {
    let text = '';
    for (let [next] = due; next && next[0] < at + piece.length; [next] = due) {
      const [start, end, element] = next;
      text += piece.slice(Math.max(done - at, 0), start - at) + element;
      done = end;
      due.shift();
    }
    text += piece.slice(Math.max(done - at, 0));
    at += piece.length;
    yield text.replaceAll('\0', '\uFFFD');
  }
}

/** A page that was stored as it is, packed; null for one that is packed already, or gone. */
export async function packStoredPage({
  path,
  projectid,
  eid,
}: {
  readonly path: string;
  readonly projectid: string;
  readonly eid: string;
}) {
  const page = readBytes(path, projectid, eid);
  if (!page) return null;
  const packed = await promisify(gzip)(page.data, { level: 1 });
  return { size: page.data.length, updateDate: page.updateDate, compressedData: packed.toString('base64') };
}

/** Has the file open no longer than that takes: a service that ends or starts meanwhile needs it for itself. */
function readBytes(path: string, projectid: string, eid: string): { data: Uint8Array; updateDate: number } | undefined {
  const sqlite = openSqlite(path, { readOnly: true });
  try {
    const sql = "SELECT CAST(data AS BLOB) AS data, updateDate FROM pages WHERE projectid = ? AND eid = ? AND data <> ''";
    return sqlite.prepare(sql).get(projectid, eid) as { data: Uint8Array; updateDate: number } | undefined;
  } finally {
    sqlite.close();
  }
}

type View = Parameters<NonNullable<ReturnType<typeof pageOutlineOf>>['textWithin']>[0];

/** What `view` shows of the page; null for one that has to come as a whole. */
export async function partOfPackedPage({ text, view }: { readonly text: string; readonly view: View }): Promise<string | null> {
  // Tags and places are ASCII, and with one byte for each letter the text takes half as much.
  const part = pageOutlineOf(unpackedNow(text).toString('latin1'))?.textWithin(view);
  return part === undefined ? null : Buffer.from(part, 'latin1').toString();
}

async function* textOf(compressedData: string): AsyncGenerator<string> {
  const decoder = new StringDecoder();
  for await (const bytes of bytesOf(compressedData)) yield decoder.write(bytes);
  yield decoder.end();
}

/** The text as it was before it was packed. */
export async function* bytesOf(compressedData: string): AsyncGenerator<Buffer> {
  const unpacking = createGunzip({ chunkSize: 2 ** 18 });
  unpacking.end(Buffer.from(compressedData, 'base64'));
  let size = 0;
  try {
    for await (const bytes of unpacking) {
      size += bytes.length;
      if (size > largestPage) throw new Refusal('This page is too large for the service.');
      yield bytes;
    }
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal('This page is damaged.');
  }
}
