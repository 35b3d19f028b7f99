/*
 * Builds the bar and line plots for values by category, lying across or down. Both take their axes
 * and a `point` function from `frameOf`, which hides the direction, and append their shapes after
 * the marks of the axes so that these lie beneath.
 */
import { area, curveMonotoneX, curveMonotoneY, line } from 'd3-shape';
import { categoryAxis, drawAxes, plotValueAxis } from './axes.ts';
import {
  type ChartLabel,
  type ChartMark,
  chartDisc,
  chartRectangle,
  guessedTextWidth,
  numberText,
  type Plot,
  type Plotted,
} from './marks.ts';

/** Which way the categories follow each other. */
type Direction = 'across' | 'down';

/** The bars of a category stand side by side. */
export const barPlot =
  (direction: Direction): Plot =>
  (plotted) => {
    const { marks, point, step, label } = frameOf(plotted, direction);
    // The bars of a category fill 0.74 of its step; the rest is the gap to the next one.
    const share = 0.74 / plotted.series.length;
    const shapes = plotted.series.flatMap(({ values, color }, place) =>
      values.flatMap((value, category): ChartMark[] => {
        if (value === undefined) return [];
        // Two series get 0.37 each, so in category 0 their middles are at -0.185 and 0.185.
        const middle = category - 0.37 + (place + 0.5) * share;
        const d = chartRectangle(...point(middle - share * 0.45, 0), ...point(middle + share * 0.45, value));
        return [{ part: 'data', d, fill: color }, ...label(middle, value, step * share)];
      }),
    );
    return marks.concat(shapes);
  };

/** A line through the values of each series; it has a gap where one is missing. */
export const linePlot =
  (direction: Direction, isFilled = false): Plot =>
  (plotted) => {
    const { marks, point, step, label } = frameOf(plotted, direction);
    const curve = direction === 'across' ? curveMonotoneX : curveMonotoneY;
    const shapes = plotted.series.flatMap(({ values, color }): ChartMark[] => {
      // The 0 for a missing value only keeps the indexes in line with the categories; `isKnown`
      // leaves that point out.
      const points = values.map((value = 0, category) => point(category, value));
      const isKnown = (_: unknown, category: number) => values[category] !== undefined;
      const beneath = area().defined(isKnown).curve(curve).y0(point(0, 0)[1]);
      const dots = values.flatMap((value, category): ChartMark[] => {
        // With less than 8 pixels per category the dots would crowd, so only the line is drawn.
        if (value === undefined || step < 8) return [];
        return [{ part: 'data', d: chartDisc(...point(category, value), 3), fill: color }, ...label(category, value, step)];
      });
      return [
        ...(isFilled ? [{ part: 'data', d: beneath(points) ?? '', fill: color, opacity: 0.18 } as const] : []),
        { part: 'data', d: line().defined(isKnown).curve(curve)(points) ?? '', stroke: color, width: 2 },
        ...dots,
      ];
    });
    return marks.concat(shapes);
  };

/** The axes, and places by category and value, whichever way they lie. */
function frameOf(plotted: Plotted, direction: Direction) {
  const { box, categories, series, fontSize, showLabels } = plotted;
  const isAcross = direction === 'across';
  const all = series.flatMap(({ values }) => values);
  // The axis length is given in letters. With labels shown it reaches 8% beyond the values to make
  // room for them.
  const ofValues = plotValueAxis(all, (isAcross ? box.height : box.width * 0.7) / fontSize, showLabels ? 1.08 : 1);
  const ofCategories = categoryAxis(categories, !isAcross);
  // `drawAxes` takes the horizontal axis first, so the two swap with the direction.
  const { marks, area, x, y } = isAcross ? drawAxes(plotted, ofCategories, ofValues) : drawAxes(plotted, ofValues, ofCategories);
  const point = (category: number, value: number): [number, number] => (isAcross ? [x(category), y(value)] : [x(value), y(category)]);

  /** Beyond the value, where the `room` of its bar or point is enough. */
  const label = (category: number, value: number, room: number): ChartLabel[] => {
    const text = numberText(value);
    if (!showLabels || room < (isAcross ? guessedTextWidth(text, fontSize) : fontSize) * 0.8) return [];
    const [x, y] = point(category, value);
    // Negative values turn the label round: at a font size of 10 it sits 8 pixels above the point
    // for 5 and 8 below it for -5.
    const away = (value < 0 ? -1 : 1) * fontSize;
    return [isAcross ? { text, x, y: y - away * 0.8 } : { text, x: x + away / 2, y, anchor: value < 0 ? 'end' : 'start' }];
  };
  // `step` is the pixels per category: 6 categories on a width of 300 get 50 each.
  return { marks, point, label, step: (isAcross ? area.width : area.height) / categories.length };
}
