/** All that the first look at themes brings. */
export { groundBehind, sectionsOn } from './on-page.ts';
export { signature, tile } from './tile.ts';
