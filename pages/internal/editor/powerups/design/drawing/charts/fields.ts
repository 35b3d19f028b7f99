/*
 * Draws the charts that spread over an area or show one share of a whole: curves, dots, shaded
 * cells, nested rectangles, a filled bar and a hundred squares. Each takes a chart and returns
 * markup, with the places of texts and shapes given in multiples of the text size. Curves use the
 * same scale and labels as the columns, while dots and cells work out their own ranges. The bar
 * and the squares read the first datum alone and get their filled part from `shareOf`. Paths of
 * curves and the division into rectangles come from d3.
 */
import { hierarchy, treemap, treemapSquarify } from 'd3-hierarchy';
import { area, curveMonotoneX, line } from 'd3-shape';
import { getContrastColor } from '#common/utils/colours.ts';
import { mixHex } from '#contract/powerups/design.ts';
import { joinMarkup, type Markup, none, path, tag } from '../markup.ts';
import { labelsBelow, plotOf } from './columns.ts';
import {
  type ChartElement,
  chartText,
  colorAt,
  type Datum,
  datumValues,
  firstOf,
  legendSvg,
  roomyText,
  seriesCount,
  seriesName,
  trackColor,
  valueSize,
  valueText,
} from './parts.ts';
import { shareOf } from './rounds.ts';

/** A curve over the labels for each series, filled down to zero. */
export function areas(chart: ChartElement): Markup {
  const { x, y, w, data, size } = chart;
  const [count, slot, values] = [seriesCount(chart), w / data.length, data.flatMap(datumValues)];
  // Values are written only for a single series. The size is settled before the plot is laid out,
  // which keeps room for them.
  const textSize = count === 1 ? valueSize(chart, values, slot) : undefined;
  const { base, at } = plotOf(chart, values, { hasLegend: count > 1, hasValues: textSize !== undefined });
  const middle = (index: number) => x + (index + 0.5) * slot;
  const curves = Array.from({ length: count }, (_, series) => {
    const color = colorAt(chart, series);
    // A series that lacks a value at some label counts as zero there, so each curve has as many
    // points as there are labels.
    const places = data.map((datum, index): [number, number] => [middle(index), at(datumValues(datum)[series] ?? 0)]);
    // The monotone curve does not swing beyond its points between two labels, so it shows no peaks
    // that the data lacks. Both paths use it, or the edge would part from the filled ground.
    const [ground, edge] = [
      area()
        .digits(2)
        .curve(curveMonotoneX)
        .y1(([, top]) => top)
        .y0(base),
      line().digits(2).curve(curveMonotoneX),
    ];
    // d3 gives null for no points, hence the empty path. The dots also make a series with a single
    // label visible, where there is no curve to draw.
    return joinMarkup([
      tag('path', { d: ground(places) ?? '', fill: color, 'fill-opacity': 0.2 }),
      tag('path', {
        d: edge(places) ?? '',
        fill: 'none',
        stroke: color,
        'stroke-width': size * 0.18,
        'stroke-linecap': 'round',
        'stroke-linejoin': 'round',
      }),
      ...places.map(([cx, cy]) => tag('circle', { cx, cy, r: size * 0.2, fill: color })),
    ]);
  });
  const texts = data.map(firstOf).map((value, index) => {
    const look = { size: textSize, weight: 700 };
    return textSize ? chartText(chart, middle(index), at(value) - size * 0.6, valueText(chart, value), look) : none;
  });
  return joinMarkup([
    ...curves,
    ...texts,
    labelsBelow(chart),
    count > 1 ? legendSvg(chart, (series) => colorAt(chart, series), size, y + size * 0.7) : none,
  ]);
}

