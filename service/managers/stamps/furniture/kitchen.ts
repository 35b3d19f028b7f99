/*
 * Draws kitchen units and appliances as markup strings. Most built-in units pass their own content
 * to a shared frame, which puts the body beneath it and a 5-unit front strip on top, so content is
 * laid out for the height without that strip. The corner counter, fridge, island and bin draw
 * their own outlines. The table at the end hands the functions to furnitureStamps, some of them
 * already bound to a number of doors or cabinets.
 */
import { cabinet, sink, tap } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

/** The front of what is built in. */
const fronted = (width: number, height: number, content: string) =>
  `${rect(0, 0, width, height, 'body', 2)}${content}${rect(0, height - 5, width, 5, 'detail')}`;

/**
 * Both arms are 60 deep, so width and height must exceed 60. The second path follows the inner
 * corner as a strip from 55 to 60.
 */
const cornerCounter: DrawFurniture = (width, height) =>
  closedPath(`M0 0H${width}V60H60V${height}H0`, 'body') + closedPath(`M${width} 55H55V${height}H60V60H${width}`, 'detail');

const plates = (width: number, height: number, count: number) => {
  // Places the two rows within the height without the front strip: 15.95 and 39.05 at height 60.
  // The distance of 23.1 leaves room for radii of 10 and 12, or 11 and 9.
  const [first, second] = [(height - 5) * 0.29, (height - 5) * 0.71];
  const ring = (x: number, y: number, radius: number) => drawDisc(x, y, radius, 'body') + drawDisc(x, y, radius * 0.5, 'detail');
  return repeatBetween(
    count,
    4,
    width - 4,
    (x, length) => ring(x + length / 2, first, count > 2 ? 10 : 11) + ring(x + length / 2, second, count > 2 ? 12 : 9),
  );
};

/**
 * Above a width of 70 there are three columns, otherwise two, so this one function draws four
 * plates at 60 and six at 90.
 */
const hob: DrawFurniture = (width, height) =>
  fronted(width, height, `${rect(4, 4, width - 8, height - 13, 'detail', 4)}${plates(width, height, width > 70 ? 3 : 2)}`);

const oneSink: DrawFurniture = (width, height) => fronted(width, height, `${sink(10, 14, width - 20, height - 27)}${tap(width / 2, 4)}`);

const sinkWithDrainer: DrawFurniture = (width, height) => {
  // Divides sink from drainer. The tap at middle / 2 + 3 is the centre of the sink, which starts
  // at 10 and is middle - 14 wide; at width 110 both come to 31.6.
  const middle = width * 0.52;
  const grooves = [0, 1, 2, 3, 4].map((index) => `M${middle + 8 + index * 8} 16V${height - 15}`).join('');
  return fronted(width, height, `${sink(10, 14, middle - 14, height - 27)}${tap(middle / 2 + 3, 4)}${strokedPath(grooves, 'soft')}`);
};

const doubleSink: DrawFurniture = (width, height) =>
  fronted(width, height, `${repeatBetween(2, 6, width - 6, (x, length) => sink(x + 4, 14, length - 8, height - 27))}${tap(width / 2, 6)}`);

const fridge =
  (doors: number): DrawFurniture =>
  (width, height) => {
    // A single door has its handle at the left. With two, the first door has it at its right end
    // and the second at its left, so they flank the gap: at width 92 they run from 39 to 30 and
    // from 53 to 62.
    const handles = repeatBetween(doors, 0, width, (x, length) =>
      strokedPath(`M${doors === 1 || x > 0 ? x + 7 : x + length - 7} ${height}h${doors === 1 || x > 0 ? 9 : -9}`),
    );
    // Each stroke passes through the centre and has a head at both ends, so three turns of 60
    // degrees make six arms.
    const flake = [0, 60, 120]
      .map((angle) => put(strokedPath('M0 -11V11M-4 -9L0 -5L4 -9M-4 9L0 5L4 9'), width / 2, (height - 7) / 2, angle))
      .join('');
    const front = repeatBetween(doors, 0, width, (x, length) => rect(x, height - 7, length, 7, 'detail', 1));
    return `${rect(0, 0, width, height, 'body', 4)}${front}${handles}${flake}`;
  };

