import { type Cipher, createCipheriv, createHash } from 'node:crypto';

/**
 * The vector of every protected project file: 16 characters whose codes are its bytes.
 * The files of all versions depend on it.
 */
const WIRE_ENCRYPT_IV = '9b41c7e05d28f36a';

/** Enciphers an archive under a password, and deciphers it again: in counter mode both are the same. */
export function createProtection(password: string): Cipher {
  const key = createHash('sha256').update(password, 'utf8').digest();
  return createCipheriv('aes-256-ctr', key, Buffer.from(WIRE_ENCRYPT_IV, 'latin1'));
}