/** Dots by two values, with a third one for their size. */
export function scatter(chart: ChartElement): Markup {
  const { x, y, w, h, data, size, color } = chart;
  // Keeps room on the left and below for the numbers at the ends of the axes.
  const [left, bottom] = [x + size * 2.6, y + h - size * 1.8];
  const [lowX, highX, lowY, highY, largest] = extentsOf(data);
  // The largest dot stays within the chart, with its label above it.
  const reach = size * (largest ? 2 : 0.4);
  // The reach matches the largest radius that a dot can get, 0.4 + 1.6 = 2 sizes, or 0.4 without a
  // third value.
  const [right, top] = [x + w - reach, y + reach + (chart.labels === false ? 0 : size * 1.2)];
  // Both divide by the width of a range, which `extentsOf` keeps from being zero when all values
  // are 0.
  const [atX, atY] = [
    (value: number) => left + ((value - lowX) / (highX - lowX)) * Math.max(1, right - left),
    (value: number) => bottom - ((value - lowY) / (highY - lowY)) * Math.max(1, bottom - top),
  ];
  const dots = data.map((datum, index) => {
    const [across = 0, up = 0, third = 0] = datumValues(datum);
    // The root lets the area rather than the radius follow the value. With size 10 and a largest
    // value of 100, a value of 25 gives 10 × (0.4 + 1.6 × 0.5) = 12, and the largest 20. Negative
    // values count as zero, since they have no root.
    const r = size * (0.4 + (largest ? 1.6 * Math.sqrt(Math.max(0, third) / largest) : 0));
    const label =
      chart.labels === false ? none : chartText(chart, atX(across), atY(up) - r - size * 0.3, datum.label, { size: size * 0.8 });
    return joinMarkup([tag('circle', { cx: atX(across), cy: atY(up), r, fill: colorAt(chart, index), 'fill-opacity': 0.75 }), label]);
  });
  const ends = [
    chartText(chart, left, y + h - size * 0.3, valueText(chart, lowX), { anchor: 'start' }),
    chartText(chart, right, y + h - size * 0.3, valueText(chart, highX)),
    chartText(chart, left - size * 0.4, bottom, valueText(chart, lowY), { anchor: 'end' }),
    chartText(chart, left - size * 0.4, top, valueText(chart, highY), { anchor: 'end', mid: true }),
  ];
  const axes = {
    d: path('M', left, y, 'V', bottom, 'H', x + w),
    fill: 'none',
    stroke: color,
    'stroke-opacity': 0.4,
    'stroke-width': size * 0.08,
  };
  return joinMarkup([tag('path', axes), ...dots, ...(chart.values === false ? [] : ends)]);
}

function extentsOf(data: readonly Datum[]): [number, number, number, number, number] {
  const [across, up, third] = [0, 1, 2].map((axis) => data.map((datum) => datumValues(datum)[axis] ?? 0)) as [number[], number[], number[]];
  // The lower end is zero or below, so 3 and 8 give 0 to 8, while -5 and -2 give -5 to -2. Where
  // all are zero, the tiny addition leaves a range that can be divided by.
  const ends = (values: number[]) => [Math.min(0, ...values), Math.max(...values, Math.min(0, ...values) + 1e-9)] as const;
  return [...ends(across), ...ends(up), Math.max(0, ...third)];
}

