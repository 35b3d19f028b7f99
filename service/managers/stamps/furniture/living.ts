/*
 * Draws living-room furniture from above as SVG text and lists it with labels, sizes and search
 * words. A drawing takes a width and height in centimetres and joins its pieces into one string,
 * where later pieces cover earlier ones, so the order in the string is the stacking order.
 * furnitureStamps wraps the rows at the end and hands a drawing 2 less than the listed size, moved
 * by 1, to keep the outline inside: the 160 by 90 sofa is drawn at 158 by 88. Drawings run when a
 * stamp is asked for, not while the module loads.
 */
import { leaves, monitor, roundTop, shelf, sofa, top } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

const cornerSofa: DrawFurniture = (width, height) => {
  const [deep, back] = [86, 18];
  // Goes clockwise around an L whose two arms are both `deep` wide, with the inner corner at deep,
  // deep. The cushions below rely on that corner.
  const outline = closedPath(
    `M12 0H${width - 12}a12 12 0 0 1 12 12V${deep - 6}q0 6 -6 6H${deep}V${height - 12}a12 12 0 0 1 -12 12H12a12 12 0 0 1 -12 -12V12a12 12 0 0 1 12 -12`,
    'detail',
  );
  // The seats start where the corner cushion ends and stop before the right arm: at a width of 258
  // they share 86 to 240, so they are 77 long.
  const across = repeatBetween(2, deep, width - back, (x, length) => rect(x, back + 4, length, deep - back - 4, 'body', 7));
  // The same row turned downwards, so the callback's start is a y here: at a height of 218 two
  // seats of 57 fill 86 to 200.
  const down = repeatBetween(2, deep, height - back, (y, length) => rect(back + 4, y, deep - back - 4, length, 'body', 7));
  return `${outline}${rect(back + 4, back + 4, deep - back - 4, deep - back - 4, 'body', 7)}${across}${down}`;
};

/** One end of it is long enough for the legs. */
const loungeSofa: DrawFurniture = (width, height) => {
  const [deep, back] = [90, 18];
  // The long end takes a share of the width, while the depth of the seats stays 90. At 258 wide it
  // reaches to 92.88, and the two seats split the rest up to 240.
  const long = width * 0.36;
  const outline = closedPath(
    `M12 0H${width - 12}a12 12 0 0 1 12 12V${deep - 6}q0 6 -6 6H${long}V${height - 8}a8 8 0 0 1 -8 8H12a12 12 0 0 1 -12 -12V12a12 12 0 0 1 12 -12`,
    'detail',
  );
  const seats = repeatBetween(2, long, width - back, (x, length) => rect(x, back + 4, length, deep - back - 4, 'body', 7));
  return `${outline}${rect(back, back + 4, long - back, height - back - 4, 'body', 7)}${seats}`;
};

/**
 * The sofa part is held at a depth of 90, so a greater height goes to the footrest alone. At 83 by
 * 138 the footrest is 51 by 46 and starts 2 below the seat.
 */
const recliner: DrawFurniture = (width, height) =>
  `${sofa(1)(width, 90)}${rect(upright, 92, width - 2 * upright, height - 92, 'detail', 7)}`;
/**
 * How far the footrest is set in on either side. It may stand below its user because that function
 * runs after the module has loaded.
 */
const upright = 16;

const television: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height, 'body', 3)}${repeatBetween(3, 0, width, (x, length) => rect(x, height - 5, length, 5, 'detail'))}${monitor(width / 2, 8, width * 0.7)}`;

const rug: DrawFurniture = (width, height) => {
  // A short thread on both sides for each full 10 of height, all in one path. A height of 168
  // gives 16 rows from y 5 to 155; the last is at least 5 from the lower edge.
  const fringe = Array.from(
    { length: Math.floor(height / 10) },
    (_, index) => `M0 ${5 + index * 10}h6M${width - 6} ${5 + index * 10}h6`,
  ).join('');
  return `${strokedPath(fringe, 'soft')}${rect(6, 0, width - 12, height, 'detail', 2)}${rect(18, 12, width - 36, height - 24, 'body', 2)}`;
};

/**
 * The discs go from large to small, as a larger one drawn later would hide the rest. The height is
 * ignored, so the stamp has to be square and "fixed".
 */
const roundRug: DrawFurniture = (width) =>
  [0, 12, 24].map((inset, index) => drawDisc(width / 2, width / 2, width / 2 - inset, index === 1 ? 'body' : 'detail')).join('');

const lamp: DrawFurniture = (width) => {
  const middle = width / 2;
  // A ray is drawn straight up from the centre and then turned in steps of 45 degrees. It runs
  // from 0.3 to 0.94 of the radius, between the inner disc and the rim.
  const rays = Array.from({ length: 8 }, (_, index) =>
    put(strokedPath(`M0 ${-middle * 0.3}V${-middle * 0.94}`, 'soft'), middle, middle, index * 45),
  ).join('');
  return `${drawDisc(middle, middle, middle, 'body')}${rays}${drawDisc(middle, middle, middle * 0.3, 'detail')}`;
};

const fireplace: DrawFurniture = (width, height) => {
  const flame = 'M0 12C-11 10 -9 -1 -3 -4C-3 0 0 0 1 -10C8 -3 10 9 0 12';
  return `${rect(0, 0, width, height - 8, 'detail', 2)}${closedPath(`M24 ${height - 8}L34 10H${width - 34}L${width - 24} ${height - 8}`, 'body')}${put(closedPath(flame, 'detail'), width / 2, height / 2)}${rect(6, height - 8, width - 12, 8, 'body')}`;
};

/**
 * The callback returns path data instead of elements, so all the lines between keys end up in one
 * path. A width of 140 gives 16 keys of 8.75; the lines stop at 62% of the height.
 */
const keys = (x: number, y: number, width: number, height: number) =>
  rect(x, y, width, height, 'body') +
  strokedPath(
    repeatBetween(Math.round(width / 9), x, x + width, (at, length) => `M${at + length} ${y}v${height * 0.62}`),
    'soft',
  );

const piano: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height - 16, 'detail', 3)}${strokedPath(`M6 10H${width - 6}`, 'soft')}${keys(4, height - 20, width - 8, 20)}`;

