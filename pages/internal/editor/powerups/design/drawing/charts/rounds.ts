/*
 * Turns the data of a chart into the markup of its round kinds: a pie or donut with a list beside
 * it, a ring for a single value, and a radar. Each drawing first fits a radius into the chart's
 * box, then turns values into shares of a turn or of that radius, and joins the shapes back to
 * front. Values are clamped on the way, so that shapes keep within their radius, while the texts
 * show the numbers as given.
 */
import { arc, pie } from 'd3-shape';
import { clamp } from '#contract/clamp.ts';
import { mixHex } from '#contract/powerups/design.ts';
import { type Attributes, joinMarkup, type Markup, none, path, tag } from '../markup.ts';
import { measure } from '../text/measure.ts';
import {
  type ChartElement,
  chartSeriesColors,
  chartText,
  colorAt,
  datumValues,
  firstOf,
  fitOf,
  legendSvg,
  roomyText,
  seriesCount,
  trackColor,
  valueText,
} from './parts.ts';

/**
 * Angles are in radians, clockwise from the top. The arc is computed around the origin, so the
 * transform is what brings it to its centre.
 */
const sector = (cx: number, cy: number, inner: number, outer: number, from: number, to: number, fill: string, more: Attributes = {}) =>
  tag('path', {
    d: arc().digits(2)({ innerRadius: inner, outerRadius: outer, startAngle: from, endAngle: to }) ?? '',
    transform: `translate(${cx.toFixed(2)} ${cy.toFixed(2)})`,
    fill,
    ...more,
  });

/** Further pieces than there are colours have paler ones. */
const pieceColor = (chart: ChartElement, index: number): string => {
  // With six colours, piece 7 has the second one mixed 0.35 with white, and piece 13 the second
  // one at 0.7. It gets no paler after that, or it would vanish into white.
  const [color, round] = [colorAt(chart, index), Math.floor(index / chartSeriesColors(chart).length)];
  return round ? mixHex(color, '#ffffff', Math.min(0.7, round * 0.35)) : color;
};

/** A pie or a donut, beside a list of what its pieces are. */
export function pieces(chart: ChartElement): Markup {
  const { x, y, w, h, data, size, kind, font, whole } = chart;
  const isListed = (chart.labels !== false || chart.values !== false) && w > h * 1.25;
  const rows = data.map((datum) => ({
    label: chart.labels === false ? '' : datum.label,
    value: chart.values === false ? '' : valueText(chart, firstOf(datum)),
  }));
  // Without data this is -Infinity; the clamp below still gives a finite side, and the list then
  // has no rows.
  const widest = (key: 'label' | 'value', weight: number) => Math.max(...rows.map((row) => measure(row[key], { font, size, weight })));
  const [labels, values] = [widest('label', 400), widest('value', 700)];
  // The list has the room that it needs, unless the pie would be too small.
  const side = isListed ? clamp(w - labels - values - size * 4.2, w * 0.35, w * 0.6) : w;
  // With w 400, h 200, size 14, labels 80 and values 40 wide, the side is 221.2, within 140 to
  // 240, so the height decides and the radius is 100. The 4.2 sizes are the gap of 1.2 before the
  // list and the 3 within it, so they must change together.
  const radius = Math.min(h, side) / 2;
  const [cx, cy] = [isListed ? x + radius : x + w / 2, y + h / 2];
  const [inner, gaps] = [kind === 'donut' ? radius * 0.58 : 0, { stroke: '#ffffff', 'stroke-width': radius * 0.015 }];
  const amounts = data.map((datum) => Math.max(0, firstOf(datum)));
  // Amounts of 20 and 30 in a whole of 200 give 0.25, and the pieces end after a quarter turn.
  // Without a whole they fill the circle.
  const shown = whole ? amounts.reduce((sum, amount) => sum + amount, 0) / whole : 1;
  // d3 would otherwise order the pieces by value; unsorted, they run clockwise in the order of the
  // list.
  const parts = pie<number>()
    .sort(null)
    .endAngle(2 * Math.PI * Math.min(1, shown))(amounts)
    .map(({ startAngle, endAngle }, index) =>
      sector(cx, cy, inner, radius, startAngle, endAngle, pieceColor(chart, index), data.length > 1 ? gaps : {}),
    );
  // Amounts that are all zero give pieces without an angle, so one full track takes their place. A
  // moving copy stays empty instead, as it may start from nothing.
  if (!whole && amounts.every((amount) => amount === 0))
    parts.splice(0, parts.length, sector(cx, cy, inner, radius, 0, 2 * Math.PI, trackColor(chart)));
  if (!isListed) return joinMarkup(parts);
  // Rows move closer together when there are many: ten in a height of 100 get 10 each, even if the
  // size would ask for more.
  const [left, height] = [x + 2 * radius + size * 1.2, Math.min(size * 1.7, h / data.length)];
  const right = Math.min(x + w, left + labels + values + size * 3);
  // A label starts 1.1 sizes from the left, which leaves 0.4 of a size between its end and the
  // widest value.
  const room = right - left - values - size * 1.5;
  const list = rows.flatMap(({ label, value }, index) => {
    const middle = cy + (index - (data.length - 1) / 2) * height;
    const mark = { x: left, y: middle - size * 0.35, width: size * 0.7, height: size * 0.7, rx: size * 0.14 };
    return [
      tag('rect', { ...mark, fill: pieceColor(chart, index) }),
      roomyText(chart, left + size * 1.1, middle, label, room, { anchor: 'start', mid: true }),
      chartText(chart, right, middle, value, { anchor: 'end', mid: true, weight: 700 }),
    ];
  });
  return joinMarkup([...parts, ...list]);
}

