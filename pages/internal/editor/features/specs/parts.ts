import { html, nothing, type TemplateResult } from 'lit';
import { fontFamilyOf } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { type Font, inlineStyle } from '../../components/base/properties.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { ColorEntry } from './colors.ts';

export function transformPart({ x, y, width, height, angle }: QZ_Component): unknown[] {
  const sides = Object.entries({ X: x, Y: y, W: width, H: height }).map(([name, length]) => fact(name, `${Math.round(length)}px`, ''));
  return [sides, angle ? fact('Rotation', `${angle}°`) : nothing];
}

export const colorPart = (colors: readonly ColorEntry[]): unknown[] =>
  colors.map(({ style, value }) =>
    fact(style, value, 'is-wide', html`<i class="specs-swatch" style=${inlineStyle({ backgroundColor: value })}></i>`),
  );

export const fontPart = (font: Font): unknown[] => [
  fact('Family', fontFamilyOf(font)),
  fact('Size', `${font.fontSize}px`),
  fact('Weight', font.fontWeight),
  fact('Style', font.fontStyle),
  fact('Decoration', font.textDecoration),
];

/** A text to read and to copy. It is never markup. */
export const specsText = (name: string, text: string, look = ''): TemplateResult =>
  html`<div class="specs-text is-wide ${look}">
    <pre>${text}</pre>
    <button class="qz-tool is-small" aria-label="Copy ${name}" @click=${() => copyText(text)}>${icon('copy')}</button>
  </div>`;

/** A click copies the value. */
export const fact = (name: string, value: string, width = 'is-wide', lead: unknown = nothing): TemplateResult =>
  html`<button class="specs-fact ${width}" title="Copy" @click=${() => copyText(value)}>
    <span class="qz-quiet qz-clip">${name}</span>${lead}<span class="qz-clip">${value}</span>
  </button>`;
