import './sketch.css';
import { type HTMLTemplateResult, html, nothing, svg } from 'lit';
import rough from 'roughjs';
import type { Drawable, Options } from 'roughjs/bin/core.js';
import { hexToRGB } from '#common/utils/colours.ts';
import { seedOf } from '../base/hand-drawn.ts';
import { within } from '../forms/field.ts';

/** A hand-drawn component, as far as its drawing reads it. */
export interface Sketched extends Partial<Readonly<Record<'fillColor' | 'fillType' | 'borderColor', string>>> {
  readonly cid: string;
  readonly seed: number;
  readonly roughness: number;
  readonly fillAlpha?: number;
  readonly borderWidth?: number;
}

/** A shape as a pen draws it, in pixels from the component's corner. `false` leaves it out. */
export type Figure = ((pen: Options) => Drawable) | false;

type Size = Readonly<Record<'width' | 'height', number>>;

const generator = rough.generator();

export const rectangle =
  (x: number, y: number, width: number, height: number): Figure =>
  (pen) =>
    generator.rectangle(x, y, width, height, pen);

export const boxFigure = ({ width, height }: Size): Figure => rectangle(0, 0, width, height);

/** An oval around that point. */
export const oval =
  (x: number, y: number, width: number, height = width): Figure =>
  (pen) =>
    generator.ellipse(x, y, width, height, pen);

/** An SVG path, filled. Its pieces meet, or curves would fall apart. */
export const pathFigure =
  (path: string): Figure =>
  (pen) =>
    generator.path(path, { ...pen, preserveVertices: true });

/** A figure with other options than the rest of the drawing. */
export const using = (own: Options, figure: Figure): Figure => figure && ((pen) => figure({ ...pen, ...own }));

/** An SVG path, not filled. */
export const strokes = (path: string): Figure => using({ fill: '' }, pathFigure(path));

export const fillOnly = (figure: Figure, own: Options = {}): Figure => using({ stroke: 'none', ...own }, figure);

/** The width of the outline counts in whole pixels. */
export const thicknessOf = ({ borderWidth = 0 }: Sketched): number => Math.trunc(within(borderWidth, 0));

/** The figures by hand, under `content`. */
export const sketch = (twin: Sketched, figures: readonly Figure[], content: unknown = nothing): HTMLTemplateResult =>
  html`<svg class="sketch-ink">${inkPaths(twin, figures)}</svg>${content}`;

/** Draws figures for an element whose size the layout decides: they are drawn for a likely `size`, and stretched to the real one. */
export const stretched = (twin: Sketched, { width, height }: Size, figures: readonly Figure[]): HTMLTemplateResult =>
  html`<svg class="sketch-ink" viewBox="0 0 ${width} ${height}" preserveAspectRatio="none">${inkPaths(twin, figures)}</svg>`;

/** The SVG paths of the figures. `variant` gives another wobble, for like figures side by side. */
export function inkPaths(twin: Sketched, figures: readonly Figure[], variant = 0): unknown[] {
  const pen = penOf(twin, variant);
  return figures
    .flatMap((figure) => (figure ? generator.toPaths(figure(pen)) : []))
    .map(({ d, stroke, strokeWidth, fill }) => svg`<path d=${d} stroke=${stroke} stroke-width=${strokeWidth} fill=${fill || 'none'} />`);
}

function penOf(twin: Sketched, variant: number): Options {
  const { fillColor, fillAlpha = 1, fillType = 'solid', borderColor } = twin;
  const strokeWidth = thicknessOf(twin);
  return {
    // The renderer takes a random seed for 0, and the strokes would jump at every drawing.
    seed: ((twin.seed | 0 || seedOf(twin.cid)) + variant) | 0 || 1,
    roughness: within(twin.roughness, 0, 100),
    fillStyle: fillType,
    fill: fillColor ? hexToRGB(fillColor, fillAlpha) : '',
    ...(strokeWidth > 0 && borderColor ? { stroke: hexToRGB(borderColor, 1), strokeWidth } : { stroke: 'none' }),
  };
}
