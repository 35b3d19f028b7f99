import { readSync } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { ProjectFileError } from './ProjectFileError.ts';
import { largeNumbers, tooMany, zip64Marker, zipSignatures } from './zip-format.ts';

export interface ZipEntry {
  /** Ends with a slash for a folder. */
  name: string;
  method: number;
  checksum: number;
  packedSize: number;
  size: number;
  /** The position in the archive at which the header of the file starts. */
  position: number;
}

/** What a zip archive lists at its end; undefined when the file is no archive. */
export async function readZipDirectory(file: FileHandle): Promise<ZipEntry[] | undefined> {
  const { size } = await file.stat();
  const tail = readAt(file, Math.max(0, size - endLength - longestComment), Math.min(size, endLength + longestComment));
  const end = findEnd(tail);
  if (end === undefined) return undefined;
  const { count, length, position } = directoryPlace(file, tail, end);
  if (position + length > size) throw new ProjectFileError('damaged');
  return parseEntries(readAt(file, position, length), count);
}

/** Fails when the file ends before. Memory that is used again saves most of the time. */
export function readAt(file: FileHandle, position: number, length: number, memory: Buffer = Buffer.alloc(length)): Buffer {
  const bytes = memory.subarray(0, length);
  if (readSync(file.fd, bytes, 0, length, position) < length) throw new ProjectFileError('damaged');
  return bytes;
}

const endLength = 22;
const longestComment = 0xffff;

/** The end record is followed by a comment that reaches exactly to the end of the file. */
function findEnd(tail: Buffer): number | undefined {
  for (let at = tail.length - endLength; at >= 0; at--) {
    if (tail.readUInt32LE(at) === zipSignatures.end && at + endLength + tail.readUInt16LE(at + 20) === tail.length) return at;
  }
  return undefined;
}

function directoryPlace(file: FileHandle, tail: Buffer, end: number): { count: number; length: number; position: number } {
  const [count, length, position] = [tail.readUInt16LE(end + 10), tail.readUInt32LE(end + 12), tail.readUInt32LE(end + 16)];
  const locator = end - 20;
  const isLarge = count === tooMany || length === zip64Marker || position === zip64Marker;
  if (!isLarge || locator < 0 || tail.readUInt32LE(locator) !== zipSignatures.largeEndLocator) return { count, length, position };
  const large = readAt(file, Number(tail.readBigUInt64LE(locator + 8)), 56);
  if (large.readUInt32LE(0) !== zipSignatures.largeEnd) throw new ProjectFileError('damaged');
  const [largeCount, largeLength, largePosition] = [32, 40, 48].map((at) => Number(large.readBigUInt64LE(at)));
  return { count: largeCount ?? 0, length: largeLength ?? 0, position: largePosition ?? 0 };
}

function parseEntries(directory: Buffer, count: number): ZipEntry[] {
  const entries: ZipEntry[] = [];
  try {
    for (let at = 0; entries.length < count; ) {
      if (directory.readUInt32LE(at) !== zipSignatures.directoryEntry) throw new ProjectFileError('damaged');
      const [nameLength, extraLength, commentLength] = [28, 30, 32].map((offset) => directory.readUInt16LE(at + offset)) as [
        number,
        number,
        number,
      ];
      const extraAt = at + 46 + nameLength;
      const next = extraAt + extraLength + commentLength;
      if (next > directory.length) throw new ProjectFileError('damaged');
      entries.push({
        name: directory.toString('utf8', at + 46, extraAt),
        method: directory.readUInt16LE(at + 10),
        checksum: directory.readUInt32LE(at + 16),
        ...largeSizes(directory.subarray(extraAt, extraAt + extraLength), {
          size: directory.readUInt32LE(at + 24),
          packedSize: directory.readUInt32LE(at + 20),
          position: directory.readUInt32LE(at + 42),
        }),
      });
      at = next;
    }
  } catch (error) {
    throw error instanceof RangeError ? new ProjectFileError('damaged', { cause: error }) : error;
  }
  return entries;
}

type Sizes = Pick<ZipEntry, 'size' | 'packedSize' | 'position'>;

/** The record of large numbers holds only those that did not fit, in this order. */
function largeSizes(extra: Buffer, sizes: Sizes): Sizes {
  for (let at = 0; at + 4 <= extra.length; at += 4 + extra.readUInt16LE(at + 2)) {
    if (extra.readUInt16LE(at) !== largeNumbers) continue;
    let value = at + 4;
    for (const key of ['size', 'packedSize', 'position'] as const) {
      if (sizes[key] !== zip64Marker) continue;
      sizes[key] = Number(extra.readBigUInt64LE(value));
      value += 8;
    }
    return sizes;
  }
  return sizes;
}
