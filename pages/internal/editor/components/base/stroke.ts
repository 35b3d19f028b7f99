import { html, nothing, svg, type TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { dropShadow, inlineStyle, type LineStyle, type Shadow } from './properties.ts';
import { isToned, toned } from './toned.ts';

/** A line that is drawn with the names of a border. */
export const stroke = (own: Partial<Stroke> = {}): Stroke => ({ borderColor: '#333333', borderWidth: 2, borderType: 'solid', ...own });

export interface Stroke {
  borderColor: string;
  borderWidth: number;
  borderType: LineStyle;
}

export interface Pen {
  readonly color: string;
  readonly width: number;
  readonly style?: string;
}

export function penOf({ borderColor, borderWidth, borderType, alwaysHasBorder }: Stroke & { readonly alwaysHasBorder?: boolean }): Pen {
  const isGone = borderType === 'none' && !alwaysHasBorder;
  return { color: isGone ? 'transparent' : borderColor, width: borderWidth, style: borderType };
}

/** Dashes and gaps in line widths, for a line with round ends. */
const dashes: Readonly<Record<string, readonly number[]>> = { dashed: [3, 3], dotted: [0, 2], dashdot: [4, 2.5, 0, 2.5] };

export const dashesOf = ({ style = '', width }: Pen): number[] =>
  (Object.hasOwn(dashes, style) ? (dashes[style] ?? []) : []).map((length) => length * Math.max(1.5, width));

/**
 * A line along an SVG path in pixels from the component's corner, which it may leave. The pointer takes it on and near the line.
 * `marks` are further shapes in the same pen, without dashes.
 */
export function strokeAlong(component: object, path: string, pen: Pen, marks: unknown = nothing): TemplateResult {
  const style = inlineStyle(drawingLook(component, pen));
  return html`<svg width="1" height="1" ?data-toned=${isToned({ fontColor: pen.color })} style=${style}>
    ${svg`<path d=${path} stroke-dasharray=${dashesOf(pen).join(' ') || nothing} />`}${marks}${pathGrip(path, pen)}
  </svg>`;
}

/** The styles of an `svg` element whose shapes are drawn with a pen. */
export const drawingLook = (component: object, { color, width }: Pen): StyleInfo =>
  toned(
    { position: 'absolute', overflow: 'visible', fill: 'none', strokeLinecap: 'round', strokeLinejoin: 'round' },
    { color, stroke: 'currentColor', strokeWidth: `${width}px` },
    'shadowType' in component ? dropShadow(component as Shadow) : {},
  );

/** The unseen band along a path that takes the pointer. */
export const pathGrip = (path: string, { width }: Pen): TemplateResult =>
  svg`<path class="qzNodeConnectorPath2" d=${path} stroke="none" stroke-width=${width + 12} pointer-events="stroke" />`;
