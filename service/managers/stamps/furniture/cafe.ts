/*
 * Draws furniture for cafés, bars and shops. Repeated items such as stools, bottles and cakes get
 * their number from the width, so a wider piece holds more of them instead of larger ones. Seating
 * reuses shared chairs and sofas, turned half round for the opposite side. Later shapes cover
 * earlier ones, and the table at the end hands the drawings to furnitureStamps.
 */
import { chair, seated, seatedRound, sofa } from '../parts.ts';
import { type DrawFurniture, drawDisc, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

const bar: DrawFurniture = (width, height) => {
  const stool = drawDisc(0, 0, 17, 'body') + drawDisc(0, 0, 11, 'detail');
  // Rounding down gives each stool at least 60 units for its diameter of 34. At height 108 the
  // stools span 73 to 107, clear of the counter that ends at 64.
  const stools = repeatBetween(Math.floor(width / 60), 0, width, (x, length) => put(stool, x + length / 2, height - 18));
  return `${rect(0, 0, width, height - 44, 'body', 4)}${strokedPath(`M6 ${height - 58}H${width - 6}`, 'soft')}${stools}`;
};

const booth: DrawFurniture = (width, height) => {
  const bench = sofa(1);
  // Shifting the bench by half the size puts the booth's centre at 0 0, so the 180 degree copy
  // lands on the opposite edge. At height 176 the benches end at 52 and start at 124, with the
  // table from 56 to 120 between them.
  const side = put(bench(width, 52), -width / 2, -height / 2);
  return `${put(side, width / 2, height / 2)}${put(side, width / 2, height / 2, 180)}${rect(10, height / 2 - 32, width - 20, 64, 'body', 4)}`;
};

/**
 * The two bounds serve only to find the middle: 5 and 23, the edges of the shelf in backBar, give
 * y = 14.
 */
const bottles = (width: number, from: number, to: number) =>
  repeatBetween(Math.floor(width / 20), 8, width - 8, (x, length) => drawDisc(x + length / 2, (from + to) / 2, 5, 'glass'));

const backBar: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'body', 2) +
  rect(4, 5, width - 8, 18, 'detail', 2) +
  bottles(width, 5, 23) +
  strokedPath(`M0 ${height - 6}H${width}`);

const showcase: DrawFurniture = (width, height) => {
  const cakes = repeatBetween(
    Math.floor((width - 20) / 34),
    10,
    width - 10,
    (x, length) =>
      drawDisc(x + length / 2, height * 0.58, 11, 'detail') + strokedPath(`M${x + length / 2 - 11} ${height * 0.58}h22`, 'soft'),
  );
  return `${rect(0, 0, width, height, 'body', 5)}${rect(6, height * 0.3, width - 12, height * 0.62, 'glass', 4)}${cakes}`;
};

/**
 * The body stops 10 units short so that the strokes below the two holders can run on to the front
 * edge.
 */
const espresso: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height - 10, 'body', 6)}${repeatBetween(3, 8, width - 8, (x, length) => drawDisc(x + length / 2, 14, 6, 'glass'))}${repeatBetween(2, 10, width - 10, (x, length) => rect(x + length / 2 - 9, height - 22, 18, 12, 'detail', 3) + strokedPath(`M${x + length / 2} ${height - 10}v10`))}`;

const register: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'body', 4) +
  rect(5, 5, width - 10, height * 0.36, 'glass', 2) +
  [0.3, 0.5, 0.7].map((x) => [0.62, 0.8].map((y) => drawDisc(width * x, height * y, 2.5, 'detail')).join('')).join('');

const rack: DrawFurniture = (width, height) => {
  const middle = height / 2;
  // Each garment is one stroke slanting 4 units to the right. The rail is joined afterwards and so
  // crosses over them.
  const clothes = repeatBetween(Math.floor(width / 13), 6, width - 6, (x, length) =>
    strokedPath(`M${x + length / 2 - 2} 4l4 ${height - 8}`, 'soft'),
  );
  return clothes + strokedPath(`M0 ${middle}H${width}M3 ${middle - 12}v24M${width - 3} ${middle - 12}v24`);
};

/**
 * The second chair is centred on 0 0 before its half turn, so it stays within the last 48 units.
 * At height 146 the table spans 40 to 106 and covers 8 units of each chair.
 */
const parlor: DrawFurniture = (width, height) =>
  put(chair(46, 48), (width - 46) / 2, 0) +
  put(put(chair(46, 48), -23, -24), width / 2, height - 24, 180) +
  drawDisc(width / 2, height / 2, 33, 'body');

export const cafe = furnitureStamps('cafe', [
  ['cafe-2', 'Café table for 2', 68, 146, 'bistro, restaurant, chairs', parlor],
  ['cafe-3', 'Café table for 3', 146, 146, 'bistro, restaurant, chairs', seatedRound(3), 'fixed'],
  ['cafe-4', 'Restaurant table for 4', 120, 136, 'bistro, chairs', seated(2)],
  ['booth', 'Booth for 4', 130, 176, 'restaurant, bench, diner', booth],
  ['bar', 'Bar with stools', 300, 108, 'counter, pub, drinks', bar],
  ['back-bar', 'Bottle shelf', 200, 45, 'bar, drinks, back bar', backBar],
  ['showcase', 'Glass counter', 150, 75, 'display, cakes, bakery, shop', showcase],
  ['espresso-machine', 'Espresso machine', 75, 58, 'coffee, barista', espresso],
  ['cash-register', 'Cash register', 42, 42, 'till, checkout, pay, shop', register],
  ['clothes-rail', 'Clothes rail', 150, 52, 'rack, shop, fashion', rack],
]);
