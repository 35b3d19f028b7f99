import { gunzipSync } from 'node:zlib';
import { largestPage, type PageRecord } from '#contract/records/PageRecord.ts';

type StoredText = Pick<PageRecord, 'data' | 'compressedData'>;

const start = '<component ';

/** A page in which something is looked for at once. */
export interface Searched {
  includes(word: string): boolean;
  /** The components that name it, each up to where the next one begins. */
  partsWith(word: string): string[];
}

/** Of a very long text only the bytes are in memory, as its letters would take twice as much. */
export function searched({ data, compressedData }: StoredText): Searched {
  if (!compressedData) {
    const partsWith = (word: string) => (data.includes(word) ? data.split(/(?=<component\b)/).filter((part) => part.includes(word)) : []);
    return { includes: (word) => data.includes(word), partsWith };
  }
  const bytes = unpackedNow(compressedData);
  return {
    includes: (word) => bytes.includes(word),
    partsWith(word) {
      const parts: string[] = [];
      for (let at = bytes.indexOf(word); word && at >= 0; ) {
        const next = bytes.indexOf(start, at);
        const end = next < 0 ? bytes.length : next;
        parts.push(bytes.toString('utf8', Math.max(bytes.lastIndexOf(start, at), 0), end));
        at = bytes.indexOf(word, end);
      }
      return parts;
    },
  };
}

/** In one piece it is in memory once, and a packed text ends with its size. */
export function unpackedNow(compressedData: string): Buffer {
  const packed = Buffer.from(compressedData, 'base64');
  const size = Math.min(packed.readUInt32LE(packed.length - 4), largestPage);
  return gunzipSync(packed, { chunkSize: size + 64, maxOutputLength: largestPage });
}
