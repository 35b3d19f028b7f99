/*
 * Runs the two kinds of table and the layout grid on a real canvas in the browser. Each test adds
 * a component through `canvasAtHand`, works on it by its methods or by clicks and keys, and then
 * checks what is drawn or stored. The undo steps are checked too, since one change by the user has
 * to be one step.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import type { QZ_Grid } from './layout-grid/QZ_Grid.ts';
import type { QZ_AdvancedDataGrid } from './QZ_AdvancedDataGrid.ts';
import type { QZ_DataGrid } from './QZ_DataGrid.ts';

const button = (name: string) => screen.getByRole('button', { name, exact: true });
const shownCells = ({ element }: { element: Element }) =>
  [...element.querySelectorAll('.qzDataGridCell')].map(({ textContent }) => textContent);

// In the last case the second row has two cells, so the first is filled up with an empty one. The
// null becomes an empty cell, the number 7 is shown as text, and the entity is shown as its
// character.
test.each([
  ['broken', []],
  ['{"gridLayout":[null,[]]}', []],
  ['{"gridLayout":[[{"text":"a&amp;b","width":"80","own":1}],[null,{"text":7}]]}', ['a&b', '', '', '7']],
])('a table draws what it can of %s, and keeps keys that it does not know', async (gridLayout, texts) => {
  const table = await (await canvasAtHand()).add<QZ_AdvancedDataGrid>('QZ_AdvancedDataGrid', { gridLayout });
  expect(shownCells(table)).toEqual(texts);
  table.updateSettings('fontSize', 9);
  // The change of font size writes the whole text anew, and the unknown key has to survive that.
  // The other two cases never had it.
  expect(table.gridLayout.includes('"own":1')).toBe(gridLayout.includes('own'));
});

test.each(['QZ_DataGrid', 'QZ_AdvancedDataGrid'])(
  'a cell that runs from the right stands there in a %s, until the left is chosen',
  async (kind) => {
    const { add, editor } = await canvasAtHand();
    const table = await add(kind);
    if ('gridLayout' in table) (table as QZ_AdvancedDataGrid).updateSettings('text', 'مرحبا', ({ row, column }) => row + column === 0);
    else (table as QZ_DataGrid).text = 'مرحبا, Hello';
    // Compares the free room on both sides of what the first two cells contain: more room at the
    // left means that it stands at the right.
    const room = () => {
      table.renderNow();
      return [...table.element.querySelectorAll('.qzDataGridCell')].slice(0, 2).map((cell) => {
        const [outer, inner] = [cell, cell.lastElementChild as Element].map((each) => each.getBoundingClientRect()) as [DOMRect, DOMRect];
        return inner.left - outer.left > outer.right - inner.right ? 'right' : 'left';
      });
    };
    expect(room()).toEqual(['right', 'left']);
    editor.selectComponent(table);
    await screen.getByRole('group', { name: 'Align', exact: true }).getByRole('button', { name: 'Left' }).click();
    expect(room()).toEqual(['left', 'left']);
    // Undo takes back the chosen side, and the direction of the words decides again.
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(room()).toEqual(['right', 'left']);
  },
);

test('the older table is written as lines of text', async () => {
  const { add, editor } = await canvasAtHand();
  const table = await add<QZ_DataGrid>('QZ_DataGrid', { text: 'a,b' });
  editor.selectComponent(table);
  editor.editText();
  // Makes the text "a,b" and, in a second line, "c". The shorter line is filled up to two cells,
  // hence the empty one at the end.
  await userEvent.keyboard('{End}{Enter}c{Escape}');
  await expect.poll(() => shownCells(table)).toEqual(['a', 'b', 'c', '']);
});

test('the grid builder adds and sizes boxes, takes a layout, and offers it as a page', async () => {
  await screen.viewport(1280, 900);
  const { add, editor, page } = await canvasAtHand();
  const grid = await add<QZ_Grid>('QZ_Grid', { width: 800, height: 600 });
  editor.selectComponent(grid);
  await screen.getByRole('treeitem', { name: 'VBox' }).click();
  await button('Add HBox').click();
  await screen.getByRole('treeitem', { name: 'HBox' }).click();
  // The builder refuses a width under 2, so only the second round changes the box.
  for (const width of ['1', '2']) {
    await screen.getByRole('spinbutton', { name: 'Width' }).last().fill(width);
    await userEvent.keyboard('{Enter}');
  }
  expect(grid.boxes).toMatchObject([{ children: [{ type: 'horizontal', widthValue: 2, heightValue: '100', border: true, children: [] }] }]);
  // One step for the added box and one for the width 2; choosing boxes and the refused 1 leave
  // none.
  expect(page.undo).toHaveLength(2);
  await button('Layouts').click();
  await button('Three columns').click();
  expect(grid.boxes[0]?.children).toHaveLength(3);

  // Keeps the browser from starting a download; the mock remembers the link that was clicked, from
  // which name and address are read.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  await button('Download as HTML').click();
  const { download, href } = click.mock.contexts[0] as HTMLAnchorElement;
  expect(download).toBe(`lattico-gridbuilder-${grid.eid}.html`);
  // The outer size is 800 + 200 by 600 + 100, and 33% comes from the three columns. The dots match
  // no line break, so the page has to be a single line.
  expect(await (await fetch(href)).text()).toMatch(/^<!DOCTYPE html>.*width: 1000px; height: 700px.*width: 800px.*width: 33%/);
});
