import { html, svg, type TemplateResult } from 'lit';
import { icon } from '../../common/icons.ts';
import type { QZ_Atelion } from '../../common/records/QZ_Atelion.ts';

/** A small drawing by which one finds a workspace again: its id chooses pattern and colours. */
export function spaceCover({ id }: QZ_Atelion, size: 'normal' | 'large' = 'normal'): TemplateResult {
  const look = `qz-cover ${size === 'large' ? 'is-large' : ''}`;
  if (id === 'default') return html`<span class=${look}>${icon('folder')}</span>`;
  let hash = 0;
  for (const character of id) hash = Math.imul(hash ^ character.charCodeAt(0), 0x01000193) >>> 0;
  const pick = <Item>(items: Item[], shift: number) => items[(hash >>> shift) % items.length] as Item;
  const paper = pick(['blue', 'orange', 'green', 'violet', 'yellow', 'pink'], 8);
  const pattern = pick(patterns, 16);
  return html`<span class=${look}
    ><svg viewBox="0 0 40 40" aria-hidden="true" data-theme="light">
      <rect width="40" height="40" fill="var(--qz-note-${paper})" />
      ${pattern(`var(--qz-peer-${pick([1, 2, 3, 4, 5, 6, 7, 8], 20)})`)}
    </svg></span
  >`;
}

const patterns = [
  (ink: string) => [20, 13, 6].map((radius) => svg`<circle cx="13" cy="27" r=${radius} fill="none" stroke=${ink} />`),
  (ink: string) =>
    svg`<rect x="8" y="8" width="14" height="14" rx="1" fill=${ink} /><rect x="24" y="24" width="9" height="9" rx="1" fill="var(--qz-paper)" />`,
  (ink: string) => svg`<path d="M-4 30C8 14 18 34 30 18s14-8 18-10" fill="none" stroke=${ink} stroke-width="5" />`,
  (ink: string) => [30, 24, 18, 12].map((top, at) => svg`<rect x=${7 + at * 7} y=${top} width="4.5" height="40" fill=${ink} />`),
  (ink: string) => svg`<path d="M0 40L40 0v40z" fill=${ink} opacity=".5" />`,
];
