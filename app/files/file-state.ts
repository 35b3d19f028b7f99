import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';

/** What a window knows of its file: whether another program has written it since is seen by its stamp, or else by its content. */
export interface FileVersion {
  readonly stamp: string;
  readonly digest: string;
}

export async function readFileVersion(path: string): Promise<FileVersion> {
  // A change during the reading makes the stamp too old, not too new.
  const stamp = await readStamp(path);
  const digest = createHash('sha256');
  for await (const piece of createReadStream(path, { highWaterMark: 2 ** 20 })) digest.update(piece);
  return { stamp, digest: digest.digest('base64url') };
}

/** False when the file has another content than the one that is known. One that is gone can be written anew. */
export async function isAsKnown(path: string, known: FileVersion): Promise<boolean> {
  const stamp = await readStamp(path).catch(() => undefined);
  return stamp === undefined || stamp === known.stamp || (await readFileVersion(path)).digest === known.digest;
}

async function readStamp(path: string): Promise<string> {
  const { ino, mtimeNs, size } = await stat(path, { bigint: true });
  return [ino, mtimeNs, size].join();
}