/** A row for each label and a column for each series, the darker the higher. */
export function heatmap(chart: ChartElement): Markup {
  const { x, y, w, h, data, size } = chart;
  const count = seriesCount(chart);
  // Names of rows take at most 30 % of the width, and those of the series one line above. Without
  // labels the cells fill the whole chart.
  const [left, top] = [x + (chart.labels === false ? 0 : Math.min(w * 0.3, size * 5)), y + (chart.labels === false ? 0 : size * 1.6)];
  const [cellW, cellH, all] = [(x + w - left) / count, (y + h - top) / data.length, data.flatMap(datumValues)];
  const [least, most] = [Math.min(...all), Math.max(...all)];
  const textSize = valueSize(chart, all, cellW * 0.9, Math.min(size, cellH * 0.6));
  // The lowest value keeps 12 % of the colour, so that its cell is still seen on white: 10, 20 and
  // 30 give 0.12, 0.56 and 1. If all values are equal there is no range to divide by, and all
  // cells get the full colour.
  const shade = (value: number) =>
    mixHex('#ffffff', colorAt(chart, 0), 0.12 + 0.88 * (most > least ? (value - least) / (most - least) : 1));
  const cells = data.flatMap((datum, row) =>
    datumValues(datum).map((value, column) => {
      const [cellX, cellY, fill] = [left + column * cellW, top + row * cellH, shade(value)];
      // The text is coloured after its own cell, as the cells go from nearly white to the full
      // colour.
      const text = { mid: true, color: getContrastColor(fill), size: textSize };
      return joinMarkup([
        tag('rect', {
          x: cellX + cellW * 0.02,
          y: cellY + cellH * 0.03,
          width: cellW * 0.96,
          height: cellH * 0.94,
          rx: Math.min(cellW, cellH) * 0.08,
          fill,
        }),
        textSize ? chartText(chart, cellX + cellW / 2, cellY + cellH / 2, valueText(chart, value), text) : none,
      ]);
    }),
  );
  if (chart.labels === false) return joinMarkup(cells);
  const rows = data.map(({ label }, row) =>
    roomyText(chart, x, top + (row + 0.5) * cellH, label, left - x - size * 0.4, { anchor: 'start', mid: true }),
  );
  const heads = Array.from({ length: count }, (_, column) =>
    roomyText(chart, left + (column + 0.5) * cellW, y + size, seriesName(chart, column), cellW * 0.96),
  );
  return joinMarkup([...heads, ...rows, ...cells]);
}

/** Areas by value, as near to squares as they can be. */
export function treeMap(chart: ChartElement): Markup {
  const { x, y, w, h, data, size } = chart;
  // The data hang below a root that has no datum and adds nothing itself. Negative values count as
  // zero, since an area cannot be less. The largest come first, which helps the layout to stay
  // near squares.
  const root = hierarchy<{ datum?: Datum; children?: { datum: Datum }[] }>({ children: data.map((datum) => ({ datum })) })
    .sum(({ datum }) => (datum ? Math.max(0, firstOf(datum)) : 0))
    .sort((one, other) => (other.value ?? 0) - (one.value ?? 0));
  const { leaves } = { leaves: treemap<{ datum?: Datum }>().tile(treemapSquarify.ratio(1)).size([w, h])(root).leaves() };
  return joinMarkup(
    leaves.flatMap(({ x0, y0, x1, y1, data: { datum } }) => {
      // Values of zero get no area and are left out, as is a root without data, which d3 returns
      // as a leaf of its own.
      if (!datum || x1 - x0 < 0.01 || y1 - y0 < 0.01) return [];
      // The gap is at most a quarter of each side, so at least half of a small area remains. The
      // colour goes by the place in the data, not by the sorted order, so a datum keeps its colour
      // when its value changes.
      const [gap, fill] = [Math.min(size * 0.12, (x1 - x0) / 4, (y1 - y0) / 4), colorAt(chart, data.indexOf(datum))];
      const [left, top, room, look] = [
        x + x0 + size * 0.5,
        y + y0,
        x1 - x0 - size,
        { anchor: 'start' as const, color: getContrastColor(fill) },
      ];
      const textSize = valueSize(chart, [firstOf(datum)], room);
      // Texts need height: with size 10 the label appears from 16 and the value from 30, so an
      // area 25 high shows its label alone.
      return [
        tag('rect', { x: x + x0 + gap, y: y + y0 + gap, width: x1 - x0 - 2 * gap, height: y1 - y0 - 2 * gap, rx: size * 0.2, fill }),
        chart.labels === false || y1 - y0 < size * 1.6
          ? none
          : roomyText(chart, left, top + size * 1.3, datum.label, room, { ...look, weight: 700 }),
        textSize && y1 - y0 >= size * 3
          ? chartText(chart, left, top + size * 2.5, valueText(chart, firstOf(datum)), { ...look, size: textSize })
          : none,
      ];
    }),
  );
}

