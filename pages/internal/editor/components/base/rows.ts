import { colord } from 'colord';
import { html, type TemplateResult } from 'lit';
import { type ColorProperty, colorBox, dropDown, gradientBox, numberBox, type Property } from '#common/widgets/controls.ts';
import type { Fill } from './properties.ts';

/** A control with its name beside it, where the control alone does not say what it is for. */
export const row = (label: string, control: unknown): TemplateResult =>
  html`<span class="editor-settings-name qz-clip" aria-hidden="true">${label}</span>${control}`;

export const colorRow = (label: string, property: Property<string>): TemplateResult => row(label, colorBox(`${label} colour`, property));

/** A whole number of pixels, never below 0. */
export const pixelRow = (label: string, property: Property<number>, max = 999): TemplateResult =>
  row(label, numberBox(label, property, { icon: null, unit: 'px', decimals: 0, max }));

export interface FillProperties {
  readonly type: Property<Fill['fillType']>;
  readonly colors: readonly [Property<string>, Property<string>];
  readonly exchange: () => void;
  readonly alpha: Property<number> | false;
}

/** The controls of a fill that is called `name`. */
export function fillRows(name: string, { type, colors, exchange, alpha }: FillProperties): unknown[] {
  const hasTwo = (type.value ?? 'solid') !== 'solid';
  const opacity = { icon: null, max: 100, decimals: 0, unit: '%', ...(hasTwo && { width: 'wide' as const }) };
  return [
    dropDown(`${name} type`, type, fillTypes, { width: 'wide' }),
    hasTwo ? gradientBox('Gradient', colors, exchange) : colorBox(`${name} colour`, colors[0]),
    alpha && numberBox('Opacity', inPercent(alpha), opacity),
  ];
}

/** A share from 0 to 1 as a number from 0 to 100. */
export const inPercent = ({ value, write, preview }: Property<number>): Property<number> => ({
  value: value === undefined ? value : Math.round(value * 100),
  write: (percent) => write(percent / 100),
  preview: (percent) => preview?.(percent / 100),
});

/** A property for a colour without an opacity, which is kept as six digits. */
export const withoutOpacity = (property: Property<string>): ColorProperty => {
  const { write, preview } = property;
  return { ...property, isOpaque: true, write: (color) => write(opaque(color)), preview: (color) => preview?.(opaque(color)) };
};

/** "#rrggbb" of "#rrggbbaa". */
export const opaque = (color: string): string => color.slice(0, 7);

/** Three numbers, as in "255,0,0", as a colour. */
export function asColor({ value, write, preview }: Property<string>): Property<string> {
  const numbers = (color: string) => {
    const { r, g, b } = colord(color).toRgb();
    return `${r},${g},${b}`;
  };
  return {
    value: colord(`rgb(${value})`).toHex().toUpperCase(),
    write: (color) => write(numbers(color)),
    preview: (color) => preview?.(numbers(color)),
  };
}

const fillTypes = {
  solid: 'Solid',
  'linear-vertical': 'Gradient, down',
  'linear-horizontal': 'Gradient, across',
  'linear-diagonally': 'Gradient, diagonal',
  radial: 'Gradient, radial',
  none: 'None',
};
