import { artworkURL } from '#common/records/asset-addresses.ts';
import { fetchFromService } from '#common/remote.ts';
import { cataloguePath, type StampCatalogue, stampFolder, templatePath, thumbPath } from '#contract/powerups/floor-plan/library.ts';
import { type FloorPlan, registerStamps, type Stamp, stampOf } from '#contract/powerups/floor-plan.ts';
import { matchesSearch } from '#contract/search.ts';
import { loadSvg } from '../../components/base/svg-file.ts';

/** The drawing of a stamp: its `inner` markup fills the `viewBox`. */
export interface Artwork {
  readonly viewBox: string;
  readonly inner: string;
}

/** Loads the artwork of all that stands in a plan, and resolves once it has come or failed. */
export async function loadArtwork(plan: FloorPlan): Promise<(key: string) => Artwork | 'missing'> {
  const keys = [...new Set(plan.items.map(({ asset }) => asset))];
  if (keys.some((key) => !stampOf(plan, key))) await loadLibrary();
  const stamps = new Map(keys.map((key) => [key, stampOf(plan, key)]));
  await Promise.all(Array.from(stamps.values(), (stamp) => stamp && artworkOf(stamp)));
  return (key) => {
    const stamp = stamps.get(key);
    const artwork = stamp && artworkOf(stamp);
    return !artwork || artwork instanceof Promise ? 'missing' : artwork;
  };
}

const none: StampCatalogue = { categories: [], assets: [] };
let request: Promise<StampCatalogue> | undefined;

/** What plans are furnished with, fetched once for this window. When it does not come it is empty, and the next call tries again. */
export function loadLibrary(): Promise<StampCatalogue> {
  request ??= fetchCatalogue().catch(() => {
    request = undefined;
    return none;
  });
  return request;
}

async function fetchCatalogue(): Promise<StampCatalogue> {
  const response = await fetchFromService(artworkURL(`${stampFolder}/${cataloguePath}`));
  const { categories = [], assets, templates = [] } = (response.ok ? await response.json() : {}) as Partial<StampCatalogue>;
  if (!Array.isArray(assets)) throw new Error('This is no catalogue.');
  registerStamps(assets);
  return { categories, assets, templates };
}

/** The address of the small picture of an entry of the catalogue. */
export const thumbOf = (stamp: Stamp): string => artworkURL(`${stampFolder}/${thumbPath(stamp)}`);

/** What the user has put into plans in this window, the last first. */
const recent: string[] = [];
const mostRecent = 12;

export function touchRecent(key: string): void {
  recent.splice(0, recent.length, ...[key, ...recent.filter((other) => other !== key)].slice(0, mostRecent));
}

/** The stamps that were used last. While nothing was used yet, these are the first ones of the library. */
export function recentStamps({ assets }: StampCatalogue): readonly Stamp[] {
  const used = recent.flatMap((key) => assets.find((stamp) => stamp.key === key) ?? []);
  return used.length > 0 ? used : assets.slice(0, 9);
}

/** Searches the stamps by key, name, and the other words for them. */
export function findStamps({ assets }: StampCatalogue, search: string): readonly Stamp[] {
  const words = search.trim();
  return assets.filter(({ key, label, aliases = [] }) => [key, label, ...aliases].some((name) => matchesSearch(name, words)));
}

/** A plan to begin with. Rejects where it cannot be had. */
export async function fetchTemplate(id: string): Promise<unknown> {
  const response = await fetchFromService(artworkURL(`${stampFolder}/${templatePath(id)}`));
  if (!response.ok) throw new Error('There is no such template.');
  return response.json();
}

const drawings = new Map<string, Artwork | 'missing' | Promise<unknown>>();

/** The drawing, or a promise that ends when there is one, or none: then it is "missing" from then on. */
export function artworkOf({ file }: Stamp): Artwork | 'missing' | Promise<unknown> {
  const present = drawings.get(file);
  if (present) return present;
  // A plan from elsewhere may name any address.
  if (!/^(?:[\w-]+\/)*[\w-]+\.svg$/.test(file)) return 'missing';
  const coming = loadSvg(`/${stampFolder}/${file}`)
    .then((picture): Artwork => {
      const svg = picture.create();
      return { viewBox: svg.getAttribute('viewBox') ?? '', inner: svg.innerHTML };
    })
    .catch(() => 'missing' as const)
    .then((drawing) => drawings.set(file, drawing));
  drawings.set(file, coming);
  return coming;
}
