import { isUtf8 } from 'node:buffer';
import type { PageFile } from './PageFile.ts';

export type ColumnValue = null | bigint | number | string | Buffer;

export interface StoredRow {
  /** Undefined in a tree that is ordered by its columns. */
  rowid?: bigint;
  /** A row from before a column was added lacks it. */
  values: ColumnValue[];
}

/** A table, or what belongs to one. */
export interface SchemaEntry {
  type: 'table' | 'index' | 'trigger' | 'view';
  name: string;
  root: number;
  sql: string | null;
}

/** The value of a page or row that cannot be read. */
export const unreadablePart = Symbol('gap');

const kinds = {
  2: { isRows: false, isLeaf: false },
  5: { isRows: true, isLeaf: false },
  10: { isRows: false, isLeaf: true },
  13: { isRows: true, isLeaf: true },
};

interface Node {
  isRows: boolean;
  isLeaf: boolean;
  page: Buffer;
  cells: number[];
  /** The page of what comes after all cells. */
  last: number;
}

/** Reads the trees of an SQLite file, of which some pages may hold anything. */
export class TreeReader {
  /** The pages that belong to a tree, or are free. */
  readonly known = new Set<number>([1]);

  constructor(readonly file: PageFile) {}

  /** All rows in their order, and a gap for each page between them that cannot be read. */
  *rows(root: number, isRows: boolean): Generator<StoredRow | typeof unreadablePart> {
    const node = root === 1 || !this.known.has(root) ? this.node(root) : undefined;
    this.known.add(root);
    if (!node || node.isRows !== isRows) return yield unreadablePart;
    for (const cell of node.cells) {
      if (!node.isLeaf) yield* this.rows(node.page.readUInt32BE(cell), isRows);
      if (node.isLeaf || !isRows) yield this.#row(node, cell) ?? unreadablePart;
    }
    if (!node.isLeaf) yield* this.rows(node.last, isRows);
  }

  /** The rows of one page that no tree leads to any more; nothing when it holds none. */
  strayRows(number: number): { isRows: boolean; rows: StoredRow[] } | undefined {
    const node = this.node(number);
    if (!node || (node.isRows && !node.isLeaf)) return undefined;
    const rows = node.cells.map((cell) => this.#row(node, cell));
    return { isRows: node.isRows, rows: rows.filter((row) => row !== undefined) };
  }

  /** Nothing in free pages counts any more. */
  markFree(): void {
    const { file, known } = this;
    for (let trunk = file.first?.readUInt32BE(32) ?? 0; trunk > 0 && !known.has(trunk); ) {
      known.add(trunk);
      const page = file.read(trunk);
      const count = page?.readUInt32BE(4) ?? 0;
      if (!page || count > file.usable / 4 - 2) return;
      for (let index = 0; index < count; index++) known.add(page.readUInt32BE(8 + 4 * index));
      trunk = page.readUInt32BE(0);
    }
  }

  /** Undefined for what is no page of a tree. */
  node(number: number): Node | undefined {
    const page = number > 0 && number <= this.file.count ? this.file.read(number) : undefined;
    if (!page) return undefined;
    const start = number === 1 ? 100 : 0;
    const kind = kinds[page[start] as keyof typeof kinds];
    if (!kind) return undefined;
    const list = start + (kind.isLeaf ? 8 : 12);
    const count = page.readUInt16BE(start + 3);
    const end = list + 2 * count;
    if (end > this.file.usable) return undefined;
    const cells = Array.from({ length: count }, (_, index) => page.readUInt16BE(list + 2 * index));
    if (cells.some((cell) => cell < end || cell > this.file.usable - 4)) return undefined;
    return { ...kind, page, cells, last: kind.isLeaf ? 0 : page.readUInt32BE(start + 8) };
  }

  #row({ isRows, isLeaf, page }: Node, cell: number): StoredRow | undefined {
    try {
      const reader = new Reader(page, isLeaf ? cell : cell + 4);
      const size = Number(reader.varint());
      const rowid = isRows ? reader.varint() : undefined;
      const payload = this.#payload(page, reader.at, size, isRows);
      const values = payload && readRecord(payload);
      return values && { ...(rowid !== undefined && { rowid }), values };
    } catch (error) {
      // A length that leads out of the page.
      if (error instanceof RangeError) return undefined;
      throw error;
    }
  }

