/*
 * Draws each series of x,y pairs as a line with dots between two plain axes without labels. Cells
 * are parsed into points, all points together give the two scales, and the scales turn each point
 * into pixels.
 */
import { line } from 'd3-shape';
import { colorRow, PropertiesPanel, tones, withProperties } from '../../base/kind.ts';
import { Chart } from '../Chart.ts';
import { editDataButton } from '../chart-panels.ts';
import { cellNumber, coordinateForm } from '../chart-text.ts';
import { valueScale } from '../plots/axes.ts';
import { type ChartMark, chartDisc } from '../plots/marks.ts';
import { axesOf, padding } from './older.ts';

/** Series of points, each with a dot, joined by straight lines. */
export class QZ_LineChart extends withProperties(Chart, {
  lineColor: '#5B7FA6',
  axisColor: tones.faint,
  text: '0,10|20,35|40,25|60,60|80,50|100,85',
  esize: { width: 300, height: 200 },
}) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Line Chart';
  override readonly form = coordinateForm;
  override readonly columns = { areOpen: true, areText: true };

  override marks(): ChartMark[] {
    // The right side keeps two paddings: at a width of 300 the frame runs from 10 to 280.
    const area = { x: padding, y: padding, width: Math.max(1, this.width - 3 * padding), height: Math.max(1, this.height - 2 * padding) };
    // Skips the heading row and the first cell of each other row; every row left is one series.
    const series = this.tableData.slice(1).map(([, ...cells]) => cells.flatMap(pointIn));
    // All series share one scale, which also includes 0.
    const scaleOf = (axis: 'x' | 'y') =>
      valueScale(
        series.flat().map((point) => point[axis]),
        10,
      );
    const across = scaleOf('x').range([area.x, area.x + area.width]);
    // Pixels grow downwards, so the range is reversed. At a height of 200 the sample's values get
    // a scale from 0 to 90, and 60 lies at 190 - 120 = 70.
    const up = scaleOf('y').range([area.y + area.height, area.y]);
    const shapes = series.flatMap((points): ChartMark[] => {
      const places = points.map(({ x, y }): [number, number] => [across(x), up(y)]);
      const dots = places.map((place): ChartMark => ({ part: 'data', d: chartDisc(...place, 5), fill: this.lineColor }));
      // A series without points gives no path, hence the empty string. The dots follow the line to
      // lie on top of it.
      return [{ part: 'data', d: line()(places) ?? '', stroke: this.lineColor, width: 2 }, ...dots];
    });
    return [...axesOf(area, this.axisColor), ...shapes];
  }
}

/**
 * Returns a list so that `flatMap` drops incomplete cells: '20,35' gives one point, '20' none.
 */
function pointIn(cell: string): { x: number; y: number }[] {
  const [x, y] = cell.split(',').map(cellNumber);
  return x === undefined || y === undefined ? [] : [{ x, y }];
}

export class QZ_LineChartSettings extends PropertiesPanel<QZ_LineChart> {
  override controls() {
    return [colorRow('Line', this.property('lineColor')), colorRow('Axes', this.property('axisColor')), editDataButton(this)];
  }
}
