import { closeSync, existsSync, fstatSync, openSync, readSync } from 'node:fs';

const headerSize = 100;
const logHeader = 32;
const frameHeader = 24;

/**
 * The pages of an SQLite file as they are on the disk, together with the log beside it, and whether or not SQLite would open it.
 * Nothing is ever written.
 */
export class PageFile {
  /** The first page, when it is one. */
  readonly first: Buffer | undefined;
  readonly pageSize: number;
  /** What a page has room for. */
  readonly usable: number;
  readonly count: number;
  readonly #file;
  readonly #log;
  /** The position of the newest form of each page in the log. */
  readonly #logged = new Map<number, number>();

  /** `copy` is a backup: it tells the size of a page if the first one is lost. */
  constructor(path: string, copy?: PageFile) {
    this.#file = openSync(path, 'r');
    this.#log = existsSync(`${path}-wal`) ? openSync(`${path}-wal`, 'r') : undefined;
    const start = readFrom(this.#file, 0, headerSize);
    this.pageSize = this.#readLog() ?? (isHeader(start) ? sizeIn(start) : (copy?.pageSize ?? 4096));
    const first = this.read(1);
    this.first = isHeader(first) ? first : undefined;
    this.usable = this.first ? this.pageSize - (this.first[20] ?? 0) : (copy?.usable ?? this.pageSize);
    this.count = Math.max(Math.ceil(fstatSync(this.#file).size / this.pageSize), ...this.#logged.keys());
  }

  /** Undefined where the file ends before. */
  read(page: number): Buffer | undefined {
    const logged = this.#logged.get(page);
    if (logged !== undefined && this.#log !== undefined) return readFrom(this.#log, logged, this.pageSize);
    return readFrom(this.#file, (page - 1) * this.pageSize, this.pageSize);
  }

  close(): void {
    closeSync(this.#file);
    if (this.#log !== undefined) closeSync(this.#log);
  }

  /** Finds the frames up to the last whole transaction, as SQLite does after a crash. Answers the size of a page. */
  #readLog(): number | undefined {
    const log = this.#log;
    const header = log === undefined ? undefined : readFrom(log, 0, logHeader);
    if (log === undefined || !header || (header.readUInt32BE(0) & ~1) !== 0x377f0682) return undefined;
    const isBigEndian = (header.readUInt32BE(0) & 1) === 1;
    const pageSize = header.readUInt32BE(8);
    let sums = addUp(header.subarray(0, 24), [0, 0], isBigEndian);
    if (!isSum(header, 24, sums)) return undefined;
    let waiting: [page: number, position: number][] = [];
    for (let position = logHeader; ; position += frameHeader + pageSize) {
      const frame = readFrom(log, position, frameHeader + pageSize);
      if (!frame?.subarray(8, 16).equals(header.subarray(16, 24))) break;
      sums = addUp(frame.subarray(frameHeader), addUp(frame.subarray(0, 8), sums, isBigEndian), isBigEndian);
      if (!isSum(frame, 16, sums)) break;
      waiting.push([frame.readUInt32BE(0), position + frameHeader]);
      // Only the last frame of a transaction says how large the file is after it.
      if (frame.readUInt32BE(4) === 0) continue;
      for (const [page, at] of waiting) this.#logged.set(page, at);
      waiting = [];
    }
    return pageSize;
  }
}

function readFrom(file: number, position: number, length: number): Buffer | undefined {
  const bytes = Buffer.allocUnsafe(length);
  return readSync(file, bytes, 0, length, position) === length ? bytes : undefined;
}

const isHeader = (page: Buffer | undefined): page is Buffer => page?.toString('latin1', 0, 16) === 'SQLite format 3\0';

const sizeIn = (header: Buffer) => (header.readUInt16BE(16) === 1 ? 65_536 : header.readUInt16BE(16));

type Sums = [number, number];

function addUp(bytes: Buffer, [one, two]: Sums, isBigEndian: boolean): Sums {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let [first, second] = [one, two];
  for (let at = 0; at < bytes.length; at += 8) {
    first = (first + view.getUint32(at, !isBigEndian) + second) >>> 0;
    second = (second + view.getUint32(at + 4, !isBigEndian) + first) >>> 0;
  }
  return [first, second];
}

const isSum = (bytes: Buffer, at: number, [one, two]: Sums) => bytes.readUInt32BE(at) === one && bytes.readUInt32BE(at + 4) === two;
