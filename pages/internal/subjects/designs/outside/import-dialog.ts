/*
 * Draws the dialog that brings items of outside tools into a workspace: first the tools, then the
 * set-up form or the listing of the chosen one. The state lives in a `ToolPicker`; the functions
 * here read it, call its methods and are drawn again through the callback it was given. Whether
 * `picker.form` is set decides both the view and what the main button does. Inputs write straight
 * into that form object, which is sent only on Save.
 */
import './outside.css';
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { live } from 'lit/directives/live.js';
import { ref } from 'lit/directives/ref.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { cardImage } from '#common/widgets/card.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { choice, toolButton } from '#common/widgets/fields/choices.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { OutsideItem } from '#contract/records/OutsideItem.ts';
import { takeFocus, typed } from '../fields.ts';
import { ToolPicker } from './ToolPicker.ts';
import { type PickableTool, type Setup, thirdpartyApps } from './tools.ts';

/** Lets the user bring items of outside tools into a workspace. It always begins at the list of tools. */
export async function openThirdpartyListHandler(space: QZ_Atelion): Promise<void> {
  // Undefined while the list of tools shows. It is kept outside `body` so that it outlives a
  // redraw and `footer` sees the same one.
  let picker: ToolPicker | undefined;

  const body = (dialog: Dialog<void>) => {
    // Called without a tool, it returns to the list. Each choice makes a new picker, so ticks,
    // search and an unsaved form do not survive the way back.
    const show = (tool?: PickableTool) => {
      picker = tool && new ToolPicker(tool, space, () => dialog.redraw());
      void picker?.openApp();
      dialog.redraw();
    };
    const tile = (tool: PickableTool) =>
      html`<button @click=${() => show(tool)}>${icon(tool.icon, 'large')}<b>${tool.name}</b><span class="qz-quiet">${tool.offers}</span></button>`;
    if (!picker) return html`<div class="outside-tools">${thirdpartyApps.map(tile)}</div>`;
    return html`<div class="outside">${head(picker, () => show())}${picker.form ? setupForm(picker, picker.form) : listing(picker)}</div>`;
  };
  const footer = (dialog: Dialog<void>) =>
    html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Close</button>${picker && mainButton(picker)}`;
  await openDialog({ title: 'Import from another tool', width: 780, body, footer });
}

function mainButton(picker: ToolPicker): unknown {
  const { form, isBusy, ticked } = picker;
  // In the listing the button comes with the first tick; a form has it from the start.
  if (!form && ticked.size === 0) return nothing;
  const press = () => (form ? picker.addConfigurationData(form) : picker.importSelectedProject());
  return html`<button class="qz-btn is-main is-large" ?disabled=${isBusy} @click=${press}>
    ${isBusy ? html`<i class="qz-spinner"></i>` : nothing}${form ? 'Save' : `Import ${ticked.size}`}
  </button>`;
}

function head(picker: ToolPicker, leave: () => void): TemplateResult {
  const { tool, form, sources, source, type } = picker;
  // A form opened from the listing leads back there. One that the picker opened by itself, for
  // want of a configuration or a valid token, leads back to the tools.
  const back =
    form && picker.returnsToListing
      ? toolButton('Back to projects listing', 'arrow-left', () => picker.closeForm())
      : toolButton('Back to apps listing', 'arrow-left', leave);
  // Only a tool with several types gets tabs: Zeplin has two, Figma and Notion have one each.
  const tabs = Object.entries(tool.types).map(([name, { label }]) => [name, label]);
  // Enter in the search is no wish to import.
  const tools = html`${tabs.length > 1 ? choice<string>('Show', { value: type, write: (type) => picker.list({ type }) }, Object.fromEntries(tabs)) : nothing}
    <select class="qz-select" aria-label=${tool.sourceLabel} ?hidden=${sources.size === 0} @change=${(event: Event) => picker.list({ source: typed(event) })}>
      ${[...sources].map(([id, name]) => html`<option value=${id} .selected=${live(id === source)}>${name}</option>`)}
    </select>
    <span @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && event.preventDefault()}>
      ${searchField('Search', { value: picker.search, write: (text) => picker.searchHandler(text) })}
    </span>
    ${toolButton('Edit configuration', 'settings', () => picker.showForm(true))}`;
  // The form hides these controls, because another source or type would start a new listing behind
  // it and clear the ticks.
  return html`<header class="qz-line">${back}${icon(tool.icon)}<b class="qz-grow">${tool.name}</b>${form || !picker.isSetUp ? nothing : tools}</header>`;
}

function setupForm(picker: ToolPicker, form: Setup): TemplateResult {
  const { tool, problem } = picker;
  // `values` is the form itself for the token and one of its rows otherwise. It is changed in
  // place, and the redraw lets the invalid mark follow the text: a field has it only while a
  // problem shows and the field is blank.
  const field = (values: Record<string, unknown> | Setup, name: string, label: string, takesFocus: boolean) => {
    const value = String(Reflect.get(values, name) ?? '');
    const write = (event: Event) => {
      Reflect.set(values, name, typed(event));
      picker.redraw();
    };
    return html`<label class="qz-label qz-grow">${label}<span class="qz-field is-large">
      <input type=${name === 'token' ? 'password' : 'text'} autocomplete="off" aria-invalid=${Boolean(problem) && !value.trim()}
        .value=${live(value)} ${takesFocus ? ref(takeFocus) : nothing} @input=${write} />
    </span></label>`;
  };
  // The array is replaced but the row objects stay the same. `repeat` uses them as keys, so a
  // removed row takes its own inputs along and the others keep theirs.
  const setRows = (rows: Setup['rows']) => {
    form.rows = rows;
    picker.redraw();
  };
  const { fields = {}, noun } = tool.row ?? {};
  // The first row cannot be removed. Focus goes to a row's last field: in the first row if the
  // tool has no token field, in later ones while the row is still `{}`, as just added. So Notion
  // starts at its first 'Access token', while Figma starts at the token above the rows and 'Add a
  // team' moves on to the new 'Team id'.
  const row = (values: Setup['rows'][number], index: number) => {
    const isFirst = index === 0;
    const takesFocus = (name: string) =>
      name === Object.keys(fields).at(-1) && (isFirst ? !tool.hasToken : Object.keys(values).length === 0);
    return html`<div class="qz-line">
      ${Object.entries(fields).map(([name, label]) => field(values, name, label, takesFocus(name)))}
      ${isFirst ? nothing : toolButton(`Remove this ${noun}`, 'x', () => setRows(form.rows.toSpliced(index, 1)))}
    </div>`;
  };
  const add = html`<div><button class="qz-btn" @click=${() => setRows([...form.rows, {}])}>${icon('plus')}Add a ${noun}</button></div>`;
  // `keyed` makes a new token input for each new form object. `takeFocus` serves an element only
  // once, so a reused input would not be focused again.
  return html`<div class="qz-scroll"><div class="qz-form outside-form">
    <p class="qz-quiet">${tool.help} Tokens stay yours: the other members cannot see or use them.</p>
    ${tool.hasToken ? keyed(form, field(form, 'token', 'Access token', true)) : nothing}${repeat(form.rows, (values) => values, row)}
    ${noun ? add : nothing}${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
  </div></div>`;
}

function listing(picker: ToolPicker): TemplateResult {
  const { tool, problem } = picker;
  const { items: found, hasMore } = picker.shown;
  // `live` compares with the box as it is now. When `toggle` refuses an item that the workspace
  // already has, the browser has checked the box all the same; without `live` the template would
  // see no change and leave it checked.
  const tick = (item: OutsideItem) =>
    html`<input type="checkbox" .checked=${live(picker.ticked.has(item.id))} @change=${() => picker.toggle(item)} />`;
  const tile = (item: OutsideItem) => html`<label class="outside-tile">
    <span class="qz-card-picture">${item.picture ? cardImage(item.picture) : icon(tool.icon, 'large')}</span>
    <span class="qz-check">${tick(item)}<span class="qz-clip">${item.name}</span></span>
  </label>`;
  const tiles = (items: OutsideItem[]) => html`<div class="outside-tiles">${items.map(tile)}</div>`;
  // A group's heading has no box: only its children can be ticked, whereas in a tree a node with
  // children can be ticked too.
  const group = ({ name, children = [] }: OutsideItem) =>
    html`<h3>${name}</h3>${children.length > 0 ? tiles(children) : html`<p class="qz-quiet">Empty</p>`}`;
  const node = (item: OutsideItem): TemplateResult => {
    const label = html`<label class="qz-check">${tick(item)}<span class="qz-clip">${item.name}</span></label>`;
    if (!item.children?.length) return html`<div class="outside-node">${label}</div>`;
    return html`<details class="outside-node" open><summary>${icon('chevron-right')}${label}</summary>${item.children.map(node)}</details>`;
  };
  const none = picker.isBusy
    ? busyLine(`Asking ${tool.name}`)
    : html`<p class="qz-quiet" role="status">${picker.search ? 'Nothing matches.' : 'There are no projects here.'}</p>`;
  // The first item decides between tiles and groups. `options` are what an import sends, so an
  // item without them serves as a heading, and a listing outside a tree must not mix the two.
  const content = found.length === 0 ? none : tool.isTree ? found.map(node) : found[0]?.options ? tiles(found) : found.map(group);
  const scroll = ({ currentTarget }: Event) => {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget as Element;
    // Grows once less than two view heights remain below the visible part. With a view of 600 and
    // a content of 5000, that is from a `scrollTop` above 3200.
    if (hasMore && scrollHeight - scrollTop < 3 * clientHeight) picker.showMore();
  };
  // Content that does not fill the view, such as a tree with its branches closed, sends no scroll
  // event; then this button is the way on.
  const more = html`<p><button class="qz-btn" @click=${() => picker.showMore()}>Show more</button></p>`;
  // With a problem and no items the content is left out, so that a failed request does not also
  // read as an empty listing.
  return html`<div class="qz-scroll" @scroll=${scroll}>
    ${picker.isCut ? html`<p class="qz-quiet">${tool.name} has more than can be listed here: a list ends after 5000 items.</p>` : nothing}
    ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}${problem && found.length === 0 ? nothing : content}
    ${hasMore ? more : nothing}
  </div>`;
}
