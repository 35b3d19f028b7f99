/*
 * Draws a range input with its number beside it, for a property whose value may be undefined.
 * Rendering sets thumb and text from the property; while the user drags, `follow` changes the text
 * straight in the DOM, and the edit itself begins with the focus.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { edits, type Notation, settled } from './edit.ts';
import { type ControlPlacing, type Property, widthClass } from './property.ts';

export interface SliderOptions extends ControlPlacing {
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  /** The number beside the slider. */
  readonly toText?: (value: number) => string;
}

const notation: Notation<number> = { toText: String, toValue: Number };

/** A slider, from 0 to 1 and shown in per cent unless the options say otherwise. */
export function slider(label: string, property: Property<number>, options: SliderOptions = {}): TemplateResult {
  const { id, min = 0, max = 1, step = 0.01, disabled = false, toText = percent } = options;
  const shown = property.value === undefined ? 'Mixed' : toText(property.value);
  // Changes the DOM behind lit's back, so the template wraps the same parts in `live`, which
  // compares with the DOM instead of the last rendered value.
  const follow = ({ currentTarget }: Event) => {
    const input = currentTarget as HTMLInputElement;
    input.ariaValueText = toText(input.valueAsNumber);
    input.removeAttribute('data-mixed');
    // The output must stay right behind the input.
    (input.nextElementSibling as Element).textContent = input.ariaValueText;
  };
  // Options come last, so their `width` replaces `wide`.
  return html`<label class="qz-slider ${widthClass({ width: 'wide', ...options })}">
    <span>${label}</span>
    <input
      id=${id ?? nothing}
      class="qz-range"
      type="range"
      aria-label=${label}
      aria-valuetext=${live(shown)}
      ?data-mixed=${live(property.value === undefined)}
      min=${min}
      max=${max}
      step=${step}
      ?disabled=${disabled}
      .value=${settled(property, notation)}
      @pointerdown=${focusFirst}
      @focus=${edits(property, notation)}
      @input=${follow}
    /><output aria-hidden="true" .textContent=${live(shown)}></output>
  </label>`;
}

/** The browser moves a slider before it gives it the focus; the edit begins with the focus. */
export const focusFirst = ({ currentTarget }: Event): void => (currentTarget as HTMLElement).focus();

/**
 * Rounds to whole per cent: 0.125 becomes 13%.
 */
const percent = (value: number) => `${Math.round(value * 100)}%`;
