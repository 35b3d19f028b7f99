import { type ArtworkKind, artworkPacks, searchArtwork } from '#contract/artwork.ts';
import type { AskedRegion, FoundPlace, FoundRegions } from '#contract/maps.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { encodeValue } from '#contract/remote-call.ts';
import { openRegions } from './stock/world/Regions.ts';
import { searchOwnPlaces } from './stock/world/search-places.ts';

// What takes long and needs nothing that the service keeps: `base/Beside.ts` runs it in threads of its own.

interface Search {
  /** The pack to list. With `searchesAll` it is the text to find in all packs. */
  readonly pack: string;
  readonly kind: ArtworkKind;
  readonly searchesAll?: boolean | null | undefined;
  readonly limit?: number | null | undefined;
}

/** Written already, as there are thousands. */
export async function listArtwork({ pack, kind, searchesAll, limit }: Search): Promise<string> {
  const most = limit ?? undefined;
  if (!searchesAll) return encodeValue((await openPack(kind, pack))?.entries.slice(0, most) ?? []);
  const packs = await Promise.all(artworkPacks[kind].map(({ n }) => openPack(kind, n)));
  return encodeValue(packs.flatMap((found) => searchArtwork(found?.entries ?? [], pack).slice(0, most)));
}

export async function matchShapes({ setid, terms }: { setid: string; terms: readonly string[] }): Promise<object[]> {
  const { entries = [] } = (await openPack('shapes', setid)) ?? {};
  return terms.flatMap((searchKey) => {
    const found = matchArtwork(searchKey, entries);
    return found ? { searchKey, ...found } : [];
  });
}

/** Written already, as outlines have many points. */
export const findRegions = async ({ level, regions }: { level: string; regions: readonly AskedRegion[] }): Promise<string> =>
  JSON.stringify((await openRegions('')).lookUp(level, regions) satisfies FoundRegions);

export const findPlaces = (query: string): Promise<readonly FoundPlace[]> => searchOwnPlaces(query);

/** Reads a pack of artwork; undefined for a name that no library has. */
export const openPack = async (kind: ArtworkKind, pack: string) =>
  artworkPacks[kind].some(({ n }) => n === pack) ? (await import('./stock/artwork/sources.ts')).readPack(pack) : undefined;
