/*
 * Edits one cell per call, on one side through the editor's change manager, on the other as plain
 * text in a bare table filled from the same cells. Both sides advance one counter, so each call
 * writes a text that is new to its table.
 */
import { blankCell } from '#editor/components/tables/cells.ts';
import type { QZ_AdvancedDataGrid } from '#editor/components/tables/QZ_AdvancedDataGrid.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { canvasAtHand } from '#editor/testing/canvas-at-hand.ts';
import { type Benchmark, elapsed } from './benchmark.ts';

const cells = Array.from({ length: 50 }, (_, row) =>
  Array.from({ length: 20 }, (_, column) => ({ ...blankCell, id: crypto.randomUUID(), text: `${row} ${column}` })),
);

const { add, sent } = await canvasAtHand();
const table = await add<QZ_AdvancedDataGrid>('QZ_AdvancedDataGrid', { cells, width: 2400, height: 1800 });
const plain = document.body.appendChild(document.createElement('table'));
for (const row of cells) {
  const line = plain.insertRow();
  for (const { text } of row) line.insertCell().textContent = text;
}
let count = 0;

/** Changing one cell of 50 by 20, with its undo step and the record for co-editors, against the same in a bare table. */
export default { limit: 1.45, ours: () => elapsed(editCell, 20), bare: () => elapsed(editPlainCell, 20) } satisfies Benchmark;

function editCell(): void {
  count++;
  // Row and column advance together, so that one edit follows another in a different cell: count
  // 57 chooses row 7, column 17.
  const isChosen = ({ row, column }: { row: number; column: number }) => row === count % 50 && column === count % 20;
  QZ_ChangeManager.edit([table], () => table.updateSettings('text', `Text ${count}`, isChosen));
  table.renderNow();
  // Asking for the rectangle forces the layout now, within the measured time.
  table.element.getBoundingClientRect();
  sent.length = 0;
}

function editPlainCell(): void {
  count++;
  (plain.rows[count % 50]?.cells[count % 20] as Element).textContent = `Text ${count}`;
  plain.getBoundingClientRect();
}
