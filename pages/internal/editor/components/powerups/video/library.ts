import type { LibraryItem, LibraryProvider } from '../../library/LibraryProvider.ts';
import { libraryItem } from '../design/library/catalogue.ts';
import { library as designs } from '../design/library.ts';
import { movingTile } from './moving-tile.ts';

const { config, commonItems, list, ...others } = designs as LibraryProvider;

/** What can go onto the scenes of a video: all that designs have, and how it moves. Its templates are whole videos. */
export const library: LibraryProvider = {
  ...others,
  config: (comp) => ({ ...config(comp), templates: 'videomaker', dropHint: 'Drop me on the video' }),
  commonItems: async (comp) => ((await commonItems?.(comp)) ?? []).map(moving),
  async list(comp, request) {
    const page = await list(comp, request);
    return { ...page, items: page.items.map(moving) };
  },
};

/** Its still picture is only drawn when it comes into view, so the item stays the same object. */
function moving(item: LibraryItem): LibraryItem {
  const { key } = item.payload as { readonly key?: string };
  const piece = key === undefined ? undefined : libraryItem(key);
  return piece ? Object.assign(item, { drawMotion: () => movingTile(piece) }) : item;
}
