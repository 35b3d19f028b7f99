import { html, nothing, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '../../icons.ts';
import { colorLabel, colorName } from '../../utils/color-name.ts';
import { colorNotation } from './color-notation.ts';
import { openColorPicker } from './color-picker.ts';
import { edits, settled } from './edit.ts';
import { type ColorProperty, type ControlPlacing, type Property, widthClass } from './property.ts';

export interface ColorOptions extends ControlPlacing {
  /** Offered in the picker instead of the common colours. */
  readonly palette?: readonly string[];
  /** Stands in an empty field, where that has a meaning of its own; it is then written as the empty text, and so is what is no colour. */
  readonly whenEmpty?: string;
}

const clearable: typeof colorNotation = { ...colorNotation, toValue: (text) => colorNotation.toValue(text) ?? '' };

/** A colour as text, and as a button that opens the one colour picker. It is one or it is none: half of it is no work to keep. */
export function colorBox(label: string, property: ColorProperty, options: ColorOptions = {}): TemplateResult {
  const { value } = property;
  const { whenEmpty } = options;
  const notation = whenEmpty === undefined ? colorNotation : clearable;
  const pick = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, label, property, options.palette);
  return html`<span class="qz-field qz-color ${widthClass(options)}">
    <button
      type="button"
      class="qz-swatch"
      aria-label="${label}: open the colour picker"
      title="Pick a colour"
      aria-haspopup="dialog"
      style=${styleMap({ '--color': value || 'transparent' })}
      ?disabled=${options.disabled ?? false}
      @click=${pick}
    ></button>
    <input
      id=${options.id ?? nothing}
      aria-label=${label}
      aria-description=${colorName(value ?? '') || nothing}
      data-tooltip
      data-passing
      spellcheck="false"
      placeholder=${value === undefined ? 'Mixed' : (whenEmpty ?? nothing)}
      ?disabled=${options.disabled ?? false}
      .value=${settled(property, notation)}
      @focus=${edits(property, notation)}
    />
  </span>`;
}

/** The two colours of a gradient, and a button that exchanges them. */
export function gradientBox(
  label: string,
  [first, second]: readonly [Property<string>, Property<string>],
  exchange: () => void,
  options: ColorOptions = {},
): TemplateResult {
  return html`<div class="qz-gradient is-wide" role="group" aria-label=${label}>
    ${colorBox('First colour', first, options)}
    <button
      type="button"
      class="qz-tool is-small"
      aria-label="Exchange the colours"
      ?disabled=${options.disabled ?? false}
      @click=${exchange}
    >
      ${icon('arrows-exchange')}
    </button>
    ${colorBox('Second colour', second, options)}
  </div>`;
}

/** A colour as a button alone, for a toolbar. */
export function colorButton(label: string, property: Property<string>, { palette }: ColorOptions = {}): TemplateResult {
  const pick = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, label, property, palette);
  const style = styleMap({ '--color': property.value ?? 'transparent' });
  return html`<button type="button" class="qz-tool" aria-label=${label} aria-description=${colorName(property.value ?? '') || nothing} aria-haspopup="dialog" style=${style} @click=${pick}>
    <i class="qz-swatch"></i>
  </button>`;
}

/** Swatches to pick a colour with one press; the present one is marked. */
export function swatches(label: string, { value, write }: Property<string>, colors: readonly string[]): TemplateResult {
  const swatch = (color: string) =>
    html`<button type="button" class="qz-swatch" aria-label=${colorLabel(color)} aria-pressed=${color === value} style="--color: ${color}" @click=${() => write(color)}></button>`;
  return html`<div class="qz-swatches is-wide" role="group" aria-label=${label}>${colors.map(swatch)}</div>`;
}
