import { createReadStream, readFileSync, statSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { crc32, deflateRawSync } from 'node:zlib';
import { largeNumbers, method, tooMany, zip64Marker, zipSignatures } from './zip-format.ts';

/** Larger files are pictures and films: they are stored, and read in pieces. */
const largestInMemory = 4 * 2 ** 20;
const pieceSize = 2 ** 20;

/** The bytes of a zip archive that holds all of `folder`, `without` some paths, under the one top-level folder `name`. */
export async function* zipFolder(folder: string, name: string, without?: ReadonlySet<string>): AsyncGenerator<Uint8Array> {
  let waiting: Uint8Array[] = [];
  let size = 0;
  for await (const part of archiveParts(packFolder(folder, name, without))) {
    waiting.push(part);
    size += part.length;
    // One write costs as much time as packing a small file.
    if (size < pieceSize) continue;
    yield Buffer.concat(waiting);
    waiting = [];
    size = 0;
  }
  yield Buffer.concat(waiting);
}

/** The bytes of a zip archive that holds just these files, in this order. */
export function zipContents(files: { path: string; content: Buffer }[]): AsyncGenerator<Uint8Array> {
  return archiveParts(files.map(({ path, content }) => ({ ...packContent(content), name: Buffer.from(path) })));
}

async function* packFolder(folder: string, name: string, without?: ReadonlySet<string>): AsyncGenerator<NamedFile> {
  for (const path of await listFolder(folder)) {
    if (without?.has(path)) continue;
    // The process goes on with its other work between two files.
    await setImmediate();
    yield { ...(await pack(folder, path)), name: Buffer.from(`${name}/${path.replaceAll(sep, '/')}`) };
  }
}

async function* archiveParts(files: Iterable<NamedFile> | AsyncIterable<NamedFile>): AsyncGenerator<Uint8Array> {
  const directory: Uint8Array[] = [];
  let position = 0;
  for await (const file of files) {
    const entry = { ...file, position };
    const header = fileHeader(entry);
    yield header;
    yield* entry.content;
    position += header.length + entry.packedSize;
    directory.push(directoryEntry(entry));
  }
  const list = Buffer.concat(directory);
  yield list;
  yield directoryEnd(directory.length, position, list.length);
}

interface PackedFile {
  isFolder?: boolean;
  method: number;
  checksum: number;
  size: number;
  packedSize: number;
  content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>;
}

type NamedFile = PackedFile & { name: Buffer };
type Entry = NamedFile & { position: number };

/** The paths in a folder; those of folders end with a separator and come before what they hold. The first is the folder itself. */
async function listFolder(folder: string): Promise<string[]> {
  const found = await readdir(folder, { recursive: true, withFileTypes: true });
  const own = found.filter((entry) => entry.isFile() || entry.isDirectory());
  const paths = own.map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1) + (entry.isDirectory() ? sep : ''));
  return ['', ...paths.sort()];
}

async function pack(folder: string, path: string): Promise<PackedFile> {
  const isFolder = path === '' || path.endsWith(sep);
  if (isFolder) return { isFolder, method: method.stored, checksum: 0, size: 0, packedSize: 0, content: [] };
  const file = join(folder, path);
  const { size } = statSync(file);
  if (size > largestInMemory) {
    return { method: method.stored, checksum: await checksumOf(file), size, packedSize: size, content: readPieces(file) };
  }
  return packContent(readFileSync(file));
}

function packContent(content: Buffer): PackedFile {
  const chunkSize = Math.max(1024, content.length); // One is enough, and small files need no more.
  const packed = isCompressed(content) ? content : deflateRawSync(content, { chunkSize });
  return {
    method: packed === content ? method.stored : method.deflated,
    checksum: crc32(content),
    size: content.length,
    packedSize: packed.length,
    content: [packed],
  };
}

async function checksumOf(file: string): Promise<number> {
  let checksum = 0;
  for await (const piece of readPieces(file)) checksum = crc32(piece, checksum);
  return checksum;
}

/** Opens the file only when its first piece is asked for. */
async function* readPieces(file: string): AsyncGenerator<Buffer> {
  yield* createReadStream(file, { highWaterMark: pieceSize });
}

/** Pictures hardly shrink: a few kilobytes from the middle tell. */
function isCompressed(content: Buffer): boolean {
  const sampleSize = 4096;
  if (content.length < 4 * sampleSize) return false;
  const middle = content.length >> 1;
  return deflateRawSync(content.subarray(middle, middle + sampleSize), { level: 1 }).length > 0.9 * sampleSize;
}

function fileHeader(entry: Entry): Buffer {
  const large = isLarge(entry) ? numbers([2, largeNumbers], [2, 16], [8, entry.size], [8, entry.packedSize]) : Buffer.alloc(0);
  return Buffer.concat([numbers([4, zipSignatures.file]), description(entry, large.length), entry.name, large]);
}

function directoryEntry(entry: Entry): Buffer {
  const large = isLarge(entry)
    ? numbers([2, largeNumbers], [2, 24], [8, entry.size], [8, entry.packedSize], [8, entry.position])
    : Buffer.alloc(0);
  const folderFlag = entry.isFolder ? 0x10 : 0;
  const place = numbers([2, 0], [2, 0], [2, 0], [4, folderFlag], [4, isLarge(entry) ? zip64Marker : entry.position]);
  return Buffer.concat([numbers([4, zipSignatures.directoryEntry], [2, 45]), description(entry, large.length), place, entry.name, large]);
}

const isLarge = (entry: Entry) => Math.max(entry.size, entry.packedSize, entry.position) >= zip64Marker;

/** The part that both headers of a file share. */
function description(entry: Entry, extraLength: number): Buffer {
  const namesAreUtf8 = 0x800;
  const firstDay = 0x21; // The same project always gives the same archive.
  return numbers(
    [2, isLarge(entry) ? 45 : 20],
    [2, namesAreUtf8],
    [2, entry.method],
    [2, 0],
    [2, firstDay],
    [4, entry.checksum],
    [4, isLarge(entry) ? zip64Marker : entry.packedSize],
    [4, isLarge(entry) ? zip64Marker : entry.size],
    [2, entry.name.length],
    [2, extraLength],
  );
}

function directoryEnd(count: number, position: number, size: number): Buffer {
  const [few, near, small] = [Math.min(count, tooMany), Math.min(position, zip64Marker), Math.min(size, zip64Marker)];
  const end = numbers([4, zipSignatures.end], [2, 0], [2, 0], [2, few], [2, few], [4, small], [4, near], [2, 0]);
  if (few < tooMany && near < zip64Marker) return end;
  const largeEnd = numbers(
    [4, zipSignatures.largeEnd],
    [8, 44],
    [2, 45],
    [2, 45],
    [4, 0],
    [4, 0],
    [8, count],
    [8, count],
    [8, size],
    [8, position],
  );
  return Buffer.concat([largeEnd, numbers([4, zipSignatures.largeEndLocator], [4, 0], [8, position + size], [4, 1]), end]);
}

/** Whole numbers one after another, each with its length in bytes, the lowest byte first. */
function numbers(...fields: [length: 2 | 4 | 8, value: number][]): Buffer {
  const bytes = Buffer.alloc(fields.reduce((total, [length]) => total + length, 0));
  let at = 0;
  for (const [length, value] of fields) {
    if (length === 8) bytes.writeBigUInt64LE(BigInt(value), at);
    else bytes.writeUIntLE(value, at, length);
    at += length;
  }
  return bytes;
}
