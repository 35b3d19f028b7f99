import { createHash, randomBytes, randomInt, timingSafeEqual } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { nameOf } from '#contract/ai/pairing-proof.ts';

/** So often a code can be tried. */
const mostTries = 5;
/** After that no code is taken for so long, in milliseconds: other users of this machine could try all of them in a minute. */
const rest = 60_000;
/** Browsers that stay paired, the newest ones. */
const mostTokens = 20;

/** Lets boards in: once by a code that the user reads in the terminal, from then on by a token, which both ends prove to know. Only its digest is kept. */
export class Pairing {
  private code = '';
  private tries = 0;
  private restsUntil = 0;
  private readonly file: string;
  private digests: readonly string[];

  constructor(
    private readonly profile: string,
    private readonly tell: (sentence: string) => void,
  ) {
    this.file = join(profile, 'bridge.json');
    this.digests = readDigests(this.file);
  }

  /** Tells the code that holds now. */
  showCode(): void {
    if (this.code) return;
    this.code = String(randomInt(1_000_000)).padStart(6, '0');
    this.tries = 0;
    this.tell(`Pairing code: ${this.code}`);
  }

  /** What it shares with the board of this name. */
  async find(name: string): Promise<string | undefined> {
    const names = await Promise.all(this.digests.map(nameOf));
    return this.digests[names.indexOf(name)];
  }

  /** Too many wrong codes have come. */
  get isResting(): boolean {
    return Date.now() < this.restsUntil;
  }

  /** A token for the right code, which is spent then. After a few wrong ones there is a new code, and a rest. */
  try(code: string): string | undefined {
    if (this.isResting) return undefined;
    const [given, right] = [code.replaceAll(/\s/g, ''), this.code].map((each) => Buffer.from(digestOf(each))) as [Buffer, Buffer];
    const isRight = this.code !== '' && timingSafeEqual(given, right);
    if (isRight) {
      this.code = '';
      return this.add();
    }
    if (++this.tries >= mostTries) {
      this.code = '';
      this.restsUntil = Date.now() + rest;
    }
    // Another board may have used the last one.
    this.showCode();
    return undefined;
  }

  private add(): string {
    const token = randomBytes(32).toString('base64url');
    // Another run may have added some.
    this.digests = [...readDigests(this.file), digestOf(token)].slice(-mostTokens);
    mkdirSync(this.profile, { recursive: true });
    writeFileSync(this.file, JSON.stringify(this.digests), { mode: 0o600 });
    return token;
  }
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('hex');

function readDigests(file: string): string[] {
  try {
    const digests: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return Array.isArray(digests) ? digests.filter((digest) => typeof digest === 'string') : [];
  } catch {
    return [];
  }
}