/** One value as a part of a bar. */
export function progress(chart: ChartElement): Markup {
  const { x, y, w, h, data, size } = chart;
  const value = chart.values === false ? '' : valueText(chart, firstOf(data[0] ?? { label: '', value: 0 }));
  const label = chart.labels === false ? '' : (data[0]?.label ?? '');
  // Without texts, or in a chart too low for them, the bar gets the whole height and the texts are
  // left out.
  const head = (value || label) && h > size * 1.8 ? size * 1.4 : 0;
  const height = Math.min(h - head, w * 0.2);
  // Texts and bar are centred together. With y = 0, w = 200, h = 100 and size 10, the head is 14
  // and the bar 40 high, so they begin at (100 - 54) / 2 = 23 and the bar at 37.
  const top = y + (h - head - height) / 2;
  const texts = [
    roomyText(chart, x, top + size, label, w * 0.7, { anchor: 'start' }),
    chartText(chart, x + w, top + size, value, { anchor: 'end', weight: 700 }),
  ];
  // The track has to come before the filled part, which is drawn over it.
  return joinMarkup([
    ...(head ? texts : []),
    tag('rect', { x, y: top + head, width: w, height, rx: height / 2, fill: trackColor(chart) }),
    tag('path', { d: roundEnded(x, top + head, shareOf(chart) * w, height), fill: colorAt(chart, 0) }),
  ]);
}

/** A bar with round ends. One that is shorter than high is what both ends have in common, so that it is as long as its value. */
function roundEnded(x: number, y: number, length: number, height: number): string {
  const r = height / 2;
  if (length >= height)
    return path(
      'M',
      x + r,
      y,
      'H',
      x + length - r,
      'A',
      r,
      r,
      0,
      0,
      1,
      x + length - r,
      y + height,
      'H',
      x + r,
      'A',
      r,
      r,
      0,
      0,
      1,
      x + r,
      y,
      'Z',
    );
  // Half the height of the lens where two circles overlap. With height 10 and length 4 it is √(25
  // - 9) = 4, so the shape is 4 wide and 8 high. At length 10 it would be a full circle, which
  // meets the longer form above without a jump, and at 0 nothing is left.
  const reach = Math.sqrt(r ** 2 - (r - length / 2) ** 2);
  const [middle, from, to] = [x + length / 2, y + r - reach, y + r + reach];
  return path('M', middle, from, 'A', r, r, 0, 0, 1, middle, to, 'A', r, r, 0, 0, 1, middle, from, 'Z');
}

/** One value as so many of a hundred squares. */
export function waffle(chart: ChartElement): Markup {
  const { x, y, w, h, data, size } = chart;
  const label = [
    chart.values === false ? '' : valueText(chart, firstOf(data[0] ?? { label: '', value: 0 })),
    chart.labels === false ? '' : (data[0]?.label ?? ''),
  ];
  const text = label.filter(Boolean).join(' ');
  // Ten squares must fit both ways, with the text below them: w = 200, h = 118 and size 10 give
  // 100 / 10 = 10 for a side.
  const side = Math.min(w, h - (text ? size * 1.8 : 0)) / 10;
  // Rounds to whole squares, so a share of 0.246 fills 25 and one of 0.004 none. The block is
  // centred across the width.
  const [left, full] = [x + (w - 10 * side) / 2, Math.round(shareOf(chart) * 100)];
  const squares = Array.from({ length: 100 }, (_, index) => {
    // Counts along the rows from the top left: index 23 lies in the third row, fourth column. The
    // margin of 8 % on each side goes with the width of 84 %.
    const place = { x: left + (index % 10) * side + side * 0.08, y: y + Math.floor(index / 10) * side + side * 0.08 };
    return tag('rect', {
      ...place,
      width: side * 0.84,
      height: side * 0.84,
      rx: side * 0.16,
      fill: index < full ? colorAt(chart, 0) : trackColor(chart),
    });
  });
  return joinMarkup([...squares, roomyText(chart, x + w / 2, y + 10 * side + size * 1.3, text, w, { weight: 700 })]);
}
