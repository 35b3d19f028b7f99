import { svg } from 'lit';
import { shadow, tones } from '../../base/kind.ts';
import type { DataChart } from '../../charts/DataChart.ts';
import type { ChartMark, ChartShape } from '../../charts/plots/marks.ts';
import { boxFigure, fillOnly, inkPaths, pathFigure, sketch, using } from '../figures.ts';
import { shading, twinOf, wobble } from '../twin.ts';

/** The twin of a chart. Its fill style is that of the data, over a plain ground in its fill colour. */
export function chartTwinOf<Base extends abstract new () => DataChart>(Clean: Base, lacks: readonly string[] = []): Base {
  const own = { ...shading(tones.paper, 'hachure'), ...wobble(), ...shadow() };
  abstract class SketchChart extends twinOf(Clean as typeof DataChart, own, lacks) {
    /** A light label that stood on a solid colour would be lost between strokes. */
    override marks(): ChartMark[] {
      const marks = super.marks();
      return this.fillType === 'solid' ? marks : marks.map((mark) => ('text' in mark ? { ...mark, color: this.fontColor } : mark));
    }

    protected override drawShape({ part, d, fill, opacity = 1, stroke, width = 1 }: ChartShape, index: number) {
      const isSolid = this.fillType === 'solid';
      const pen = {
        fill: fill ?? '',
        stroke: (isSolid ? stroke : fill) ?? stroke ?? fill ?? 'none',
        strokeWidth: fill ? 1 : width,
        fillWeight: 1,
        // What is see-through when solid is hatched more openly, or areas that overlap would be a blot.
        hachureGap: 4 / Math.sqrt(opacity),
      };
      return svg`<g data-part=${part} fill-opacity=${opacity}>${inkPaths(this, [using(pen, pathFigure(d))], index)}</g>`;
    }

    protected override draw() {
      return sketch(this, [fillOnly(boxFigure(this), { fillStyle: 'solid' })], super.draw());
    }
  }
  return SketchChart as never;
}
