/*
 * Runs the table editor in a real browser: by keys, clipboard events and drags, and by direct
 * calls of the line functions. Most checks compare the texts of the cells with the length of the
 * undo list, which shows both what changed and that it was one step. The later tests cover
 * interactions, styles across tables, copies, and changes that two people make at once.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import type { Change } from '#contract/rooms/changes.ts';
import { sourcesAt } from '../../components/base/link-sources.ts';
import { addLine, deleteLine, moveLine, sizesOf } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { setActions } from '../../model/interactions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { OwnEdits } from '../../room/OwnEdits.ts';
import { SharedPage } from '../../room/SharedPage.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { tables } from './feature.ts';

const button = (name: string) => screen.getByRole('button', { name, exact: true });
/**
 * Cells of a row are joined without a gap and rows with a space, so an empty row shows as two
 * spaces.
 */
const textsOf = ({ cells }: Table) => cells.map((row) => row.map(({ text }) => text).join('')).join(' ');
/**
 * Picks its cell by position instead of by selection, so it can stand for a change by somebody
 * else. It makes no undo step by itself.
 */
const write = (table: Table, down: number, across: number, text: string) =>
  table.updateSettings('text', text, ({ row, column }) => row === down && column === across);

/** Cells of 120 by 36, from 100, 100 on, each with a letter. */
async function start() {
  // The drags below use fixed screen points.
  await screen.viewport(1280, 800);
  const canvas = await canvasAtHand(tables);
  const table = await canvas.add<Table>('QZ_AdvancedDataGrid', { x: 100, y: 100 });
  // The letter is found by row * 3 + column: row 1, column 1 gives 4, which is "e".
  table.cells = table.cells.map((row, down) => row.map((cell, across) => ({ ...cell, text: 'abcdefghijkl'.charAt(down * 3 + across) })));
  // Waits until the text field has the focus, since keys typed earlier would go elsewhere.
  const open = async (text = 'e') => {
    await nextFrame();
    await screen.elementLocator(table.element).getByText(text, { exact: true }).dblClick();
    await expect.element(screen.getByRole('textbox', { name: 'Cell' })).toHaveFocus();
  };
  return { ...canvas, table, open };
}

test('one writes in a cell and goes on by keys; each cell is one step', async () => {
  const { table, page, open } = await start();
  await open();
  // Typing replaces "e", and after Tab "R" replaces "f". Enter goes down to "i", the arrow goes
  // left to "h", and Delete empties it. That makes three steps.
  await userEvent.keyboard('<b>{Tab}R{Enter}{ArrowLeft}{Delete}');
  expect([textsOf(table), page.undo.length]).toEqual(['abc d&lt;b&gt;R gi jkl', 3]);
  await expect.element(screen.getByText('<b>')).toBeVisible();
  // Undo brings back "h". Escape closes the table editor, so the arrow is now the canvas's and
  // moves the table from 100 to 101.
  await userEvent.keyboard('{Control>}z{/Control}{Escape}{ArrowRight}');
  expect([textsOf(table), table.x]).toEqual(['abc d&lt;b&gt;R ghi jkl', 101]);
});

test('cells are copied and pasted as in a spreadsheet, and the canvas hears none of it', async () => {
  const { table, page, open } = await start();
  await open('h');
  // Ends the writing but keeps the cell selected; while a cell is written the clipboard is left to
  // the text field.
  await userEvent.keyboard('{Escape}');
  // Sends the event by hand and returns what the listener put into its data. It has to bubble, as
  // the listener is on the window.
  const send = (type: string, text = '') => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    document.body.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  };
  expect(send('copy')).toBe('h');
  // From row 2, column 1 on, nine cells need a fifth row and a fourth column. The last line break
  // adds no row.
  send('paste', 'H\tI\tJ\nK\tL\tM\nN\tO\tP\n');
  expect(textsOf(table)).toBe('abc def gHIJ jKLM NOP');
  QZ_ChangeManager.execUndo();
  expect(textsOf(table)).toBe('abc def ghi jkl');
  // On the canvas these keys would double and lock the table, so one component and no lock show
  // that they were held back.
  await userEvent.keyboard('{Control>}d{/Control}{Control>}l{/Control}');
  expect([page.childComponents.data.length, table.transformLock]).toEqual([1, false]);
});

test('Tab in the last cell begins a new row', async () => {
  const { table, open } = await start();
  await open('l');
  // The Tab after "L" reaches 3 * 3 + 2 + 1 = 12, the number of cells, which adds a row. "m" and
  // "n" fill its first two cells, and the third stays empty.
  await userEvent.keyboard('L{Tab}m{Tab}n{Tab}');
  expect(textsOf(table)).toBe('abc def ghi jkL mn');
});

