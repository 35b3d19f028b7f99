/*
 * Draws what stands in the hall, the laundry, storage and the garage, from above, and lists it as
 * stamps. Small things such as coats, shoes and an iron are drawn about 0, 0 and then moved and
 * turned into place with put, while frames stretch with the size. Where many thin lines belong
 * together, the repeats return path data that is stroked as one path. Parts that should look
 * tucked under something come first in the string.
 */
import { cabinet, monitor } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

/**
 * The drum is a callback that draws about 0, 0 and gets a radius of 18, whatever the machine's
 * size. It is centred above the front strip of 10: at 58 by 60 its centre is 29, 25.
 */
const machine =
  (drum: (middle: number) => string): DrawFurniture =>
  (width, height) =>
    `${rect(0, 0, width, height, 'body', 4)}${rect(0, height - 10, width, 10, 'detail', 2)}${drawDisc(width - 10, height - 5, 2, 'body')}${put(drum(18), width / 2, (height - 10) / 2)}`;

/**
 * The wave is 16 wide, which fits the glass with its radius of 13. The `t` mirrors the first
 * curve, so a crest is followed by a trough.
 */
const washer = machine(
  (radius) => drawDisc(0, 0, radius, 'detail') + drawDisc(0, 0, radius - 5, 'glass') + strokedPath('M-8 1q4 -5 8 0t8 0'),
);
/**
 * One curved stroke from 2 to 11 above the centre is turned by thirds of a circle, and stays
 * inside the inner disc of 13.
 */
const dryer = machine(
  (radius) =>
    drawDisc(0, 0, radius, 'detail') +
    drawDisc(0, 0, radius - 5, 'body') +
    [0, 120, 240].map((angle) => put(strokedPath('M0 -2q4 -4 0 -9'), 0, 0, angle)).join(''),
);

const ironingBoard: DrawFurniture = (width, height) => {
  const middle = height / 2;
  // The sides are parallel up to 70% of the width and then narrow to a tip at the right. The
  // control points 6 above and below the middle are straight over each other there, so the tip is
  // round.
  const board = `M6 0H${width * 0.7}C${width * 0.9} 2 ${width} ${middle - 6} ${width} ${middle}C${width} ${middle + 6} ${width * 0.9} ${height - 2} ${width * 0.7} ${height}H6q-6 0 -6 -6V6q0 -6 6 -6`;
  return closedPath(board, 'body') + put(closedPath('M-14 -7H4Q14 -6 16 0Q14 6 4 7H-14', 'detail'), 28, middle);
};

const basket: DrawFurniture = (width, height) => {
  // Both directions go into one path on purpose: a half transparent stroke covers its own
  // crossings once, while two paths would show darker dots there. The lines lie in the middle of
  // their strips, at y 7, 13, 19, 25 and 31 for a height of 38.
  const weave =
    repeatBetween(5, 4, height - 4, (y, length) => `M4 ${y + length / 2}H${width - 4}`) +
    repeatBetween(6, 4, width - 4, (x, length) => `M${x + length / 2} 4V${height - 4}`);
  return rect(0, 0, width, height, 'detail', 8) + strokedPath(weave, 'soft');
};

const coats: DrawFurniture = (width, height) => {
  // A coat is 56% of its share of the rail and centred on its hook. At 98 wide the share is 24.5
  // and the coat 13.72, so there are gaps between coats.
  const coat = (x: number, length: number) =>
    put(rect(-length * 0.28, 4, length * 0.56, height - 6, 'detail', 6) + strokedPath('M0 2v7'), x + length / 2, 0);
  return rect(0, 0, width, 6, 'body', 2) + repeatBetween(4, 0, width, coat);
};

const shoes: DrawFurniture = (width, height) => {
  // The callback draws a pair, at 34% and 66% of its share. A shoe stays 7 by 21, so a wider rack
  // gets more pairs: a width of 78 gives 3.
  const shoe = (x: number, length: number) =>
    [0.34, 0.66].map((at) => put(rect(-3.5, -10, 7, 21, 'detail', 3.5), x + length * at, height / 2)).join('');
  return rect(0, 0, width, height, 'body', 3) + repeatBetween(Math.round(width / 26), 2, width - 2, shoe);
};

/**
 * Discs from large to small, as each covers the middle of the one before it.
 */
const boiler: DrawFurniture = (width) =>
  drawDisc(width / 2, width / 2, width / 2, 'body') +
  drawDisc(width / 2, width / 2, width * 0.34, 'glass') +
  drawDisc(width / 2, width / 2, 3, 'body');

const drying: DrawFurniture = (width, height) => {
  // The lines are drawn before the two pieces of laundry, which hide the part of the lines that
  // they hang over.
  const lines = repeatBetween(7, 4, height - 4, (y, length) => `M4 ${y + length / 2}H${width - 4}`);
  return (
    rect(0, 0, width, height, 'body', 3) +
    strokedPath(lines, 'soft') +
    rect(width * 0.14, 8, width * 0.24, height * 0.5, 'detail', 2) +
    rect(width * 0.55, height * 0.3, width * 0.28, height * 0.52, 'glass', 2)
  );
};

const workbench: DrawFurniture = (width, height) => {
  // The vise ends at the front edge of the bench, and its stroke starts in the middle of it: 22
  // from the right, for a box from 34 to 10.
  const vise = rect(width - 34, height - 14, 24, 14, 'detail', 2) + strokedPath(`M${width - 22} ${height - 14}v-8`);
  // Drawn upright about 0, 0 and then turned by 50 degrees, so the handle and the head keep
  // together.
  const hammer = put(strokedPath('M0 -4V18') + rect(-9, -9, 18, 8, 'detail', 2), width * 0.3, height * 0.45, 50);
  return `${rect(0, 0, width, height, 'body', 3)}${strokedPath(`M4 10H${width - 4}`, 'soft')}${hammer}${vise}`;
};

