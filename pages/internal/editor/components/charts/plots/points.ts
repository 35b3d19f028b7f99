import { drawAxes, valueAxis } from './axes.ts';
import { disc, type Mark, numberText, type Plot } from './marks.ts';

/** A plot in which each row is one point: its x, its y and, of a bubble, the size of its area. */
export const points =
  (hasSizes: boolean): Plot =>
  (plotted) => {
    const { box, series, fontSize, showLabels } = plotted;
    const column = (index: number) => series.map(({ values }) => values[index]);
    const headroom = hasSizes ? 1.12 : 1.04;
    const across = valueAxis(column(0), (box.width * 0.7) / fontSize, headroom);
    const { marks, area, x, y } = drawAxes(plotted, across, valueAxis(column(1), box.height / fontSize, headroom));
    const largest = column(2).reduce((most: number, size = 0) => Math.max(most, size), Number.MIN_VALUE);
    const shapes = series.flatMap(({ color, values: [right, up, size = 0] }): Mark[] => {
      if (right === undefined || up === undefined) return [];
      const radius = hasSizes ? Math.max(3, (Math.sqrt(Math.max(0, size) / largest) * Math.min(area.width, area.height)) / 8) : 4;
      const shape: Mark = { part: 'data', d: disc(x(right), y(up), radius), fill: color, ...(hasSizes && { opacity: 0.6, stroke: color }) };
      if (!showLabels || series.length > 60) return [shape];
      const above = radius < fontSize ? radius + fontSize * 0.7 : 0;
      return [shape, { text: numberText(hasSizes ? size : up), x: x(right), y: y(up) - above }];
    });
    return marks.concat(shapes);
  };
