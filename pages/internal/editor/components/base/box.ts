import './rich-text.css';
import { html, nothing, type TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { markup } from '#common/templates.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { customLook } from './custom-css.ts';
import { cutWhereFull } from './cut-where-full.ts';
import { border, corners, fill, font, inlineStyle, shadow, sideBorder, spacing, textPadding, wholeBox } from './properties.ts';
import { isToned, toned, tonedWords } from './toned.ts';

type Written = QZ_Component & { readonly text?: string };

const letters = [font, spacing, textPadding];
const aspects = [fill, shadow, sideBorder, border, corners, ...letters];

/** Shows all that a component has of the shared properties, its text inside. `own` styles give way only to the custom CSS. */
export const box = (component: Written, own: StyleInfo = {}): TemplateResult => write(component, aspects, own);

/** The same, whose text ends at its edge. */
export const cutBox = (component: Written, own: StyleInfo = {}): TemplateResult =>
  write(component, aspects, own, cutWhereFull(isSurelyFull(component)));

/** Whether its letters would need more room even if they were narrow. */
function isSurelyFull(component: Written & { readonly fontSize?: number }): boolean {
  const { text = '', fontSize = 14, width, height } = component;
  return !text.includes('<') && text.length * (fontSize / 3) * fontSize > width * height;
}

/** Shows the text alone, within a drawing that shows the rest itself. */
export const words = (component: Written, own: StyleInfo = {}): TemplateResult => write(component, letters, own);

/** The element that shows the text of a component: there it is edited. */
export const wordsOf = ({ element }: QZ_Component): HTMLElement => element.querySelector('[data-words]') as HTMLElement;

/** The styles of all shared properties that a component has. */
export const sharedStyles = (component: QZ_Component, shown = aspects): StyleInfo[] =>
  shown.map(({ key, css }) => (Reflect.get(component, key) === undefined ? {} : css(component as never)));

/** A shape that grows around its words breaks those that would make it wider still, such as an address. */
export const widestShape = 400;

function write(component: Written, shown: typeof aspects, own: StyleInfo, cut: unknown = nothing): TemplateResult {
  const breaking = component.growsAroundText && component.width >= widestShape ? { overflowWrap: 'break-word' } : {};
  const look = inlineStyle(toned(wholeBox, breaking, ...sharedStyles(component, shown), own), customLook(component));
  return html`<div dir="auto" data-words ?data-toned=${isToned(component)} style=${look} ${cut}>${component.plainText ? component.text : markup(tonedWords(component.text ?? ''))}</div>`;
}

/**
 * A text in the middle of a shape, also one that is too long for it. It keeps clear of the border, unless the shape is as thin as a line. With
 * `min()` in the styles of thousands, the browser would clear its memory for twice as long.
 */
export const middle = ({ width }: Pick<QZ_Component, 'width'>): StyleInfo => ({
  alignContent: 'unsafe center',
  padding: `0 ${Math.min(6, width / 20)}px`,
});

/** The styles of an ellipse as wide as the component, its text in the middle. */
export const ellipse = (component: Pick<QZ_Component, 'width'>): StyleInfo => ({
  ...middle(component),
  borderRadius: '50%',
  padding: `${component.width * 0.12}px`,
});

export function ellipsePath({ width, height }: QZ_Component, across = width, down = height): Path2D {
  const path = new Path2D();
  path.ellipse(width / 2, height / 2, across / 2, down / 2, 0, 0, 2 * Math.PI);
  return path;
}

/** The largest circle in the middle of the component's box. */
export function circle({ width, height }: QZ_Component): StyleInfo {
  const size = Math.min(width, height);
  const place = { width: `${size}px`, height: `${size}px`, margin: `${(height - size) / 2}px ${(width - size) / 2}px` };
  return { ...ellipse({ width: size }), ...place };
}
