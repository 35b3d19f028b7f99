import outlines from './icons.json';
import { escaped } from './pen/definitions.ts';

/**
 * The path of each icon on a grid of 24. `node scripts/add-icons.mjs` with the name of this list adds one from https://tabler.io/icons;
 * none may go, as documents name them.
 */
export const ICONS: Readonly<Record<string, string>> = outlines;

/** Other names for icons. */
export const ICON_ALIASES: Readonly<Record<string, string>> = {
  add: 'plus',
  attachment: 'paperclip',
  battery: 'battery-4',
  cart: 'shopping-cart',
  chart: 'chart-bar',
  close: 'x',
  delete: 'trash',
  dollar: 'currency-dollar',
  email: 'mail',
  globe: 'world',
  grid: 'layout-grid',
  help: 'help-circle',
  image: 'photo',
  info: 'info-circle',
  location: 'map-pin',
  menu: 'menu-2',
  mic: 'microphone',
  more: 'dots',
  'more-vertical': 'dots-vertical',
  pause: 'player-pause',
  play: 'player-play',
  profile: 'user',
  signal: 'antenna-bars-5',
  warning: 'alert-triangle',
  zap: 'bolt',
};

export const iconNames: readonly string[] = Object.keys(ICONS);

/** The name under which an icon is drawn; empty when there is none. */
export function iconNamed(name: string): string {
  const small = name.toLowerCase();
  if (Object.hasOwn(ICONS, small)) return small;
  return Object.hasOwn(ICON_ALIASES, small) ? (ICON_ALIASES[small] as string) : '';
}

/** An icon as a picture of its own; a circle where the name is unknown. */
export function iconSvg(name: string, size = 24, color = '#1f2937'): string {
  const stroke = escaped(color);
  const outline = ICONS[iconNamed(name)];
  const glyph = outline
    ? `<path d="${outline}" fill="none" stroke="${stroke}" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"/>`
    : `<circle cx="12" cy="12" r="9" fill="none" stroke="${stroke}" stroke-width="1.5"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24"><g transform="scale(1)">${glyph}</g></svg>`;
}
