/*
 * Shows which field of an app item goes into which part of what is placed. The saved mapping is a
 * record from a part's key, or a new table's column name, to a value: a field path, "=" with a
 * fixed text, or "*" for the AI. The options loaded for the place decide between fixed slots and
 * columns that the user names. Edits run through setMapping or renameColumn and hand the resulting
 * copy to builder.change.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import {
  type ItemField,
  mappedKeys,
  mappingOf,
  type PlaceOptions,
  type PlaceSlot,
  placeTodo,
  renameColumn,
  setMapping,
  waitsForList,
} from '#contract/automations/mapping.ts';
import { modeOf } from '#contract/automations/modes.ts';
import { readApp } from '#contract/automations/source.ts';
import type { AutomationBuilder } from '../AutomationBuilder.ts';
import { pieceOf } from '../menu/how.ts';
import { valueIn } from './value-in.ts';

/** The mapping of an app item's fields to the parts of what is placed. */
export function mappingView(builder: AutomationBuilder): TemplateResult {
  const { copy, around, placeOptions, menu } = builder;
  // The options are undefined until they have loaded, and then no rows are drawn; the
  // introduction, the hints and the loading line still are.
  const { value: options, isLoading, error } = placeOptions ?? {};
  const { item = 'item', items = 'items' } = readApp(copy, around.catalogue) ?? {};
  const { source } = copy.make;
  const todo = placeTodo(copy, around.catalogue, options);
  // Strictly false, so options that have not arrived yet give a warning and not the red message.
  const isBad = options?.ok === false;
  // The retry comes first so that following the builder's choices again can ask for the lists
  // anew; the redraw then shows the new state.
  const again = () => {
    around.lists.retry();
    builder.follow();
    around.redraw();
  };
  return html`<section class="builder-section builder-mapping" aria-label="What goes where">
    <h4 class="qz-heading">What goes where</h4>
    <p class="qz-quiet">${introduction(builder, options, item)}</p>
    ${source ? html`<p class="qz-quiet">From your words: “${source}”. Change them under read.</p>` : nothing}
    ${waitsForList(copy, around.catalogue) ? html`<p class="qz-line">First say which ${items} it adds.<button class="qz-btn" @click=${() => menu.open('read')}>Pick it</button></p>` : nothing}
    ${todo ? html`<p class="qz-message ${isBad ? 'is-danger' : 'is-warning'}" role="status">${icon('alert-circle')}${todo}</p>` : nothing}
    ${isLoading ? html`<p class="qz-line" role="status"><i class="qz-spinner"></i>Getting what the app has…</p>` : nothing}
    ${error ? html`<p class="qz-message is-danger" role="alert"><span class="qz-grow">${error}</span><button class="qz-btn" @click=${again}>Try again</button></p>` : nothing}
    ${options?.ok ? (options.columns ? columnRows(builder, options) : slotRows(builder, options)) : nothing}
  </section>`;
}

function introduction({ copy, around }: AutomationBuilder, options: PlaceOptions | undefined, item: string): string {
  // Before the options arrive, the mode of the automation decides which text to show.
  const aiFills = options?.aiFills ?? modeOf(copy) === 'pick';
  if (options?.columns)
    return `Each ${item} becomes a row of a new table. ${aiFills ? 'Name its columns and Quazel AI fills them in.' : 'Pick what goes in each column.'}`;
  if (aiFills) return `Quazel AI reads each ${item} and fills these in. Anything it can't find stays empty.`;
  return `Each ${item} becomes one ${pieceOf(copy, around.catalogue)}. Pick what goes in each part.`;
}

const arrow = icon('arrow-right');
const byAI = html`<span class="qz-quiet qz-line">${icon('sparkles')}AI fills this</span>`;
/**
 * With undefined as the chosen path no field is marked as selected, which the "add a column"
 * select relies on.
 */
const choices = (fields: readonly ItemField[], chosen: string | undefined) =>
  fields.map(({ path, label }) => html`<option value=${path} ?selected=${path === chosen}>${label}</option>`);

