/*
 * Encrypts a stream into a file under a password and decrypts it again, with a key from scrypt and
 * AES-256-GCM. The file holds salt, vector, encrypted content and tag, in this order; reader and
 * writer share the sizes below, so a change to them makes existing files unreadable.
 */
import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { appendFile, open, stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);
const [saltSize, vectorSize, tagSize] = [16, 12, 16];
const head = saltSize + vectorSize;

/** Writes what only this password opens. Each writing has a key of its own. */
export async function writeSealed(path: string, content: AsyncIterable<Uint8Array>, password: string): Promise<void> {
  const [salt, vector] = [randomBytes(saltSize), randomBytes(vectorSize)];
  const cipher = createCipheriv('aes-256-gcm', await derive(password, salt, 32), vector);
  async function* sealed() {
    yield Buffer.concat([salt, vector]);
    for await (const piece of content) yield cipher.update(piece);
    yield cipher.final();
  }
  await pipeline(sealed, createWriteStream(path, { flags: 'wx', mode: 0o600 }));
  // The tag exists only after `final`, hence its place at the end. The flush here also covers the
  // content written before.
  await appendFile(path, cipher.getAuthTag(), { flush: true });
}

/** Decrypts a sealed file into another one. Rejects when the password is wrong or the file is damaged. */
export async function openSealed(path: string, into: string, password: string): Promise<void> {
  const { size } = await stat(path);
  const file = await open(path);
  try {
    // Holds the salt, vector and tag without the content between them, which can then be streamed.
    const ends = Buffer.alloc(head + tagSize);
    await file.read(ends, 0, head, 0);
    await file.read(ends, head, tagSize, size - tagSize);
    const key = await derive(password, ends.subarray(0, saltSize), 32);
    const decipher = createDecipheriv('aes-256-gcm', key, ends.subarray(saltSize, head)).setAuthTag(ends.subarray(head));
    // `end` is inclusive: in a file of 144 bytes the content is 28 to 127 and the tag 128 to 143.
    // The tag is checked last, so `into` counts only once this resolves.
    await pipeline(createReadStream(path, { start: head, end: size - tagSize - 1 }), decipher, createWriteStream(into, { mode: 0o600 }));
  } finally {
    await file.close();
  }
}