  /** What does not fit into the page goes on in a chain of others. */
  #payload(page: Buffer, at: number, size: number, isRows: boolean): Buffer | undefined {
    const { usable, count } = this.file;
    if (size > count * usable) return undefined;
    const most = isRows ? usable - 35 : Math.floor(((usable - 12) * 64) / 255) - 23;
    if (size <= most) return at + size <= usable ? page.subarray(at, at + size) : undefined;
    const least = Math.floor(((usable - 12) * 32) / 255) - 23;
    const fitting = least + ((size - least) % (usable - 4));
    const local = fitting <= most ? fitting : least;
    const parts = [page.subarray(at, at + local)];
    let next = page.readUInt32BE(at + local);
    for (let rest = size - local; rest > 0; rest -= usable - 4) {
      // A page that has another use was given away since.
      const more = next > 0 && !this.known.has(next) ? this.file.read(next) : undefined;
      if (!more) return undefined;
      this.known.add(next);
      parts.push(more.subarray(4, 4 + Math.min(rest, usable - 4)));
      next = more.readUInt32BE(0);
      // The chain must end with the text: one that was overwritten hardly does.
      if (rest <= usable - 4 ? next !== 0 : next === 0 || next > count) return undefined;
    }
    return Buffer.concat(parts);
  }
}

/** What the file holds. Undefined unless all of it can be read. */
export function readSchema(reader: TreeReader): SchemaEntry[] | undefined {
  const entries: SchemaEntry[] = [];
  for (const row of reader.rows(1, true)) {
    if (row === unreadablePart) return undefined;
    const [type, name, , root, sql] = row.values;
    entries.push({ type, name, root: Number(root), sql } as SchemaEntry);
  }
  return entries.length > 0 ? entries : undefined;
}

class Reader {
  constructor(
    readonly bytes: Buffer,
    public at: number,
  ) {}

  varint(): bigint {
    let value = 0n;
    for (let count = 1; count < 9; count++) {
      const byte = this.bytes.readUInt8(this.at++);
      value = (value << 7n) | BigInt(byte & 0x7f);
      if (byte < 0x80) return value;
    }
    return BigInt.asIntN(64, (value << 8n) | BigInt(this.bytes.readUInt8(this.at++)));
  }
}

const integerSizes = [0, 1, 2, 3, 4, 6, 8];

/** Undefined unless the bytes are exactly one record. */
function readRecord(bytes: Buffer): ColumnValue[] | undefined {
  const header = new Reader(bytes, 0);
  const end = Number(header.varint());
  const types: number[] = [];
  while (header.at < end) types.push(Number(header.varint()));
  if (header.at !== end) return undefined;
  const values: ColumnValue[] = [];
  let at = end;
  for (const type of types) {
    const size = type >= 12 ? (type - 12) >> 1 : type === 7 ? 8 : (integerSizes[type] ?? 0);
    const content = bytes.subarray(at, at + size);
    if (content.length < size || type === 10 || type === 11) return undefined;
    if (type >= 12) {
      // No text of the service has zeros, but a page that was never written has nothing else.
      if (type % 2 === 1 && (!isUtf8(content) || content.includes(0))) return undefined;
      values.push(type % 2 === 1 ? content.toString() : content);
    } else if (type === 7) values.push(content.readDoubleBE());
    else if (type === 0) values.push(null);
    else if (type >= 8) values.push(BigInt(type - 8));
    else values.push(size === 8 ? content.readBigInt64BE() : BigInt(content.readIntBE(0, size)));
    at += size;
  }
  return at === bytes.length ? values : undefined;
}
