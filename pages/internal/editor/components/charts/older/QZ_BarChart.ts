/*
 * Draws one list of numbers as upright bars beside a value axis. The numbers give the ticks, the
 * widest tick label decides how far the frame moves to the right, and the bars share the width
 * that is left. Axes and labels are drawn as marks, the bars as positioned elements that can take
 * a CSS fill, so both must use the same pixel coordinates.
 */
import { colorRow, fill, html, inlineStyle, PropertiesPanel, pixelRow, tones, wholeBox, withProperties } from '../../base/kind.ts';
import { Chart } from '../Chart.ts';
import { editDataButton } from '../chart-panels.ts';
import { cellNumber, simpleForm } from '../chart-text.ts';
import { plotValueAxis } from '../plots/axes.ts';
import { type ChartMark, drawMarks, drawShape, widestTextWidth } from '../plots/marks.ts';
import { axesOf, cellsOf, padding } from './older.ts';

const fontSize = 11;

/** A bar chart with one series. Each bar has the fill of the component, which may be a gradient. */
export class QZ_BarChart extends withProperties(Chart, fill({ fillColors: ['#5B7FA6', '#A9C0D9'] }), {
  barWidth: 28,
  axisColor: tones.faint,
  text: '8,14,6,11,17',
  esize: { width: 300, height: 200 },
}) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Bar Chart';
  override readonly form = simpleForm;

  protected override draw() {
    // A cell without a number counts as 0 and keeps its place in the row.
    const values = cellsOf(this.tableData).map((cell) => cellNumber(cell) ?? 0);
    const { ticks, share } = plotValueAxis(values, this.height / fontSize);
    const names = ticks.map(({ text }) => text);
    const x = padding + widestTextWidth(names, fontSize);
    // With a height of 200 the frame runs from 20 to 180. The minimum of 1 keeps a tiny chart from
    // getting a negative size.
    const area = { x, y: 2 * padding, width: Math.max(1, this.width - x - padding), height: Math.max(1, this.height - 4 * padding) };
    const toY = (at: number) => area.y + (1 - at) * area.height;
    const step = area.width / values.length;
    // Bars never touch: on a step of 20, a bar width of 28 shrinks to 18.
    const width = Math.min(this.barWidth, step * 0.9);
    const bar = (value: number, index: number) => {
      // Bars start at the zero line. For 8 the top is at 8 and the bottom at 0, for -3 the top is
      // at 0 and the bottom at -3, so the height is not negative.
      const [top, bottom] = [toY(share(Math.max(0, value))), toY(share(Math.min(0, value)))];
      const place = {
        left: `${x + (index + 0.5) * step - width / 2}px`,
        top: `${top}px`,
        width: `${width}px`,
        height: `${bottom - top}px`,
      };
      return html`<div data-part="data" style=${inlineStyle(fill.css(this), { position: 'absolute', ...place })}></div>`;
    };
    const labels = ticks.map(({ at, text }): ChartMark => ({ text, x: x - 5, y: toY(at), anchor: 'end' }));
    return html`<div style=${inlineStyle(wholeBox, { fontSize: `${fontSize}px`, color: this.axisColor })}>
      ${drawMarks([...axesOf(area, this.axisColor), ...labels], drawShape)}${values.map(bar)}
    </div>`;
  }
}

export class QZ_BarChartSettings extends PropertiesPanel<QZ_BarChart> {
  override controls() {
    return [pixelRow('Bar width', this.property('barWidth')), colorRow('Axes', this.property('axisColor')), editDataButton(this)];
  }
}
