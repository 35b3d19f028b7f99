/** The end that proves the pairing. A proof of one end is none of the other. */
type End = 'program' | 'board';

/** What both ends keep of a token, in hexadecimal digits. Whoever knows it can prove that, and it never travels. */
export const secretOf = async (token: string): Promise<string> => toHex(await crypto.subtle.digest('SHA-256', encoder.encode(token)));

/** Tells the program which of its boards this is. */
export const pairingName = (secret: string): Promise<string> => sign(secret, 'name');

/**
 * Proves that one end knows the secret, for this connection alone: the proof covers new words of both ends, and the port of the program.
 */
export const prove = (secret: string, end: End, port: number, words: readonly [board: string, program: string]): Promise<string> =>
  sign(secret, JSON.stringify([end, port, ...words]));

async function sign(secret: string, text: string): Promise<string> {
  const key = await crypto.subtle.importKey('raw', encoder.encode(secret), { name: 'HMAC', hash: 'SHA-256' }, false, ['sign']);
  return toHex(await crypto.subtle.sign('HMAC', key, encoder.encode(text)));
}

const encoder = new TextEncoder();

const toHex = (bytes: ArrayBuffer) => Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('');
