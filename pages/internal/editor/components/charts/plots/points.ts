/*
 * Draws scatter and bubble charts, reading each series as one point. The first two columns become
 * value axes, which have to exist before drawAxes can return the scales that place the discs.
 */
import { drawAxes, plotValueAxis } from './axes.ts';
import { type ChartMark, chartDisc, numberText, type Plot } from './marks.ts';

/** A plot in which each row is one point: its x, its y and, of a bubble, the size of its area. */
export const pointPlot =
  (hasSizes: boolean): Plot =>
  (plotted) => {
    const { box, series, fontSize, showLabels } = plotted;
    const column = (index: number) => series.map(({ values }) => values[index]);
    const headroom = hasSizes ? 1.12 : 1.04;
    const across = plotValueAxis(column(0), (box.width * 0.7) / fontSize, headroom);
    const { marks, area, x, y } = drawAxes(plotted, across, plotValueAxis(column(1), box.height / fontSize, headroom));
    // The tiny start value keeps the division below from being 0 / 0 when no size is above 0.
    const largest = column(2).reduce((most: number, size = 0) => Math.max(most, size), Number.MIN_VALUE);
    const shapes = series.flatMap(({ color, values: [right, up, size = 0] }): ChartMark[] => {
      if (right === undefined || up === undefined) return [];
      // The root makes area follow size: a quarter of the largest size gets half its radius,
      // though never less than 3.
      const radius = hasSizes ? Math.max(3, (Math.sqrt(Math.max(0, size) / largest) * Math.min(area.width, area.height)) / 8) : 4;
      const shape: ChartMark = {
        part: 'data',
        d: chartDisc(x(right), y(up), radius),
        fill: color,
        ...(hasSizes && { opacity: 0.6, stroke: color }),
      };
      if (!showLabels || series.length > 60) return [shape];
      const above = radius < fontSize ? radius + fontSize * 0.7 : 0;
      return [shape, { text: numberText(hasSizes ? size : up), x: x(right), y: y(up) - above }];
    });
    return marks.concat(shapes);
  };
