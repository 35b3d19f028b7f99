import { gunzipSync } from 'node:zlib';
import { largestPage, type PageRecord } from '#contract/records/PageRecord.ts';

/** That of a very long page is packed. */
export type StoredText = Pick<PageRecord, 'data' | 'compressedData'>;

const start = '<component ';

/** A page in which something is looked for at once. */
export interface Searched {
  includes(word: string): boolean;
  /** The components that name one of the words, each up to where the next one begins. */
  partsWith(...words: string[]): string[];
}

/** Of a very long text only the bytes are in memory, as its letters would take twice as much. */
export function searched({ data, compressedData }: StoredText): Searched {
  if (!compressedData) {
    return {
      includes: (word) => data.includes(word),
      partsWith(...words) {
        const isNamed = (text: string) => words.some((word) => text.includes(word));
        return isNamed(data) ? data.split(/(?=<component\b)/).filter(isNamed) : [];
      },
    };
  }
  const bytes = unpackedNow(compressedData);
  return {
    includes: (word) => bytes.includes(word),
    partsWith(...words) {
      const parts: string[] = [];
      let places = words.map((word) => ({ word, at: word ? bytes.indexOf(word) : -1 }));
      while (true) {
        places = places.filter(({ at }) => at >= 0);
        if (places.length === 0) return parts;
        const first = Math.min(...places.map(({ at }) => at));
        const next = bytes.indexOf(start, first);
        const end = next < 0 ? bytes.length : next;
        parts.push(bytes.toString('utf8', Math.max(bytes.lastIndexOf(start, first), 0), end));
        places = places.map(({ word, at }) => ({ word, at: at < end ? bytes.indexOf(word, end) : at }));
      }
    },
  };
}

/** In one piece it is in memory once, and a packed text ends with its size. */
export function unpackedNow(compressedData: string): Buffer {
  const packed = Buffer.from(compressedData, 'base64');
  const size = Math.min(packed.readUInt32LE(packed.length - 4), largestPage);
  return gunzipSync(packed, { chunkSize: size + 64, maxOutputLength: largestPage });
}
