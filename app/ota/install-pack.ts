import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { ProjectFileError } from '../files/ProjectFileError.ts';
import { unzip } from '../files/unzip.ts';
import { rmrf, sha256File, walk, writeJSON } from './disk.ts';
import { download } from './http.ts';
import { type Manifest, sha256Of, treeHash } from './ota-core.ts';
import { downloadsFolder, fillFolder, installedPackFolder, MANIFEST_FILE, PACK_META_FILE } from './pack-store.ts';

/** The zip is the one that was signed, and is no good: another download would not help. */
export class FaultyPack extends Error {}

/** Puts the pack of a verified manifest into the store. */
export async function installPack(dataDir: string, manifest: Manifest, onProgress: (percent: number) => void): Promise<void> {
  const { kind, version, url, size, sha256 } = manifest;
  const zip = join(downloadsFolder(dataDir), `${kind}-${version}.zip`);
  mkdirSync(downloadsFolder(dataDir), { recursive: true });
  try {
    await download(url, zip, onProgress, { largest: size });
    const isSigned = statSync(zip).size === size && (await sha256File(zip)) === sha256;
    if (!isSigned) throw new Error(`${kind} pack rejected: zip does not match manifest`);
    await fillFolder(installedPackFolder(dataDir, kind, version), async (folder) => {
      const fault = await unpack(zip, folder, manifest);
      if (fault) throw new FaultyPack(`${kind} pack rejected: ${fault}`);
      if (kind === 'code') writeJSON(join(folder, MANIFEST_FILE), manifest);
    });
  } finally {
    rmrf(zip);
  }
}

/** Answers what is wrong with the content. No name leads out of the folder, and a link becomes a plain file. */
async function unpack(zip: string, folder: string, { kind, hash }: Manifest): Promise<string | undefined> {
  try {
    if (!(await unzip(zip, folder))) return 'it is no zip';
  } catch (error) {
    if (error instanceof ProjectFileError) return `zip is ${error.problem}`;
    throw error;
  }
  if (!hash) return undefined;
  const entries = [];
  for (const path of walk(folder, [], kind === 'code' ? [PACK_META_FILE] : [])) {
    // The process goes on with its other work between two files.
    await setImmediate();
    entries.push({ path, sha256: sha256Of(readFileSync(join(folder, path))) });
  }
  return treeHash(entries) === hash ? undefined : 'content hash does not match manifest';
}
