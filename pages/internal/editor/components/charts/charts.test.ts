/*
 * Checks the text forms of the charts without drawing, then draws charts and reads the resulting
 * elements, and last follows their colours through new data, generated answers and merging. The
 * drawing tests set properties with Object.assign and look for elements marked data-part=data or
 * for text. Shared input is limited to the constants between the tests and a fresh qz_main for
 * each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { mergeProperty } from '../../model/sharing/merge.ts';
import { kindNames, loadKind } from '../base/kinds.ts';
import type { Chart } from './Chart.ts';
import { coordinateForm, csvForm, pieForm, readTable, simpleForm } from './chart-text.ts';
import { colorLuminance } from './older/older.ts';
import { QZ_BarChart } from './older/QZ_BarChart.ts';
import { QZ_PieChart } from './older/QZ_PieChart.ts';
import { QZ_AreaChart } from './QZ_AreaChart.ts';
import { QZ_PieChart2 } from './QZ_PieChart2.ts';
import { QZ_VerticalBarChart } from './QZ_VerticalBarChart.ts';
import { QZ_VerticalLineChart } from './QZ_VerticalLineChart.ts';

// Code that looks up qz_main finds an object, and a new one each time, so nothing stored on it
// reaches the next test.
beforeEach(() => {
  Object.assign(globalThis, { qz_main: {} });
});

// Each case holds the form, the stored text, the rows joined by ; and /, and the text written
// back. Reading fills gaps, so writing need not return the input: in 'a,,c\n1,2\nmore' the second
// label becomes "Label 2", the missing third value 0, and the third line is dropped.
test.each([
  [simpleForm, '5, ,7', 'Label;Value/Item 1;5/Item 3;7', '5,7'],
  [simpleForm, ' , ', 'Label;Value', ''],
  [pieForm, 'a,b', 'Label;Value', '\n'],
  [pieForm, 'a,,c\n1,2\nmore', 'Label;Value/a;1/Label 2;2/c;0', 'a,Label 2,c\n1,2,0'],
  [pieForm, 'Paris&#44; TX\n1', 'Label;Value/Paris, TX;1', 'Paris&#44; TX\n1'],
  [coordinateForm, '0,1|2,3\n\n4,5', 'Series;Point 1;Point 2/Series 1;0,1;2,3/Series 3;4,5;', '0,1|2,3\n4,5'],
  [csvForm, 'Legends,Q1&#44; 24,Q2<br>R&amp;D&nbsp;A,1', 'Legends;Q1, 24;Q2/R&D A;1;', 'Legends,Q1&#44; 24,Q2\nR&D A,1,'],
])('form %#: %o reads %j as %s', (form, text, rows, written) => {
  const table = readTable(form, text);
  expect(table.map((row) => row.join(';')).join('/')).toBe(rows);
  expect(form.write(table)).toBe(written);
});

const many = Array.from({ length: 1000 }, (_, index) => index);
/**
 * No values, one value, only zeros, mixed signs, numbers outside the limits of cellNumber (1e150
 * and 1e-150), cells without a number, and a thousand values.
 */
const badValues = [
  [],
  ['5'],
  ['0', '0', '0'],
  ['-5', '3', '-9'],
  ['1e308', '-1e308', 'Infinity'],
  ['1e-320', '0', '0'],
  ['x', '', '4'],
  many,
];

// The pattern takes names that end in Chart or in Chart and one digit, so a new kind named that
// way is tested without being listed here.
test.each(kindNames.filter((name) => /Chart\d?$/.test(name)))('%s draws any data at any size', async (name) => {
  const chart = new (await loadKind(name)).Component() as Chart;
  expect(chart.element.querySelector('[data-part=data]')).not.toBeNull();
  Object.assign(chart, { showLabels: true });
  for (const values of badValues) {
    // The coordinate form needs a pair for each point, so 5 becomes "5,5"; other forms take the
    // value alone.
    const cells = values.map((value) => (chart.form === coordinateForm ? `${value},${value}` : `${value}`));
    const wide = [
      ['Legends', ...cells],
      ['a', ...cells],
    ];
    // The same values run once across, as one series of up to 1000 values, and once down, as up to
    // 1000 rows of three.
    const long = [['Legends', 'x', 'y', 'z'], ...cells.map((cell, index) => [`${index}`, cell, cell, cell])];
    for (const [table, width] of [
      [wide, 400],
      [long, 400],
      [wide, 0],
    ] as const) {
      Object.assign(chart, { text: chart.form.write(table), esize: { width, height: width } }).renderNow();
      // Infinity counts only between the marks that surround a coordinate in a path or an
      // attribute. As the whole text of an element it stands between > and <, and passes.
      expect(chart.element.innerHTML).not.toMatch(/NaN|undefined|[\s,"-]Infinity[,"L]/);
      // With a thousand values and labels switched on, one text for each value would exceed this,
      // so the chart has to leave some out.
      expect(chart.element.querySelectorAll('text').length).toBeLessThan(400);
    }
  }
});