/**
 * The console comes after the frame and the belt, as it covers the top 6 of the frame.
 */
const treadmill: DrawFurniture = (width, height) =>
  `${rect(0, 12, width, height - 12, 'body', 6)}${rect(9, 22, width - 18, height - 28, 'detail', 3)}${rect(4, 0, width - 8, 18, 'detail', 5)}${monitor(width / 2, 5, 30)}`;

const car: DrawFurniture = (width, height) => {
  const [w, h] = [width, height];
  // Mirrored about w / 2, so a change on one side needs its counterpart on the other. A control
  // point outside the size does not take the curve there: from y 4 with a control of -4 the front
  // peaks at 0, and the back ends at h - 0.5.
  const body = `M${w * 0.2} 4Q${w / 2} -4 ${w * 0.8} 4Q${w - 10} 10 ${w - 9} 50V${h - 44}Q${w - 8} ${h - 6} ${w * 0.8} ${h - 3}Q${w / 2} ${h + 2} ${w * 0.2} ${h - 3}Q8 ${h - 6} 9 ${h - 44}V50Q10 10 ${w * 0.2} 4`;
  // These are 14 wide but go under the body, whose side is about 9 in, so the outer part is what
  // remains visible.
  const mirrors = rect(0, h * 0.34, 14, 8, 'detail', 3) + rect(w - 14, h * 0.34, 14, 8, 'detail', 3);
  // A curve reaches half the way to its control point: the upper edge goes from 0.39 of the height
  // to 0.34 in the middle.
  const front = closedPath(
    `M22 ${h * 0.39}Q${w / 2} ${h * 0.29} ${w - 22} ${h * 0.39}L${w - 32} ${h * 0.48}Q${w / 2} ${h * 0.44} 32 ${h * 0.48}`,
    'glass',
  );
  const rear = closedPath(
    `M32 ${h * 0.79}Q${w / 2} ${h * 0.82} ${w - 32} ${h * 0.79}L${w - 25} ${h * 0.87}Q${w / 2} ${h * 0.92} 25 ${h * 0.87}`,
    'glass',
  );
  // One path with two open lines, the second being the first mirrored.
  const sides = strokedPath(
    `M19 ${h * 0.43}L27 ${h * 0.52}V${h * 0.76}L19 ${h * 0.83}M${w - 19} ${h * 0.43}L${w - 27} ${h * 0.52}V${h * 0.76}L${w - 19} ${h * 0.83}`,
  );
  return `${mirrors}${closedPath(body, 'body')}${front}${rear}${sides}${strokedPath(`M30 14Q26 60 32 ${h * 0.32}M${w - 30} 14Q${w - 26} 60 ${w - 32} ${h * 0.32}`, 'soft')}`;
};

const bicycle: DrawFurniture = (width, height) => {
  const [middle, w] = [height / 2, width];
  // The wheels are seen from above, so they are thin bars, 66 long at both ends. The handlebar is
  // at the right, which makes that the front.
  const wheels = rect(0, middle - 2.5, 66, 5, 'detail', 2.5) + rect(w - 66, middle - 2.5, 66, 5, 'detail', 2.5);
  const bar = strokedPath(`M${w - 62} 2Q${w - 48} 3 ${w - 50} ${middle}Q${w - 48} ${height - 3} ${w - 62} ${height - 2}`);
  return `${wheels}${strokedPath(`M34 ${middle}H${w - 34}`)}${bar}${closedPath(`M44 ${middle - 8}Q54 ${middle - 3} 72 ${middle - 2}V${middle + 2}Q54 ${middle + 3} 44 ${middle + 8}Q38 ${middle} 44 ${middle - 8}`, 'body')}${strokedPath(`M84 ${middle - 14}V${middle + 14}`)}`;
};

/** The stamps for the hall, the laundry, storage and the garage. */
export const utility = furnitureStamps('utility', [
  ['washing-machine', 'Washing machine', 60, 62, 'washer, laundry', washer],
  ['dryer', 'Dryer', 60, 62, 'tumble dryer, laundry', dryer],
  ['laundry-basket', 'Laundry basket', 55, 40, 'hamper, clothes', basket],
  ['drying-rack', 'Drying rack', 150, 60, 'clothes horse, laundry', drying],
  ['ironing-board', 'Ironing board', 125, 40, 'iron, laundry', ironingBoard],
  ['coat-rack', 'Coat rack', 100, 30, 'wardrobe, hooks, jackets, hall', coats],
  ['shoe-rack', 'Shoe rack', 80, 32, 'shoes, cabinet, hall', shoes],
  [
    'storage-shelf',
    'Storage shelf',
    100,
    45,
    'rack, boxes, pantry',
    (width, height) =>
      rect(0, 0, width, height, 'body', 2) +
      repeatBetween(3, 3, width - 3, (x, length) => rect(x + 2, 6, length - 4, height - 12, 'detail', 2)),
  ],
  ['cupboard', 'Tall cupboard', 80, 40, 'cabinet, storage, pantry', cabinet(2)],
  ['boiler', 'Water heater', 55, 55, 'boiler, heating', boiler, 'fixed'],
  ['workbench', 'Workbench', 160, 65, 'tools, garage, hobby', workbench],
  ['treadmill', 'Treadmill', 80, 175, 'gym, sport, fitness', treadmill],
  ['car', 'Car', 195, 440, 'vehicle, garage, parking', car, 'fixed'],
  ['bicycle', 'Bicycle', 180, 56, 'bike, garage', bicycle, 'fixed'],
]);
