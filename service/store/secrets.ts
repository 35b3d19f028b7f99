import { createHash, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify<string, Buffer, number, { N: number; r: number; p: number }, Buffer>(scrypt);
const cost = { N: 2 ** 14, r: 8, p: 5 };

/** Holds the cost and the salt too, so that the cost can grow while old hashes stay valid. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password.normalize(), salt, 32, cost);
  return ['scrypt', cost.N, cost.r, cost.p, salt.toString('base64url'), hash.toString('base64url')].join('$');
}

/** Without a hash it takes as long and says no, so that time does not tell whether an account exists. */
export async function isPassword(password: string, stored: string | undefined): Promise<boolean> {
  const [, N, r, p, salt = '', hash = ''] = (stored || noPassword).split('$');
  const derived = await derive(password.normalize(), Buffer.from(salt, 'base64url'), 32, { N: Number(N), r: Number(r), p: Number(p) });
  return timingSafeEqual(derived, Buffer.from(hash, 'base64url')) && Boolean(stored);
}

const noPassword = ['scrypt', cost.N, cost.r, cost.p, 'AAAA', Buffer.alloc(32).toString('base64url')].join('$');

export const createSecret = (): string => randomBytes(32).toString('base64url');

export const createCode = (): string => String(randomInt(1_000_000)).padStart(6, '0');

/** For random secrets only: a password needs `hashPassword`. */
export const hashSecret = (secret: string): string => createHash('sha256').update(secret).digest('base64url');
