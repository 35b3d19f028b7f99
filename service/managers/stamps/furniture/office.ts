/*
 * Draws office furniture from above and lists it as stamps. Desks share one convention from the
 * parts: the screen is near the upper edge and the person sits below, so chairs at desks are
 * turned by 180 to put their backs at the bottom. Chairs are drawn before the desk or table that
 * should cover their front. Groups of desks and rows of chairs are made by repeating one place
 * across the size given, so the number of places is fixed by the row in the list and not by the
 * size.
 */
import { cabinet, chair, deskChair, laptop, seated, seatedRound, workplace } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

const desk: DrawFurniture = (width, height) => rect(0, 0, width, height, 'body', 4) + workplace(width / 2, 0);

/**
 * The chair takes the lower 44 and the desk the rest. At 138 by 113 the desk is 69 deep and the
 * chair reaches from 57 to 109, so 12 of it are under the desk.
 */
const deskWithChair: DrawFurniture = (width, height) => deskChair(width / 2, height - 32, 180) + desk(width, height - 44);

const cornerDesk: DrawFurniture = (width, height) => {
  const deep = 70;
  // An L with arms 70 deep. Its inner corner is a curve from 110, 70 to 70, 110, which makes room
  // for the one who sits there.
  const outline = `M4 0H${width - 4}q4 0 4 4V${deep}H${deep + 40}Q${deep} ${deep} ${deep} ${deep + 40}V${height}H4q-4 0 -4 -4V4q0 -4 4 -4`;
  // Turned by -45, what faced downwards faces the lower right, so the keyboard lies near the
  // curved inner corner.
  return closedPath(outline, 'body') + put(workplace(0, 0), 38, 38, -45);
};

/** Desks that face each other. */
const deskGroup =
  (pairs: number): DrawFurniture =>
  (width, height) => {
    // Half the height is one desk and its chair: at 234 the middle is 117 and a desk is 73 deep,
    // which leaves 44 for the chair.
    const [middle, deep] = [height / 2, height / 2 - 44];
    // A place is drawn about the middle of the desk's far edge, so turning it by 180 about that
    // same point gives the desk opposite. `pairs` counts the desks along one side: 2 pairs are 4
    // desks.
    const side = repeatBetween(pairs, 0, width, (x, length) => {
      const place = deskChair(0, deep + 12, 180) + rect(-length / 2, 0, length, deep, 'body', 3) + workplace(0, 0);
      return put(place, x + length / 2, middle) + put(place, x + length / 2, middle, 180);
    });
    // Drawn last to lie over the seam where the desks meet.
    return side + rect(0, middle - 2, width, 4, 'detail');
  };

/**
 * There is a chair at both ends besides those along the sides, so the seats are 2 * along + 2: 2
 * gives 6, 3 gives 8 and 5 gives 12.
 */
const meeting =
  (along: number): DrawFurniture =>
  (width, height) =>
    seated(along, true, 26)(width, height) + strokedPath(`M${width * 0.32} ${height / 2}H${width * 0.68}`, 'soft');

const reception: DrawFurniture = (width, height) => {
  // The space behind a counter that is 34 deep.
  const inner = height - 34;
  // Outer edge first, then back along the inner one, which leaves the counter open below. The path
  // closes along the foot of the left arm.
  const outline = `M0 ${height}V44Q0 0 44 0H${width - 44}Q${width} 0 ${width} 44V${height}H${width - 34}V50Q${width - 34} 34 ${width - 50} 34H50Q34 34 34 50V${height}`;
  return (
    closedPath(outline, 'body') +
    strokedPath(`M12 ${height}V44Q12 12 44 12H${width - 44}Q${width - 12} 12 ${width - 12} 44V${height}`, 'soft') +
    deskChair(width / 2, inner - 4, 180)
  );
};

