/*
 * Turns a list of numbers into slices whose angles are their shares of the total. The doughnut
 * chart builds on the same marks and radius.
 */
import { colorRow, PropertiesPanel, withProperties } from '../../base/kind.ts';
import { Chart } from '../Chart.ts';
import { editDataButton } from '../chart-panels.ts';
import { cellNumber, simpleForm } from '../chart-text.ts';
import { type ChartMark, wedge } from '../plots/marks.ts';
import { cellsOf, colorLuminance } from './older.ts';

/** Slices of one colour, each lighter than the one before, clockwise from the right. */
export class QZ_PieChart extends withProperties(Chart, { pieColor: '#5B7FA6', text: '40,25,20,15', esize: { width: 200, height: 200 } }) {
  override readonly kindTitle: string = 'Pie Chart';
  override readonly form = simpleForm;

  protected get radius(): number {
    return Math.min(this.width, this.height) / 2;
  }

  override marks(): ChartMark[] {
    // Fractions are cut off and negative or unreadable values count as 0, so 12.7 becomes 12 and
    // 0.9 gets no slice.
    const values = cellsOf(this.tableData).map((cell) => Math.max(0, Math.trunc(cellNumber(cell) ?? 0)));
    const total = values.reduce((sum, value) => sum + value, 0);
    let end = 0;
    return values.flatMap((value, index): ChartMark[] => {
      // Leaving here also avoids dividing by a total of 0.
      if (value === 0) return [];
      const start = end;
      // Each slice starts where the last one ended: 40 of 100 ends at 0.8π, and 25 more at 1.3π.
      end += (2 * Math.PI * value) / total;
      return [
        {
          part: 'data',
          d: wedge(this.width / 2, this.height / 2, this.radius, start, end),
          fill: colorLuminance(this.pieColor, index / 10),
        },
      ];
    });
  }
}

export class QZ_PieChartSettings extends PropertiesPanel<QZ_PieChart> {
  override controls() {
    return [colorRow('Slices', this.property('pieColor')), editDataButton(this)];
  }
}
