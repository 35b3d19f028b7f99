/*
 * Draws plants, garden furniture, water and play equipment as markup strings. Round pieces are
 * written around 0 0 from a radius, which makes turning copies simple, and are then moved into
 * place by a shared wrapper; the others draw straight into their width and height. Repeated parts
 * come either from fixed angles or from a count based on the size. Shapes are joined from back to
 * front, so a hub or beam that hides line ends has to come last. The closing table gives the
 * functions to furnitureStamps.
 */
import { crown, leaves, pointOnCircle, seated, sofa } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, drawOval, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

/**
 * Turns a drawing around 0 0 into one that starts at the top left corner. The radius is half the
 * width and the height is not used, so the result fits a square; at width 250 it is moved by 125
 * both ways.
 */
const centered =
  (draw: (radius: number) => string): DrawFurniture =>
  (width) =>
    put(draw(width / 2), width / 2, width / 2);

const leafyTree = centered((radius) => {
  // One twig is drawn upwards and turned to five slightly uneven angles. Its measures are shares
  // of the radius, so the same drawing serves both tree sizes in the table.
  const twigs = [20, 95, 165, 235, 305].map((angle) =>
    put(
      strokedPath(
        `M0 0Q${radius * 0.1} ${-radius * 0.3} 0 ${-radius * 0.62}M${radius * 0.03} ${-radius * 0.3}L${radius * 0.2} ${-radius * 0.46}`,
        'soft',
      ),
      0,
      0,
      angle,
    ),
  );
  return crown(radius, 11) + twigs.join('') + drawDisc(0, 0, radius * 0.07, 'detail');
});

const conifer = centered((radius) => {
  // Even points lie on the rim and odd ones at 0.78 of it, giving 14 tips. The number of points
  // must stay even, or two tips would meet where the outline closes.
  const points = Array.from({ length: 28 }, (_, index) => pointOnCircle((index * 360) / 28, index % 2 ? radius * 0.78 : radius));
  // 14 needles at 360 / 14 degrees fall exactly on the tips, because those are every second one of
  // 28 points.
  const needles = Array.from({ length: 14 }, (_, index) => put(strokedPath(`M0 0V${-radius * 0.8}`, 'soft'), 0, 0, (index * 360) / 14));
  return (
    closedPath(`M${points.map((point) => point.map((at) => at.toFixed(1)).join(' ')).join('L')}`, 'plant') +
    needles.join('') +
    drawDisc(0, 0, radius * 0.07, 'detail')
  );
});

const palm = centered((radius) => leaves(radius, 9) + drawDisc(0, 0, radius * 0.1, 'detail'));

const bush = centered(
  (radius) =>
    crown(radius, 8) +
    put(
      strokedPath(
        `M${-radius * 0.4} ${radius * 0.1}q${radius * 0.2} ${-radius * 0.3} ${radius * 0.4} 0M0 ${-radius * 0.25}q${radius * 0.2} ${-radius * 0.3} ${radius * 0.4} 0M${radius * 0.05} ${radius * 0.4}q${radius * 0.2} ${-radius * 0.3} ${radius * 0.4} 0`,
        'soft',
      ),
      0,
      0,
    ),
);

const hedge: DrawFurniture = (width, height) => {
  // The width must be at least 12.5, so that the count is 1 or more and the division below stays
  // finite. A width of 200 gives 8 bumps of 25.
  const count = Math.round(width / 25);
  const bump = width / count;
  // Runs up the left side from height - 3 to 3. A quadratic curve reaches only half as far as its
  // control point, so the bumps with a control of 6 use up just this margin of 3.
  const ends = `q${-bump * 0.3} ${-height / 2 + 3} 0 ${-height + 6}`;
  // All moves after the first point are relative: up, along the top, down, and back along the
  // bottom. The same count both ways brings the line back to its start, so change the two halves
  // together.
  const outline = `M0 ${height - 3}${ends}${`q${bump / 2} -6 ${bump} 0`.repeat(count)}q${bump * 0.3} ${height / 2 - 3} 0 ${height - 6}${`q${-bump / 2} 6 ${-bump} 0`.repeat(count)}`;
  const twigs = repeatBetween(
    count,
    0,
    width,
    (x, length) => `M${x + length * 0.25} ${height * 0.6}q${length * 0.25} ${-height * 0.3} ${length * 0.5} 0`,
  );
  return closedPath(outline, 'plant') + strokedPath(twigs, 'soft');
};

