import { html, type TemplateResult } from 'lit';
import { hexToRGB } from '../../../common/utils/colours.ts';
import { type Border, dropShadow, type Fill, fill, look, type Shadow, wholeBox } from './properties.ts';

/** A filled shape with straight edges. Its corners are given in per cent of the component's box, as in "50 0, 100 100, 0 100". */
export function polygon(component: Fill & Border & Shadow, corners: string): TemplateResult {
  const { borderColor, borderWidth, borderType, borderShow } = component;
  const clipPath = `polygon(${corners.replace(/[\d.]+/g, '$&%')})`;
  const dashes = { solid: 'none', none: 'none', dashed: borderWidth * 2, dotted: borderWidth };
  // The half of the line outside the shape is cut off, so that the border lies inside the box as it does elsewhere.
  const line = look({
    fill: 'none',
    stroke: borderShow && borderType !== 'none' ? hexToRGB(borderColor) : 'none',
    strokeWidth: `${borderWidth * 2}px`,
    strokeDasharray: dashes[borderType],
    vectorEffect: 'non-scaling-stroke',
  });
  return html`<div style=${look(wholeBox, dropShadow(component))}>
    <div style=${look(wholeBox, fill.css(component), { clipPath })}>
      <svg width="100%" height="100%" viewBox="0 0 100 100" preserveAspectRatio="none"><polygon points=${corners} style=${line} /></svg>
    </div>
  </div>`;
}
