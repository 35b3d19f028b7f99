import { createHash } from 'node:crypto';
import { createReadStream, type ReadStream, rmSync } from 'node:fs';
import { text } from 'node:stream/consumers';
import { fetchIntoFile } from '../../base/fetch-outside.ts';
import { publicAddress } from '../../base/origins.ts';
import { examine } from '../../base/requests.ts';
import { readAhead } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { Allowance } from '../../store/Allowance.ts';

/** In bytes. */
const largest = 25 * 2 ** 20;
/** In bytes: what may lie on the disk, half of what uploads leave there to edits. The smallest file takes a block of it. */
const [mostKept, block] = [512 * 2 ** 20, 4096];

interface SentFile {
  readonly type: string;
  readonly size: number;
  /** How long its host lets a browser show it without asking, as a Cache-Control says it. */
  readonly lasts: string;
}

interface OutsideFile extends SentFile {
  readonly location: string;
  /** Who had it fetched. */
  readonly owner: string;
  readonly readers: Set<ReadStream>;
}

/**
 * Pictures and PDFs that boards have from elsewhere. Each is fetched once for all who open it within a minute, and lies on the disk meanwhile:
 * whoever reads slowly takes no memory.
 */
export class OutsideFiles {
  /** By a hash of their address, which may be long; in the order in which they came. */
  readonly #files = new Map<string, OutsideFile>();
  readonly #coming = new Map<string, Promise<OutsideFile>>();
  #size = 0;
  /** In bytes: what a member, or all visitors of a network, have fetched within an hour. A class of 300 may look at one board. */
  readonly #fetched = new Allowance(8 * 2 ** 30, 60);

  constructor(
    private readonly service: Service,
    private readonly most = mostKept,
  ) {}

  async open(owner: string, address: string): Promise<SentFile & { content: ReadStream }> {
    const key = createHash('sha256').update(address).digest('base64');
    const { type, size, lasts, location, readers } = this.#files.get(key) ?? (await this.#fetchOnce(key, owner, address));
    const content = createReadStream(location, { highWaterMark: readAhead });
    readers.add(content);
    content.once('close', () => readers.delete(content));
    // Nobody listens until the answer begins, and an error that nobody hears would end the service.
    content.on('error', () => {});
    return { type, size, lasts, content };
  }

  async #fetchOnce(key: string, owner: string, address: string): Promise<OutsideFile> {
    const known = this.#coming.get(key);
    if (known) return known;
    const coming = this.#fetch(owner, address);
    this.#coming.set(key, coming);
    try {
      const file = await coming;
      this.#keep(key, file);
      return file;
    } finally {
      this.#coming.delete(key);
    }
  }

  /** Whoever runs a service for others pays for what it fetches. */
  async #fetch(owner: string, address: string): Promise<OutsideFile> {
    if (publicAddress && !this.#fetched.take(owner, largest))
      throw new Refusal('Very much was fetched for you within an hour. Please go on later.', 429);
    const location = this.service.files.incoming();
    let size = 0;
    const onBytes = (count: number) => {
      size += count;
    };
    try {
      const headers = await fetchIntoFile(address, location, { largest, accept: 'image/*,application/pdf', onBytes });
      const { 'content-type': said = '', 'cache-control': caching = '' } = headers;
      // Of several types a browser takes the last.
      const type = /^image\/[^,]*$/i.test(said) ? said : await typeWithin(location);
      const [lasts = 'max-age=86400'] = /no-cache|no-store|max-age=\d+/i.exec(caching) ?? [];
      return { type, size, lasts, location, owner, readers: new Set() };
    } catch (error) {
      rmSync(location, { force: true });
      throw error;
    } finally {
      // What it did not need.
      if (publicAddress) this.#fetched.take(owner, size - largest);
    }
  }

  #keep(key: string, file: OutsideFile): void {
    while (this.#size + file.size + block > this.most) this.#remove(...this.#leastNeeded());
    this.#size += file.size + block;
    this.#files.set(key, file);
    this.#removeLater(key, file);
  }

  #removeLater(key: string, file: OutsideFile): void {
    const remove = () => (file.readers.size > 0 ? this.#removeLater(key, file) : this.#remove(key, file));
    setTimeout(remove, 60_000).unref();
  }

  #remove(key: string, file: OutsideFile): void {
    if (this.#files.get(key) !== file) return;
    this.#files.delete(key);
    this.#size -= file.size + block;
    for (const reader of file.readers) reader.destroy(new Refusal('The service has too much to do. Please try again.', 503));
    rmSync(file.location, { force: true });
  }

  /** What nobody reads, or else the first of whoever has most: somebody who opens much and reads none of it cuts off nobody else. */
  #leastNeeded(): [string, OutsideFile] {
    for (const entry of this.#files) if (entry[1].readers.size === 0) return entry;
    const sizes = new Map<string, number>();
    for (const { owner, size } of this.#files.values()) sizes.set(owner, (sizes.get(owner) ?? 0) + size);
    const [greediest] = [...sizes].reduce((one, other) => (other[1] > one[1] ? other : one));
    return [...this.#files].find(([, { owner }]) => owner === greediest) as [string, OutsideFile];
  }
}

/** Many hosts do not say what they send, and many PDFs begin with something else. */
async function typeWithin(location: string): Promise<string> {
  const { type } = await examine(location);
  if (type.startsWith('image/')) return type;
  if ((await text(createReadStream(location, { end: 1023 }))).includes('%PDF-')) return 'application/pdf';
  throw new Refusal('This address holds no picture.', 404);
}
