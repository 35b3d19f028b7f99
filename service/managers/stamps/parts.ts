/*
 * Holds the pieces of furniture that several categories share. Some are drawings of a width and
 * height, some are functions that take a count or radius and return such a drawing, and some are
 * small things placed at a point. The pieces about 0, 0 have their back or top towards negative y,
 * so turning them is enough to face them another way. Tables and chairs depend on order: the
 * chairs are drawn first and the table over them.
 */
import { closedPath, type DrawFurniture, drawDisc, drawOval, put, rect, repeatBetween, strokedPath } from './pieces.ts';

// What furniture shares, so that all of it looks like the work of one hand.

/** A chair about 0, 0, with its back above. */
const seat = (size: number) =>
  rect(-size / 2, -size / 2 + 3, size, size - 3, 'body', 8) + rect(-size / 2 - 1, -size / 2, size + 2, 8, 'detail', 4);

/**
 * The size comes from the width alone; the height just centres it. The 2 taken off make room for
 * the back, which is 1 wider than the seat on both sides.
 */
export const chair: DrawFurniture = (width, height) => put(seat(width - 2), width / 2, height / 2);

/** An office chair, with castors and arms. */
export const deskChair = (x: number, y: number, angle = 0): string => {
  // The arms are drawn first, so the seat covers the 1 by which they overlap it.
  const arms = rect(-28, -12, 7, 26, 'detail', 3) + rect(21, -12, 7, 26, 'detail', 3);
  return put(`${arms}${rect(-22, -22, 44, 46, 'body', 14)}${rect(-24, -28, 48, 11, 'detail', 5)}`, x, y, angle);
};

/**
 * The depth of the back and the width of the arms. With two seats at 158 wide, the cushions share
 * 18 to 140 and are 61 long.
 */
const upholstery = 18;

/** A sofa, whose back and arms go around so many cushions. */
export const sofa =
  (seats: number): DrawFurniture =>
  (width, height) =>
    rect(0, 0, width, height, 'detail', 12) +
    repeatBetween(seats, upholstery, width - upholstery, (x, length) =>
      rect(x, upholstery + 4, length, height - upholstery - 4, 'body', 7),
    );

export const top =
  (radius = 4): DrawFurniture =>
  (width, height) =>
    rect(0, 0, width, height, 'body', radius);

export const roundTop: DrawFurniture = (width, height) => drawOval(width / 2, height / 2, width / 2, height / 2, 'body');

/** How far chairs stand out from under a table. */
const pulled = 30;
/**
 * With 30 left visible, 14 of a chair are under the table.
 */
const chairSize = 44;

/** A table with so many chairs along either side, and one at either end. */
export const seated =
  (along: number, hasEnds = false, radius = 4): DrawFurniture =>
  (width, height) => {
    // Without chairs at the ends the table takes the full width; with them it gives up 30 on
    // either side, and the chairs along it keep within that shorter length.
    const side = hasEnds ? pulled : 0;
    const [near, far] = [chairSize / 2, height - chairSize / 2];
    // With two along and ends at a width of 238, the chairs share 34 to 204, so their middles are
    // at 76.5 and 161.5.
    const chairs = repeatBetween(along, side + 4, width - side - 4, (x, length) => {
      const middle = x + length / 2;
      return put(seat(chairSize), middle, near) + put(seat(chairSize), middle, far, 180);
    });
    // The back of a chair points up until it is turned: -90 takes it to the left and 90 to the
    // right, away from the table.
    const ends = hasEnds ? put(seat(chairSize), near, height / 2, -90) + put(seat(chairSize), width - near, height / 2, 90) : '';
    return `${chairs}${ends}${rect(side, pulled, width - 2 * side, height - 2 * pulled, 'body', radius)}`;
  };

export const seatedRound =
  (count: number): DrawFurniture =>
  (width) => {
    // Height is ignored, so this needs a square. At 178 the chairs' centres are 67 from the middle
    // and the table has a radius of 59. A chair is turned by its own angle, which keeps its back
    // outwards.
    const middle = width / 2;
    const chairs = Array.from({ length: count }, (_, index) => {
      const angle = (index * 360) / count;
      const [x, y] = pointOnCircle(angle, middle - chairSize / 2);
      return put(seat(chairSize), middle + x, middle + y, angle);
    });
    return `${chairs.join('')}${drawDisc(middle, middle, middle - pulled, 'body')}`;
  };

/** Degrees go clockwise from above. */
export function pointOnCircle(angle: number, radius: number): readonly [x: number, y: number] {
  // Math.cos starts at the right, so 90 is taken off to start above; as y grows downwards, a
  // growing angle goes clockwise. An angle of 0 gives 0, -radius, and 90 gives radius, 0.
  const turn = ((angle - 90) * Math.PI) / 180;
  return [Math.cos(turn) * radius, Math.sin(turn) * radius];
}

/** A bed with its pillows above. */
export const bed =
  (pillows: number): DrawFurniture =>
  (width, height) => {
    const cushions = repeatBetween(pillows, 6, width - 6, (x, length) => rect(x + 4, 14, length - 8, 36, 'body', 9));
    // The cover starts at 66 on long beds and at 36% on short ones: 200 gives 66, and 140 gives
    // 50.4. Below about 139 it starts above the pillows' lower edge at 50 and, drawn last, covers
    // part of them.
    const fold = Math.min(66, height * 0.36);
    const cover = rect(4, fold, width - 8, height - fold - 3, 'detail', 7) + rect(4, fold, width - 8, 20, 'body', 6);
    return `${rect(0, 4, width, height - 4, 'body', 8)}${rect(0, 0, width, 8, 'detail', 3)}${cushions}${cover}`;
  };