/** One value as a part of a whole, which is 100 unless the chart says another. */
export const shareOf = (chart: ChartElement): number => clamp(firstOf(chart.data[0] ?? { label: '', value: 0 }) / (chart.max ?? 100), 0, 1);

/**
 * Draws the track as a full circle and the share over it. The number is the value itself, not the
 * clamped share: 150 of 100 fills the ring and still reads 150.
 */
export function ring(chart: ChartElement): Markup {
  const { x, y, w, h, data, size } = chart;
  const [cx, cy, radius, share] = [x + w / 2, y + h / 2, Math.min(w, h) / 2, shareOf(chart)];
  const [inner, label] = [radius * 0.78, chart.labels === false ? '' : (data[0]?.label ?? '')];
  const value = valueText(chart, firstOf(data[0] ?? { label: '', value: 0 }));
  const wide = Math.max(size, radius * 0.42);
  // A long value shrinks to fit the hole, since a shortened number would be a wrong one; the label
  // below may be shortened.
  const big = wide * fitOf([value], inner * 1.7, { font: chart.font, size: wide, weight: 700 });
  return joinMarkup([
    sector(cx, cy, inner, radius, 0, 2 * Math.PI, trackColor(chart)),
    share
      ? tag('path', {
          d:
            arc().digits(2).cornerRadius(radius)({
              innerRadius: inner,
              outerRadius: radius,
              startAngle: 0,
              endAngle: share * 2 * Math.PI,
            }) ?? '',
          transform: `translate(${cx.toFixed(2)} ${cy.toFixed(2)})`,
          fill: colorAt(chart, 0),
        })
      : none,
    chart.values === false ? none : chartText(chart, cx, cy - (label ? size * 0.5 : 0), value, { size: big, weight: 700, mid: true }),
    roomyText(chart, cx, cy + big * 0.65, label, inner * 1.5, { mid: true }),
  ]);
}

/** One axis for each label, and a shape for each series. */
export function radarChart(chart: ChartElement): Markup {
  const { x, y, w, h, data, size, color } = chart;
  const hasLegend = seriesCount(chart) > 1;
  const top = y + (hasLegend ? size * 1.8 : 0);
  const [cx, cy] = [x + w / 2, (top + y + h) / 2];
  // Leaves room for the labels around the web. The minimum of 1 keeps the division by the radius
  // below finite in a tiny box.
  const radius = Math.max(1, Math.min(w / 2 - size * 3, (y + h - top) / 2 - size * 1.6));
  const most = chart.max ?? Math.max(1e-9, ...data.flatMap(datumValues));
  // The first axis points straight up and the others follow clockwise: of four, the second points
  // right. A share of 1 lies on the rim.
  const at = (index: number, share: number): [number, number] => {
    const angle = (index * 2 * Math.PI) / data.length;
    return [cx + Math.sin(angle) * radius * share, cy - Math.cos(angle) * radius * share];
  };
  const outline = (shares: readonly number[]) =>
    `${shares.map((share, index) => path(index ? 'L' : 'M', ...at(index, share))).join(' ')} Z`;
  const web = { fill: 'none', stroke: color, 'stroke-opacity': 0.25, 'stroke-width': Math.max(0.5, size * 0.06) };
  const shapes = Array.from({ length: seriesCount(chart) }, (_, series) => {
    // A label that lacks a value for this series counts as zero, at the centre.
    const shares = data.map((datum) => clamp((datumValues(datum)[series] ?? 0) / most, 0, 1));
    const fill = colorAt(chart, series);
    return tag('path', {
      d: outline(shares),
      fill,
      'fill-opacity': 0.22,
      stroke: fill,
      'stroke-width': size * 0.14,
      'stroke-linejoin': 'round',
    });
  });
  const labels = data.map(({ label }, index) => {
    const [labelX, labelY] = at(index, 1 + (size * 0.9) / radius);
    // The tolerance of 1 catches labels on the vertical axis, whose sine is not exactly zero at
    // half a turn.
    const side = Math.abs(labelX - cx) < 1 ? 'middle' : labelX < cx ? 'end' : 'start';
    return roomyText(chart, labelX, labelY, label, side === 'middle' ? w : w / 2 - Math.abs(labelX - cx), { anchor: side, mid: true });
  });
  return joinMarkup([
    ...[1 / 3, 2 / 3, 1].map((share) => tag('path', { d: outline(data.map(() => share)), ...web })),
    tag('path', { d: data.map((_, index) => path('M', cx, cy, 'L', ...at(index, 1))).join(' '), ...web }),
    ...shapes,
    ...(chart.labels === false ? [] : labels),
    hasLegend ? legendSvg(chart, (series) => colorAt(chart, series), size, y + size * 0.7) : none,
  ]);
}
