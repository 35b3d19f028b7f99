/*
 * Offers the shapes of diagrams in a single tab and places the chosen one. The path of a shape is
 * settled while listing, so place needs nothing but the payload.
 */
import { assetPath } from '#contract/artwork.ts';
import type { LibraryProvider } from '../library/LibraryProvider.ts';
import { listArtworkItems, packsOf, placeArtwork } from './artwork-items.ts';
import type { QZ_DiagramFrame } from './QZ_DiagramFrame.ts';

interface Shape {
  /** The path as components store it. */
  readonly path: string;
  readonly title: string;
}

/**
 * Stands first among the packs, and config names it again by its id as the usedPack.
 */
const used = { id: 'used', name: 'Often used' };

/** The shapes of diagrams, which lie on the page inside the frame. */
export const library: LibraryProvider<QZ_DiagramFrame, Shape> = {
  config: (comp) => ({
    tabs: [
      {
        id: 'shapes',
        label: 'Shapes',
        searchServer: true,
        searchPlaceholder: 'Search shapes',
        opensFirstGroup: true,
        packs: [used, ...shapePacks(comp)],
        tile: { size: [56, 60], hasCaption: false },
      },
    ],
    usedPack: used.id,
    dropHint: 'Drop me on the diagram',
  }),
  async list(comp, request) {
    const payloadOf = ({ setid, n, l }: { setid: string; n: string; l: string }) => ({ path: assetPath('shapes', setid, n), title: l });
    return { items: await listArtworkItems('shapes', shapePacks(comp), request, payloadOf) };
  },
  place: (comp, { path, title }, at) => placeArtwork(comp, 'shapes', path, title, at),
};

/**
 * Both the tab and the listing take their packs from here, so a search goes by the same packs that
 * this frame offers.
 */
const shapePacks = (comp: QZ_DiagramFrame) => packsOf('shapes', (pack) => comp.isDiagramShapePack(pack));
