/*
 * Gathers the moving pieces of all packs into one list and makes them findable by key. The pack
 * files deliver plain arrays, `MOTION` gives each an id, a name and an icon, and the lookup table
 * is derived from that list when the module loads. A piece added to a pack's array is therefore
 * found without further registration, while a new pack has to be entered in `MOTION`.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import type { PiecePack } from '../../design/library/catalogue.ts';
import { backgroundPieces } from './backgrounds.ts';
import { buttonPieces } from './buttons.ts';
import { calloutPieces } from './callouts.ts';
import { movingDataPieces } from './data.ts';
import { devicePieces } from './devices.ts';
import { illustrationPieces } from './illustrations.ts';
import { introPieces } from './intros.ts';
import { lowerThirdPieces } from './lower-third-pieces.ts';
import { productPieces } from './product.ts';
import { movingShapePieces } from './shapes.ts';
import { socialPieces } from './social.ts';
import { titlePieces } from './titles.ts';

/** What only videos have: pieces that move, a file for each pack. */
export const MOTION: readonly PiecePack[] = [
  { id: 'motion-titles', name: 'Moving titles', icon: 'text-size', items: titlePieces },
  { id: 'motion-intros', name: 'Intros and endings', icon: 'player-play', items: introPieces },
  { id: 'motion-lower-thirds', name: 'Lower thirds', icon: 'layout-bottombar', items: lowerThirdPieces },
  { id: 'motion-social', name: 'Social', icon: 'heart', items: socialPieces },
  { id: 'motion-callouts', name: 'Callouts', icon: 'pointer', items: calloutPieces },
  { id: 'motion-data', name: 'Counters and data', icon: 'chart-pie', items: movingDataPieces },
  { id: 'motion-devices', name: 'Devices', icon: 'device-desktop', items: devicePieces },
  { id: 'motion-shapes', name: 'Moving shapes', icon: 'shape', items: movingShapePieces },
  { id: 'motion-product', name: 'Product', icon: 'shopping-cart', items: productPieces },
  { id: 'motion-illustrations', name: 'Illustrations', icon: 'bulb', items: illustrationPieces },
  { id: 'motion-backgrounds', name: 'Backgrounds', icon: 'background', items: backgroundPieces },
  { id: 'motion-buttons', name: 'Buttons and controls', icon: 'click', items: buttonPieces },
];

/**
 * Keys have to be unique across all packs, not just within one: a `Map` keeps the last entry for a
 * repeated key, so the earlier piece could no longer be found by it.
 */
const byKey = new Map(MOTION.flatMap(({ items }) => items.map((item) => [item.key, item])));

/**
 * Gives nothing for an unknown key, which callers have to handle.
 */
export const motionPiece = (key: string): LibraryPiece | undefined => byKey.get(key);
