import type { LibraryItem, LibraryProvider } from '../../components/library/LibraryProvider.ts';
import { LIBRARY, libraryItem } from '../design/library/catalogue.ts';
import { libraryOf } from '../design/library.ts';
import { MOTION, motionPiece } from './library/packs.ts';
import { movingTile, stillTile } from './moving-tile.ts';

const pieceOf = (key: string) => motionPiece(key) ?? libraryItem(key);

const { config, commonItems, usedItems, list, ...others } = libraryOf([...MOTION, ...LIBRARY], pieceOf) as LibraryProvider;

/** What can go onto the scenes of a video: pieces made to move, all that designs have, and how it moves. Its templates are whole videos. */
export const library: LibraryProvider = {
  ...others,
  config: (comp) => ({ ...config(comp), templates: 'videomaker', dropHint: 'Drop me on the video' }),
  commonItems: async (comp) => ((await commonItems?.(comp)) ?? []).map(moving),
  usedItems: async (payloads) => ((await usedItems?.(payloads)) ?? []).map(moving),
  async list(comp, request) {
    const page = await list(comp, request);
    return { ...page, items: page.items.map(moving) };
  },
};

/** Adds the moving picture to an item. It is only drawn when it is needed, so the item stays the same object. */
function moving(item: LibraryItem): LibraryItem {
  const { key = '' } = item.payload as { readonly key?: string };
  const motion = motionPiece(key);
  const piece = motion ?? libraryItem(key);
  if (motion) Object.defineProperty(item, 'thumb', { get: () => stillTile(motion) });
  return piece ? Object.assign(item, { drawMotion: () => movingTile(piece) }) : item;
}
