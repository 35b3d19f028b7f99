import './devices.css';
import type { TemplateResult } from 'lit';
import { glyph, html, inlineStyle } from '../base/kind.ts';
import { circlePath } from '../base/path-data.ts';

/** Three round buttons, 76 pixels wide with the room around them. */
export const dots = (color: string): TemplateResult =>
  html`<svg class="device-dots"><path d=${[20, 39, 58].map((x) => circlePath(x, 6, 5.5)).join('')} style=${inlineStyle({ fill: color })} /></svg>`;

/** A row of icons by their names; `layout` is a class of the style sheet. */
export const buttons = (names: readonly string[], layout = ''): TemplateResult =>
  html`<span class="device-buttons ${layout}">${names.map((name) => glyph(`ti ti-${name}`))}</span>`;
