/*
 * Lists dining furniture, with most table drawings made by shared seating functions and three
 * simple seats drawn here. The table rows bind the number of chairs before furnitureStamps
 * receives the functions.
 */
import { cabinet, chair, seated, seatedRound } from '../parts.ts';
import { type DrawFurniture, drawDisc, furnitureStamps, rect, strokedPath } from '../pieces.ts';

const bench: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'body', 4) + strokedPath(`M6 ${height / 3}H${width - 6}M6 ${(height * 2) / 3}H${width - 6}`, 'soft');

/**
 * The tray is joined last and uses the full width, while the seat is inset by 6. At height 60 the
 * tray spans 32 to 58 and covers the seat's last 14 units.
 */
const highChair: DrawFurniture = (width, height) =>
  `${rect(6, 0, width - 12, height - 14, 'body', 10)}${rect(8, 0, width - 16, 9, 'detail', 4)}${rect(0, height - 28, width, 26, 'detail', 8)}`;

const stool: DrawFurniture = (width) =>
  drawDisc(width / 2, width / 2, width / 2, 'body') + drawDisc(width / 2, width / 2, width * 0.33, 'detail');

/**
 * In these rows the number given to seated counts chairs along one side, and true adds one at each
 * end: seated(3, true) is 3 + 3 + 2 = 8.
 */
export const dining = furnitureStamps('dining', [
  ['dining-2', 'Table for 2', 80, 130, 'dining table, chairs', seated(1)],
  ['dining-4', 'Table for 4', 130, 140, 'dining table, chairs', seated(2)],
  ['dining-6', 'Table for 6', 240, 150, 'dining table, chairs', seated(2, true)],
  ['dining-8', 'Table for 8', 280, 160, 'dining table, chairs', seated(3, true)],
  ['dining-10', 'Table for 10', 340, 160, 'dining table, chairs, banquet', seated(4, true)],
  ['dining-round-4', 'Round table for 4', 160, 160, 'dining table, chairs', seatedRound(4), 'fixed'],
  ['dining-round-6', 'Round table for 6', 190, 190, 'dining table, chairs', seatedRound(6), 'fixed'],
  ['chair', 'Chair', 45, 48, 'seat, dining chair', chair],
  ['bench', 'Bench', 140, 38, 'seat', bench],
  ['high-chair', 'High chair', 50, 60, 'baby, toddler, child', highChair],
  ['stool', 'Stool', 36, 36, 'bar stool, seat', stool, 'fixed'],
  ['sideboard', 'Sideboard', 180, 45, 'buffet, credenza, cupboard', cabinet(4)],
]);
