/*
 * Drives the data dialog of a chart with real keys and clicks, then tests the table behind it
 * directly. For most dialog tests open adds a bar chart, opens its editor and waits for the focus;
 * save waits until the dialog is gone, as the chart has its new text only then. The requests to
 * the AI are replaced by functions of the tests. The last three groups of cases call ChartTable,
 * cleanNumber and fieldsFor without a dialog.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { tellLocale } from '#contract/locale.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { valueAfter } from '#editor/model/sharing/merge.ts';
import { canvasAtHand } from '#editor/testing/canvas-at-hand.ts';
import type { DataChart } from '../DataChart.ts';
import { QZ_LineChart } from '../older/QZ_LineChart.ts';
import { QZ_PieChart2 } from '../QZ_PieChart2.ts';
import { QZ_VerticalBarChart } from '../QZ_VerticalBarChart.ts';
import { ChartTable, cleanNumber } from './ChartTable.ts';
import { fieldsFor } from './fill-chart.ts';

const text = 'Legends,Q1,Q2\nSales,40,27\nCosts,30,22';
const button = (name: string) => screen.getByRole('button', { name, exact: true });
/**
 * Indices count from 0 as in the table, but the labels from 1: cell(1, 1) is "Row 2, column 2",
 * the first value. Without exact, "column 1" would also match "column 10".
 */
const cell = (row: number, column: number) => screen.getByLabelText(`Row ${row + 1}, column ${column + 1}`, { exact: true });

async function open() {
  await screen.viewport(1280, 800);
  const { editor, page, add } = await canvasAtHand();
  const chart = await add<DataChart>('QZ_VerticalBarChart', { text, x: 20, y: 20 });
  editor.selectComponent(chart);
  editor.editText();
  // Keys go to whatever has the focus, so typing before this moment would miss the cell.
  await expect.element(cell(1, 1)).toHaveFocus();
  const save = async () => {
    await button('Save').click();
    // The dialog is hidden at once, but saves only when it is removed, a frame later.
    await expect.poll(() => document.querySelector('dialog')).toBeNull();
  };
  return { page, chart, save };
}

test('keys move through the cells, bad numbers are marked, and saving is one step', async () => {
  const { page, chart, save } = await open();
  // From the first value the arrow leads to 27, which 3,5 replaces, and Enter to the cell below.
  // Tab in the last cell leaves the grid, which ends typing and lets "1." be marked.
  await userEvent.keyboard('{ArrowRight}3,5{Enter}1.{Tab}');
  await expect.element(cell(2, 2)).toHaveAttribute('aria-invalid', 'true');
  await button('Add row').click();
  // The new row has the focus in its name. Control and z take back the 8 alone, since each cell
  // typed in is a step of its own within the dialog.
  await userEvent.keyboard('Tax, net{Tab}9{Tab}8{Control>}z{/Control}');
  await screen.getByRole('dialog').getByLabelText('Title').fill('Year');
  await save();
  // The typed 3,5 is saved as 3.5, "1." stays as it was, and the comma in the name is written as a
  // reference so that it does not split the cell. All of it, with the title, is one step of the
  // page.
  expect([chart.text, chart.title, page.undo.length]).toEqual(['Legends,Q1,Q2\nSales,40,3.5\nCosts,30,1.\nTax&#44; net,9,', 'Year', 1]);
  expect(JSON.parse(chart.chartColors)).toHaveLength(3);
  QZ_ChangeManager.execUndo();
  expect([chart.text, chart.title]).toEqual([text, 'Sales and costs']);
});

// The chart stores 1.207 with a point, and the field shows it with a comma. Corrected to 1,208 it
// remains a fraction, whereas 1.200 typed afresh over 27 means twelve hundred.
test('in Germany a number stands with its comma, and one that is corrected counts as it did', async () => {
  tellLocale('de-DE');
  const { editor, add } = await canvasAtHand();
  const chart = await add<DataChart>('QZ_VerticalBarChart', { text: 'Legends,Q1,Q2\nSales,1.207,27' });
  editor.selectComponent(chart);
  editor.editText();
  await expect.element(cell(1, 1)).toHaveValue('1,207');
  await userEvent.keyboard('{End}{Backspace}8{Tab}1.200{Tab}');
  // Tab has already settled both numbers, so changing the locale here does not alter how they are
  // read.
  tellLocale('');
  await button('Save').click();
  await expect.poll(() => chart.text).toBe('Legends,Q1,Q2\nSales,1.208,1200');
});

