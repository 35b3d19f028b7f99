import type { KeptWork } from './drawer.ts';

/** Encrypted words from a protected file, as this machine stores them. Only the password of that file opens them. */
export type Sealed = Omit<KeptWork, 'copied' | 'file' | 'place' | 'first'> & {
  readonly salt: Uint8Array<ArrayBuffer>;
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly content: ArrayBuffer;
};

/** The password of the open file, if it is protected. */
export const passwordNow = (): string | undefined => {
  const { WIRE_ENCRYPTED, WIRE_ENCRYPT_KEY } = (globalThis.qz_main ?? {}) as { WIRE_ENCRYPTED?: boolean; WIRE_ENCRYPT_KEY?: string };
  return (WIRE_ENCRYPTED && WIRE_ENCRYPT_KEY) || undefined;
};

const ownSalt = crypto.getRandomValues(new Uint8Array(16));

export async function seal({ name, words, copied, file, place, first, ...open }: KeptWork, password: string): Promise<Sealed> {
  const nonce = crypto.getRandomValues(new Uint8Array(12));
  const bytes = file && { type: file.type, base64: new Uint8Array(await file.arrayBuffer()).toBase64() };
  const text = new TextEncoder().encode(JSON.stringify({ name, words, copied, place, first, bytes }));
  const content = await crypto.subtle.encrypt({ name: 'AES-GCM', iv: nonce }, await keyOf(password, ownSalt), text);
  return { ...open, name: '', words: '', salt: ownSalt, nonce, content };
}

/** Decrypts kept work. Undefined without the right password. */
export async function unseal({ salt, nonce, content, ...open }: Sealed, password: string | undefined): Promise<KeptWork | undefined> {
  if (!password) return undefined;
  try {
    const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: nonce }, await keyOf(password, salt), content);
    const { bytes, ...hidden } = JSON.parse(new TextDecoder().decode(text));
    return { ...open, ...hidden, ...(bytes && { file: new Blob([Uint8Array.fromBase64(bytes.base64)], { type: bytes.type }) }) };
  } catch {
    return undefined;
  }
}

/** The keys that were derived so far: deriving one takes long on purpose. */
const keys = new Map<string, Promise<CryptoKey>>();

function keyOf(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  const name = `${salt.toBase64()} ${password}`;
  const key = keys.get(name) ?? derive(password, salt);
  keys.set(name, key);
  return key;
}

async function derive(password: string, salt: Uint8Array<ArrayBuffer>): Promise<CryptoKey> {
  const given = await crypto.subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, ['deriveKey']);
  const way = { name: 'PBKDF2', hash: 'SHA-256', iterations: 600_000, salt };
  return crypto.subtle.deriveKey(way, given, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
}
