/*
 * Runs pastes of plain text in a real test editor and checks the place, size and content of what
 * comes of them. Each test opens an editor of its own, so nothing carries over between them. The
 * first two make the project a phone page 390 wide before they paste, since the expected positions
 * and widths follow from that size. The last looks at how several pastes lie to each other.
 */
import { expect, test } from 'vitest';
import '#styles/index.css';
import { areOverlapping } from '#common/utils/geometry.ts';
import type { QZ_AdvancedDataGrid } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { palette } from '../../features/palette/feature.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pasteText } from './paste-text.ts';

test('a sentence that is pasted near the edge of a phone’s page lies on it as a whole', async () => {
  const { editor } = await openTestEditor({});
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  await pasteText(editor, 'Our bakery opens at six in the morning and closes when the last loaf is gone.', { x: 370, y: 5 });
  const [text] = editor.getSelectedComponents();
  // Pointed at x 370, the text would have only 20 units to the right edge. It begins at 16 instead
  // and is 358 wide, which ends at 374 and leaves 16 on either side.
  expect(text).toMatchObject({ x: 16, y: 16, width: 358 });
  expect(text?.height).toBeGreaterThan(30);
});

test('cells that are pasted on the page of a phone become a table that lies on it, and fill one that is new', async () => {
  const { editor } = await openTestEditor({});
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  const cells = 'Service\tPrice\nCleaning by an experienced dental hygienist, with advice for children\t89.00 €';
  await pasteText(editor, cells, { x: 370, y: 5 });
  const [table] = editor.getSelectedComponents() as [QZ_AdvancedDataGrid];
  expect(table.generatedContent).toEqual(cells.split('\n').map((row) => row.split('\t')));
  expect([table.x >= 0, table.x + table.width <= 390]).toEqual([true, true]);
  const [long, price] = [...table.element.querySelectorAll<HTMLElement>('.kind-table-row:last-child span')] as [HTMLElement, HTMLElement];
  // The description must take more height than the price in the same row, yet stay lower than its
  // parent element, so the row has grown around the wrapped words.
  expect(long.offsetHeight).toBeGreaterThan(price.offsetHeight);
  expect(long.offsetHeight).toBeLessThan((long.parentElement as HTMLElement).offsetHeight);

  // A table that still has its sample words takes the cells itself when it alone is selected, so
  // the place 0, 0 does not matter. Its width is put back after the columns are fitted, hence 360.
  const sample = (await editor.newComponent('QZ_AdvancedDataGrid')) as QZ_AdvancedDataGrid;
  editor.placeComponent(sample, { x: 10, y: 300 });
  await pasteText(editor, 'Monday\tTuesday\n9:00\t10:30', { x: 0, y: 0 });
  expect([sample.generatedContent, sample.width]).toEqual([
    [
      ['Monday', 'Tuesday'],
      ['9:00', '10:30'],
    ],
    360,
  ]);
});

test('what is pasted twice without pointing anywhere covers nothing', async () => {
  const { editor } = await openTestEditor({}, undefined, undefined, {}, { features: [palette] });
  editor.canvas.holder.style.cssText = 'position: fixed; inset: 0';
  // Each paste is awaited before the next, so that it finds the earlier ones already on the page.
  for (const text of ['Our bakery opens at six', 'Day\tOpen\nMonday\t6–18', 'And closes at six'])
    await pasteText(editor, text, editor.viewCenter);
  const pasted = editor.page?.childComponents.data ?? [];
  expect(pasted).toHaveLength(3);
  const tops = pasted.map(({ y }) => y);
  // Equal tops would pass here too; only the overlap check below rules out things lying on each
  // other.
  expect(tops.toSorted((one, other) => one - other)).toEqual(tops);
  expect(pasted.filter((one) => pasted.some((other) => other !== one && areOverlapping(one, other)))).toEqual([]);
});