function slotRows(builder: AutomationBuilder, { slots = [], fields = [], aiFills }: PlaceOptions): unknown {
  const { copy, status } = builder;
  const mapping = mappingOf(copy);
  const row = ({ key, label, required, type = '', choices: fixed = [] }: PlaceSlot) => {
    const value = mapping[key];
    // A required part without a value is open, unless the AI fills in the whole place. The red
    // mark below also needs the status to point at this very key, so one part at a time is marked
    // invalid.
    const isOpen = required && !value && !aiFills;
    const isInvalid = status.at?.at === 'place' && status.at.key === key && isOpen;
    const set = (event: Event) => builder.change(setMapping(copy, key, valueIn(event)));
    // Collects the fixed texts on offer plus the saved one, without its "=". With "To do" on offer
    // and "=Done" saved, the list is To do, Done. Without this the select could not show the saved
    // text.
    const same = [...new Set([...fixed, ...(value?.startsWith('=') ? [value.slice(1)] : [])])];
    const own = choices(fields, value);
    // The blank choice passes an empty value to setMapping. The AI choice is listed just while it
    // is the saved value, so it cannot be picked again after a change to something else.
    const control = html`<select class="qz-select" aria-label="What goes in ${label.toLowerCase()}" data-place=${key} aria-invalid=${isInvalid} @change=${set}>
      <option value="" ?selected=${!value}>${required ? 'Pick a field' : 'Leave empty'}</option>
      ${value === '*' ? html`<option value="*" selected>AI fills this</option>` : nothing}
      ${same.length > 0 ? html`<optgroup label="Same every time">${same.map((text) => html`<option value=${`=${text}`} ?selected=${value === `=${text}`}>${text}</option>`)}</optgroup><optgroup label="From the app">${own}</optgroup>` : own}
    </select>`;
    return html`<li><span><b>${label}${required ? ' *' : ''}</b><small class=${isOpen ? 'qz-error' : 'qz-quiet'}>${isOpen ? 'Needs a field' : type}</small></span>${arrow}${aiFills ? byAI : control}</li>`;
  };
  return html`<ul>${slots.map(row)}</ul>`;
}

/** The user names the columns of a new table. */
function columnRows(builder: AutomationBuilder, { fields = [], aiFills }: PlaceOptions): unknown {
  const { copy, status } = builder;
  const mapping = mappingOf(copy);
  const row = (name: string) => {
    const value = mapping[name];
    // The rename may not go through, so the result is read from builder.copy, which is newer than
    // the copy taken at render. If the old name is still a key, the input gets that name back;
    // otherwise it keeps what was typed.
    const rename = (event: Event) => {
      builder.change(renameColumn(copy, name, valueIn(event)));
      (event.currentTarget as HTMLInputElement).value = mappingOf(builder.copy)[name] === undefined ? valueIn(event) : name.trim();
    };
    const set = (event: Event) => builder.change(setMapping(copy, name, valueIn(event)));
    // One column can be left to the AI even when the table as a whole is not, and it then has no
    // select.
    const isByAI = aiFills || value === '*';
    return html`<li>
      <span class="qz-field"><input aria-label="Column name" maxlength="40" .value=${name.trim()} @change=${rename} /></span>${arrow}
      ${isByAI ? byAI : html`<select class="qz-select" aria-label="What goes in ${name.trim()}" @change=${set}>${choices(fields, value)}</select>`}
      ${toolButton(`Remove the ${name.trim()} column`, 'x', () => builder.change(setMapping(copy, name, '')))}
    </li>`;
  };
  // Passes over an empty name and one that is taken, since names are the keys of the mapping and a
  // repeat would overwrite the existing column. Looking at own keys keeps built-in names such as
  // "constructor" usable.
  const add = (name: string, value: string) => name && !Object.hasOwn(mapping, name) && builder.change(setMapping(copy, name, value));
  // Enter adds a column for the AI to fill, and preventDefault keeps the key from doing anything
  // else. The input is emptied even if the name was not accepted.
  const type = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    const field = event.currentTarget as HTMLInputElement;
    add(field.value.trim(), '*');
    field.value = '';
  };
  // A field that already fills a column is not offered again.
  const left = fields.filter(({ path }) => !Object.values(mapping).includes(path));
  // The field is looked up before the select is set back to its blank entry, as the reset wipes
  // the choice. The blank entry then reads as the prompt for the next column.
  const pick = (event: Event) => {
    const field = left.find(({ path }) => path === valueIn(event));
    (event.currentTarget as HTMLSelectElement).value = '';
    if (field) add(freeName(field.label.trim(), mapping), field.path);
  };
  // Just a table with no columns at all is marked here, on the control that adds the first one.
  const isInvalid = status.at?.at === 'place' && Object.keys(mapping).length === 0;
  const adding = aiFills
    ? html`<span class="qz-field"><input data-place="" aria-label="Add a column" maxlength="40" aria-invalid=${isInvalid} placeholder="Add a column, like Amount, then press Enter" @keydown=${type} /></span>`
    : left.length > 0
      ? html`<select class="qz-select" data-place="" aria-label="Add a column" aria-invalid=${isInvalid} .value=${live('')} @change=${pick}><option value="">+ Add a column</option>${choices(left, undefined)}</select>`
      : nothing;
  return html`<ul>${mappedKeys(copy).map(row)}</ul>${adding}`;
}

/**
 * Counts up from 2 until the name is free: with Amount and Amount 2 taken, the result is Amount 3.
 */
function freeName(label: string, mapping: Readonly<Record<string, string>>): string {
  let name = label;
  for (let number = 2; Object.hasOwn(mapping, name); number++) name = `${label} ${number}`;
  return name;
}