const copier: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height, 'body', 5)}${rect(7, 7, width - 14, height * 0.5, 'glass', 2)}${rect(width * 0.2, height * 0.66, width * 0.6, height * 0.22, 'detail', 2)}`;

const whiteboard: DrawFurniture = (width, height) =>
  rect(0, 0, width, 5, 'body') + rect(width * 0.2, 5, width * 0.6, height - 5, 'detail', 2);

/**
 * The first start is 0, where the cabinet already has its edge, so a line is drawn for the other
 * three: at 118 wide they are at 29.5, 59 and 88.5. They stop where the fronts begin.
 */
const lockers: DrawFurniture = (width, height) =>
  cabinet(4)(width, height) + repeatBetween(4, 0, width, (x) => (x > 0 ? strokedPath(`M${x} 0V${height - 5}`) : ''));

const cooler: DrawFurniture = (width) =>
  rect(0, 0, width, width, 'body', 5) +
  drawDisc(width / 2, width / 2, width * 0.34, 'glass') +
  drawDisc(width / 2, width / 2, width * 0.12, 'body');

/**
 * The laptop's point is 21, the middle of a shelf that goes from 7 to 35. The stool keeps its
 * radius of 17 whatever the size of the booth.
 */
const phoneBooth: DrawFurniture = (width, height) =>
  `${rect(0, 0, width, height, 'detail', 6)}${rect(7, 7, width - 14, height - 14, 'body', 3)}${rect(7, 7, width - 14, 28, 'detail', 2)}${laptop(width / 2, 21)}${put(drawDisc(0, 0, 17, 'detail'), width / 2, height * 0.62)}${rect(14, height - 6, width - 28, 5, 'glass')}`;

const lectern: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'body', 5) +
  rect(9, 9, width - 18, height - 20, 'detail', 2) +
  strokedPath(`M${width / 2} 9V${height - 11}`, 'soft');

/**
 * The outer repeat goes down the rows and the inner one across. Chairs keep their size and are
 * centred in their cells: 268 wide gives cells of 53.6, so a chair starts 4.8 in.
 */
const audience: DrawFurniture = (width, height) =>
  repeatBetween(3, 0, height, (y, down) =>
    repeatBetween(5, 0, width, (x, length) => put(chair(44, 46), x + (length - 44) / 2, y + (down - 46) / 2)),
  );

/**
 * The numbers in the keys and labels of the desk groups and meeting tables are not derived from
 * the drawings. Change them together with the argument beside them.
 */
export const office = furnitureStamps('office', [
  ['desk', 'Desk', 140, 70, 'table, work, computer', desk],
  ['desk-chair', 'Desk with chair', 140, 115, 'workplace, work, computer', deskWithChair],
  ['desk-corner', 'Corner desk', 170, 170, 'l-shaped, work, computer', cornerDesk],
  ['desks-2', 'Desks for 2', 140, 236, 'bench, workplace, team', deskGroup(1)],
  ['desks-4', 'Desks for 4', 280, 236, 'bench, workplace, team', deskGroup(2)],
  ['desks-6', 'Desks for 6', 420, 236, 'bench, workplace, team', deskGroup(3)],
  [
    'office-chair',
    'Office chair',
    60,
    62,
    'desk chair, swivel chair, seat',
    (width, height) => deskChair(width / 2, height / 2 + 3),
    'fixed',
  ],
  ['meeting-6', 'Meeting table for 6', 240, 160, 'conference, chairs', meeting(2)],
  ['meeting-8', 'Meeting table for 8', 300, 170, 'conference, chairs', meeting(3)],
  ['meeting-12', 'Meeting table for 12', 420, 180, 'conference, boardroom, chairs', meeting(5)],
  ['meeting-round', 'Round meeting table for 5', 180, 180, 'conference, chairs', seatedRound(5), 'fixed'],
  ['audience', 'Rows of chairs', 270, 240, 'seminar, lecture, training, audience', audience],
  ['lectern', 'Lectern', 60, 50, 'speaker, stage, podium', lectern],
  ['reception', 'Reception desk', 220, 120, 'counter, front desk, welcome', reception],
  ['phone-booth', 'Phone booth', 110, 110, 'call, quiet, pod', phoneBooth],
  ['filing-cabinet', 'Filing cabinet', 80, 45, 'files, drawers, storage', cabinet(2)],
  ['lockers', 'Lockers', 120, 50, 'storage, staff', lockers],
  ['copier', 'Copier', 65, 62, 'printer, scanner', copier],
  ['whiteboard', 'Whiteboard', 180, 14, 'board, writing, flip chart', whiteboard],
  ['water-cooler', 'Water cooler', 34, 34, 'drink, dispenser', cooler, 'fixed'],
]);
