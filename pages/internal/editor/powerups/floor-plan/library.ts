/*
 * Feeds the shared library frame with floor plan stamps. `config` turns the catalogue's categories
 * into packs of one tab, `list` fills a pack or answers a search, and `place` hands the chosen
 * stamp to the component. Both loading steps go through `loadLibrary`, which shares one request
 * between callers.
 */
import type { Stamp } from '#contract/powerups/floor-plan.ts';
import type { LibraryItem, LibraryProvider } from '../../components/library/LibraryProvider.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';
import { findStamps, loadLibrary, thumbOf } from './stamp-library.ts';

/** All that can stand in a plan, by its categories. */
export const library: LibraryProvider<QZ_FloorPlan_ID, Stamp> = {
  async config() {
    const { categories } = await loadLibrary();
    // A failed fetch resolves to an empty catalogue instead of rejecting, so missing categories
    // have to be turned into an error here.
    if (categories.length === 0) throw new Error('The library has not come.');
    return {
      tabs: [
        {
          id: 'stamps',
          label: 'Furniture',
          searchServer: 'all',
          searchPlaceholder: 'Search furniture',
          packs: categories.map(({ id, label }) => ({ id, name: label })),
          tile: { size: [84, 96], hasCaption: true },
        },
      ],
      enterAddsFirst: true,
      dropHint: 'Drop me on the floor plan',
    };
  },
  async list(_comp, { pack, query, allPacks }) {
    const library = await loadLibrary();
    // Outside `allPacks` the query is ignored and the category alone decides.
    const found = allPacks ? findStamps(library, query) : library.assets.filter(({ cat }) => cat === pack);
    return { items: found.map(itemOf) };
  },
  place: (comp, stamp, at) => comp.addStampFromPalette(stamp.key, at?.x, at?.y, stamp),
};

const itemOf = (stamp: Stamp): LibraryItem<Stamp> => ({
  label: stamp.label,
  thumb: thumbOf(stamp),
  payload: stamp,
});
