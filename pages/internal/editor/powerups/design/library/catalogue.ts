import type { IconName } from '#common/icons.ts';
import { badges, seals } from './badges.ts';
import { bubbles } from './bubbles.ts';
import type { Piece } from './builders.ts';
import { charts } from './charts.ts';
import { codes, maps, tables } from './data.ts';
import { diagrams } from './diagrams.ts';
import { frames } from './frames.ts';
import { comicPages, photoGrids } from './grids.ts';
import { iconItem, iconItems } from './icons.ts';
import { infographics } from './infographics.ts';
import { lines } from './lines.ts';
import { menus } from './menus.ts';
import { numbers } from './numbers.ts';
import { pairs } from './pairs.ts';
import { practical } from './practical.ts';
import { shapes } from './shapes.ts';
import { templates } from './templates.ts';
import { texts } from './texts.ts';

export interface Pack {
  readonly id: string;
  readonly name: string;
  readonly icon: IconName;
  readonly items: readonly Piece[];
}

/** All that users see of the library, in its order. */
export const LIBRARY: readonly Pack[] = [
  { id: 'texts', name: 'Texts', icon: 'letter-t', items: texts },
  { id: 'pairs', name: 'Font pairs', icon: 'typography', items: pairs },
  { id: 'shapes', name: 'Shapes', icon: 'triangle-square-circle', items: shapes },
  { id: 'lines', name: 'Lines', icon: 'line', items: lines },
  {
    id: 'icons',
    name: 'Icons',
    icon: 'icons',
    get items() {
      return iconItems();
    },
  },
  { id: 'frames', name: 'Picture frames', icon: 'photo', items: frames },
  { id: 'grids', name: 'Photo grids', icon: 'layout-grid', items: photoGrids },
  { id: 'comics', name: 'Comic pages', icon: 'layout', items: comicPages },
  { id: 'bubbles', name: 'Speech bubbles', icon: 'message-circle', items: bubbles },
  { id: 'badges', name: 'Badges and buttons', icon: 'tag', items: badges },
  { id: 'seals', name: 'Ribbons and seals', icon: 'sticker', items: seals },
  { id: 'numbers', name: 'Numbers and steps', icon: 'number-123', items: numbers },
  { id: 'infographics', name: 'Infographics', icon: 'timeline-event', items: infographics },
  { id: 'diagrams', name: 'Diagrams', icon: 'sitemap', items: diagrams },
  { id: 'charts', name: 'Charts', icon: 'chart-bar', items: charts },
  { id: 'tables', name: 'Tables', icon: 'table', items: tables },
  { id: 'maps', name: 'Maps', icon: 'map-2', items: maps },
  { id: 'codes', name: 'QR codes', icon: 'qrcode', items: codes },
  { id: 'practical', name: 'Mock-ups and cards', icon: 'device-mobile', items: practical },
  { id: 'menus', name: 'Menus', icon: 'list-details', items: menus },
  { id: 'pages', name: 'Whole pages', icon: 'template', items: templates },
];

let byKey: ReadonlyMap<string, Piece> | undefined;

export function libraryItem(key: string): Piece | undefined {
  if (key.startsWith('icon:')) return iconItem(key.slice(5));
  byKey ??= new Map(LIBRARY.filter(({ id }) => id !== 'icons').flatMap(({ items }) => items.map((item) => [item.key, item])));
  return byKey.get(key);
}