test('a cell is stored while it is written, in one step that leaves what others wrote meanwhile', async () => {
  const { table, page, open } = await start();
  await open();
  await userEvent.keyboard('one');
  // Polled, because the text is stored while the field is still open.
  await expect.poll(() => textsOf(table)).toBe('abc donef ghi jkl');
  // Another person's change in the middle of the writing. It has to outlast both the end of the
  // writing and the undo.
  write(table, 0, 0, 'A');
  await userEvent.keyboard('two{Enter}');
  expect([textsOf(table), page.undo.length]).toEqual(['Abc donetwof ghi jkl', 1]);
  QZ_ChangeManager.execUndo();
  expect(textsOf(table)).toBe('Abc def ghi jkl');
});

test('a larger font grows its row in the same step, and a turned table keeps its corner as it grows', async () => {
  const { table, page } = await start();
  const corner = () => {
    table.renderNow();
    // At 90 degrees the table's own top left corner is at the top right on the screen, so these
    // edges of the first cell must stay put.
    const { right, top } = (table.element.querySelector('.qzDataGridCell') as Element).getBoundingClientRect();
    return [right, top].map(Math.round);
  };
  table.angle = 90;
  const before = corner();
  QZ_ChangeManager.edit([table], () => table.updateSettings('fontSize', 40, ({ row }) => row === 1));
  expect([sizesOf(table, 'row'), page.undo.length]).toEqual([[36, 64, 36, 36], 1]);
  addLine(table, 'column', 2);
  expect(corner()).toEqual(before);
});

test('styles go to the selected cell, row or column', async () => {
  const { table, open } = await start();
  await open();
  await button('Italic').click();
  await button('Select row 3').click();
  await button('Italic').click();
  await button('Select column 1').click();
  await button('Right').click();
  // Two letters for each cell: "ir" is italic and right, "nl" is normal and left.
  const looks = table.cells.map((row) => row.map(({ fontStyle, textAlign }) => `${fontStyle[0]}${textAlign[0]}`).join(' '));
  expect(looks).toEqual(['nr nl nl', 'nr il nl', 'ir il il', 'nr nl nl']);
});

test('rows and columns are added, dragged, resized and deleted on the canvas, each in one step', async () => {
  const { table, page, open, drag } = await start();
  const before = table.e2xml.formXML();
  await open();
  await button('Add row after 2').click();
  expect([textsOf(table), table.height]).toEqual(['abc def  ghi jkl', 180]);
  // Column 0 has its middle at 60; dragged by 240 it lands at index 2, so "abc" becomes "bca".
  await drag({ x: 160, y: 89 }, { x: 200, y: 89 }, { x: 400, y: 89 });
  expect(textsOf(table)).toBe('bca efd  hig klj');
  // The header stays first.
  await drag({ x: 89, y: 154 }, { x: 89, y: 140 }, { x: 89, y: 110 });
  // Takes the grip between the first two columns, at 100 + 120. Going 30 to the right gives one
  // column what the other loses, and the table keeps its width.
  await drag({ x: 220, y: 89 }, { x: 240, y: 89 }, { x: 250, y: 89 });
  expect([sizesOf(table, 'column'), table.width]).toEqual([[150, 90, 120], 360]);
  await button('Select column 1').click();
  await button('Delete column').click();
  await screen.getByRole('alertdialog', { name: 'Do you want to delete this Column?' }).getByText('Delete', { exact: true }).click();
  // Adding, moving, resizing and deleting are four steps; the refused drag of the header left
  // none. Without the column of 150 the width is 210.
  await expect.poll(() => [textsOf(table), table.width, page.undo.length]).toEqual(['ca fd  ig lj', 210, 4]);
  // Undoing everything must give back the whole saved form, not just the texts.
  while (page.undo.length > 0) QZ_ChangeManager.execUndo();
  expect(table.e2xml.formXML()).toBe(before);
});

// The keys are column_<column> and cell_<row>_<column>, counted from 0. Moving column 0 to 2 turns
// cell_1_1 into cell_1_0, and deleting column 1 drops that cell's actions.
test.each<[string, (table: Table) => void, string]>([
  ['a moved column', (table) => moveLine(table, 'column', 0, 2), 'column_2:a cell_1_0:b cell_2_1:c'],
  ['a new row', (table) => addLine(table, 'row', 1), 'column_0:a cell_1_1:b cell_3_2:c'],
  ['a deleted column', (table) => deleteLine(table, 'column', 1), 'column_0:a cell_2_1:c'],
])('interactions follow %s', async (_, change, result) => {
  const { table } = await start();
  const actions = (id: string) => ({ qz_event_mouseclick: [{ id, type: 'weblink' }] });
  table.interactJson = JSON.stringify({ column_0: actions('a'), cell_1_1: actions('b'), cell_2_2: actions('c'), allactions: [...'abc'] });
  change(table);
  const { allactions, ...items } = JSON.parse(table.interactJson);
  // Pairs each key with the id at the same position, so the list of ids must lose and keep the
  // same entries as the items.
  expect(Object.keys(items).map((key, index) => `${key}:${allactions[index]}`)).toEqual(result.split(' '));
});

