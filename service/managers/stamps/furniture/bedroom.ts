/*
 * Draws furniture for bedrooms and children's rooms by laying details over shared beds, cabinets
 * and wardrobes. The shared makers take a count and return a drawing function, which is either
 * called here with a reduced size or put straight into a table. Shapes are joined from back to
 * front, so details must follow the base they lie on. Two tables at the end pass the results to
 * furnitureStamps.
 */
import { bed, cabinet, wardrobe } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, drawOval, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

/**
 * The discs are centred on the height without its front 5 units, so at height 40 they sit at 17.5
 * and not at 20.
 */
const nightstand: DrawFurniture = (width, height) =>
  cabinet(1)(width, height) +
  drawDisc(width / 2, (height - 5) / 2, width * 0.27, 'detail') +
  drawDisc(width / 2, (height - 5) / 2, width * 0.1, 'body');

/**
 * The doors run on two tracks that meet at height - 5. Each takes 54% of the width, so at 240 they
 * overlap from 110.4 to 129.6.
 */
const slidingWardrobe: DrawFurniture = (width, height) => {
  const plain = wardrobe(1)(width, height);
  return `${plain}${rect(0, height - 9, width * 0.54, 4, 'glass')}${rect(width * 0.46, height - 5, width * 0.54, 5, 'glass')}`;
};

/**
 * The table gives up 14 units of height to make room for the stool. At height 70 the stool spans
 * 35 to 69 and is painted last, over the front of the table.
 */
const dressingTable: DrawFurniture = (width, height) =>
  `${cabinet(3)(width, height - 14)}${drawOval(width / 2, 7, width * 0.28, 5, 'glass')}${put(drawDisc(0, 0, 17, 'detail'), width / 2, height - 18)}`;

const bunkBed: DrawFurniture = (width, height) => {
  // Steps start 12 below the top of the ladder, which is always 70 long. At height 205 the ladder
  // runs from 111 to 181 with steps at 123, 138, 153 and 168; it needs a height of at least 145 to
  // fit.
  const steps = [0, 1, 2, 3].map((index) => `M${width - 20} ${height * 0.6 + index * 15}h20`).join('');
  return `${bed(1)(width - 20, height)}${rect(width - 20, height * 0.6 - 12, 20, 70, 'body', 2)}${strokedPath(steps)}`;
};

const crib: DrawFurniture = (width, height) => {
  // Here the repetition runs down the height, so the callback's position is a y. Each bar is a
  // pair of 6-unit dashes that end 1 unit short of the mattress.
  const bars = repeatBetween(11, 4, height - 4, (y, length) => strokedPath(`M0 ${y + length / 2}h6M${width - 6} ${y + length / 2}h6`));
  return `${rect(0, 0, width, height, 'detail', 4)}${bars}${rect(7, 7, width - 14, height - 14, 'body', 7)}${rect(14, 14, width - 28, 22, 'detail', 8)}`;
};

const changingTable: DrawFurniture = (width, height) =>
  `${cabinet(2)(width, height)}${rect(7, 7, width - 14, height - 19, 'detail', 10)}${rect(15, 15, width - 30, height - 35, 'body', 8)}`;

const toyBox: DrawFurniture = (width, height) => {
  const block = (x: number, angle: number) => put(rect(-7, -7, 14, 14, 'detail', 2), x, height / 2, angle);
  return `${rect(0, 0, width, height, 'body', 4)}${rect(5, 5, width - 10, height - 10, 'body', 2)}${block(width * 0.24, 15)}${drawDisc(width / 2, height / 2, 9, 'glass')}${block(width * 0.76, -20)}`;
};

/** One sleeps in it as in a tent. */
const playTent: DrawFurniture = (width) => {
  // Half the width serves as both x and y, so the tent is square. Two triangles from the back and
  // front edges meet here and leave the sides in the body style; the disc covers their tips.
  const middle = width / 2;
  const corners = `M0 0H${width}V${width}H0`;
  return `${closedPath(corners, 'body')}${closedPath(`M0 0L${middle} ${middle}L${width} 0`, 'detail')}${closedPath(`M0 ${width}L${middle} ${middle}L${width} ${width}`, 'detail')}${drawDisc(middle, middle, 5, 'body')}`;
};

export const bedroom = furnitureStamps('bedroom', [
  ['bed-single', 'Single bed', 90, 200, 'one person', bed(1)],
  ['bed-small-double', 'Small double bed', 140, 200, 'full', bed(2)],
  ['bed-double', 'Double bed', 160, 200, 'queen, two persons', bed(2)],
  ['bed-king', 'King-size bed', 200, 210, 'double, two persons', bed(2)],
  ['nightstand', 'Nightstand', 45, 40, 'bedside table, lamp', nightstand],
  ['wardrobe', 'Wardrobe', 150, 60, 'closet, armoire, clothes', wardrobe(3)],
  ['wardrobe-narrow', 'Narrow wardrobe', 100, 60, 'closet, armoire, clothes', wardrobe(2)],
  ['wardrobe-sliding', 'Sliding wardrobe', 240, 65, 'closet, armoire, clothes, mirror', slidingWardrobe],
  ['dresser', 'Chest of drawers', 120, 48, 'dresser, commode', cabinet(3)],
  ['dressing-table', 'Dressing table', 110, 70, 'vanity, mirror, make-up', dressingTable],
]);

export const kids = furnitureStamps('kids', [
  ['bunk-bed', 'Bunk bed', 115, 205, 'loft bed, children', bunkBed],
  ['crib', 'Crib', 70, 130, 'cot, baby bed', crib],
  ['changing-table', 'Changing table', 90, 70, 'baby, diapers', changingTable],
  ['toy-box', 'Toy box', 90, 40, 'toys, chest', toyBox],
  ['play-tent', 'Play tent', 120, 120, 'tipi, toys', playTent],
]);
