import { randomInt } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { halfOf, type PairingHalf } from '#contract/ai/pairing-code.ts';
import { pairingName, secretOf } from '#contract/ai/pairing-proof.ts';

/** How often a code can be tried. */
const mostTries = 5;
/** How long no code is taken after that, in milliseconds: other users of this machine could try all of them in a minute. */
const rest = 60_000;
/** Browsers that stay paired, the newest ones. */
const mostSecrets = 20;

interface Begun {
  readonly secret: string;
  readonly word: string;
  /** Has the board stay paired, unless another has used the code. */
  keep(): boolean;
}

/** Lets boards in: once by a code that the user reads in the terminal, from then on by a secret that came of it. Both ends prove to know it. */
export class Pairing {
  private code = '';
  private tries = 0;
  private restsUntil = 0;
  private readonly file: string;
  private secrets: readonly string[];

  constructor(
    private readonly profile: string,
    private readonly tell: (sentence: string) => void,
  ) {
    this.file = join(profile, 'bridge.json');
    this.secrets = readSecrets(this.file);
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
    const names = await Promise.all(this.secrets.map(pairingName));
    return this.secrets[names.indexOf(name)];
  }

  /**
   * The program's half of a pairing, for a board that has come with its own. Only with the right code both have the same secret. Each that
   * was begun may be a guess, so after a few there is a new code, and a rest.
   */
  async begin(theirs: string): Promise<Begun | undefined> {
    if (Date.now() < this.restsUntil) return undefined;
    // Another board may have used the last one.
    this.showCode();
    if (++this.tries > mostTries) {
      this.restsUntil = Date.now() + rest;
      this.code = '';
      this.showCode();
      return undefined;
    }
    const { code } = this;
    const half = halfOf(code);
    const token = tokenOf(half, theirs);
    if (!token) {
      this.tell('A board has sent a broken pairing word, and was not let in.');
      return undefined;
    }
    const secret = await secretOf(token);
    return { secret, word: half.word, keep: () => this.code === code && this.keep(secret) };
  }

  private keep(secret: string): true {
    this.code = '';
    // Another run may have added some.
    this.secrets = [...readSecrets(this.file), secret].slice(-mostSecrets);
    mkdirSync(this.profile, { recursive: true });
    writeFileSync(this.file, JSON.stringify(this.secrets), { mode: 0o600 });
    return true;
  }
}

/** Nothing for a word that no board sends. */
function tokenOf(half: PairingHalf, theirs: string): string | undefined {
  try {
    return half.tokenWith(theirs);
  } catch {
    return undefined;
  }
}

function readSecrets(file: string): string[] {
  try {
    const secrets: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return Array.isArray(secrets) ? secrets.filter((secret) => typeof secret === 'string') : [];
  } catch {
    return [];
  }
}
