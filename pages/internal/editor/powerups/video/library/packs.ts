import type { Piece } from '../../design/library/builders.ts';
import type { Pack } from '../../design/library/catalogue.ts';
import { backgrounds } from './backgrounds.ts';
import { buttons } from './buttons.ts';
import { callouts } from './callouts.ts';
import { data } from './data.ts';
import { devices } from './devices.ts';
import { illustrations } from './illustrations.ts';
import { intros } from './intros.ts';
import { lowerThirds } from './lower-thirds.ts';
import { product } from './product.ts';
import { shapes } from './shapes.ts';
import { social } from './social.ts';
import { titles } from './titles.ts';

/** What only videos have: pieces that move, a file for each pack. */
export const MOTION: readonly Pack[] = [
  { id: 'motion-titles', name: 'Moving titles', icon: 'text-size', items: titles },
  { id: 'motion-intros', name: 'Intros and endings', icon: 'player-play', items: intros },
  { id: 'motion-lower-thirds', name: 'Lower thirds', icon: 'layout-bottombar', items: lowerThirds },
  { id: 'motion-social', name: 'Social', icon: 'heart', items: social },
  { id: 'motion-callouts', name: 'Callouts', icon: 'pointer', items: callouts },
  { id: 'motion-data', name: 'Counters and data', icon: 'chart-pie', items: data },
  { id: 'motion-devices', name: 'Devices', icon: 'device-desktop', items: devices },
  { id: 'motion-shapes', name: 'Moving shapes', icon: 'shape', items: shapes },
  { id: 'motion-product', name: 'Product', icon: 'shopping-cart', items: product },
  { id: 'motion-illustrations', name: 'Illustrations', icon: 'bulb', items: illustrations },
  { id: 'motion-backgrounds', name: 'Backgrounds', icon: 'background', items: backgrounds },
  { id: 'motion-buttons', name: 'Buttons and controls', icon: 'click', items: buttons },
];

const byKey = new Map(MOTION.flatMap(({ items }) => items.map((item) => [item.key, item])));

export const motionPiece = (key: string): Piece | undefined => byKey.get(key);
