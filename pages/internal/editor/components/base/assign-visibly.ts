import { hexToRGB, hexToRGB2 } from '#common/utils/colours.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { cssClassesOf, parseCustomCSS } from './custom-css.ts';
import { opaque } from './rows.ts';

/** The custom CSS that would hide the new value of a property. */
const covering: Readonly<Record<string, readonly string[]>> = {
  fillColors: ['background', 'background-color'],
  fillColor: ['background', 'background-color'],
  fillType: ['background', 'background-color'],
  fillAlpha: ['background', 'background-color'],
  borderColors: ['border', 'border-color'],
  borderColor: ['border', 'border-color'],
  borderWidth: ['border', 'border-width'],
  borderType: ['border', 'border-style'],
  borderRadius: ['border-radius'],
  shadowType: ['box-shadow'],
  opacity: ['opacity'],
  grayScale: ['filter', '-webkit-filter'],
  fontType: ['font', 'font-family'],
  fontSize: ['font', 'font-size'],
  fontColor: ['color'],
  fontWeight: ['font', 'font-weight'],
  fontStyle: ['font', 'font-style'],
  textDecoration: ['text-decoration'],
  textAlign: ['text-align'],
  lineHeight: ['line-height'],
  charSpace: ['letter-spacing'],
  padding: ['padding'],
  textPadding: ['padding'],
};

/** Styles within a rich text that would hide it. Other notations of them are the user's own and stay. */
const inline: Readonly<Record<string, readonly [pattern: RegExp, write: (value: string) => string]>> = {
  fontColor: [/(?<![\w-])color: rgb\(\d+, \d+, \d+\);/g, (color) => `color: ${rgb(color)};`],
  fontWeight: [/font-weight: (?:normal|bold|[1-9]00);/g, (weight) => `font-weight: ${weight};`],
  charSpace: [/letter-spacing: \d+px/g, (space) => `letter-spacing: ${space}px`],
};

const rgb = (color: string) => (color.length === 9 ? hexToRGB(color) : hexToRGB2(color)).replaceAll(',', ', ');

/** Sets a property so that it shows: custom CSS, inline styles and the opacity of a colour give way to what means the same. */
export function assignVisibly(component: QZ_Component, name: string, value: unknown): void {
  Reflect.set(component, name, value);
  if (name === 'borderType' && 'borderShow' in component) component.borderShow = true;
  if (name === 'textAlign' && 'keepsLeft' in component) component.keepsLeft = value === 'left';
  if (name.endsWith('Alpha')) makeOpaque(component, name.slice(0, -'Alpha'.length));
  const { cssJson, text } = component as { cssJson?: string; text?: string };
  const [pattern, write] = inline[name] ?? [];
  if (text && pattern && write) Reflect.set(component, 'text', text.replace(pattern, write(String(value))));
  const names = covering[name];
  if (cssJson && names) Reflect.set(component, 'cssJson', withoutDeclarations(cssJson, cssClassesOf(component), names));
}

/** The colours of a gradient may each need an opacity of their own. */
function makeOpaque(component: QZ_Component, fill: string): void {
  const [type, colors, color] = ['Type', 'Colors', 'Color'].map((ending) => Reflect.get(component, fill + ending));
  if (type !== 'solid') return;
  if (Array.isArray(colors)) Reflect.set(component, `${fill}Colors`, colors.map(opaque));
  if (typeof color === 'string') Reflect.set(component, `${fill}Color`, opaque(color));
}

/** The text itself when it has none of them. */
function withoutDeclarations(json: string, classes: readonly string[], names: readonly string[]): string {
  const css = parseCustomCSS(json) as Record<string, Record<string, string>>;
  let isChanged = false;
  for (const declarations of classes.map((name) => css[name] ?? {})) {
    for (const name of names.filter((name) => name in declarations)) {
      delete declarations[name];
      isChanged = true;
    }
  }
  return isChanged ? JSON.stringify(css) : json;
}
