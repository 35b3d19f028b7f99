/*
 * Draws the charts that measure values along one axis: upright columns, several series beside or
 * on top of each other, and bars from left to right. Each function turns a chart into markup
 * without changing it. The upright ones first settle which texts they show, get a scale from
 * `plotOf` for the room that is left, and finish with `labelsBelow`; the area chart shares both
 * helpers. Bars work out their own scale, as their labels and values take room at the sides. Slots
 * and rows are shares of the number of data, so a chart needs at least one datum.
 */
import { clamp } from '#contract/clamp.ts';
import { joinMarkup, type Markup, none, tag } from '../markup.ts';
import { measure } from '../text/measure.ts';
import {
  type ChartElement,
  chartText,
  colorAt,
  colPath,
  datumValues,
  firstOf,
  legendSvg,
  rangeOf,
  roomyText,
  seriesCount,
  valueSize,
  valueText,
} from './parts.ts';

/** The room between the texts above and below, and where a value lies in it. */
export function plotOf(chart: ChartElement, values: readonly number[], { hasLegend = false, hasValues = chart.values !== false } = {}) {
  const { y, h, size } = chart;
  // With y = 0, h = 200 and size 10, values shown and no legend, the plot runs from 15 to 200 - 16
  // = 184. Labels count as shown unless they are exactly `false`.
  const [top, bottom] = [
    y + (hasLegend ? size * 1.8 : 0) + (hasValues ? size * 1.5 : 0),
    y + h - (chart.labels === false ? 0 : size * 1.6),
  ];
  const [least, most] = rangeOf(chart, values);
  // Higher values lie further up, where y is smaller: in a plot from 15 to 184 with a range of 0
  // to 50, 25 lies at 184 - 0.5 × 169 = 99.5. The range must not be empty, as its width divides.
  // Zero is clamped too, so `base` stays within the plot.
  const at = (value: number) => bottom - ((clamp(value, least, most) - least) / (most - least)) * Math.max(1, bottom - top);
  return { top, bottom, base: at(0), at };
}

/** Draws the labels below the columns; only some of them where there is no room for all. */
export function labelsBelow(chart: ChartElement): Markup {
  const { x, y, w, h, data, size, font } = chart;
  if (chart.labels === false) return none;
  const slot = w / data.length;
  if (slot >= size * 2.5)
    return joinMarkup(data.map(({ label }, index) => roomyText(chart, x + (index + 0.5) * slot, y + h - size * 0.3, label, slot * 0.96)));
  const widest = Math.max(...data.map(({ label }) => measure(label, { font, size })));
  // How many slots one label takes. With size 10, slots of 12 and a widest label of 50, it is 40 /
  // 12 rounded up, so 4, and the labels 0, 4, 8 are drawn. The limit of four sizes keeps one long
  // label from pushing out the others.
  const step = Math.ceil(Math.min(widest + size / 2, size * 4) / slot);
  const labels = data.map(({ label }, index) => {
    // The last label may have fewer slots left than a full step, and must end with the chart.
    const room = Math.min(step, data.length - index) * slot;
    return index % step ? none : roomyText(chart, x + index * slot, y + h - size * 0.3, label, room, { anchor: 'start' });
  });
  return joinMarkup(labels);
}

export function columnChart(chart: ChartElement): Markup {
  const { x, w, data, size } = chart;
  const [slot, values] = [w / data.length, data.map(firstOf)];
  // Has to come before the plot is laid out, because the room above the columns is kept only if
  // the values are shown at all.
  const textSize = valueSize(chart, values, slot);
  const { base, at } = plotOf(chart, values, { hasValues: textSize !== undefined });
  const bars = data.flatMap((datum, index) => {
    const [middle, value] = [x + (index + 0.5) * slot, firstOf(datum)];
    // A column fills 62 % of its slot, centred: in a slot of 100 it runs from 19 to 81. The value
    // stands above the upper end, which for a negative value is the zero line.
    return [
      colPath(middle - slot * 0.31, slot * 0.62, base, at(value), colorAt(chart, index), size / 2),
      textSize
        ? chartText(chart, middle, Math.min(base, at(value)) - size * 0.45, valueText(chart, value), { size: textSize, weight: 700 })
        : none,
    ];
  });
  return joinMarkup([...bars, labelsBelow(chart)]);
}

