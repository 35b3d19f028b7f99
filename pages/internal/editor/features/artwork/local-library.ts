import { artworkURL } from '#common/records/asset-addresses.ts';
import { type ArtworkEntry, type ArtworkKind, artworkPacks } from '#contract/artwork.ts';
import { LibraryDBWrapper } from './LibraryDBWrapper.ts';

// The database is filled once, so a version with other packs has one of its own.
const name = Object.values(artworkPacks).flatMap((packs) => packs.map(({ n }) => n));
const library = new LibraryDBWrapper(`library ${name}`, 'artwork');

/** Answers as the service would, from the table that the store build brings along. */
export async function listArtwork(packOrText: string, kind: ArtworkKind, searchesAll = false, most?: number): Promise<ArtworkEntry[]> {
  if (!searchesAll) return ask('SELECT * FROM artwork WHERE setid = ?', [packOrText]);
  const pattern = `%${packOrText}%`;
  const found = await ask('SELECT *, ROW_NUMBER() OVER (PARTITION BY setid) FROM artwork', [pattern, pattern, most]);
  return artworkPacks[kind].flatMap(({ n }) => found.filter(({ setid }) => setid === n));
}

function ask(query: string, params: readonly unknown[]): Promise<ArtworkEntry[]> {
  // The next question tries again to fill it.
  if (!library.dataLoadPromise) library.loadFromCSV(readTable).catch(() => Object.assign(library, { dataLoadPromise: undefined }));
  return new Promise((resolve, reject) => library.all(query, params, (error, rows) => (error ? reject(error) : resolve(rows))));
}

async function readTable(): Promise<string> {
  const response = await fetch(artworkURL('library.csv'));
  if (!response.ok) throw new Error('This installation lacks its libraries.');
  return response.text();
}
