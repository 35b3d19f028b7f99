/*
 * Builds a page of stored tables and times how long the editor takes to draw it. One opening runs
 * before the measuring and leaves its finished markup, which the bare side then only inserts, so
 * both sides end with the same cells.
 */
import { boardTableChanges, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const states = ['To do', 'Doing', 'Done'];
const names = ['Task', 'About', 'State', 'Points', 'Due', 'Link', 'Sure', 'Notes'];
const count = amount(20, 2);
const tables = Array.from({ length: count }, (_, index) => {
  // The days run from 10 to 29, so each date exists and has two digits: row 19 gives 2027-03-29
  // and row 20 starts again at 10.
  const rows = Array.from({ length: 50 }, (_, row) => [
    `Task ${index}.${row}`,
    `Some words about number ${row}`,
    states[row % 3] ?? '',
    String(row * 3.5),
    `2027-03-${10 + (row % 20)}`,
    `https://example.org/${row}`,
    row % 2 ? 'yes' : 'no',
    `Note ${row} and more`,
  ]);
  const table = tableFromGrid([names, ...rows]);
  for (const row of table.rows.slice(0, 5))
    boardTableChanges.setcellstyle(table, { rowId: row.id, fieldId: table.cols[0]?.id ?? '', style: { b: 1 } });
  // Ten tables stand side by side with 50 between them, and 200 between one line and the next:
  // table 13 lies at x 1950, y 2400.
  const place = `x="${(index % 10) * 650}" y="${Math.floor(index / 10) * 2400}" w="600" h="2200"`;
  return `<component type="QZ_BoardTable_ID" eid="t${index}" cid="t${index}" ${place}><settings><property name="tableData" type="String">${JSON.stringify(table)}</property></settings></component>`;
});
const text = `<component type="Page" w="0" h="0"><settings></settings><children>${tables.join('')}</children></component>`;

const editor = await openEditor();
// From farther off strokes stand for the cells.
editor.SCALE = 0.2;

async function open(): Promise<void> {
  await editor.show(text);
  await editor.whenLoaded(60_000);
  const shown = editor.canvas.pages.querySelectorAll('.boardtable tbody td').length;
  // A page with a cell missing would give too short a time, so the run fails instead.
  if (shown !== count * 50 * 8) throw new Error(`Only ${shown} cells are drawn`);
}

await open();
const markup = editor.canvas.pages.innerHTML;

/** Opening a page of 20 tables with 50 rows and 8 fields until all are drawn, against the bare browser building the same cells. */
export default {
  limit: 1.5,
  ours: fromEmpty(editor, open),
  bare: fromEmpty(editor, () => {
    editor.canvas.pages.innerHTML = markup;
  }),
} satisfies Benchmark;