test('bars are as high as their values, and negative ones hang from the axis', () => {
  const { element } = Object.assign(new QZ_VerticalBarChart(), { text: 'Legends,a,b,c\nSales,10,20,-10' });
  // Outside the document getBoundingClientRect would give zeros for every bar.
  document.body.replaceChildren(element);
  const [ten, twenty, below] = [...element.querySelectorAll('[data-part=data]')].map((bar) => bar.getBoundingClientRect());
  expect((twenty?.height ?? 0) / (ten?.height ?? 0)).toBeCloseTo(2);
  expect(below?.top).toBeCloseTo(ten?.bottom ?? 0);
});

test('the numbers of an axis are written alike', () => {
  const { element } = Object.assign(new QZ_VerticalBarChart(), { text: 'Legends,a,b\nSales,14210,22715' });
  // Names such as "a" and "Sales" do not begin with a digit and drop out, which leaves the numbers
  // of the scale. For a largest value of 22715 they go up to 25K in steps of 5K.
  const scale = [...element.querySelectorAll('text')].flatMap(({ textContent = '' }) => (/^\d/.test(textContent ?? '') ? textContent : []));
  expect(scale).toEqual(['0', '5K', '10K', '15K', '20K', '25K']);
});

test('the scale of the older bar chart reaches its largest value', () => {
  const { element } = Object.assign(new QZ_BarChart(), { text: '3,14' });
  // A text that is no number would turn the maximum into NaN and fail the test as well.
  expect(Math.max(...[...element.querySelectorAll('text')].map(({ textContent }) => Number(textContent)))).toBeGreaterThanOrEqual(14);
});

test('the older pie goes clockwise from the right, and what is no number takes a step of colour', () => {
  const pie = Object.assign(new QZ_PieChart(), { text: '5.9,x,5', pieColor: '#640' });
  // The first slice is exactly half the circle, so 5.9 counts as 5, like the last value. The x
  // gets no mark, yet the second fill is a fifth brighter than the first: 0x66 is 102, and 102 *
  // 1.2 gives 122, which is 0x7a.
  expect(pie.marks()).toMatchObject([{ d: 'M100,100L200,100A100,100 0 0 1 0,100Z', fill: '#664400' }, { fill: '#7a5200' }]);
  // The space is ignored, and doubling 0x80 gives 256, which is held at ff.
  expect(colorLuminance('80 00 ff', 1)).toBe('#ff00ff');
});

// The stored colours name A and B, but position decides: a series called A in third place gets a
// further colour, not red. The area chart drops the colour left over, while the vertical line
// chart keeps B.
test.each([
  [QZ_AreaChart, 'Legends,a\nNew,1', ['New red']],
  [QZ_AreaChart, 'Legends,a\nC,1\nB,1\nA,1', ['C red', 'B blue', 'A #3FA884']],
  [QZ_VerticalLineChart, 'Legends,a\nNew,1', ['New red', 'B blue']],
])('colours stay with positions: %o, %j', (Kind, text, colors) => {
  const chart = Object.assign(new Kind(), {
    chartColors: '[{"legend":"A","backgroundColor":"red"},{"legend":"B","backgroundColor":"blue"}]',
  });
  chart.setData(text);
  expect(chart.chartColorsArray.map((entry) => Object.values(entry).join(' '))).toEqual(colors);
  expect(JSON.parse(chart.chartColors)).toHaveLength(colors.length);
});

test('what the AI puts between other parts has a colour of its own', () => {
  const [first, second] = new QZ_PieChart2().legendColorCollections;
  const pie = Object.assign(new QZ_PieChart2(), { text: 'A,B\n5,3' });
  // The null leaves the colour of New open. It must differ from both neighbours, or the set would
  // hold fewer than three.
  pie.sendGenText({ data: { generatedcharts: JSON.stringify({ data: 'A,New,B\n5,1,3', chartColors: [first, null, second] }) } });
  expect(new Set(pie.chartColorsArray.map(({ backgroundColor }) => backgroundColor)).size).toBe(3);
});

// Both colours start out equal, so the merge cannot tell the entries apart by colour. The second
// case starts from bare strings, while the changed lists hold objects with legends.
test.each([['[{"legend":"A","backgroundColor":"red"},{"legend":"B","backgroundColor":"red"}]'], ['["red","red"]']])(
  'two people who each change one colour of %s get both',
  (before) => {
    const chart = Object.assign(new QZ_VerticalBarChart(), { text: 'Legends,x\nA,1\nB,2', chartColors: before });
    const recolour = (index: number) =>
      JSON.stringify(chart.chartColorsArray.map((entry, each) => (each === index ? { ...entry, backgroundColor: 'blue' } : entry)));
    // Both lists are made from the colours before the assignment, as if neither person had seen
    // the other's change.
    chart.chartColors = mergeProperty(chart, 'chartColors', before, recolour(0), recolour(1));
    expect(chart.chartColorsArray.map(({ legend, backgroundColor }) => `${legend} ${backgroundColor}`)).toEqual(['A blue', 'B blue']);
  },
);