test('a dragged row is the one that is deleted, and the last one stays', async () => {
  const { chart, save } = await open();
  const handle = (name: string) => document.querySelector(`[data-handle="${name}"]`) as Element;
  // Dropping selects the row at its new place, so Delete row removes Costs without another click.
  // With Sales as the only data row left, the second attempt is refused.
  await userEvent.dragAndDrop(handle('row 2'), handle('row 1'), { steps: 5 });
  await expect.element(cell(1, 0)).toHaveValue('Costs');
  await button('Delete row').click();
  await cell(1, 1).click();
  await button('Delete row').click();
  await expect.element(screen.getByText('Cannot delete row. At least one data row is required.')).toBeVisible();
  await button('OK').click();
  await cell(1, 1).click();
  // Alt with the arrow moves column 1 to place 2, header included, which gives Q2,Q1 and 27,40.
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  await save();
  expect(chart.text).toBe('Legends,Q2,Q1\nSales,27,40');
});

test('what others change while the dialog is open stays', async () => {
  const { chart, save } = await open();
  await cell(1, 1).fill('41');
  // Meanwhile the chart gets a new row above Costs and 28 for 27. Saving must bring in only the
  // 41, and neither drop the row nor put back the 27.
  chart.text = 'Legends,Q1,Q2\nSales,40,28\nTaxes,9,8\nCosts,30,22';
  await save();
  expect(chart.text).toBe('Legends,Q1,Q2\nSales,41,28\nTaxes,9,8\nCosts,30,22');
});

// Opening and saving writes the same data, which must not leave a step that undoes nothing.
test('saving what was not changed makes no step', async () => {
  const { page, save } = await open();
  await save();
  expect(page.undo).toEqual([]);
});

test('an answer of the AI is one step, whose undoing leaves the colours', async () => {
  const { editor, add, sent } = await canvasAtHand();
  const chart = await add<DataChart>('QZ_AreaChart', { text });
  const generateAIComp = vi.fn();
  Object.assign(qz_main.rtc ?? {}, { generateAIComp });
  editor.selectComponent(chart);
  await button('AI').click();
  await screen.getByRole('menuitem', { name: 'Generate new Chart' }).click();
  // The prompt is still empty, so this Enter brings up the message. The single call expected below
  // shows that no request went out.
  await userEvent.keyboard('{Enter}');
  // The key that asks does not answer too.
  await expect.element(screen.getByText('Prompt cannot be empty.')).toBeVisible();
  await button('OK').click();
  await screen.getByLabelText('Prompt').click();
  // The spaces around the word are gone in the request.
  await userEvent.keyboard(' rain {Enter}');
  expect(generateAIComp.mock.calls).toEqual([
    [
      { prompt: ' Generate Area Chart for:rain', userPrompt: 'rain', charts: true, replace: true },
      chart.eid,
      'QZ_AreaChart',
      expect.any(AbortSignal),
    ],
  ]);
  const answer = { title: 'Rain', data: 'Legends,May\nOslo,3\nRome,1', chartColors: [{ legend: 'x', backgroundColor: '#112233' }] };
  // Kept from before the answer, because the change that was sent is applied to these colours
  // below.
  const { chartColors } = chart;
  chart.sendGenText({ data: { generatedcharts: JSON.stringify(answer) } });
  expect([chart.title, chart.text]).toEqual([answer.title, answer.data]);
  const told = sent.findLast((change) => 'propName' in change && change.propName === 'chartColors');
  // Whoever receives the change and applies it to the old colours must end up with the same
  // colours as this chart.
  expect(valueAfter(chart, told as never, chartColors)).toBe(chart.chartColors);
  // Undo brings back the text, while the first colour stays the one from the answer.
  QZ_ChangeManager.execUndo();
  expect([chart.text, chart.chartColorsArray[0]?.backgroundColor]).toEqual([text, '#112233']);
});

