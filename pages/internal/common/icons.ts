import { html, type TemplateResult } from 'lit';
import icons from './icons.json';

/** The icons that ship. `node scripts/add-icons.mjs NAME` adds one from https://tabler.io/icons. */
export type IconName = keyof typeof icons;

/** An icon beside a label; a button with an icon alone carries the `aria-label`. */
export function icon(name: IconName, size: 'normal' | 'large' = 'normal'): TemplateResult {
  const look = `qz-icon ${size === 'large' ? 'qz-icon-l' : ''} ${name.endsWith('-filled') ? 'is-filled' : ''}`;
  return html`<svg class=${look.trim()} viewBox="0 0 24 24" aria-hidden="true"><path d=${icons[name]} /></svg>`;
}
