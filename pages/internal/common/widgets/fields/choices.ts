import { html, noChange, nothing, render, type TemplateResult } from 'lit';
import { Directive, directive, type ElementPart } from 'lit/directive.js';
import { live } from 'lit/directives/live.js';
import { type IconName, icon } from '../../icons.ts';
import { keepKeysFromCanvas, leaveControl } from '../canvas-focus.ts';
import type { MenuAction } from '../menu.ts';
import { type ControlPlacing, type Property, widthClass } from './property.ts';

/** The values to choose from, in this order, with their texts; an icon stands instead of its text. Best kept in a constant. */
export type ChoiceOptions<Value extends string> = Readonly<Record<Value, string | { readonly label: string; readonly icon: IconName }>>;

const textOf = (option: unknown) => (typeof option === 'string' ? option : (option as { label: string }).label);
const iconOf = (option: unknown) => (typeof option === 'string' ? undefined : (option as { icon: IconName }).icon);

/** A choice as the entries of a menu, with a tick at the chosen one. */
export const choiceItems = <Value extends string>({ value, write }: Property<Value>, options: ChoiceOptions<Value>): MenuAction[] =>
  (Object.keys(options) as Value[]).map((each) => ({ label: textOf(options[each]), checked: each === value, run: () => write(each) }));

/** A drop-down list. */
export function dropDown<Value extends string>(
  label: string,
  property: Property<Value>,
  options: ChoiceOptions<Value>,
  placing: ControlPlacing = {},
): TemplateResult {
  const change = ({ currentTarget }: Event) => {
    property.write((currentTarget as HTMLSelectElement).value as Value);
    leaveControl(currentTarget);
  };
  const { id, disabled = false } = placing;
  return html`<select
    class="qz-select ${widthClass(placing)}"
    id=${id ?? nothing}
    aria-label=${label}
    data-tooltip
    ?disabled=${disabled}
    ${shows(property.value, options)}
    @keydown=${keepListKeys}
    @change=${change}
  ></select>`;
}

/** Escape closes the list, and then leads on to the canvas, as from any control. */
function keepListKeys(event: KeyboardEvent): void {
  const isOpen = CSS.supports('selector(:open)') && (event.currentTarget as Element).matches(':open');
  if (event.key !== 'Escape' || isOpen) keepKeysFromCanvas(event);
}

/** Fills a list once, and then only chooses. */
class Shows extends Directive {
  private options?: object;

  render(_value: string | undefined, _options: ChoiceOptions<string>): unknown {
    return noChange;
  }

  override update(part: ElementPart, [value = '', options]: Parameters<this['render']>): unknown {
    const list = part.element as HTMLSelectElement;
    if (this.options !== options) {
      const rows = Object.entries(options).map(
        ([name, option]) =>
          html`<option value=${name}>${iconOf(option) ? icon(iconOf(option) as IconName) : nothing}${textOf(option)}</option>`,
      );
      render([html`<option value="" hidden>Mixed</option>`, rows], list);
      this.options = options;
    }
    if (list.value !== value) list.value = value;
    return noChange;
  }
}

const shows = directive(Shows);

/** A choice between values as buttons side by side, one for each. */
export function choice<Value extends string>(
  label: string,
  property: Property<Value>,
  options: ChoiceOptions<Value>,
  placing: ControlPlacing = {},
): TemplateResult {
  const button = ([name, option]: [string, unknown]) => {
    const shownIcon = iconOf(option);
    const press = ({ currentTarget }: Event) => {
      property.write(name as Value);
      leaveControl(currentTarget);
    };
    return html`<button
      type="button"
      aria-pressed=${name === property.value}
      aria-label=${shownIcon ? textOf(option) : nothing}
      ?data-tooltip=${shownIcon}
      ?disabled=${placing.disabled ?? false}
      @click=${press}
    >
      ${shownIcon ? icon(shownIcon) : textOf(option)}
    </button>`;
  };
  return html`<div class="qz-seg ${widthClass({ width: 'wide', ...placing })}" role="group" id=${placing.id ?? nothing} aria-label=${label}>
    ${Object.entries(options).map(button)}
  </div>`;
}

/** A small button that does something at once. */
export const toolButton = (label: string, name: IconName, press: (event: MouseEvent) => void): TemplateResult =>
  html`<button type="button" class="qz-tool" aria-label=${label} @click=${press}>${icon(name)}</button>`;

/** A tool button that is as high as a line of text. */
export const smallButton = (label: string, name: IconName, press: (event: MouseEvent) => unknown): TemplateResult =>
  html`<button type="button" class="qz-tool is-small" aria-label=${label} @click=${press}>${icon(name)}</button>`;

/** A button that stays pressed: bold, snap to grid. */
export function toggleButton(
  label: string,
  { value, write }: Property<boolean>,
  name: IconName,
  { id, disabled = false }: ControlPlacing = {},
): TemplateResult {
  // Who presses twice at once means both, also before the first shows.
  let isOn = value;
  const press = ({ currentTarget }: Event) => {
    isOn = !isOn;
    write(isOn);
    // What was refused is drawn as it was.
    requestAnimationFrame(() => (isOn = value));
    leaveControl(currentTarget);
  };
  return html`<button
    type="button"
    class="qz-tool"
    id=${id ?? nothing}
    aria-label=${label}
    aria-pressed=${value ?? 'mixed'}
    ?disabled=${disabled}
    @click=${press}
  >
    ${icon(name)}
  </button>`;
}

/** A switch that is on or off, and acts at once. */
export const switchBox = (label: string, property: Property<boolean>, placing?: ControlPlacing): TemplateResult =>
  tickable('switch', label, property, placing);

/** Part of a choice that a form sends later, or one of several. */
export const checkBox = (label: string, property: Property<boolean>, placing?: ControlPlacing): TemplateResult =>
  tickable('checkbox', label, property, placing);

function tickable(role: string, label: string, { value, write }: Property<boolean>, placing: ControlPlacing = {}): TemplateResult {
  const change = ({ currentTarget }: Event) => {
    write((currentTarget as HTMLInputElement).checked);
    leaveControl(currentTarget);
  };
  return html`<label class="qz-check ${widthClass(placing)}"
    ><input
      type="checkbox"
      role=${role}
      id=${placing.id ?? nothing}
      ?disabled=${placing.disabled ?? false}
      .checked=${live(value ?? false)}
      .indeterminate=${live(value === undefined)}
      @change=${change}
    />${label}</label
  >`;
}