test('whoever cancels a request goes on in its prompt', async () => {
  const { editor, add } = await canvasAtHand();
  const chart = await add<DataChart>('QZ_AreaChart', { text });
  // The promise stays open until the signal aborts, so the request is certain to be running when
  // Cancel is clicked.
  const generateAIComp = (_asked: object, _eid: string, _kind: string, signal: AbortSignal) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  Object.assign(qz_main.rtc ?? {}, { generateAIComp });
  editor.selectComponent(chart);
  await button('AI').click();
  await screen.getByRole('menuitem', { name: 'Modify current Chart' }).click();
  await userEvent.keyboard('rain{Enter}');
  await button('Cancel').click();
  await expect.element(screen.getByLabelText('Prompt')).toHaveFocus();
  // The text of the prompt is still there after cancelling, so an s at its end makes "rains".
  await userEvent.keyboard('{End}s');
  await expect.element(screen.getByLabelText('Prompt')).toHaveValue('rains');
});

// With a place the text is pasted from that cell on, with null it replaces the table. In the first
// case a block of two by two at row 2, column 2 adds a row and a column. The pie keeps to two
// columns and drops the third. In the last case the empty line clears the value of b, and a pie
// writes no label without a value.
test.each([
  [QZ_VerticalBarChart, text, [2, 2], '1\t2\r\n3\t1,200\r\n', 'Legends,Q1,Q2,\nSales,40,27,\nCosts,30,1,2\n,,3,1200'],
  [QZ_VerticalBarChart, text, [1, 0], 'Paris, TX', 'Legends,Q1,Q2\nParis&#44; TX,40,27\nCosts,30,22'],
  [QZ_PieChart2, 'a\n1', [1, 0], 'b\t2\t3\nc\t4\t5', 'b,c\n2,4'],
  [QZ_LineChart, '0,0', [1, 1], '1,2\n3,4', '1,2\n3,4'],
  [QZ_VerticalBarChart, text, [1, 1], '5,5\n6,5', 'Legends,Q1,Q2\nSales,5.5,27\nCosts,6.5,22'],
  [QZ_VerticalBarChart, text, null, '\tA\tB\n\nx\t1.234,5\t2\n', 'Legends,A,B\nx,1234.5,2'],
  [QZ_VerticalBarChart, text, null, ';A;B\nx;1,5;2', 'Legends,A,B\nx,1.5,2'],
  [QZ_VerticalBarChart, text, null, '1,2\n3,4', 'Legends,Q1,Q2\nItem 1,1,2\nItem 2,3,4'],
  [QZ_PieChart2, 'a\n1', null, 'b,2\nc,4', 'b,c\n2,4'],
  [QZ_PieChart2, 'a,b,c\n1,2,3', [1, 1], '7\r\n\r\n9\r\n', 'a,c\n7,9'],
])('pasting %#', (Kind, text, at, pasted, result) => {
  const table = new ChartTable(Object.assign(new Kind(), { text }));
  if (at) table.pasteAt(at[0] as number, at[1] as number, pasted);
  else table.replace(pasted);
  expect(table.text).toBe(result);
  // One undo restores everything, so a paste is a single step however many cells it changes.
  table.undo();
  expect(table.text).toBe(text);
});

// Later points go but their digits stay, and a minus counts only in front. "-" and "1." remain
// because a number may still follow from them.
test.each(Object.entries({ '12a.5.3': '12.53', '5-': '5', '-5-3': '-53', '-': '-', '1.': '1.', '1,200': '1,200' }))(
  'typed %s becomes %s',
  (typed, left) => {
    expect(cleanNumber(typed)).toBe(left);
  },
);

// The first table has one column of values, so it is turned: the names become categories, and the
// heading Qty names the series and the title. The second has two columns of values and keeps its
// direction; its empty corner becomes Legends, and the title stays empty. A pie gets a line of
// labels and a line of values.
test.each([
  [
    QZ_VerticalBarChart,
    [
      ['Item', 'Qty'],
      ['Tea', '5'],
      ['Cake', '1,200'],
    ],
    'Item,Tea,Cake\nQty,5,1200',
    'Qty',
  ],
  [
    QZ_VerticalBarChart,
    [
      ['', 'Jan', 'Feb'],
      ['Sold', '1', '2'],
      ['Made', '3', '4'],
    ],
    'Legends,Jan,Feb\nSold,1,2\nMade,3,4',
    '',
  ],
  [
    QZ_PieChart2,
    [
      ['Item', 'Qty'],
      ['Tea', '5'],
      ['Cake', '3'],
    ],
    'Tea,Cake\n5,3',
    'Qty',
  ],
] as const)('cells of a spreadsheet fill a chart %#', (Kind, cells, text, title) => {
  expect(fieldsFor(new Kind(), cells)).toEqual({ text, title });
});
