/*
 * Makes the chart pieces, each a single chart element with example figures. Figures built by
 * `values` are also noted as text in `samples`, so `areSample` can tell later whether a chart
 * still has the ones it began with. This happens while the module loads, before a piece is laid
 * out.
 */
import { chartSingle } from '../drawing/charts/chart.ts';
import { anchoredItem, type ElementDraft, INFO, type LibraryPiece } from './builders.ts';

type Chart = Extract<ElementDraft, { type: 'chart' }>;
type Data = NonNullable<Chart['data']>;

/** Shares of the page. */
const sizes: Readonly<Record<string, readonly [w: number, h: number]>> = {
  progress: [0.5, 0.07],
  ...Object.fromEntries(['grouped', 'stacked', 'scatter', 'heatmap', 'treemap'].map((kind) => [kind, [0.56, 0.36] as const])),
  radar: [0.5, 0.42],
  waffle: [0.3, 0.34],
};

/**
 * Holds JSON and not the arrays themselves, so an equal copy is recognised too.
 */
const samples = new Set<string>();

/** Whether these are the figures that a chart of the library begins with. */
export const areSample = (data: Data): boolean => samples.has(JSON.stringify(data));

/**
 * The text depends on the order of entries and fields: `{ Done: 72 }` is noted as
 * `[{"label":"Done","value":72}]`. Labels that look like whole numbers would be moved to the front
 * by JavaScript.
 */
const values = (entries: Readonly<Record<string, number | number[]>>): Data => {
  const data = Object.entries(entries).map(([label, value]) => ({ label, value }));
  samples.add(JSON.stringify(data));
  return data;
};

/**
 * `more` is spread last, so its `colors` replace the accents.
 */
const chartItem = (kind: string, label: string, data: Data, more: Partial<Chart> = {}): LibraryPiece =>
  anchoredItem(`chart-${kind}`, label, (s) => {
    // An entry in `sizes` goes first; otherwise `chartSingle` chooses between a square and a wider
    // box. With `s` = 1000 a progress bar is 500 by 70.
    const [w, h] = sizes[kind] ?? (chartSingle(kind) ? [0.32, 0.32] : [0.5, 0.32]);
    const size = Math.max(4, Math.round(0.02 * s));
    // The accents are copied for each chart, but `data` is the same array each time, and columns
    // and area share `visits`: changing it in place would reach both.
    return [{ type: 'chart', kind, data, w: Math.round(w * s), h: Math.round(h * s), size, colors: [...INFO.accents], ...more }];
  });

const [first] = INFO.accents;
const visits = values({ Mon: 24, Tue: 38, Wed: 31, Thu: 52, Fri: 47 });
/**
 * Adds up to 100, as the charts that use it show percentages.
 */
const shares = values({ Search: 44, Friends: 28, Shops: 18, Other: 10 });
/**
 * The two figures of a season belong to the two names in `series`, in that order.
 */
const years = values({ Spring: [32, 24], Summer: [48, 39], Autumn: [41, 45], Winter: [27, 36] });

/**
 * Made by `values` too, so `areSample` also recognises these figures where another module uses
 * them.
 */
export const workplaces = values({ Home: 52, Office: 31, Café: 11, Cowork: 6 });

/**
 * Charts of one figure set `max` to 100, which makes 72 a share of a whole. In the heat map the
 * four figures of a day match the four hours in `series`.
 */
export const chartPieces: readonly LibraryPiece[] = [
  chartItem('bar', 'Bars', shares, { colors: [first], unit: '%' }),
  chartItem('column', 'Columns', visits, { colors: [first] }),
  chartItem('area', 'Area', visits, { colors: [first] }),
  chartItem('pie', 'Pie', shares, { unit: '%' }),
  chartItem('donut', 'Donut', shares, { unit: '%' }),
  chartItem('ring', 'Ring', values({ Done: 72 }), { colors: [first], unit: '%', max: 100 }),
  chartItem('progress', 'Progress', values({ Done: 64 }), { colors: [first], unit: '%', max: 100 }),
  chartItem('waffle', 'Waffle', values({ 'of people agree': 37 }), { colors: [first], unit: '%', max: 100 }),
  chartItem('grouped', 'Grouped columns', years, { series: ['Last year', 'This year'] }),
  chartItem('stacked', 'Stacked columns', years, { series: ['Online', 'In shops'] }),
  chartItem('scatter', 'Scatter', values({ A: [12, 30], B: [25, 42], C: [38, 35], D: [46, 61], E: [58, 54], F: [70, 78] }), {
    colors: [first],
  }),
  chartItem('heatmap', 'Heat map', values({ Mon: [2, 5, 8, 4], Tue: [3, 7, 9, 5], Wed: [1, 6, 7, 3], Thu: [4, 8, 6, 2] }), {
    colors: [first],
    series: ['8 am', '12 pm', '4 pm', '8 pm'],
  }),
  chartItem('treemap', 'Tree map', values({ Rent: 42, Food: 24, Travel: 16, Fun: 11, Other: 7 }), { unit: '%' }),
  chartItem('radar', 'Radar', values({ Speed: [8, 6], Price: [5, 8], Quality: [9, 7], Service: [7, 5], Range: [6, 8] }), {
    series: ['Ours', 'Theirs'],
  }),
];
