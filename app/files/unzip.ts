import { createWriteStream, writeFileSync } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setImmediate } from 'node:timers/promises';
import { crc32, createInflateRaw, inflateRawSync } from 'node:zlib';
import { ProjectFileError } from './ProjectFileError.ts';
import { readAt, readZipDirectory, type ZipEntry } from './zip-directory.ts';
import { method } from './zip-format.ts';

/** Larger files are unpacked in pieces. */
const largestInMemory = 4 * 2 ** 20;

/** Unpacks a zip archive into the folder `into` and answers its top-level names; undefined when the file is no archive. */
export async function unzip(path: string, into: string): Promise<string[] | undefined> {
  const archive = await open(path);
  try {
    const entries = await readZipDirectory(archive);
    if (!entries) return undefined;
    refuseUnsafe(entries, (await archive.stat()).size);
    await makeFolders(entries, into);
    const memory = Buffer.alloc(largestInMemory);
    for (const entry of entries) {
      if (entry.name.endsWith('/')) continue;
      // The process goes on with its other work between two files.
      await setImmediate();
      await unpack(archive, entry, join(into, entry.name), memory);
    }
    return [...new Set(entries.map((entry) => entry.name.split('/', 1).join()))];
  } catch (error) {
    throw isFaultOfArchive(error as Error) ? new ProjectFileError('damaged', { cause: error }) : error;
  } finally {
    await archive.close();
  }
}

/** Content that cannot be unpacked, and names that no disk takes. A stream that is stopped for its content reports only that it was stopped. */
const isFaultOfArchive = ({ code = '' }: NodeJS.ErrnoException) => /^(Z_|ERR_|ABORT_ERR|EEXIST|EISDIR|ENOTDIR|ENAMETOOLONG)/.test(code);

/** A project needs four; each level is a folder for every file beneath it. */
const deepest = 32;
/** Even an empty file takes a block of the disk, so an archive of millions of them counts as large too. */
const blockSize = 4096;
const alwaysAllowed = 512 * 2 ** 20;
const largestGrowth = 50;

function refuseUnsafe(entries: ZipEntry[], archiveSize: number): void {
  if (entries.some(({ name }) => !staysInside(name))) throw new ProjectFileError('unsafe');
  if (entries.some(({ name }) => name.split('/').length > deepest)) throw new ProjectFileError('oversized');
  const folders = foldersOf(entries);
  const size = entries.reduce((total, entry) => total + Math.max(entry.size, blockSize), folders.size * blockSize);
  if (size > Math.max(alwaysAllowed, largestGrowth * archiveSize)) throw new ProjectFileError('oversized');
}

/** The name leads to no place outside, on any system: backslashes, drive letters and streams are refused too. */
export function staysInside(name: string): boolean {
  const steps = name.replace(/\/$/, '').split('/');
  return !/[\\:\0]/.test(name) && steps.every((step) => step !== '' && step !== '.' && step !== '..');
}

/** The folders of the archive, with all that they lie in. */
function foldersOf(entries: ZipEntry[]): Set<string> {
  const folders = new Set<string>();
  for (const { name } of entries) {
    for (let end = name.lastIndexOf('/'); end > 0; end = name.lastIndexOf('/', end - 1)) {
      if (folders.has(name.slice(0, end))) break;
      folders.add(name.slice(0, end));
    }
  }
  return folders;
}

async function makeFolders(entries: ZipEntry[], into: string): Promise<void> {
  for (const folder of foldersOf(entries)) await mkdir(join(into, folder), { recursive: true });
}

async function unpack(archive: FileHandle, entry: ZipEntry, path: string, memory: Buffer): Promise<void> {
  if (entry.packedSize === 0 && entry.size > 0) throw new ProjectFileError('damaged');
  const header = readAt(archive, entry.position, 30);
  const start = entry.position + 30 + header.readUInt16LE(26) + header.readUInt16LE(28);
  if (Math.max(entry.size, entry.packedSize) > largestInMemory) return unpackInPieces(archive, entry, start, path);
  const packed = readAt(archive, start, entry.packedSize, memory);
  const content = entry.method === method.deflated ? inflate(packed, entry.size) : packed;
  if (content.length !== entry.size || crc32(content) !== entry.checksum) throw new ProjectFileError('damaged');
  writeFileSync(path, content, { flag: 'wx' });
}

/** Room for all of it at once spares putting it together. */
const inflate = (packed: Buffer, size: number) =>
  inflateRawSync(packed, { chunkSize: Math.max(size, 64), maxOutputLength: Math.max(size, 1) });

async function unpackInPieces(archive: FileHandle, entry: ZipEntry, start: number, path: string): Promise<void> {
  const end = start + entry.packedSize - 1;
  const packed = archive.createReadStream({ autoClose: false, start, end, highWaterMark: 2 ** 20 });
  const unpacked = entry.method === method.deflated ? createInflateRaw({ chunkSize: 2 ** 18 }) : new PassThrough();
  await pipeline(packed, unpacked, (pieces: AsyncIterable<Buffer>) => checked(pieces, entry), createWriteStream(path, { flags: 'wx' }));
}

/** Passes the content on, and fails where it is not what the archive lists. */
async function* checked(pieces: AsyncIterable<Buffer>, entry: ZipEntry): AsyncGenerator<Buffer> {
  let [size, checksum] = [0, 0];
  for await (const piece of pieces) {
    size += piece.length;
    if (size > entry.size) throw new ProjectFileError('damaged');
    checksum = crc32(piece, checksum);
    yield piece;
  }
  if (size !== entry.size || checksum !== entry.checksum) throw new ProjectFileError('damaged');
}