const grandPiano: DrawFurniture = (width, height) => {
  // The lid's curved outline ends 26 above the lower edge, and the keyboard block starts at 28, so
  // the block covers the seam by 2.
  const lid = `M0 ${height - 26}V24C0 -6 ${width * 0.52} -8 ${width * 0.56} ${height * 0.22}C${width * 0.6} ${height * 0.48} ${width} ${height * 0.4} ${width} ${height * 0.66}V${height - 26}`;
  return `${closedPath(lid, 'detail')}${rect(0, height - 28, width, 28, 'body', 3)}${keys(8, height - 24, width - 16, 20)}`;
};

/**
 * The leaves come last to spread over the pot: at 58 wide the pot has a radius of 17.4 and the
 * longest leaves reach 28.
 */
const pottedPlant: DrawFurniture = (width) =>
  drawDisc(width / 2, width / 2, width * 0.3, 'detail') + put(leaves(width / 2 - 1, 7), width / 2, width / 2);

/**
 * A key names the stamp's file and is its entry in the library's maps, so it must be unique across
 * all categories; a second one would replace the first there. Drawings that take the width alone
 * are listed as square and "fixed".
 */
export const living = furnitureStamps('living', [
  ['sofa-2', 'Two-seat sofa', 160, 90, 'couch, settee, loveseat', sofa(2)],
  ['sofa-3', 'Three-seat sofa', 220, 90, 'couch, settee', sofa(3)],
  ['sofa-corner', 'Corner sofa', 260, 220, 'couch, sectional, l-shaped', cornerSofa],
  ['sofa-lounge', 'Lounge sofa', 260, 160, 'couch, chaise, daybed', loungeSofa],
  ['armchair', 'Armchair', 85, 85, 'easy chair, club chair', sofa(1)],
  ['recliner', 'Reclining chair', 85, 140, 'armchair, lounger, footrest', recliner],
  [
    'pouf',
    'Pouf',
    55,
    55,
    'ottoman, footstool, stool',
    (width) => drawDisc(width / 2, width / 2, width / 2, 'detail') + drawDisc(width / 2, width / 2, width * 0.32, 'body'),
    'fixed',
  ],
  [
    'coffee-table',
    'Coffee table',
    110,
    60,
    'sofa table, low table',
    (width, height) => top(6)(width, height) + strokedPath(`M12 ${height - 12}H${width - 12}`, 'soft'),
  ],
  ['coffee-table-round', 'Round coffee table', 80, 80, 'sofa table, low table', roundTop, 'fixed'],
  ['side-table', 'Side table', 45, 45, 'end table', top(5)],
  ['tv-stand', 'TV on a stand', 180, 45, 'television, screen, media unit, lowboard', television],
  ['bookcase', 'Bookcase', 120, 35, 'bookshelf, books, shelves', shelf],
  ['floor-lamp', 'Floor lamp', 45, 45, 'light, standing lamp', lamp, 'fixed'],
  ['rug', 'Rug', 240, 170, 'carpet, mat', rug],
  ['rug-round', 'Round rug', 180, 180, 'carpet, mat', roundRug, 'fixed'],
  ['fireplace', 'Fireplace', 150, 55, 'chimney, stove, hearth', fireplace],
  ['piano', 'Piano', 150, 65, 'upright, music', piano],
  ['grand-piano', 'Grand piano', 150, 185, 'wing, music', grandPiano, 'fixed'],
  ['plant', 'House plant', 60, 60, 'pot, flower, green', pottedPlant, 'fixed'],
]);
