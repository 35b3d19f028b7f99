/*
 * Offers wireframe widgets and icons to the library panel and puts the chosen one on the screen.
 * The packs in the tab carry the ids that the list is later asked for, so both draw on the same
 * widget packs. An item's key and props travel unchanged from the list to the component that adds
 * it.
 */
import type { LibraryProvider } from '../../components/library/LibraryProvider.ts';
import { screenOf } from './document/screen.ts';
import { commonItems, findItems, iconWidgets, type OfferedWidget, widgetPacks, widgetTile } from './offers.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

const [width, height] = widgetTile;

/** The widgets of a screen, by their categories, and its icons. */
export const library: LibraryProvider<QZ_Wireframe_ID, OfferedWidget> = {
  // With widget tiles of 120 by 76, the library tile is 112 by 104, the added height going with
  // the caption.
  config: () => ({
    tabs: [
      {
        id: 'widgets',
        label: 'Widgets',
        searchServer: 'all',
        searchPlaceholder: 'Search widgets',
        packs: [
          { id: 'common', name: 'Common' },
          ...widgetPacks().map(({ id, name }) => ({ id, name })),
          { id: 'icons', name: 'Icons', tile: { size: [40, 40], hasCaption: false } },
        ],
        tile: { size: [width - 8, height + 28], hasCaption: true },
      },
    ],
    templates: 'wireframe',
    enterAddsFirst: true,
    dropHint: 'Drop me on the screen',
    leadingPack: 'common',
  }),
  commonItems: ({ device, setting }) => commonItems(screenOf({ device, size: setting.hand })),
  // A search over all packs is answered first and also covers the icons; an id without a category
  // gives an empty list.
  list(_comp, { pack, query, allPacks }) {
    const packs = widgetPacks();
    if (allPacks) return { items: findItems([...packs.flatMap(({ items }) => items), ...iconWidgets()], query) };
    if (pack === 'icons') return { items: iconWidgets() };
    return { items: packs.find(({ id }) => id === pack)?.items ?? [] };
  },
  place: (comp, { key, props }, at) => comp.addWidgetFromPalette(key, at?.x, at?.y, props),
};
