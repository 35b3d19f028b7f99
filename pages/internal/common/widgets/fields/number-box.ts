import { html, nothing, type TemplateResult } from 'lit';
import { clamp } from '#contract/clamp.ts';
import { userLocale } from '#contract/locale.ts';
import { parseNumber } from '#contract/numbers.ts';
import { type IconName, icon } from '../../icons.ts';
import { edits, type Notation, settled } from './edit.ts';
import { type ControlPlacing, type Property, widthClass } from './property.ts';

export interface NumberOptions extends ControlPlacing {
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  /** How many decimals stay; others are rounded away. */
  readonly decimals?: number;
  /** Stands behind the number: "px". */
  readonly unit?: string;
  /** May be typed behind the number, where no unit shows. */
  readonly typedUnit?: string;
  /** What an empty box stands for. */
  readonly whenEmpty?: number;
  /** Stands in the field instead of the label; `null` where the place alone tells what the number is. */
  readonly icon?: IconName | null;
}

/** An empty box writes nothing, unless the options say what it stands for; 0 is a value. Arrow keys, the buttons and, with the focus, the wheel change it by `step`. */
export function numberBox(label: string, property: Property<number>, options: NumberOptions = {}): TemplateResult {
  const {
    min = 0,
    max = 9999,
    step = 1,
    decimals = 2,
    unit,
    typedUnit = unit ?? 'px',
    whenEmpty,
    icon: name,
    id,
    disabled = false,
  } = options;
  const notation: Notation<number> = {
    isChosenWhole: true,
    toText: (value) => String(Number(value.toFixed(decimals))),
    toValue(text) {
      const number = numberWithUnit(text, typedUnit);
      return number === undefined ? (text === '' ? whenEmpty : undefined) : Number(clamp(number, min, max).toFixed(decimals));
    },
  };
  const lead = name ? icon(name) : label;
  return html`<label class="qz-field qz-number ${widthClass(options)}" title=${name === undefined ? nothing : label}>
    ${name === null ? nothing : html`<span aria-hidden="true">${lead}</span>`}
    <input
      id=${id ?? nothing}
      type="number"
      lang=${userLocale()}
      aria-label=${label}
      min=${min}
      max=${max}
      step=${step}
      placeholder=${property.value === undefined ? 'Mixed' : nothing}
      ?disabled=${disabled}
      .value=${settled(property, notation)}
      @focus=${edits(property, notation)}
    />${unit ? html`<span class="qz-unit" aria-hidden="true">${unit}</span>` : nothing}</label
  >`;
}

/** The number that was typed, perhaps with its unit. A share of something, or an amount of money, is no size. */
export function numberWithUnit(text: string, unit: string): number | undefined {
  const bare = unit && text.trim().endsWith(unit) ? text.trim().slice(0, -unit.length) : text;
  return /[%\p{Sc}]/u.test(bare) ? undefined : parseNumber(bare);
}