/**
 * Five petals stand 72 degrees apart. Their centres are about 0.71 of the radius from each other
 * and each is 0.84 wide, so neighbours overlap; the heart goes on top.
 */
const flower = (radius: number) =>
  [0, 72, 144, 216, 288].map((angle) => put(drawDisc(0, -radius * 0.6, radius * 0.42, 'body'), 0, 0, angle)).join('') +
  drawDisc(0, 0, radius * 0.34, 'detail');

const flowerBed: DrawFurniture = (width, height) => {
  // Rounding x / length recovers the index of the flower, as the start offset of 6 is less than
  // half a cell. At width 200 the cells are 37.6 wide: 6 gives 0 and moves up by 5, 43.6 gives 1
  // and moves down.
  const flowers = repeatBetween(Math.floor(width / 36), 6, width - 6, (x, length) =>
    put(flower(12), x + length / 2, height / 2 + (Math.round(x / length) % 2 ? 5 : -5)),
  );
  return `${rect(0, 0, width, height, 'detail', 5)}${rect(5, 5, width - 10, height - 10, 'plant', 3)}${flowers}`;
};

const vegetables: DrawFurniture = (width, height) => {
  // The outer repetition runs down the height and the inner one along the width. At 160 by 90 each
  // plant, 22 across, gets a cell of 24 by about 24.7.
  const rows = repeatBetween(3, 8, height - 8, (y, down) =>
    repeatBetween(Math.floor(width / 26), 8, width - 8, (x, length) => put(crown(11, 5), x + length / 2, y + down / 2)),
  );
  return `${rect(0, 0, width, height, 'detail', 3)}${rect(5, 5, width - 10, height - 10, 'body', 2)}${rows}`;
};

const planter: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'detail', 4) +
  repeatBetween(Math.round(width / height), 3, width - 3, (x, length) => put(leaves(height * 0.42, 6), x + length / 2, height / 2));

const lounger: DrawFurniture = (width, height) => {
  // The first slat at 0.36 of the height is wanted, so no position is skipped. It falls just below
  // the head part, which ends at 67.35 when the height is 195, where the slat is at 70.2.
  const slats = repeatBetween(9, height * 0.36, height - 6, (y) => `M4 ${y}H${width - 4}`);
  return `${rect(0, 0, width, height, 'body', 6)}${rect(3, 3, width - 6, height * 0.33, 'detail', 6)}${rect(12, 9, width - 24, 20, 'body', 8)}${strokedPath(slats, 'soft')}`;
};

