/*
 * Builds the sections of the properties panel for selected charts, tables, QR codes and maps, and
 * turns their content into text that people can edit, and back. Controls read through a
 * `SelectionPart`, which compares the selected elements, and write through it the fields that each
 * stored element gets. `writeRows` and `readDataRows` are the two directions of one text format,
 * so a change to separators or quotes in one has to be matched in the other. Chart data and map
 * values also pass through `readFigures`, while the cells of a table stay text.
 */
import { html, nothing } from 'lit';
import { customsBeside, delimiterOf, readRows } from '#common/utils/csv.ts';
import { choice, colorBox, dropDown, numberBox, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { firstNumber } from '#contract/numbers.ts';
import { contrast, type DesignFill, type ElementOf } from '#contract/powerups/design.ts';
import { settleCells } from '#contract/settle-cells.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import { chartSingle } from '../drawing/charts/chart.ts';
import { chartSeriesColors, colorAt, seriesCount } from '../drawing/charts/parts.ts';
import { countries } from '../drawing/world.ts';
import { areSample } from '../library/charts.ts';
import { fillControls } from './fill-controls.ts';
import type { SelectionPart } from './SelectionPart.ts';
import { labelledControl } from './shapes.ts';
import { aligns, fontControl } from './texts.ts';

const wide = { width: 'wide' } as const;
/**
 * In `qrSections`, a code whose colours contrast less than this gets the warning.
 */
const leastContrast = 4;

/**
 * The keys are what a chart stores as its `kind`; the texts are what the drop-down shows for them.
 */
const chartKinds = {
  bar: 'Bars',
  column: 'Columns',
  area: 'Area',
  pie: 'Pie',
  donut: 'Donut',
  ring: 'Ring',
  progress: 'Progress',
  waffle: 'Waffle',
  grouped: 'Grouped columns',
  stacked: 'Stacked columns',
  scatter: 'Scatter',
  heatmap: 'Heat map',
  treemap: 'Tree map',
  radar: 'Radar',
} as const;

/** A row for each line, its cells with commas between them. */
export const writeRows = (rows: readonly (readonly string[])[]): string =>
  rows.map((cells) => cells.map((cell, index) => (index > 0 && !isQuoted(cell) ? ` ${cell}` : quoted(cell))).join()).join('\n');

/**
 * A comma, a quote, a line break or a space at either end would be split or trimmed away by
 * `readDataRows` if it stood bare.
 */
const isQuoted = (cell: string) => /[",\n]|^\s|\s$/.test(cell);
/**
 * Quotes inside are doubled, as CSV does: 5" wide becomes "5"" wide".
 */
const quoted = (cell: string) => (isQuoted(cell) ? `"${cell.replaceAll('"', '""')}"` : cell);

/**
 * Reads rows of cells from a text. Spreadsheets copy with tabs. Where a space follows the commas between cells, others belong to numbers:
 * "Spring, 1,200".
 */
export function readDataRows(text: string): string[][] {
  const delimiter = delimiterOf(text);
  // One comma with a space after it, anywhere in the text, switches all lines to the spaced
  // reading. So "Spring, 1,200" has two cells, but "Spring,1,200" alone has three.
  const isSpaced = delimiter === ',' && /, /.test(text);
  // Commas with a digit on both sides are hidden before the split, so that they do not end a cell.
  const rows = readRows(isSpaced ? text.replace(/(?<=\d),(?=\d)/g, inNumber) : text, delimiter);
  // The hidden commas come back once the cells are apart. Blank lines are dropped, but a line with
  // an empty first cell stays if a second cell follows it.
  return rows
    .map((cells) => cells.map((cell) => cell.trim().replaceAll(inNumber, ',')))
    .filter(([first, second]) => first || second !== undefined);
}

/**
 * Holds the place of a comma within a number while `readDataRows` splits the text. It has to be a
 * character that nobody types into a cell.
 */
const inNumber = '\0';

/** The same rows, with their numbers as they are meant. */
function readFigures(text: string): string[][] {
  // How numbers are written is judged from the delimiter and all the rows together, not cell by
  // cell, so this needs the whole text at once.
  const rows = readDataRows(text);
  return settleCells(rows, { source: customsBeside(delimiterOf(text), rows) });
}

/** The lines of a chart's data. A first one without any number names the series. */
export function readChart(text: string): Pick<ElementOf<'chart'>, 'data' | 'series'> {
  const rows = readFigures(text);
  // The first cell is left out of the test, as it may be a label in any row. An empty value, or
  // one with a number in it, means that the row is no head.
  const isHead = ([, ...values]: readonly string[] = []) =>
    values.length > 0 && values.every((value) => value && firstNumber(value) === undefined);
  const [head = []] = rows;
  // Where all the other rows have no numbers either, the first one is a row like them and not a
  // head. A single row is data too.
  const hasHead = rows.length > 1 && isHead(head) && !rows.slice(1).every(isHead);
  // "Spring, 3, 4" gives the value [3, 4], "Spring, 3" gives 3, and "Spring" alone gives 0. A cell
  // without a number counts as 0, which keeps the later values under their own series.
  const data = (hasHead ? rows.slice(1) : rows).map(([label = '', ...values]) => {
    const numbers = values.map((value) => firstNumber(value) ?? 0);
    return { label, value: numbers.length > 1 ? numbers : (numbers[0] ?? 0) };
  });
  // A head of two cells, such as "Month, Sales", is taken out of the data but names no series.
  // "Month, Last year, This year" names two.
  return hasHead && head.length > 2 ? { data, series: head.slice(1) } : { data };
}

/** Reads the figures of a chart. Those that take the place of the sample's do not keep its unit. */
export function withFigures(text: string, { data: before }: Pick<ElementOf<'chart'>, 'data'>): Partial<ElementOf<'chart'>> {
  // One label shared with the sample is enough to see the text as an edit of it; then `unit` is
  // not among the returned fields, and the stored one stays.
  const figures = readChart(text);
  const names = new Set(before.map(({ label }) => label));
  if (!areSample(before) || figures.data.some(({ label }) => names.has(label))) return figures;
  // Counting from the end skips a head, which has no percent signs. The cells are read anew here,
  // as they were typed, before their numbers are settled.
  const isInPercent = readDataRows(text)
    .slice(-figures.data.length)
    .every(([, ...cells]) => cells.every((cell) => cell.endsWith('%')));
  // An explicit undefined is needed to take the sample's unit away; a missing key would leave it.
  return { ...figures, unit: isInPercent ? '%' : undefined };
}

/**
 * The fields that apply to all charts are shared by the selection, but the first selected chart
 * decides whether series names and a whole are offered, and how many colours.
 */
export function chartSections(
  part: SelectionPart<ElementOf<'chart'>>,
  palette: readonly string[],
  fonts: readonly string[],
): TitledSection[] {
  // A value may be one number or a list of them; `flat` makes a list of both. When written,
  // `withFigures` also gets the stored element, whose present data it compares with the new.
  const data = part.words(({ data }) => writeRows(data.map(({ label, value }) => [label, ...[value].flat().map(String)])), withFigures);
  // Just the first line counts. An empty text leaves no line, so `series` becomes undefined and
  // the names are gone.
  const series = part.words(
    ({ series = [] }) => series.join(', '),
    (text) => ({ series: readDataRows(text)[0] }),
  );
  // A missing field means shown. Switching on therefore stores undefined and not true.
  const shows = (key: 'values' | 'labels') =>
    part.property(
      (element) => element[key] !== false,
      (isOn) => ({ [key]: isOn ? undefined : false }),
    );
  const [chart] = part.elements;
  const hasSeries = chart?.data.some(({ value }) => Array.isArray(value));
  // There is a picker for each series or each row, whichever are more, and at least one, as far as
  // the chart has colours.
  const used = chart ? chartSeriesColors(chart).slice(0, Math.max(seriesCount(chart), chart.data.length, 1)) : [];
  // Writes the whole list, since the colours are stored together. For the fourth picker, a chart
  // with two colours gets a list of four: the first three from `colorAt`, then the new one.
  const color = (index: number) =>
    part.property(
      (chart) => chartSeriesColors(chart)[index] ?? '',
      // Another selected chart may have fewer.
      (value, chart) => ({
        colors: Array.from({ length: Math.max(chartSeriesColors(chart).length, index + 1) }, (_, at) =>
          at === index ? value : colorAt(chart, at),
        ),
      }),
    );
  const controls = [
    labelledControl('Kind', dropDown('Kind', part.field<keyof typeof chartKinds>('kind'), chartKinds, wide)),
    textArea('Data', data, { rows: 5, placeholder: 'Spring, 34', ...wide }),
    hasSeries ? textField('Series', series, { placeholder: 'Last year, This year', ...wide }) : nothing,
    labelledControl(
      'Colours',
      html`<div class="design-colors">${used.map((_, index) => colorBox(`Colour ${index + 1}`, color(index), { palette }))}</div>`,
    ),
    labelledControl('Letters', colorBox('Letters', part.field<string>('color'), { palette })),
    fontControl(part, fonts),
    numberBox('Size', part.field<number>('size'), { min: 1, max: 1000, icon: 'letter-t' }),
    textField('Unit', part.field('unit', ''), { maxLength: 12, isBare: true, placeholder: 'Unit' }),
    chart && chartSingle(chart.kind) ? numberBox('Whole', part.field('max', 0), { max: 1e12, ...wide }) : nothing,
    switchBox('Values', shows('values')),
    switchBox('Labels', shows('labels')),
  ];
  return [['chart', 'Chart', controls]];
}

export function tableSections(
  part: SelectionPart<ElementOf<'table'>>,
  palette: readonly string[],
  fonts: readonly string[],
): TitledSection[] {
  // `readDataRows` and not `readFigures`: a cell that looks like a number has to stay as it was
  // typed.
  const rows = part.words(
    ({ rows }) => writeRows(rows),
    (text) => ({ rows: readDataRows(text) }),
  );
  // Tables have a head unless `header` is false, so the usual case is stored as undefined.
  const header = part.property(
    (element) => element.header !== false,
    (isOn) => ({ header: isOn ? undefined : false }),
  );
  const widths = part.words(
    ({ widths = [] }) => widths.join(', '),
    (text) => {
      // A share without a number, or of 0, becomes 1, so that no column loses its width: "2, x, 0"
      // gives [2, 1, 1].
      const shares = (readDataRows(text)[0] ?? []).map((share) => firstNumber(share) || 1);
      // An emptied field removes the widths instead of storing an empty list.
      return { widths: shares.length > 0 ? shares : undefined };
    },
  );
  // The controls for the head appear as soon as one of the selected tables has one.
  const controls = [
    textArea('Cells', rows, { rows: 5, placeholder: 'Name, Team', ...wide }),
    switchBox('The first row is a head', header, wide),
    choice('Align', part.field<keyof typeof aligns>('align'), aligns, wide),
    textField('Column widths', widths, { placeholder: '2, 1, 1', ...wide }),
    fontControl(part, fonts),
    numberBox('Size', part.field<number>('size'), { min: 1, max: 1000, icon: 'letter-t' }),
    numberBox('Corner radius', part.field('radius', 0), { max: 2000, step: 2, icon: 'border-radius' }),
    colorBox('Text colour', part.field<string>('color'), { palette }),
    fillControls('Ground', part.field<DesignFill>('fill'), { palette }),
    labelledControl('Every other row', colorBox('Every other row', part.field('stripe', ''), { palette, whenEmpty: 'None' })),
    part.elements.some(({ header }) => header !== false)
      ? [
          fillControls('Ground of the head', part.field<DesignFill>('headFill'), { palette }),
          labelledControl('Text of the head', colorBox('Text of the head', part.field<string>('headColor'), { palette })),
        ]
      : nothing,
    labelledControl('Lines', colorBox('Lines', part.field('stroke', ''), { palette, whenEmpty: 'None' }), false),
    labelledControl('Weight', numberBox('Weight', part.field('sw', 1), { max: 200, icon: 'border-style-2' }), false),
  ];
  return [['table', 'Table', controls]];
}

export function qrSections(part: SelectionPart<ElementOf<'qr'>>, palette: readonly string[]): TitledSection[] {
  // An empty text is no code.
  const data = part.words(
    ({ data }) => data,
    (text) => (text.trim() ? { data: text.trim() } : {}),
  );
  // One pale code among the selected ones is enough for the warning.
  const isPale = part.elements.some(({ color, bg }) => contrast(color, bg) < leastContrast);
  const controls = [
    textField('Link or text', data, { placeholder: 'https://...', ...wide }),
    labelledControl('Colour', colorBox('Colour', part.field<string>('color'), { palette }), false),
    labelledControl('Background', colorBox('Background', part.field<string>('bg'), { palette }), false),
    isPale ? html`<p class="design-warning is-wide" role="status">Low contrast: phones may not scan it.</p>` : nothing,
  ];
  return [['qr', 'QR code', controls]];
}

/** Countries are written by their names, or their two letters. */
export function mapSections(part: SelectionPart<ElementOf<'map'>>, palette: readonly string[]): TitledSection[] {
  const all = countries();
  // An unknown code is shown as it is, so that it is not lost when the text is written back.
  const nameOf = (code: string) => all.find(({ id }) => id === code)?.name ?? code;
  // Names match in any case of letters. Text that is no known name passes through unchanged, which
  // is how a code typed directly gets in.
  const codeOf = (name = '') => all.find((country) => country.name.toLowerCase() === name.toLowerCase())?.id ?? name;
  // Lines and commas both separate countries here, as the rows are flattened and empty cells
  // dropped.
  const focus = part.words(
    ({ focus = [] }) => focus.map(nameOf).join(', '),
    (text) => ({ focus: readDataRows(text).flat().filter(Boolean).map(codeOf) }),
  );
  // A country without a value is written as its name alone, and a line without a number marks the
  // country with no value.
  const regions = part.words(
    ({ regions = [] }) => writeRows(regions.map(({ id, value }) => [nameOf(id), ...(value === undefined ? [] : [String(value)])])),
    (text, { regions: before = [] }) => ({
      regions: readFigures(text).map(([name, value]) => {
        const id = codeOf(name);
        // The stored region is spread first, so that what the text does not show, such as its own
        // colour, outlives an edit. The id and the value from the text then win, even if the value
        // is undefined.
        return { ...before.find((region) => region.id === id), id, value: firstNumber(value ?? '') };
      }),
    }),
  );
  const dots = part.property(
    ({ style }) => style === 'dots',
    (isOn) => ({ style: isOn ? 'dots' : undefined }),
  );
  const [map, another] = part.elements;
  // An empty colour is stored as undefined, and the country is then drawn as the other marked ones
  // are. The other regions in the list are passed on untouched.
  const colorOf = (code: string) =>
    part.property(
      ({ regions = [] }) => regions.find(({ id }) => id === code)?.color ?? '',
      (color, { regions = [] }) => ({
        regions: regions.map((region) => (region.id === code ? { ...region, color: color || undefined } : region)),
      }),
    );
  // Pickers for single countries need exactly one selected map, as two maps may mark different
  // countries.
  const marked = (!another && map?.regions) || [];
  const controls = [
    textField('Shown part', focus, { placeholder: 'The whole world', ...wide }),
    textArea('Marked countries', regions, { rows: 4, placeholder: 'Spain, 10', ...wide }),
    labelledControl('Land', colorBox('Land', part.field<string>('land'), { palette }), false),
    labelledControl('Marked', colorBox('Marked', part.field<string>('color'), { palette }), false),
    labelledControl('Lowest value', colorBox('Lowest value', part.field('low', ''), { palette, whenEmpty: 'Paler' })),
    marked.map(({ id }) =>
      labelledControl(nameOf(id), colorBox(`Colour of ${nameOf(id)}`, colorOf(id), { palette, whenEmpty: 'As marked' }), false),
    ),
    switchBox('As dots', dots, wide),
  ];
  return [['map', 'Map', controls]];
}
