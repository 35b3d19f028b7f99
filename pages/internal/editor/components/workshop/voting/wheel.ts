/*
 * Draws the disc of a wheel as SVG and computes the angle at which it stops for a chosen option.
 * Both count segments clockwise from the top, 360 / count degrees each, so a `targetAngle` used as
 * `rotation` brings that slice to the pointer. Neither function keeps any state.
 */
import { html, svg, type TemplateResult } from 'lit';
import { getContrastColor } from '#common/utils/colours.ts';

/** What an option is called until somebody names it. */
export const newOption = 'New Option';

export const darkColorPalettes: readonly (readonly string[])[] = [
  ['#5B5BD6', '#0E8A9E', '#1F8F5B', '#B9770E', '#CF4A3D', '#B43C8F', '#3B6FD4', '#6B7A22'],
  ['#1B3A5C', '#25618C', '#1F7A8C', '#2D6A6A', '#3D5A98', '#14505C'],
  ['#7A2E3A', '#A8432F', '#B5651D', '#8C3B63', '#6B3A2A', '#96304F'],
  ['#24523B', '#3F7143', '#5F7326', '#1F6660', '#6B5B2A', '#2F5D50'],
  ['#3E2A78', '#6A3AA8', '#92348F', '#2F3F9E', '#A62F68', '#4B4A8F'],
];

/** The pointer stands at the right and the first segment begins at the top. `chance`, from 0 to 1, says where in the segment it stops. */
export function targetAngle(index: number, count: number, chance: number): number {
  const segment = 360 / count;
  // Five full turns, then the middle of the segment to the right: option 0 of 4 at chance 0.5
  // gives 1890 - 45 = 1845. The factor 0.8 keeps a tenth of the segment free at either edge.
  return 1800 + 90 - (index + 0.5) * segment + (chance - 0.5) * 0.8 * segment;
}

const longestLabel = 15;

export function drawWheel(options: readonly string[], colorOf: (index: number) => string, rotation: number): TemplateResult {
  const segment = 360 / options.length;
  const point = (degrees: number) => `${100 * Math.sin((degrees * Math.PI) / 180)} ${-100 * Math.cos((degrees * Math.PI) / 180)}`;
  const fontSize = Math.min(8.5, segment * 0.6);
  const slice = (option: string, index: number) => {
    const letters = [...option];
    const label = letters.length > longestLabel ? `${letters.slice(0, longestLabel - 1).join('')}…` : option;
    const [color, start] = [colorOf(index), index * segment];
    // Two half arcs, since with a single option start and end coincide and one arc would draw next
    // to nothing.
    const path = `M0 0L${point(start)}A100 100 0 0 1 ${point(start + segment / 2)}A100 100 0 0 1 ${point(start + segment)}z`;
    return svg`<path d=${path} fill=${color} />
      <text x="87" transform="rotate(${start + segment / 2 - 90})" font-size=${fontSize} fill=${getContrastColor(color)}>${label}</text>`;
  };
  return html`<svg class="wheel-disc" viewBox="-101 -101 202 202" role="img" aria-label=${options.join(', ')} style="rotate: ${rotation}deg">${options.map(slice)}</svg>`;
}