const parasol = centered((radius) => {
  // The offset of 22.5 degrees turns flat sides, not corners, towards the edges of the square.
  const corners = Array.from({ length: 8 }, (_, index) => pointOnCircle(index * 45 + 22.5, radius));
  const [start, ...others] = corners.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`);
  // Fills every second segment. The highest pair is 6 and 7, so the index never has to wrap round
  // to the first corner.
  const gores = [0, 2, 4, 6].map((index) => closedPath(`M0 0L${[start, ...others][index]}L${[start, ...others][index + 1]}`, 'detail'));
  return closedPath(`M${[start, ...others].join('L')}`, 'body') + gores.join('') + drawDisc(0, 0, 4, 'body');
});

const pool: DrawFurniture = (width, height) => {
  // Each t mirrors the previous control point, so a crest is followed by a trough and another
  // crest. Every wave is 72 long whatever the width.
  const waves = [0.3, 0.52, 0.74].map((at, index) => `M${width * (0.2 + index * 0.12)} ${height * at}q12 -9 24 0t24 0t24 0`).join('');
  // The rails run from width - 26 to width - 4, across the inner edge at width - 14, so the ladder
  // lies partly on water and partly on the rim.
  const ladder = strokedPath(
    `M${width - 26} ${height / 2 - 11}h22M${width - 26} ${height / 2 + 11}h22M${width - 20} ${height / 2 - 11}v22M${width - 13} ${height / 2 - 11}v22`,
  );
  return `${rect(0, 0, width, height, 'body', 14)}${rect(14, 14, width - 28, height - 28, 'glass', 8)}${strokedPath(waves, 'soft')}${ladder}`;
};

const pond: DrawFurniture = (width, height) => {
  const outline = (scale: number) => {
    // Takes shares of the size and scales them about the centre. For 0.02 at width 260 the x is
    // 5.2 at scale 1 and 22.7 at scale 0.86, which leaves a bank around the water.
    const at = (x: number, y: number) =>
      `${(width * (0.5 + (x - 0.5) * scale)).toFixed(1)} ${(height * (0.5 + (y - 0.5) * scale)).toFixed(1)}`;
    return `M${at(0.02, 0.52)}C${at(0, 0.1)} ${at(0.36, -0.06)} ${at(0.56, 0.1)}C${at(0.74, 0.22)} ${at(1.02, 0.18)} ${at(0.98, 0.58)}C${at(0.95, 1.02)} ${at(0.6, 0.98)} ${at(0.42, 0.93)}C${at(0.2, 0.96)} ${at(0.03, 0.86)} ${at(0.02, 0.52)}`;
  };
  // Drawn around 0 0 for two uses; the 120 degree turn makes the notch of the second leaf point
  // elsewhere.
  const lily = drawDisc(0, 0, 9, 'plant') + strokedPath('M0 0L7 -6');
  return (
    closedPath(outline(1), 'detail') +
    closedPath(outline(0.86), 'glass') +
    put(lily, width * 0.3, height * 0.4) +
    put(lily, width * 0.4, height * 0.56, 120) +
    strokedPath(`M${width * 0.6} ${height * 0.6}q10 -7 20 0t20 0`, 'soft')
  );
};

const hotTub = centered((radius) => {
  const jets = [45, 135, 225, 315].map((angle) => drawDisc(...pointOnCircle(angle, radius * 0.5), 4, 'body')).join('');
  return `${rect(-radius, -radius, 2 * radius, 2 * radius, 'body', 18)}${drawDisc(0, 0, radius - 16, 'glass')}${jets}`;
});

const grill: DrawFurniture = (width, height) => {
  const middle = height / 2;
  // The bars are centred on 0 and moved later. They keep a span of 44 and a length of 28 at any
  // size, so the lid, 0.6 of the width, has to be wider than that.
  const bars = repeatBetween(8, -22, 22, (x, length) => strokedPath(`M${x + length / 2} -14V14`, 'soft'));
  const shelves = rect(0, middle - 18, width, 36, 'detail', 3);
  return `${shelves}${rect(width * 0.2, 0, width * 0.6, height, 'body', 8)}${put(bars, width / 2, middle)}${strokedPath(`M${width * 0.3} ${height - 7}H${width * 0.7}`)}`;
};

const firePit = centered((radius) => {
  // Stones reach 0.84 + 0.15 = 0.99 of the radius and so stay inside. With 12 of them the centres
  // are about 0.435 of the radius apart against a width of 0.44, so they just touch.
  const stones = Array.from({ length: 12 }, (_, index) =>
    put(drawOval(0, -radius * 0.84, radius * 0.22, radius * 0.15, 'detail'), 0, 0, index * 30),
  ).join('');
  const logs = [20, 80, 140].map((angle) => put(rect(-radius * 0.5, -4, radius, 8, 'body', 3), 0, 0, angle)).join('');
  return stones + logs;
});

const sandbox: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height, 'detail', 4)}${rect(12, 12, width - 24, height - 24, 'body', 3)}${put(drawDisc(0, 0, 10, 'glass') + drawDisc(0, 0, 6, 'body'), width * 0.35, height * 0.42)}${put(rect(-3, -14, 6, 16, 'detail', 2) + rect(-6, 1, 12, 14, 'detail', 5), width * 0.66, height * 0.58, 40)}`;

const swing: DrawFurniture = (width, height) => {
  // The half heights cancel out, so the ropes end at y = 24 at any height. The beam is joined
  // after the seats and therefore crosses over the ropes.
  const seat = (x: number) =>
    put(
      rect(-22, -8, 44, 16, 'detail', 4) + strokedPath(`M-19 -8V${-height / 2 + 10}M19 -8V${-height / 2 + 10}`, 'soft'),
      x,
      height / 2 + 14,
    );
  const legs = strokedPath(`M6 4V${height - 4}M${width - 6} 4V${height - 4}`);
  return `${legs}${seat(width * 0.32)}${seat(width * 0.68)}${rect(0, height / 2 - 32, width, 8, 'body', 4)}`;
};

const trampoline = centered((radius) => {
  // The springs end at radius - 18, exactly where the mat begins, so that number has to change in
  // both places.
  const springs = Array.from({ length: 24 }, (_, index) =>
    put(strokedPath(`M0 ${-radius + 4}V${-radius + 18}`, 'soft'), 0, 0, index * 15),
  ).join('');
  return drawDisc(0, 0, radius, 'body') + springs + drawDisc(0, 0, radius - 18, 'detail');
});

const hammock: DrawFurniture = (width, height) => {
  const middle = height / 2;
  const cloth = `M40 ${middle}Q70 0 ${width / 2} 0Q${width - 70} 0 ${width - 40} ${middle}Q${width - 70} ${height} ${width / 2} ${height}Q70 ${height} 40 ${middle}`;
  // The factors put the controls at 0.05, 0.5 and 0.95 of the height. The curves go only halfway
  // there: at height 90 the first control is 4.5 and the stripe passes the middle at 24.75, inside
  // the cloth.
  const stripes = [0.25, 0.5, 0.75].map((at) => `M52 ${middle}Q${width / 2} ${height * (at * 1.8 - 0.4)} ${width - 52} ${middle}`).join('');
  return `${strokedPath(`M0 ${middle}H40M${width - 40} ${middle}H${width}`)}${closedPath(cloth, 'detail')}${strokedPath(stripes, 'soft')}${drawDisc(5, middle, 5, 'body')}${drawDisc(width - 5, middle, 5, 'body')}`;
};

export const garden = furnitureStamps('garden', [
  ['tree', 'Tree', 260, 260, 'green, leaves', leafyTree, 'fixed'],
  ['tree-small', 'Small tree', 160, 160, 'green, leaves, fruit', leafyTree, 'fixed'],
  ['conifer', 'Conifer', 200, 200, 'tree, fir, pine, spruce', conifer, 'fixed'],
  ['palm', 'Palm', 180, 180, 'tree, tropical', palm, 'fixed'],
  ['bush', 'Bush', 90, 90, 'shrub, green', bush, 'fixed'],
  ['hedge', 'Hedge', 200, 50, 'bushes, green, fence', hedge],
  ['flower-bed', 'Flower bed', 200, 60, 'flowers, border', flowerBed],
  ['vegetable-bed', 'Raised bed', 160, 90, 'vegetables, garden, herbs', vegetables],
  ['planter', 'Planter', 100, 40, 'pot, balcony, flowers', planter],
  ['garden-table', 'Garden table for 6', 180, 150, 'terrace, chairs, patio', seated(3, false, 8)],
  ['garden-sofa', 'Garden sofa', 170, 80, 'terrace, couch, bench, patio', sofa(2)],
  ['sun-lounger', 'Sun lounger', 70, 195, 'deck chair, sunbed, terrace', lounger],
  ['parasol', 'Parasol', 250, 250, 'umbrella, shade, sun', parasol, 'fixed'],
  ['hammock', 'Hammock', 300, 90, 'rest, garden', hammock],
  ['grill', 'Grill', 130, 60, 'barbecue, bbq', grill],
  ['fire-pit', 'Fire pit', 100, 100, 'campfire', firePit, 'fixed'],
  ['pool', 'Pool', 600, 300, 'swimming, water', pool],
  ['hot-tub', 'Hot tub', 200, 200, 'whirlpool, spa', hotTub, 'fixed'],
  ['pond', 'Pond', 260, 180, 'water, fish', pond],
  ['sandbox', 'Sandbox', 150, 150, 'sandpit, play, children', sandbox],
  ['swing', 'Swing', 280, 150, 'play, children', swing],
  ['trampoline', 'Trampoline', 300, 300, 'play, jump, children', trampoline, 'fixed'],
]);
