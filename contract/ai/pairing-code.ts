import { ristretto255_hasher as hasher, ristretto255 } from '@noble/curves/ed25519.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';

/** One end of a pairing. */
export interface PairingHalf {
  /** Goes to the other end. */
  readonly word: string;
  /** This token is the same at both ends, if both have the same code. Throws on a word that is none. */
  tokenWith(theirs: string): string;
}

/**
 * Two ends that have the same short code come to the same long token, by a key exchange that begins with the code. Neither travels, and
 * whoever only listens at the port has one guess for each code that the user types.
 */
export function halfOf(code: string): PairingHalf {
  const own = hasher.hashToScalar(crypto.getRandomValues(new Uint8Array(64)));
  const start = hasher.hashToCurve(utf8ToBytes(code.replaceAll(/\s/g, '')), { DST: 'quazel pairing code' });
  return {
    word: start.multiply(own).toHex(),
    tokenWith(theirs) {
      const token = ristretto255.Point.fromHex(theirs).multiply(own);
      // A zero would give the same result with any code.
      if (token.is0()) throw new Error('This is no word of a pairing');
      return token.toHex();
    },
  };
}
