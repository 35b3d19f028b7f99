/*
 * Draws a rating as a row of five stars. `draw` cuts the box into equal cells and asks `star` for
 * one closed path in each, then uses these texts twice. The first few, joined, clip a div that
 * carries the fill; all five, joined, are the outline in an SVG laid over it. Both count in pixels
 * from the same corner, which keeps fill and outline in line.
 */
import { hexToRGB } from '#common/utils/colours.ts';
import {
  border,
  fill,
  html,
  inlineStyle,
  numberBox,
  PropertiesPanel,
  QZ_Component,
  row,
  tones,
  wholeBox,
  withProperties,
} from '../../base/kind.ts';
import { sized, within } from '../field.ts';

const count = 5;

/** Five stars in equal cells, the first `rating` of them filled. */
export class QZ_Rating extends withProperties(
  QZ_Component,
  fill({ fillColors: [tones.ink, tones.faint] }),
  border({ borderColor: tones.ink }),
  { rating: 4 },
  sized(130, 26),
) {
  override readonly alwaysHasBorder = true;

  override draw() {
    const { width, height, borderWidth } = this;
    const cell = width / count;
    // At 130 by 26 a cell is 26 wide, so the radius is 0.4 * 26 = 10.4.
    const radius = 0.4 * Math.min(cell, height);
    // A star reaches further up from its middle than down.
    const stars = Array.from({ length: count }, (_, index) => star((index + 0.5) * cell, height / 2 + radius * 0.1, radius));
    // A part of a star is dropped: 3.7 fills three. The lower bound matters, as `slice` would
    // count a negative end from the back.
    const filled = stars.slice(0, within(this.rating, 0)).join('');
    const dashes = { solid: 'none', none: 'none', dashed: borderWidth * 3, dotted: borderWidth };
    const line = { fill: 'none', stroke: hexToRGB(this.borderColor), strokeWidth: `${borderWidth}px`, strokeLinejoin: 'round' };
    // The bare `M0 0` encloses no area, so a rating of 0 shows no fill.
    return html`<div style=${inlineStyle(wholeBox, fill.css(this), { clipPath: `path("${filled || 'M0 0'}")` })}></div>
      <svg style=${inlineStyle(wholeBox, { position: 'absolute', inset: 0, overflow: 'visible' })}>
        <path d=${stars.join('')} style=${inlineStyle(line, { strokeDasharray: dashes[this.borderType] })} />
      </svg>`;
  }
}

/** Outer and inner corners in turn, from the top. */
function star(x: number, y: number, radius: number): string {
  // Ten corners, 36 degrees apart; those with an odd index lie at half the radius. The cosine is
  // subtracted because y grows downwards.
  const points = Array.from({ length: 10 }, (_, index) => {
    const [angle, reach] = [(Math.PI * index) / 5, index % 2 ? radius / 2 : radius];
    return `${(x + Math.sin(angle) * reach).toFixed(2)} ${(y - Math.cos(angle) * reach).toFixed(2)}`;
  });
  return `M${points.join('L')}Z`;
}

export class QZ_RatingSettings extends PropertiesPanel<QZ_Rating> {
  override controls() {
    return [row('Stars', numberBox('Stars', this.property('rating'), { icon: null, decimals: 0 }))];
  }
}
