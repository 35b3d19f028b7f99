import type { TemplateResult } from 'lit';
import { html, unsafeStatic } from 'lit/static-html.js';
import * as shapes from './icon-shapes.ts';

export type IconName = keyof typeof shapes;

const files = new Map<string, string>(Object.entries(shapes));
const drawn = new Map<string, TemplateResult>();

/** An icon beside a label; a button with an icon alone carries the `aria-label`. */
export function icon(name: IconName, size: 'normal' | 'large' = 'normal'): TemplateResult {
  const key = `${name} ${size}`;
  const known = drawn.get(key);
  if (known) return known;
  const classes = ['qz-icon', ...(size === 'large' ? ['qz-icon-l'] : []), ...(name.endsWith('-filled') ? ['is-filled'] : [])].join(' ');
  const template = html`${unsafeStatic((files.get(name) as string).replace(/class="[^"]*"/, `class="${classes}" aria-hidden="true"`))}`;
  drawn.set(key, template);
  return template;
}

/** The SVG text of an icon whose name comes from outside the code. */
export const iconFile = (name: string): string | undefined => files.get(name);
