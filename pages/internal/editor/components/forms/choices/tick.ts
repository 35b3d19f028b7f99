import type { StyleInfo } from 'lit/directives/style-map.js';
import { html, inlineStyle, tones } from '../../base/kind.ts';
import { within } from '../field.ts';

/** The looks of a check box, by the icon class that pages store for them. */
export const checkStyles: Record<string, string> = {
  'fa-check-square': 'Filled box',
  'fa-check-square-o': 'Outlined box',
  'fa-check-circle': 'Filled circle',
  'fa-check-circle-o': 'Outlined circle',
  'fa-toggle-on': 'Switch',
};

export const radioStyles: Record<string, string> = {
  'fa-dot-circle-o': 'Dot',
  'fa-check-circle': 'Filled tick',
  'fa-check-circle-o': 'Outlined tick',
};

const square = 'M6 1h12a5 5 0 0 1 5 5v12a5 5 0 0 1 -5 5h-12a5 5 0 0 1 -5 -5v-12a5 5 0 0 1 5 -5z';
const pill = 'M8 5h8a7 7 0 0 1 0 14h-8a7 7 0 0 1 0 -14z';
const disc = (x: number, radius: number) => `M${x} ${12 - radius}a${radius} ${radius} 0 1 0 0.01 0z`;

/** The marks of a chosen box or circle, in a square of 24. */
export const marks = { check: 'M6.5 12.5l3.8 3.8l7.2 -8', dot: disc(12, 4.5) };

/** The box or circle of a choice. A style that is not known here is drawn as an outlined box. */
export function tick(style: string, isOn: boolean, size: number, color?: string, own: StyleInfo = {}) {
  const isSwitch = style.includes('toggle');
  const isRound = style.includes('circle');
  const hasDot = isSwitch || (isRound && !style.includes('check'));
  const isFilled = isOn && /(check-square|check-circle|toggle-on|toggle-off)(?!-)/.test(style);
  const outline = isSwitch ? pill : isRound ? disc(12, 11) : square;
  const mark = isSwitch ? disc(isOn ? 16 : 8, 3) : isOn ? marks[hasDot ? 'dot' : 'check'] : '';
  const ink = isFilled ? tones.paper : 'currentColor';
  const shown = inlineStyle({ fontSize: `${within(size, 0)}px`, color }, own);
  return html`<svg class="kind-glyph" viewBox="0 0 24 24" style=${shown}>
    <path d=${outline} fill=${isFilled ? 'currentColor' : 'none'} stroke-width="1.6" opacity=${isOn ? 1 : 0.5} />
    <path d=${mark} stroke=${ink} fill=${hasDot ? ink : 'none'} stroke-width="2.4" />
  </svg>`;
}

/** Resets a `frame` whose fill, border and shadow belong to the box in it. */
export const tickFrameStyle: StyleInfo = { background: 'none', border: 'none', borderRadius: 0, boxShadow: 'none', overflow: 'visible' };
