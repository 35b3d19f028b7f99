/*
 * Draws the two round charts, pie and radar, as lists of marks centred in the box they are given.
 * The pie uses only the first value of each series and lets d3 work out the angles; the radar
 * joins all values of a series into a closed ring. Both measure angles from the top and leave out
 * labels that would be too crowded.
 */
import { curveLinearClosed, line, pie as pieLayout } from 'd3-shape';
import { getContrastColor } from '#common/utils/colours.ts';
import { valueScale } from './axes.ts';
import {
  type ChartMark,
  chartDisc,
  fittingText,
  guessedTextWidth,
  numberText,
  type Plot,
  segment,
  wedge,
  widestTextWidth,
} from './marks.ts';

const top = -Math.PI / 2;

/** A slice for each series, clockwise from the top. What is not above 0 has none. */
export const pie: Plot = ({ box, series, fontSize, gridColor, showLabels }) => {
  const [x, y, radius] = [box.x + box.width / 2, box.y + box.height / 2, Math.min(box.width, box.height) / 2];
  const shown = series.flatMap(({ color, values: [value = 0] }) => (value > 0 ? [{ color, value }] : []));
  if (shown.length === 0) return [{ part: 'axis', d: chartDisc(x, y, radius), stroke: gridColor, width: 1.5 }];
  // Without sort(null), d3 would order the slices by falling value instead of by series.
  const slices = pieLayout<(typeof shown)[number]>()
    .sort(null)
    .value(({ value }) => value)
    .startAngle(top)
    .endAngle(top + 2 * Math.PI)(shown);
  return slices.flatMap(({ data: { color, value }, startAngle, endAngle }): ChartMark[] => {
    const gap = shown.length > 1 && shown.length < 40 && { stroke: '#FFFFFF', width: 1.5 };
    const slice: ChartMark = { part: 'data', d: wedge(x, y, radius, startAngle, endAngle), fill: color, ...gap };
    const [text, middle, reach] = [numberText(value), (startAngle + endAngle) / 2, radius * 0.66];
    // The slice's arc at the label's distance must hold the text. At radius 100 and font size 12,
    // "25" needs about 13: a slice of 2% offers 8.3 and stays bare, one of 4% offers 16.6.
    if (!showLabels || (endAngle - startAngle) * reach < Math.max(fontSize, guessedTextWidth(text, fontSize))) return [slice];
    return [slice, { text, x: x + reach * Math.cos(middle), y: y + reach * Math.sin(middle), color: getContrastColor(color) }];
  });
};

/** A spoke for each category, and a ring through the values of each series. */
export const radar: Plot = ({ box, categories, series, fontSize, gridColor, showGrid, showLabels }) => {
  const side = Math.min(widestTextWidth(categories, fontSize), box.width / 4);
  const scale = valueScale(
    series.flatMap(({ values }) => values),
    4,
  );
  const angleOf = (category: number) => top + (2 * Math.PI * category) / categories.length;
  // The web of six spokes is narrower than a circle.
  const breadth = categories.reduce((most, _, category) => Math.max(most, Math.abs(Math.cos(angleOf(category)))), 0.5);
  const radius = Math.max(1, Math.min((box.width / 2 - side - fontSize) / breadth, box.height / 2 - fontSize * 1.3));
  const point = (category: number, reach: number): [number, number] => [
    box.x + box.width / 2 + reach * Math.cos(angleOf(category)),
    box.y + box.height / 2 + reach * Math.sin(angleOf(category)),
  ];
  const ring = (values: readonly number[]) =>
    line().curve(curveLinearClosed)(values.map((value, category) => point(category, radius * scale(value)))) ?? '';
  // Crowded spokes are thinned: 40 categories at font size 12 and radius 100 give 480 / 200, so
  // every third is drawn. A step above 1 also drops the dots and their numbers.
  const step = Math.ceil((categories.length * fontSize) / (2 * radius));
  const web = scale.ticks(4).map((tick): ChartMark => ({ part: 'grid', d: ring(categories.map(() => tick)), stroke: gridColor }));
  const spokes = categories.flatMap((name, category): ChartMark[] => {
    if (category % step > 0) return [];
    const [x, y] = point(category, radius + fontSize * 0.8);
    const lean = Math.cos(angleOf(category));
    return [
      { part: 'axis', d: segment(...point(category, 0), ...point(category, radius)), stroke: gridColor },
      { text: fittingText(name, side, fontSize), x, y, anchor: Math.abs(lean) < 0.2 ? 'middle' : lean > 0 ? 'start' : 'end' },
    ];
  });
  const shapes = series.flatMap(({ color, values }): ChartMark[] => [
    { part: 'data', d: ring(values.map((value = 0) => value)), fill: color, opacity: 0.18, stroke: color, width: 2 },
    ...values.flatMap((value, category): ChartMark[] => {
      if (value === undefined || step > 1) return [];
      const [x, y] = point(category, radius * scale(value));
      const dot: ChartMark = { part: 'data', d: chartDisc(x, y, 2.5), fill: color };
      return showLabels ? [dot, { text: numberText(value), x, y: y - fontSize * 0.7 }] : [dot];
    }),
  ]);
  return [...(showGrid ? web : []), ...spokes, ...shapes];
};
