import { html, type TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { hexToRGB } from '#common/utils/colours.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { middle, words } from './box.ts';
import { type Border, dropShadow, type Fill, fill, inlineStyle, type Shadow, wholeBox } from './properties.ts';
import { isToned, toned } from './toned.ts';

type Outlined = QZ_Component & Fill & Border & Shadow & { readonly text?: string };

/** A filled shape with straight edges. Its corners are given in per cent of the component's box, as in "50 0, 100 100, 0 100". */
export function polygon(component: Outlined, corners: string, place?: StyleInfo): TemplateResult {
  return outline(component, polygonPath(component, corners), place);
}

/** Insets the words of an outlined shape from the top, right, bottom and left of its box; `inset` is in per cent. */
export function insetWords(component: Pick<QZ_Component, 'width' | 'height'>, inset: readonly number[]): StyleInfo {
  const { width, height } = component;
  const padding = inset.map((part, side) => `${(part / 100) * (side % 2 ? width : height)}px`).join(' ');
  // Beside the shape the pointer meets what lies beneath.
  return { ...middle(component), padding, pointerEvents: 'none' };
}

/** The SVG path of that shape. */
export function polygonPath({ width, height }: QZ_Component, corners: string): string {
  const inPixels = (_corner: string, x: string, y: string) => `${(Number(x) / 100) * width} ${(Number(y) / 100) * height}`;
  return `M${corners.replace(/([\d.]+) ([\d.]+)/g, inPixels).replaceAll(',', 'L')}Z`;
}

/** A filled shape of any outline, an SVG path in pixels. The text of the component, if it has one, stands inside: `place` says where. */
export function outline(component: Outlined, path: string, place: StyleInfo = middle(component)): TemplateResult {
  // The half of the line outside the shape is cut off, so that the border lies inside the box as it does elsewhere.
  const line = inlineStyle(toned(borderStroke(component)), { strokeWidth: `${component.borderWidth * 2}px` });
  return html`<div ?data-toned=${isToned(component)} style=${inlineStyle(toned(wholeBox, dropShadow(component)))}>
    <div style=${inlineStyle(toned(wholeBox, fill.css(component)), { clipPath: `path("${path}")` })}>
      <svg width="100%" height="100%"><path d=${path} style=${line} /></svg>
    </div>
    ${component.text === undefined ? '' : words(component, { position: 'absolute', inset: 0, ...place })}
  </div>`;
}

/** The border as the stroke of an SVG path. */
export function borderStroke({ borderColor, borderWidth, borderType, borderShow }: Border): StyleInfo {
  const dashes = { solid: 'none', none: 'none', dashed: borderWidth * 2, dotted: borderWidth };
  return {
    fill: 'none',
    stroke: borderShow && borderType !== 'none' ? hexToRGB(borderColor) : 'none',
    strokeWidth: `${borderWidth}px`,
    strokeDasharray: dashes[borderType],
  };
}
