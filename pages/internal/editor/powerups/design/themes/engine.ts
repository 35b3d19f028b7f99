/** All that the first look at themes brings. */
export { sectionsFor } from './kinds.ts';
export { signature, tile } from './tile.ts';