test('one fill for two tables is one step, and so is a line that brings its style', async () => {
  const { table, editor, page, add } = await start();
  const other = await add<Table>('QZ_AdvancedDataGrid', { y: 300, borderType: 'none', outerBorder: false });
  editor.selectItems([table, other]);
  await screen.getByLabelText('Fill colour', { exact: true }).fill('#FF0000');
  await userEvent.keyboard('{Enter}');
  expect([table.commonValue('fillColor'), other.commonValue('fillColor'), page.undo.length]).toEqual(['#FF0000', '#FF0000', 1]);
  editor.selectItems([other]);
  await screen.getByRole('switch', { name: 'Outline' }).click();
  // This table began without a border, so the outline has to bring a line style within the same
  // step.
  expect([other.borderType, other.outerBorder, page.undo.length]).toEqual(['solid', true, 2]);
  await screen.getByLabelText('Odd rows colour', { exact: true }).fill('#00FF00');
  await userEvent.keyboard('{Enter}');
  expect(other.cells.map(([cell]) => cell?.fillColor)).toEqual(['#FF0000', '#00FF00', '#FF0000', '#00FF00']);
});

test('a column has its own actions, which a click on any of its cells plays', async () => {
  const { table, editor, open } = await start();
  await open();
  // The label counts from 1 and the stored key from 0, hence column_1 below.
  await button('Select column 2').click();
  setActions({ owner: table, item: table.selectedTarget?.item }, 'qz_event_mouseclick', [{ id: 'a', type: 'weblink' }]);
  const itemsAt = (cell: string) => {
    const { x, y } = screen.elementLocator(table.element).getByText(cell, { exact: true }).element().getBoundingClientRect();
    const click = new MouseEvent('click', { clientX: x + 2, clientY: y + 2 });
    // Dispatching gives the event its target before it is looked up.
    table.element.dispatchEvent(click);
    return sourcesAt(editor, click).map(({ item }) => item);
  };
  expect([itemsAt('k'), itemsAt('j')]).toEqual([['column_1'], []]);
});

test('a copy shares no cell id with its source', async () => {
  const { table, editor, page } = await start();
  editor.selectItems([table]);
  await editor.editManager.duplicateComponent();
  const ids = page.childComponents.data.flatMap((each) => (each as Table).cells.flat().map(({ id }) => id));
  // Two tables of twelve cells each.
  expect(new Set(ids).size).toBe(24);
});

// Where both write in one cell, both texts stay: "Y X". Undoing ours then puts "e" in place of "Y"
// and keeps "X".
test.each<[string, theirs: (table: Table) => void, ours: (table: Table) => void, merged: string, undone: string]>([
  ['other cells', (table) => write(table, 1, 0, 'X'), (table) => write(table, 1, 1, 'Y'), 'abc XYf ghi jkl', 'abc Xef ghi jkl'],
  ['one cell', (table) => write(table, 1, 1, 'X'), (table) => write(table, 1, 1, 'Y'), 'abc dY Xf ghi jkl', 'abc de Xf ghi jkl'],
  ['a cell and a column', (table) => deleteLine(table, 'column', 0), (table) => write(table, 1, 1, 'Y'), 'bc Yf hi kl', 'bc ef hi kl'],
  ['a row and a column', (table) => deleteLine(table, 'column', 0), (table) => addLine(table, 'row', 0), 'bc  ef hi kl', 'bc ef hi kl'],
])('two people who change %s at once see the same, and undo only their own', async (_, theirs, ours, merged, undone) => {
  const { table, page, sent } = await start();
  const { gridLayout, esize } = table;
  const [their, our] = [theirs, ours].map((change) => {
    // Both changes start from the same state, as if neither person had seen the other's. Ours
    // comes second, so the table is left with it.
    Object.assign(table, { gridLayout, esize });
    QZ_ChangeManager.edit([table], change);
    return sent.findLast((change) => 'patch' in change);
  }) as [Change, Change];
  const own = new OwnEdits('us');
  const shared = new SharedPage(page, own, 0);
  const take = (change: Change) => shared.take({ cmd: 'changesync', changeobj: structuredClone(change), seq: 1 } as never);
  // Our change is noted as not yet confirmed before theirs arrives, so theirs has to be merged
  // with it.
  own.add({ cmd: 'changesync', changeobj: our, pageid: page.eid } as never, page.eid);
  await take(their);
  const here = table.gridLayout;
  // Besides the texts, all rows must have the same number of cells, even when a new row meets a
  // deleted column.
  expect([textsOf(table), new Set(table.cells.map(({ length }) => length)).size]).toEqual([merged, 1]);
  QZ_ChangeManager.execUndo();
  expect(textsOf(table)).toBe(undone);

  // A window that has done nothing itself.
  own.confirm({ document: page.eid, writer: 'us', number: 1 });
  // Goes back to the common start and takes both changes in order; the layout must equal the
  // merged one.
  table.gridLayout = gridLayout;
  for (const change of [their, our]) await take(change);
  expect(table.gridLayout).toBe(here);
});