/** Draws the columns of several series, side by side or on top of each other. */
export function manyColumns(chart: ChartElement): Markup {
  const { x, y, w, data, size, kind } = chart;
  const [isStacked, count, slot] = [kind === 'stacked', seriesCount(chart), w / data.length];
  // Negative values add nothing to a stack: 30, -10 and 20 reach up to 50. The scale has to be
  // made from these sums, not from the single values.
  const sums = data.map((datum) => datumValues(datum).reduce((sum, value) => sum + Math.max(0, value), 0));
  const { base, at } = plotOf(chart, isStacked ? sums : data.flatMap(datumValues), { hasLegend: true, hasValues: false });
  const bars = data.flatMap((datum, index) => {
    const [left, width] = [x + (index + 0.14) * slot, slot * 0.72];
    let sum = 0;
    return datumValues(datum).map((value, series) => {
      const color = colorAt(chart, series);
      if (!isStacked) return colPath(left + (series * width) / count, (width / count) * 0.92, base, at(value), color, size / 2);
      // Each piece begins where the last one ended. The values 30, -10 and 20 give 0 to 30,
      // nothing, and 30 to 50.
      const from = sum;
      sum += Math.max(0, value);
      return colPath(left, width, at(from), at(sum), color);
    });
  });
  return joinMarkup([legendSvg(chart, (series) => colorAt(chart, series), size, y + size * 0.7), ...bars, labelsBelow(chart)]);
}

/** Draws bars from left to right, each with its label before it and its value after it; those of several series lie below each other. */
export function barChart(chart: ChartElement): Markup {
  const { x, y, w, h, data, size, font } = chart;
  const count = seriesCount(chart);
  const top = count > 1 ? size * 1.8 : 0;
  const row = (h - top) / data.length;
  // The series share 62 % of a row. With h = 218, size 10, two series and four data, a row is (218
  // - 18) / 4 = 50 high and each bar 15.5.
  const height = (row * 0.62) / count;
  const valueLook = { size: count > 1 ? Math.min(size, height * 0.95) : size, weight: 700 };
  const widest = (texts: string[], look: object) => Math.max(0, ...texts.map((text) => measure(text, { font, size, ...look })));
  const longest = widest(
    data.map(({ label }) => label),
    { weight: 400 },
  );
  // Labels get at most 35 % of the width, so that one long name leaves room for the bars.
  const labelRoom = Math.min(w * 0.35, longest);
  const before = chart.labels === false ? 0 : labelRoom + size * 0.7;
  const values = data.flatMap(datumValues);
  const valueRoom = widest(
    values.map((value) => valueText(chart, value)),
    valueLook,
  );
  // Zero also serves as the sign that no values are drawn, just as `before` does for the labels.
  const after = chart.values === false ? 0 : valueRoom + size * 0.5;
  const [least, most] = rangeOf(chart, values);
  const room = Math.max(1, w - before - after);
  const at = (value: number) => x + before + ((clamp(value, least, most) - least) / (most - least)) * room;
  const rows = data.flatMap((datum, index) => {
    const middle = y + top + (index + 0.5) * row;
    const own = datumValues(datum).flatMap((value, series) => {
      // A negative bar runs to the left of zero, so its ends are put in order first; a width below
      // zero would not be drawn.
      const [left, right] = [Math.min(at(0), at(value)), Math.max(at(0), at(value))];
      // Centres the bars of a row on its middle: a single one begins half its height above it, two
      // begin a whole height above it and right at it.
      const from = middle + (series - count / 2) * height;
      const rx = Math.min(height * 0.18, (right - left) / 2);
      const bar = { x: left, y: from, width: right - left, height: count > 1 ? height * 0.92 : height, rx };
      const look = { anchor: 'start', mid: true, ...valueLook } as const;
      // A value of zero gets no bar, but its text still stands at the zero line.
      return [
        right > left ? tag('rect', { ...bar, fill: colorAt(chart, count > 1 ? series : index) }) : none,
        after ? chartText(chart, right + size * 0.4, from + height / 2, valueText(chart, value), look) : none,
      ];
    });
    return [before ? roomyText(chart, x, middle, datum.label, labelRoom, { anchor: 'start', mid: true }) : none, ...own];
  });
  return joinMarkup([count > 1 ? legendSvg(chart, (series) => colorAt(chart, series), size, y + size * 0.7) : none, ...rows]);
}
