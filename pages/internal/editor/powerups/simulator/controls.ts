/*
 * Draws a control for each parameter of a model and turns what the user does with it into calls on
 * a `Turning`, which holds the values. `drawControl` asks for the current value, puts it into
 * words with `controlText`, and hands both in a `Drawn` to the function that matches the control's
 * name. Sliders and dials report each move live and commit when they are let go; the other kinds
 * make both calls in succession through `set`. Nothing is remembered here between draws.
 */
import { html, nothing, svg, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { keepKeysFromCanvas } from '#common/widgets/canvas-focus.ts';
import { choosesWhole } from '#common/widgets/fields/choose-whole.ts';
import { insertAsTyped } from '#common/widgets/fields/edit.ts';
import { numberWithUnit } from '#common/widgets/fields/number-box.ts';
import { clamp } from '#contract/clamp.ts';
import { userLocale } from '#contract/locale.ts';
import { type ControlName, controls, type InputOption, type Parameter } from '#contract/powerups/simulator/model.ts';
import { numberOf } from '#contract/powerups/simulator/runs.ts';
import { formatValue } from './values.ts';

/** The owner of the controls, which knows their values and hears of each change. */
export interface Turning {
  valueFor(id: string): number;
  rangeOf(parameter: Parameter): Range;
  /** Called while a control moves. */
  onLiveChange(id: string, value: number): void;
  /** When it is let go. */
  onCommit(id: string, value: number): void;
}

/**
 * With ordinary finite limits, `range` gives a `max` above `min`, a `step` above zero and a
 * `value` within the limits. Any other source must keep to this, since `steppedValue` divides by
 * `step` and the dial by `max - min`.
 */
export interface Range {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly value: number;
}

/** The range of a control, where the parameter does not say all of it. */
export function range(parameter: Parameter): Range {
  const value = numberOf(parameter.value);
  // Without limits, a value of 50 gives 0 to 100 in steps of 1. A value of -5 gives a `min` of -5,
  // and `most` becomes -10, so the line for `max` makes it -4.
  const min = typeof parameter.min === 'number' ? parameter.min : Math.min(0, value);
  // Twice zero would leave no room to move, so zero gets a range up to 1.
  const most = typeof parameter.max === 'number' ? parameter.max : value === 0 ? 1 : 2 * value;
  const max = most > min ? most : min + 1;
  // A step of zero or less is passed over for a hundredth of the span, which keeps later divisions
  // by it sound.
  const step = typeof parameter.step === 'number' && parameter.step > 0 ? parameter.step : (max - min) / 100;
  return { min, max, step, value: clamp(value, min, max) };
}

/** The value one step up or down, on the grid that begins at `min`. */
export function steppedValue({ min, max, step }: Range, from: number, by: -1 | 1): number {
  // Clamping `from` first lets a value beyond the limits step from the nearest limit: with 0 to 10
  // by 1, 50 goes down to 9. The result then settles on the grid: with `min` 0 and step 5, 7 goes
  // up to 12 and lands on 10, or down to 2 and lands on 0.
  const next = clamp(clamp(from, min, max) + by * step, min, max);
  // 0.1 + 0.2 is no number to show.
  return Number((min + step * Math.round((next - min) / step)).toPrecision(12));
}

/** One control for each parameter, under the headings of their groups. */
export function drawControls(parameters: readonly Parameter[], turning: Turning): TemplateResult | typeof nothing {
  if (parameters.length === 0) return nothing;
  // Parameters without a group share the empty name and get no heading. The set below keeps the
  // order of first appearance, so groups A, B, A are drawn as one A with both its parameters, then
  // B.
  const groupOf = ({ group }: Parameter) => (typeof group === 'string' ? group : '');
  return html`<div class="sim-controls" role="group" aria-label="Parameters" @keydown=${keepForControl}>
    ${Array.from(new Set(parameters.map(groupOf)), (name) => [
      name ? html`<h3>${name}</h3>` : nothing,
      parameters.filter((each) => groupOf(each) === name).map((each) => drawControl(each, turning)),
    ])}
  </div>`;
}

/** Keeps a key for the control, and from the component. Escape leaves both. */
export const keepForControl = (event: KeyboardEvent): void => {
  if (event.key !== 'Escape') keepKeysFromCanvas(event);
};

/**
 * An unknown or absent name becomes a slider, so that the lookup in `drawControl` finds a function
 * for every parameter.
 */
export const controlOf = ({ control }: Parameter): ControlName =>
  controls.includes(control as ControlName) ? (control as ControlName) : 'slider';

/** What a control says of its value. */
export function controlText(parameter: Parameter, value: number): string {
  const name = controlOf(parameter);
  // The same threshold decides the tick in `toggle`; change both together, or the words and the
  // switch will disagree.
  if (name === 'toggle') return value >= 0.5 ? 'On' : 'Off';
  const isChoice = name === 'select' || name === 'segmented';
  // Options carry their values as text, so they are compared as numbers. A value that matches no
  // option is shown as a formatted number.
  const chosen = isChoice ? optionsOf(parameter).find((option) => numberOf(option.value) === value) : undefined;
  return chosen?.label ?? formatValue(value, parameter.format || 'number');
}

function drawControl(parameter: Parameter, turning: Turning): TemplateResult {
  const { id } = parameter;
  const name = controlOf(parameter);
  const label = parameter.label || id;
  const value = turning.valueFor(id);
  // For controls that have no state between two values: the live change is told first, then the
  // commit.
  const set = (next: number) => {
    turning.onLiveChange(id, next);
    turning.onCommit(id, next);
  };
  const shown = controlText(parameter, value);
  const inner = { slider, knob: slider, number, select, stepper, segmented, toggle }[name]({
    parameter,
    label,
    value,
    shown,
    set,
    turning,
  });
  // The number box already shows its value, so it alone gets no output beside its label.
  return html`<div class="sim-control is-${name}" data-param=${id}>
    <div class="sim-control-head"><span class="qz-clip">${label}</span>${name === 'number' ? nothing : html`<output>${shown}</output>`}</div>
    ${inner}
  </div>`;
}

/**
 * What each drawing function picks from. `value` and `shown` are those of this draw and can be out
 * of date by the time a handler runs; `turning` can be asked again.
 */
interface Drawn {
  readonly parameter: Parameter;
  readonly label: string;
  readonly value: number;
  readonly shown: string;
  readonly set: (value: number) => void;
  readonly turning: Turning;
}

/** A dial is the same, drawn round. */
function slider({ parameter, label, value, shown, turning }: Drawn): TemplateResult {
  const { id } = parameter;
  const { min, max, step } = turning.rangeOf(parameter);
  // The browser clears `currentTarget` once an event has been handled. That is why `letGo` takes
  // it out of the event before its timeout, and reads only the number later.
  const read = (event: Event) => (event.currentTarget as HTMLInputElement).valueAsNumber;
  // One that has come back to where it began tells of no change.
  const letGo = ({ currentTarget }: Event) =>
    void setTimeout(() => turning.onCommit(id, (currentTarget as HTMLInputElement).valueAsNumber));
  // Limits and step stand before `.value` because they are set in this order, and a range input
  // forces its value into the limits it has at that moment: 500 would become 100 before a `max` of
  // 1000 arrived. `live` compares with what the input really holds, which dragging changes without
  // a draw. Change, blur and pointerup can each commit the same number, so `onCommit` must bear
  // repeats.
  const input = html`<input
    class="qz-range"
    type="range"
    aria-label=${label}
    aria-valuetext=${shown}
    min=${min}
    max=${max}
    step=${step}
    .value=${live(String(clamp(value, min, max)))}
    @input=${(event: Event) => turning.onLiveChange(id, read(event))}
    @change=${(event: Event) => turning.onCommit(id, read(event))}
    @blur=${(event: Event) => turning.onCommit(id, read(event))}
    @pointerup=${letGo}
  />`;
  // The drawing is only a picture, hidden from screen readers; the range input beside it remains
  // the control. With 10 to 30, a value of 15 gives the fraction 0.25.
  return parameter.control === 'knob'
    ? html`<span class="sim-knob">${dial((clamp(value, min, max) - min) / (max - min))}${input}</span>`
    : input;
}

/** Three quarters of a turn. */
function dial(fraction: number): TemplateResult {
  const arc = 'M13 35a16 16 0 1 1 22 0';
  // `pathLength` makes the whole arc count as 1, so the fraction is itself the length of the dash,
  // and the gap of 2 keeps a second dash from appearing. The hand turns about the centre of the
  // arc, from -137 to 137 degrees: 0.25 gives -68.5, and 0.5 points straight up.
  return svg`<svg viewBox="0 0 48 40" aria-hidden="true">
    <path class="sim-knob-track" d=${arc} /><path class="sim-knob-fill" d=${arc} pathLength="1" stroke-dasharray="${fraction} 2" ?hidden=${fraction === 0} />
    <path class="sim-knob-hand" d="M24 19v-6" transform="rotate(${-137 + 274 * fraction} 24 23.4)" />
  </svg>`;
}

function number({ parameter, label, value, set }: Drawn): TemplateResult {
  // These are the parameter's own limits, not those of `rangeOf`, so a limit it does not state
  // leaves the box open on that side.
  const { min, max, step } = parameter;
  const write = ({ currentTarget }: Event) => {
    const box = currentTarget as HTMLInputElement;
    // An empty box counts as 0, unless the browser reports input that it could not read.
    const text = box.value;
    // What is no number looks empty from here, too.
    const typed = text || box.validity.badInput ? numberWithUnit(text, '') : 0;
    // With limits 0 and 10, typing 12 writes and sets 10. Where no number can be read, the former
    // value returns to the box and nothing is reported.
    const next =
      typed === undefined ? value : clamp(typed, typeof min === 'number' ? min : -Infinity, typeof max === 'number' ? max : Infinity);
    // The box is written by hand because its `.value` binding has no `live`: if 10 was drawn last
    // and 12 is cut back to 10, the next draw sees no difference and would leave 12 standing.
    box.type = 'number';
    box.value = String(next);
    if (typed !== undefined) set(next);
  };
  const own = (limit: unknown) => (typeof limit === 'number' ? limit : nothing);
  return html`<span class="qz-field"><input type="number" lang=${userLocale()} aria-label=${label} min=${own(min)} max=${own(max)} step=${typeof step === 'number' ? step : 'any'}
    .value=${String(value)} @focus=${choosesWhole} @beforeinput=${insertAsTyped} @change=${write} /></span>`;
}

/**
 * Options may be bare values or objects: 5 gives value and label "5", while `{ value: 1, label:
 * 'Low' }` gives "1" and "Low". Anything but an array gives no options.
 */
export const optionsOf = ({ options }: Parameter): { value: string; label: string }[] =>
  (Array.isArray(options) ? options : []).map((option: InputOption) => {
    const { value, label } = typeof option === 'object' && option !== null ? option : { value: option, label: undefined };
    return { value: String(value), label: String(label ?? value) };
  });

function select({ parameter, label, value, set }: Drawn): TemplateResult {
  const write = ({ currentTarget }: Event) => set(numberOf((currentTarget as HTMLSelectElement).value));
  // Picking an option changes the element without a draw, so `live` checks the real state of each
  // option.
  return html`<select class="qz-select" aria-label=${label} @change=${write}>
    ${optionsOf(parameter).map((option) => html`<option value=${option.value} .selected=${live(numberOf(option.value) === value)}>${option.label}</option>`)}
  </select>`;
}

function segmented({ parameter, label, value, set }: Drawn): TemplateResult {
  const press = (text: string) => () => set(numberOf(text));
  return html`<div class="qz-seg" role="group" aria-label=${label}>
    ${optionsOf(parameter).map((option) => {
      const isOn = numberOf(option.value) === value;
      return html`<button class=${isOn ? 'sim-segment-on' : ''} aria-pressed=${isOn} @click=${press(option.value)}>${option.label}</button>`;
    })}
  </div>`;
}

function stepper({ parameter, label, shown, set, turning }: Drawn): TemplateResult {
  // The value is asked for at the press, not taken from the last draw, so a second press before a
  // redraw starts from what the owner holds by then.
  const step = (by: -1 | 1) => set(steppedValue(turning.rangeOf(parameter), turning.valueFor(parameter.id), by));
  const button = (by: -1 | 1) =>
    html`<button class="qz-tool" aria-label="${by < 0 ? 'Less' : 'More'}: ${label}" @click=${() => step(by)}>${icon(by < 0 ? 'minus' : 'plus')}</button>`;
  return html`<div class="sim-stepper">${button(-1)}<span>${shown}</span>${button(1)}</div>`;
}

function toggle({ label, value, set }: Drawn): TemplateResult {
  // Writes only 0 or 1, although any value from 0.5 up is shown as on.
  const write = ({ currentTarget }: Event) => set(Number((currentTarget as HTMLInputElement).checked));
  return html`<label class="qz-check"><input type="checkbox" role="switch" aria-label=${label} .checked=${live(value >= 0.5)} @change=${write} /></label>`;
}
