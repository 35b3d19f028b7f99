/*
 * Finds and reads the files of one kind of pack in a built application. The list is settled first,
 * which refuses an unknown kind or a build that lacks a part; then each file is read whole, and
 * the digests, the total size and the hash are derived from the contents.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDir, isFile, walk } from '../disk.ts';
import { sha256Of, treeHash } from '../ota-core.ts';
import { stop } from './command-line.ts';

const codeFiles = ['package.json'];
const codeFolders = ['node', 'pages'];
/**
 * With node_modules among these names, a pack carries no installed packages; they come with the
 * bundle.
 */
const skipped = ['.DS_Store', 'Thumbs.db', '.git', 'node_modules'];
/** Only the store's build shows these, and it takes no packs. */
const skippedImages = ['library'];

export interface Collected {
  entries: { path: string; content: Buffer; sha256: string }[];
  bytes: number;
  hash: string;
}

/** Reads what a pack of this kind holds, from the folder of a build. */
export function collectPackFiles(appDir: string, kind: string | undefined): Collected {
  const { folder, paths } = packFiles(appDir, kind);
  const entries = paths.map((path) => {
    const content = readFileSync(join(folder, path));
    return { path, content, sha256: sha256Of(content) };
  });
  // The hash depends on the entries alone, so pack and stamp agree on the same build.
  return { entries, bytes: entries.reduce((total, { content }) => total + content.length, 0), hash: treeHash(entries) };
}

function packFiles(appDir: string, kind: string | undefined): { folder: string; paths: string[] } {
  if (kind === 'images') {
    const folder = join(appDir, 'images');
    return isDir(folder) ? { folder, paths: walk(folder, skipped, skippedImages) } : stop('images folder missing');
  }
  if (kind !== 'code') stop(`unknown kind: ${kind}`);
  for (const name of codeFiles) if (!isFile(join(appDir, name))) stop(`expected file missing: ${name}`);
  for (const name of codeFolders) if (!isDir(join(appDir, name))) stop(`expected folder missing: ${name}`);
  // The paths from walk start below the folder it is given, so the folder's name is put back in
  // front: a.html in pages becomes pages/a.html.
  const walked = codeFolders.flatMap((name) => walk(join(appDir, name), skipped).map((path) => `${name}/${path}`));
  return { folder: appDir, paths: [...codeFiles, ...walked] };
}
