import { cataloguePath, type StampCatalogue, stampFolder } from '../../../../../../contract/powerups/floor-plan/library.ts';
import { registerStamps, type Stamp } from '../../../../../../contract/powerups/floor-plan.ts';
import { artworkURL } from '../../../../common/records/asset-addresses.ts';
import { fetchFromService } from '../../../../common/remote.ts';
import { loadSvg } from '../../base/svg-file.ts';

/** The drawing of a stamp: its `inner` markup fills the `viewBox`. */
export interface Artwork {
  readonly viewBox: string;
  readonly inner: string;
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
  const { categories = [], assets } = (response.ok ? await response.json() : {}) as Partial<StampCatalogue>;
  if (!Array.isArray(assets)) throw new Error('This is no catalogue.');
  registerStamps(assets);
  return { categories, assets };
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
