import type { HTMLTemplateResult } from 'lit';
import type { Options } from 'roughjs/bin/core.js';
import { type HeadName, placeHead } from '../../base/heads.ts';
import { html } from '../../base/kind.ts';
import { pathGrip } from '../../base/stroke.ts';
import type { Line } from '../../lines/line.ts';
import type { Sketched } from '../figures.ts';
import { inkPaths, strokes, thicknessOf, using } from '../figures.ts';

/** Lines store a fill as the other twins do, but have none to show. */
export const unfilled = ['fillColor', 'fillType', 'fillAlpha', 'borderType', 'shadowType'];

/** A line between the ends of a twin, taken by its stroke. */
export function sketchLine(twin: Sketched & Line, heads: readonly HeadName[] = [], pen: Options = {}): HTMLTemplateResult {
  const [start, end] = twin.ends;
  const width = thicknessOf(twin);
  const [first = 'noArrow', last = 'noArrow'] = heads;
  const path = `M${start.x} ${start.y}L${end.x} ${end.y}`;
  const ink = strokes(path + placeHead(first, start, end, width + 2).path + placeHead(last, end, start, width + 2).path);
  return html`<svg class="sketch-ink">${inkPaths(twin, [using(pen, ink)])}${pathGrip(path, { color: 'none', width })}</svg>`;
}
