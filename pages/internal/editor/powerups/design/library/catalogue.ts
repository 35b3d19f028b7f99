/*
 * Gathers the pieces of the library into packs, and finds a single piece by its key. Icons are
 * treated apart: their list is made when it is read, and one icon is built from its name without
 * that list. Other pieces are found through a map that the first such lookup builds and later ones
 * share.
 */
import type { IconName } from '#common/icons.ts';
import { badgePieces, sealPieces } from './badges.ts';
import { bubblePieces } from './bubbles.ts';
import type { LibraryPiece } from './builders.ts';
import { chartPieces } from './charts.ts';
import { codePieces, mapPieces, tablePieces } from './data.ts';
import { diagramPieces } from './diagrams.ts';
import { framePieces } from './frames.ts';
import { comicPages, photoGrids } from './grids.ts';
import { iconItem, iconPieces } from './icons.ts';
import { infographicPieces } from './infographics.ts';
import { linePieces } from './lines.ts';
import { menuPieces } from './menus.ts';
import { numberPieces } from './numbers.ts';
import { fontPairPieces } from './pairs.ts';
import { practicalPieces } from './practical.ts';
import { shapePieces } from './shapes.ts';
import { pageTemplates } from './templates.ts';
import { textPieces } from './texts.ts';

export interface PiecePack {
  /**
   * Code also goes by this id: `icons` is left out of the map below and ranked last in searches.
   */
  readonly id: string;
  /**
   * Shown to users, and searched: a pack whose name fits gives all its items, except for icons.
   */
  readonly name: string;
  readonly icon: IconName;
  /**
   * May be a getter, so two reads need not give the same array.
   */
  readonly items: readonly LibraryPiece[];
}

/** All that users see of the library, in its order. */
export const LIBRARY: readonly PiecePack[] = [
  { id: 'texts', name: 'Texts', icon: 'letter-t', items: textPieces },
  { id: 'pairs', name: 'Font pairs', icon: 'typography', items: fontPairPieces },
  { id: 'shapes', name: 'Shapes', icon: 'triangle-square-circle', items: shapePieces },
  { id: 'lines', name: 'Lines', icon: 'line', items: linePieces },
  {
    id: 'icons',
    name: 'Icons',
    icon: 'icons',
    // Runs `iconPieces` at each read and not while this module loads. A copy of the pack by
    // spreading would read it once and keep that list.
    get items() {
      return iconPieces();
    },
  },
  { id: 'frames', name: 'Picture frames', icon: 'photo', items: framePieces },
  { id: 'grids', name: 'Photo grids', icon: 'layout-grid', items: photoGrids },
  { id: 'comics', name: 'Comic pages', icon: 'layout', items: comicPages },
  { id: 'bubbles', name: 'Speech bubbles', icon: 'message-circle', items: bubblePieces },
  { id: 'badges', name: 'Badges and buttons', icon: 'tag', items: badgePieces },
  { id: 'seals', name: 'Ribbons and seals', icon: 'sticker', items: sealPieces },
  { id: 'numbers', name: 'Numbers and steps', icon: 'number-123', items: numberPieces },
  { id: 'infographics', name: 'Infographics', icon: 'timeline-event', items: infographicPieces },
  { id: 'diagrams', name: 'Diagrams', icon: 'sitemap', items: diagramPieces },
  { id: 'charts', name: 'Charts', icon: 'chart-bar', items: chartPieces },
  { id: 'tables', name: 'Tables', icon: 'table', items: tablePieces },
  { id: 'maps', name: 'Maps', icon: 'map-2', items: mapPieces },
  { id: 'codes', name: 'QR codes', icon: 'qrcode', items: codePieces },
  { id: 'practical', name: 'Mock-ups and cards', icon: 'device-mobile', items: practicalPieces },
  { id: 'menus', name: 'Menus', icon: 'list-details', items: menuPieces },
  { id: 'pages', name: 'Whole pages', icon: 'template', items: pageTemplates },
];

/**
 * Stays undefined until a key without the `icon:` prefix is looked up, then is kept.
 */
let byKey: ReadonlyMap<string, LibraryPiece> | undefined;

/**
 * Gives undefined for an unknown key, which callers have to expect, as keys also come from
 * remembered use.
 */
export function libraryItem(key: string): LibraryPiece | undefined {
  // Cuts off the five characters of `icon:`, so `icon:heart` asks for `heart`.
  if (key.startsWith('icon:')) return iconItem(key.slice(5));
  // The filter comes before `items` is read, so building the map does not make the icon list. If
  // two pieces had the same key, the later pack or item would win.
  byKey ??= new Map(LIBRARY.filter(({ id }) => id !== 'icons').flatMap(({ items }) => items.map((item) => [item.key, item])));
  return byKey.get(key);
}
