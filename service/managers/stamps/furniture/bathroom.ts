/*
 * Builds drawings of bathroom fittings as markup strings whose path data follows SVG syntax. A
 * drawing gets a width and a height and joins its shapes from back to front, so a later shape
 * covers an earlier one and a new order changes the picture. Some measures are fractions of the
 * size, while rims and fittings use plain offsets that suit the sizes in the closing table, which
 * hands the functions to furnitureStamps.
 */
import { basin, cabinet, tap } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, drawOval, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

/** A bowl that is fixed to the wall, with its rim. */
const bowl = (width: number, from: number, height: number) => {
  const [middle, half] = [width / 2, width / 2];
  const depth = height - from;
  // The bend comes from the depth left after the inset, so the depth must exceed twice the inset.
  // For the toilet (38 by 62, from 14) it is 48 * 0.55 = 26.4 outside and 36 * 0.55 = 19.8 inside.
  const outline = (inset: number) => {
    const [x, y, bend] = [half - inset, from + inset, (depth - 2 * inset) * 0.55];
    // The 1.15 control points lie past the side, yet the curve stays inside: at width 38 the
    // control is at 40.85 and the line turns back near 36.8.
    return `M${middle - x * 0.8} ${y}H${middle + x * 0.8}C${middle + x * 1.15} ${y + bend} ${middle + x * 0.8} ${height - inset} ${middle} ${height - inset}C${middle - x * 0.8} ${height - inset} ${middle - x * 1.15} ${y + bend} ${middle - x * 0.8} ${y}`;
  };
  return closedPath(outline(0), 'body') + closedPath(outline(6), 'glass');
};

/**
 * The bowl begins at 14 and the back plate ends at 17, so the plate, painted later, hides the
 * bowl's straight edge.
 */
const toilet: DrawFurniture = (width, height) =>
  `${bowl(width, 14, height)}${rect(0, 0, width, 17, 'detail', 4)}${drawDisc(width / 2, 8, 3, 'body')}`;
const bidet: DrawFurniture = (width, height) => `${bowl(width, 0, height)}${tap(width / 2, 2)}`;
const urinal: DrawFurniture = (width, height) => `${rect(0, 0, width, 8, 'detail', 2)}${bowl(width, 6, height)}`;

const washbasin: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'body', 10) + basin(width / 2, height * 0.55, width * 0.37, height * 0.3);

const vanity =
  (basins: number): DrawFurniture =>
  (width, height) =>
    cabinet(basins * 2)(width, height) + repeatBetween(basins, 0, width, (x, length) => basin(x + length / 2, height * 0.5, 22, 14));

/**
 * Oval and tap are drawn around 0 0, so that -45 degrees turns them in place: the oval lies across
 * the diagonal, and the tap's -4 becomes a shift towards the wall corner.
 */
const cornerBasin: DrawFurniture = (width, height) => {
  const front = `M0 0H${width}V${height * 0.45}C${width} ${height * 0.85} ${width * 0.85} ${height} ${width * 0.45} ${height}H0`;
  return (
    closedPath(front, 'body') +
    put(drawOval(0, 0, width * 0.28, height * 0.23, 'glass') + drawDisc(0, 0, 2, 'body'), width * 0.52, height * 0.52, -45) +
    put(tap(0, -4), 12, 12, -45)
  );
};

const bathtub: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height, 'body', 5)}${rect(7, 7, width - 14, height - 14, 'glass', (height - 14) * 0.42)}${drawDisc(26, height / 2, 3, 'body')}${put(tap(0, 0), 3, height / 2, -90)}`;

/**
 * Half the height as radius gives round ends. The inner radius is 7 less, as is its inset (40 and
 * 33 at height 80), which keeps the rim even.
 */
const freeTub: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height, 'body', height / 2)}${rect(7, 7, width - 14, height - 14, 'glass', (height - 14) / 2)}${drawDisc(width / 2, height / 2, 3, 'body')}`;

const cornerTub: DrawFurniture = (width) => {
  // The second argument is the far coordinate, not a length: 10 and 131 at width 140 leave a rim
  // of 10 at the wall and 9 in front.
  const outline = (from: number, size: number) =>
    `M${from} ${from}H${size}V${size * 0.45}C${size} ${size * 0.8} ${size * 0.8} ${size} ${size * 0.45} ${size}H${from}`;
  return closedPath(outline(0, width), 'body') + closedPath(outline(10, width - 9), 'glass') + drawDisc(30, 30, 3, 'body');
};

const shower: DrawFurniture = (width, height) => {
  const fall = `M6 6L${width - 6} ${height - 6}M${width - 6} 6L6 ${height - 6}`;
  return `${rect(0, 0, width, height, 'body', 3)}${rect(5, 5, width - 10, height - 10, 'glass', 3)}${strokedPath(fall, 'soft')}${drawDisc(width / 2, height / 2, 5, 'body')}`;
};

const walkInShower: DrawFurniture = (width, height) => {
  // The pieces join into one path. At width 140 there are 7 tiles with lines from 20 to 120; x = 0
  // is left out because the body's edge is there.
  const tiles = repeatBetween(Math.round(width / 20), 0, width, (x) => (x > 0 ? `M${x} 0V${height}` : ''));
  const pane = rect(0, height - 4, width * 0.62, 4, 'glass');
  return `${rect(0, 0, width, height, 'body')}${strokedPath(tiles, 'soft')}${drawDisc(width * 0.3, height * 0.45, 13, 'glass')}${drawDisc(width * 0.3, height * 0.45, 3, 'body')}${pane}`;
};

const towels: DrawFurniture = (width, height) =>
  strokedPath(`M0 ${height / 2}H${width}`) + repeatBetween(2, 4, width - 4, (x, length) => rect(x + 3, 0, length - 6, height, 'detail', 3));

export const bathroom = furnitureStamps('bathroom', [
  ['toilet', 'Toilet', 38, 62, 'wc, lavatory, restroom', toilet, 'fixed'],
  ['bidet', 'Bidet', 38, 55, 'wc', bidet],
  ['urinal', 'Urinal', 36, 36, 'wc, restroom', urinal],
  ['washbasin', 'Washbasin', 60, 46, 'sink, lavatory, hands', washbasin],
  ['washbasin-corner', 'Corner washbasin', 48, 48, 'sink, lavatory, hands', cornerBasin],
  ['vanity', 'Vanity', 90, 48, 'sink, washbasin, cabinet', vanity(1)],
  ['vanity-double', 'Double vanity', 140, 50, 'sink, washbasin, cabinet', vanity(2)],
  ['bathtub', 'Bathtub', 170, 75, 'bath, tub', bathtub],
  ['bathtub-free', 'Freestanding bathtub', 170, 80, 'bath, tub', freeTub],
  ['bathtub-corner', 'Corner bathtub', 140, 140, 'bath, tub, whirlpool', cornerTub, 'fixed'],
  ['shower', 'Shower', 90, 90, 'cubicle, cabin', shower],
  ['shower-walk-in', 'Walk-in shower', 140, 90, 'cubicle, glass', walkInShower],
  ['towel-rail', 'Towel rail', 60, 12, 'radiator, towels', towels],
]);