/**
 * The glass spans 7 to height - 12, so its centre is (height - 5) / 2, the same as the disc's.
 */
const dishwasher: DrawFurniture = (width, height) => {
  const racks = [0.25, 0.5, 0.75].map((at) => `M${width * at} 10V${height - 15}`).join('');
  return fronted(
    width,
    height,
    rect(7, 7, width - 14, height - 19, 'glass', 5) + strokedPath(racks, 'soft') + drawDisc(width / 2, (height - 5) / 2, 8, 'body'),
  );
};

const oven: DrawFurniture = (width, height) =>
  fronted(
    width,
    height,
    `${rect(7, 7, width - 14, height - 19, 'detail', 3)}${strokedPath([0.28, 0.42, 0.56, 0.7].map((at) => `M12 ${height * at}H${width - 12}`).join(''), 'soft')}`,
  );

/**
 * The cooking plate is built around 0 0 and moved as one piece. The sink keeps a width of 52, so
 * the tap is placed 26 further on to sit at its middle.
 */
const island: DrawFurniture = (width, height) => {
  const inner = rect(5, 5, width - 10, height - 10, 'body', 2);
  return `${rect(0, 0, width, height, 'detail', 4)}${inner}${put(rect(-20, -26, 40, 52, 'detail', 4) + drawDisc(0, -13, 9, 'body') + drawDisc(0, 12, 11, 'body'), width * 0.25, height / 2)}${sink(width * 0.58, height / 2 - 19, 52, 38)}${tap(width * 0.58 + 26, height / 2 - 28)}`;
};

/**
 * The handle runs from 0.36 to 0.64 of the width and is thus centred. The width alone sets the
 * size, so the bin is round.
 */
const bin: DrawFurniture = (width) =>
  drawDisc(width / 2, width / 2, width / 2, 'detail') +
  drawDisc(width / 2, width / 2, width * 0.36, 'body') +
  strokedPath(`M${width * 0.36} ${width / 2}h${width * 0.28}`);

export const kitchen = furnitureStamps('kitchen', [
  ['kitchen-counter', 'Counter', 120, 60, 'worktop, cabinet, base unit', cabinet(2)],
  ['kitchen-counter-narrow', 'Narrow counter', 60, 60, 'worktop, cabinet, base unit', cabinet(1)],
  ['kitchen-corner', 'Corner counter', 90, 90, 'worktop, cabinet, l-shaped', cornerCounter],
  ['kitchen-island', 'Kitchen island', 200, 95, 'worktop, cooking, breakfast bar', island],
  ['kitchen-sink', 'Kitchen sink', 60, 60, 'basin, washing up, tap', oneSink],
  ['kitchen-sink-drainer', 'Sink with drainer', 110, 60, 'basin, washing up, tap', sinkWithDrainer],
  ['kitchen-sink-double', 'Double sink', 100, 60, 'basin, washing up, tap', doubleSink],
  ['stove', 'Stove', 60, 60, 'cooker, hob, cooktop, range', hob],
  ['stove-wide', 'Wide stove', 90, 60, 'cooker, hob, cooktop, range', hob],
  ['oven', 'Tall oven', 60, 60, 'baking, microwave', oven],
  ['fridge', 'Fridge', 60, 65, 'refrigerator, freezer', fridge(1)],
  ['fridge-double', 'Double fridge', 92, 75, 'refrigerator, freezer, side by side', fridge(2)],
  ['dishwasher', 'Dishwasher', 60, 60, 'washing up', dishwasher],
  ['bin', 'Trash can', 34, 34, 'bin, garbage, waste', bin, 'fixed'],
]);
