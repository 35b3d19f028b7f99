import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { type ArtworkKind, artworkPacks, assetPath } from '#contract/artwork.ts';
import { stampFolder } from '#contract/powerups/floor-plan/library.ts';
import { stampFiles } from './managers/stamps/library.ts';
import { readPack } from './stock/artwork/sources.ts';

// Writes every pack into the folder that is named, with a table of them all: the store build has no service to ask.
const [folder = 'library'] = process.argv.slice(2);
const workFolder = `${folder}-${process.pid}`;
const rows = [['id', 'setid', 'n', 'l', 'c', 'tags']];

for (const kind of Object.keys(artworkPacks) as ArtworkKind[]) {
  for (const { n: pack } of artworkPacks[kind]) {
    const { pictures, entries } = await readPack(pack);
    mkdirSync(join(workFolder, assetPath(kind, pack, '')), { recursive: true });
    for (const [file, picture] of pictures) writeFileSync(join(workFolder, assetPath(kind, pack, file)), await picture.draw());
    // The browser's store answers in the order of the ids.
    for (const { n, l, c, tags } of entries) rows.push([String(rows.length).padStart(6, '0'), pack, n, l, c, tags]);
  }
}
for (const [path, content] of stampFiles()) {
  const file = join(workFolder, stampFolder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}
writeFileSync(join(workFolder, 'library.csv'), rows.map((row) => row.map((field) => `"${field.replaceAll('"', '""')}"`)).join('\n'));
renameSync(workFolder, folder);
