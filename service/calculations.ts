import { type ArtworkKind, artworkPacks, searchArtwork } from '#contract/artwork.ts';
import type { AskedRegion, FoundPlace, FoundRegions } from '#contract/maps.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { encodeValue } from '#contract/remote-call.ts';
import { inTime, ofLargePages } from './base/in-time.ts';
import type { bringPackedHome as bring } from './managers/import/bring-home.ts';
import type { readStoredPage } from './managers/pins/read-stored-page.ts';
import type * as packed from './managers/projects/packed-page.ts';
import type { readLetter as parseLetter } from './reading/letter.ts';
import { openRegions } from './stock/world/Regions.ts';
import { searchOwnPlaces } from './stock/world/search-places.ts';

// What takes long and needs nothing that the service keeps: `base/Beside.ts` runs it in threads and a process of its own.

/** Reads what others wrote, which may be meant to take for ever. */
const reading =
  <Given, Result>(load: () => Promise<(given: Given) => Result>) =>
  async (given: Given): Promise<Result> => {
    const read = await load();
    return inTime(() => read(given), ofLargePages);
  };

/** Its parser lets others have their turn, so `inTime` would not notice; the process has an end. */
export const readLetter = async (letter: Parameters<typeof parseLetter>[0]) => (await import('./reading/letter.ts')).readLetter(letter);
export const readPage = reading(async () => (await import('./reading/web-page.ts')).readPage);
export const readSheet = reading(async () => (await import('./reading/web-page.ts')).readSheet);
export const wordsOf = reading(async () => (await import('./reading/web-page.ts')).wordsOf);
export const brandOfPage = reading(async () => (await import('./reading/site-brand.ts')).brandOfPage);
export const stylesOfPage = reading(async () => (await import('./reading/site-brand.ts')).stylesOfPage);
export const cleanSvg = reading(async () => (await import('./reading/clean-svg.ts')).cleanSvg);
export const picturesIn = reading(async () => (await import('./reading/pictures.ts')).picturesIn);
export const describePage = reading(async () => (await import('./reading/link-preview.ts')).describePage);
export const offeredPicture = reading(async () => (await import('./reading/link-preview.ts')).offeredPicture);
export const readFeed = reading(async () => (await import('./reading/feed.ts')).readFeed);
export const unfoldCalendar = reading(async () => (await import('./reading/calendar.ts')).unfoldCalendar);
export const framesIn = reading(async () => (await import('./reading/frames.ts')).framesIn);
export const documentsOf = reading(async () => (await import('./reading/frames.ts')).documentsOf);
export const mapsNamedIn = reading(async () => (await import('./reading/site-map.ts')).mapsNamedIn);
export const readSiteMap = reading(async () => (await import('./reading/site-map.ts')).readSiteMap);

export const pageForVisitors = reading(async () => {
  const { pageForVisitors: show } = await import('./managers/pins/for-visitors.ts');
  return ({ visit, data }: { readonly visit: Parameters<typeof show>[0]; readonly data: string }) => show(visit, data);
});

// Their time is that of their unpacking, which lets others have their turn.
export const readPackedPage = async (compressedData: string) =>
  (await import('./managers/projects/packed-page.ts')).readPackedPage(compressedData);
export const mendPackedPage = async (page: Parameters<typeof packed.mendPackedPage>[0]) =>
  (await import('./managers/projects/packed-page.ts')).mendPackedPage(page);
export const namesInPackedPage = async (page: Parameters<typeof packed.namesInPackedPage>[0]) =>
  (await import('./managers/projects/packed-page.ts')).namesInPackedPage(page);
export const packStoredPage = async (page: Parameters<typeof packed.packStoredPage>[0]) =>
  (await import('./managers/projects/packed-page.ts')).packStoredPage(page);
export const partOfPackedPage = async (page: Parameters<typeof packed.partOfPackedPage>[0]) =>
  (await import('./managers/projects/packed-page.ts')).partOfPackedPage(page);
export const bringPackedHome = async (page: Parameters<typeof bring>[0]) =>
  (await import('./managers/import/bring-home.ts')).bringPackedHome(page);

/** Compresses it, too, which lets others have their turn. */
export const storedPageForVisitors = async (page: Parameters<typeof readStoredPage>[0]) =>
  (await import('./managers/pins/read-stored-page.ts')).readStoredPage(page);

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
