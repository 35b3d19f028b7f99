/*
 * Draws the foldable section of the builder that holds the name, the filter, the settings of an
 * app event and the monthly cap. The fold state lives on the builder, so these functions keep
 * nothing between draws and read the builder afresh. Edits go back as new objects through
 * `builder.change` or `builder.changeMake`; the copy is not mutated here. The values of event
 * settings sit in `when.config` under the key of their field.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { numberBox } from '#common/widgets/fields/number-box.ts';
import type { SettingField } from '#contract/automations/calls.ts';
import { highestMonthlyCap, longest } from '#contract/automations/limits.ts';
import { footFacts } from '#contract/automations/remarks.ts';
import { readsSomething } from '#contract/automations/source.ts';
import type { AutomationBuilder } from '../AutomationBuilder.ts';
import { proposedName } from './names.ts';
import { menuPicture } from './pictures.ts';
import { valueIn } from './value-in.ts';

/** The options that most users leave as they are, with their facts in one line. */
export function moreOptions(builder: AutomationBuilder): TemplateResult {
  const { copy, around, isMoreOpen, isNew } = builder;
  const isFiltered = readsSomething(copy);
  const facts = footFacts(copy, around.catalogue, around).join(' · ');
  // The flag has to change before the redraw, since the redraw reads it to decide whether the
  // fields are drawn.
  const toggle = () => {
    builder.isMoreOpen = !isMoreOpen;
    around.redraw();
  };
  // The name is asked for here only while the automation is new, and the filter only when the
  // automation reads something. The cap is there whenever the section is open.
  return html`<section class="builder-section">
    <button class="builder-fold" aria-expanded=${isMoreOpen} @click=${toggle}>${icon('chevron-right')}<b>More options${isFiltered ? ' and filter data' : ''}</b><span class="qz-quiet">${facts}</span></button>
    ${isMoreOpen ? html`<div class="builder-more">${isNew ? nameField(builder) : nothing}${isFiltered ? filterField(builder) : nothing}${settings(builder)}${capField(builder)}</div>` : nothing}
  </section>`;
}

/**
 * `live` compares with what the input holds now, not with what was drawn last, so a redraw during
 * typing leaves matching text alone. An empty name stays empty in the copy; the proposed one is
 * only a placeholder.
 */
const nameField = (builder: AutomationBuilder): TemplateResult =>
  html`<label class="qz-label">Name<span class="qz-field"><input maxlength=${longest.name} placeholder=${proposedName(builder)} .value=${live(builder.copy.name)} @input=${(event: Event) => builder.change({ ...builder.copy, name: valueIn(event) })} /></span></label>`;

const filterField = (builder: AutomationBuilder): TemplateResult =>
  html`<label class="qz-label"><span>Filter data <span class="qz-quiet">(optional)</span></span><span class="qz-field"><input id="builderFilter" maxlength=${longest.filter} placeholder="Like pricing, or bugs customers reported" .value=${live(builder.copy.make.filter)} @input=${(event: Event) => builder.changeMake({ filter: valueIn(event) })} /></span><small class="qz-quiet">Only what's about this topic goes on the board. Leave it empty to use everything. If nothing matches, that run makes no board.</small></label>`;

function capField(builder: AutomationBuilder): TemplateResult {
  const { copy } = builder;
  // The number box edits this pair of value and writer, in whole numbers from 1 to
  // `highestMonthlyCap`.
  const cap = { value: copy.monthlyCap, write: (monthlyCap: number) => builder.change({ ...copy, monthlyCap }) };
  const label = 'Runs per month, at most';
  return html`<div class="qz-label">${label}${numberBox(label, cap, { min: 1, max: highestMonthlyCap, decimals: 0, icon: null })}</div>`;
}

/** The settings of the app's event. */
function settings(builder: AutomationBuilder): unknown {
  const { settings, copy } = builder;
  if (settings.length === 0 || copy.when?.kind !== 'app') return nothing;
  return html`<fieldset class="builder-settings"><legend class="qz-line">${menuPicture({ app: copy.when.app })}<b>What starts it</b></legend>${settings.map((field) => setting(builder, field))}</fieldset>`;
}

function setting(builder: AutomationBuilder, field: SettingField): TemplateResult {
  const { when } = builder.copy;
  const { key, label, type, required = false, options = [], help, defaultValue } = field;
  const config = when?.kind === 'app' ? (when.config ?? {}) : {};
  const value = config[key];
  // An empty string removes the key, while `false` and an empty list are stored. With `{ a: 'x',
  // b: 'y' }`, writing '' for `b` leaves `{ a: 'x' }`; writing `false` gives `{ a: 'x', b: false
  // }`.
  const write = (next: string | boolean | string[]) => {
    if (when?.kind !== 'app') return;
    const { [key]: _, ...others } = when.config ?? {};
    builder.change({ ...builder.copy, when: { ...when, config: next === '' ? others : { ...others, [key]: next } } });
  };
  const note = help ? html`<small class="qz-quiet">${help}</small>` : nothing;
  const name = `${label}${required ? ' *' : ''}`;
  const isChecked = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).checked;
  // `??` lets a stored `false` win over a default of `true`, so a box that the user has cleared
  // stays clear.
  if (type === 'checkbox')
    return html`<div><label class="qz-check"><input type="checkbox" .checked=${live(Boolean(value ?? defaultValue))} @change=${(event: Event) => write(isChecked(event))} />${label}</label>${note}</div>`;
  if (type === 'list' && options.length > 0) {
    const chosen = Array.isArray(value) ? value : [];
    // The list is rebuilt from the options, so it keeps their order and drops stored values that
    // are no longer offered. With options a, b, c and `['c']` chosen, ticking a writes `['a',
    // 'c']`.
    const choose = (option: string, isOn: boolean) =>
      write(options.map(({ value }) => value).filter((each) => (each === option ? isOn : chosen.includes(each))));
    const boxes = options.map(
      ({ value, label, help }) =>
        html`<label class="qz-check"><input type="checkbox" .checked=${live(chosen.includes(value))} @change=${(event: Event) => choose(value, isChecked(event))} /><span>${label}${help ? html`<small class="qz-quiet">${help}</small>` : nothing}</span></label>`,
    );
    return html`<div role="group" aria-label=${label}><b>${name}</b>${boxes}${note}</div>`;
  }
  // A required select shows its default as the picked option. A text or number field has it as the
  // placeholder instead.
  const usual = required && options.length > 0 ? (defaultValue ?? '') : '';
  // A stored list is shown by its first entry, and an empty list counts as no value.
  const shown = String((Array.isArray(value) ? value[0] : value) ?? usual);
  const change = (event: Event) => {
    const text = valueIn(event);
    // A list that has options returned above, so this is a list typed as text: "abc" is stored as
    // `['abc']`. Cleared text stays an empty string, which makes `write` remove the key.
    write(type === 'list' && text ? [text] : text);
  };
  const control =
    options.length > 0
      ? html`<select class="qz-select" @change=${change}><option value="" ?selected=${!shown} ?hidden=${required}>${required ? 'Pick one' : 'Any'}</option>${options.map(({ value, label }) => html`<option value=${value} ?selected=${value === shown}>${label}</option>`)}</select>`
      : html`<span class="qz-field"><input type=${type === 'number' ? 'number' : 'text'} placeholder=${String(defaultValue ?? '')} .value=${live(shown)} @change=${change} /></span>`;
  return html`<label class="qz-label">${name}${control}${note}</label>`;
}