/** A cabinet. Its doors or drawers are in front, which is below. */
export const cabinet =
  (doors: number): DrawFurniture =>
  (width, height) => {
    // The handle is centred on the front and lies on the lower edge itself.
    const fronts = repeatBetween(doors, 0, width, (x, length) => rect(x, height - 5, length, 5, 'detail') + knob(x + length / 2, height));
    return `${rect(0, 0, width, height, 'body', 2)}${fronts}`;
  };

const knob = (x: number, y: number) => strokedPath(`M${x - 4} ${y}h8`);

export const wardrobe =
  (doors: number): DrawFurniture =>
  (width, height) => {
    // The middle of the inside, without the 5 that the fronts take.
    const middle = (height - 5) / 2;
    // As many as fit at 14 or more each: a width of 150 gives 9, spread at about 14.9. Below 30
    // nothing hangs there.
    const count = Math.floor((width - 16) / 14);
    const clothes = repeatBetween(count, 8, width - 8, (x, length) => strokedPath(`M${x + length / 2 - 2} ${middle - 17}l4 34`, 'soft'));
    return `${cabinet(doors)(width, height)}${clothes}${strokedPath(`M4 ${middle}H${width - 4}`)}`;
  };

export const shelf: DrawFurniture = (width, height) => {
  // At least one board, and otherwise the count that brings them nearest to 45: a width of 118
  // gives 3 of about 39.3. The uneven shares below stop at 0.7, so a part of each board stays
  // empty.
  const boards = repeatBetween(Math.max(1, Math.round(width / 45)), 0, width, (x, length) => {
    const books = [0.16, 0.28, 0.36, 0.5, 0.62, 0.7].map((at) => `M${x + at * length} 5V${height - 5}`).join('');
    return rect(x, 0, length, height, 'body') + strokedPath(books, 'soft');
  });
  return boards;
};

/** A bowl with its tap above. */
export const basin = (x: number, y: number, across: number, down: number): string =>
  drawOval(x, y, across, down, 'glass') + drawDisc(x, y + down * 0.2, 2, 'body') + rect(x - 2.5, y - down - 5, 5, 12, 'detail', 2);

/** A bowl with corners and its tap, as in kitchens. */
export const sink = (x: number, y: number, width: number, height: number): string =>
  rect(x, y, width, height, 'glass', 7) + drawDisc(x + width / 2, y + height / 2, 3, 'body');

/**
 * Here x is the middle and y the upper end.
 */
export const tap = (x: number, y: number): string => rect(x - 2.5, y, 5, 16, 'detail', 2);

/**
 * The foot comes first, so the screen covers its upper part. Here x is the middle and y the back
 * edge of the screen.
 */
export const monitor = (x: number, y: number, width: number): string =>
  rect(x - 9, y + 2, 18, 9, 'detail', 2) + rect(x - width / 2, y, width, 5, 'glass', 1);

export const laptop = (x: number, y: number): string => put(rect(-16, -11, 32, 22, 'detail', 2) + rect(-16, -13, 32, 5, 'glass', 1), x, y);

/** A desk as one sits at it: what is on it faces downwards. */
export const workplace = (x: number, y: number): string => monitor(x, y + 10, 56) + rect(x - 21, y + 36, 42, 13, 'detail', 2);

/** Leaves about 0, 0. */
export function leaves(radius: number, count: number): string {
  // Taken from the full radius and used for both rings, so the inner leaves are shorter but just
  // as wide.
  const width = radius * 0.2;
  const leaf = (length: number) =>
    `M0 0C${width * 1.6} ${-length * 0.3} ${width} ${-length * 0.8} 0 ${-length}C${-width} ${-length * 0.8} ${-width * 1.6} ${-length * 0.3} 0 0`;
  const ring = (length: number, start: number) =>
    Array.from({ length: count }, (_, index) =>
      put(closedPath(leaf(length), 'plant') + strokedPath(`M0 0V${-length * 0.7}`, 'soft'), 0, 0, start + (index * 360) / count),
    ).join('');
  // The inner ring is turned by half a step, so its leaves lie over the gaps: with 7 leaves a step
  // is about 51.4 degrees and the turn about 25.7.
  return ring(radius, 0) + ring(radius * 0.7, 180 / count);
}

/** The outline of what grows, about 0, 0. */
export function crown(radius: number, bumps: number): string {
  // The points lie further in than the radius, to leave room for the bumps. A radius of 50 with 8
  // bumps puts them at about 38.9.
  const inner = radius / (1 + Math.sin(Math.PI / bumps) * 0.75);
  // Half the distance between two neighbours, and 15% more. An arc needs at least that half to
  // span both points; the extra makes the bumps flatter than half circles.
  const size = inner * Math.sin(Math.PI / bumps) * 1.15;
  const points = Array.from({ length: bumps }, (_, index) =>
    pointOnCircle((index * 360) / bumps, inner)
      .map((at) => at.toFixed(1))
      .join(' '),
  );
  // The start is added again at the end, so the last gap gets a bump too and not the straight line
  // of a closed path.
  const [start = '', ...others] = points;
  return closedPath(
    `M${start}${[...others, start].map((point) => `A${size.toFixed(1)} ${size.toFixed(1)} 0 0 1 ${point}`).join('')}`,
    'plant',
  );
}
