import { createHash, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { promisify } from 'node:util';
import { askerNetwork } from '../base/asker.ts';
import { inTurns } from '../base/one-at-a-time.ts';

const derive = promisify<string, Buffer, number, { N: number; r: number; p: number }, Buffer>(scrypt);
// Four hashes at once would take every thread that reads files.
const hashing = inTurns(2, 1000);
const cost = () => (process.env.QZ_QUICK_PASSWORDS ? 'scrypt$2$8$1' : 'scrypt$16384$8$5');

/**
 * Holds the cost and the salt too, so that the cost can grow while old hashes stay valid. Guests take turns, or networks; one without a
 * name counts as new.
 */
export async function hashPassword(password: string, guest: unknown = Symbol()): Promise<string> {
  const start = `${cost()}$${randomBytes(16).toString('base64url')}`;
  const hash = await hashing(() => hashLike(start, password), askerNetwork() || guest);
  return `${start}$${hash.toString('base64url')}`;
}

/**
 * Checks a password. Without a hash it takes as long and says no, so that time does not tell whether an account exists. A guest who is
 * known does not wait for strangers.
 */
export async function isPassword(
  password: string,
  stored: string | undefined,
  guest: unknown = Symbol(),
  isKnown = false,
): Promise<boolean> {
  const like = stored || `${cost()}$AAAA$${Buffer.alloc(32).toString('base64url')}`;
  const hash = await hashing(() => hashLike(like, password), askerNetwork() || guest, isKnown);
  return timingSafeEqual(hash, Buffer.from(like.split('$')[5] ?? '', 'base64url')) && Boolean(stored);
}

/** `stored` begins with the cost and the salt. */
function hashLike(stored: string, password: string): Promise<Buffer> {
  const [, N, r, p, salt = ''] = stored.split('$');
  return derive(password.normalize(), Buffer.from(salt, 'base64url'), 32, { N: Number(N), r: Number(r), p: Number(p) });
}

export const createSecret = (): string => randomBytes(32).toString('base64url');

const keyLength = 32;

/** A key of the service's own, in a file beside the database: a copy of that alone opens nothing. */
export function readKeyFile(file: string): Buffer {
  const key = existsSync(file) ? readFileSync(file) : Buffer.alloc(0);
  // A power cut may leave a new file empty, or full of zeros.
  if (key.length === keyLength && key.some((byte) => byte !== 0)) return key;
  writeFileSync(file, randomBytes(keyLength), { mode: 0o600, flush: true });
  return readFileSync(file);
}

export const createCode = (): string => String(randomInt(1_000_000)).padStart(6, '0');

/** Creates a recovery code, without letters that look like digits. */
export const createRecoveryCode = (): string =>
  Array.from(randomBytes(12), (byte, index) => (index % 4 || !index ? '' : '-') + 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'[byte % 32]).join('');

/**
 * What opens an account without a password: the tables of its sign-ins, of its agents, of the browsers that send clips and of those that hear
 * of calls, each with the column that tells one from another.
 */
export const accountKeys = { credentials: 'hash', automationAgents: 'digest', clipBrowsers: 'hash', pushes: 'endpoint' };

/** Hashes a random secret. A password needs `hashPassword`. */
export const hashSecret = (secret: string): string => createHash('sha256').update(secret).digest('base64url');
