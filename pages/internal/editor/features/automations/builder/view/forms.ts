/*
 * Builds the form inside a menu pane: a schedule, a question, a description in words, an action's
 * fields or a choice of space. Fields write each edit into the menu's state with menu.set, which
 * also clears the invalid mark where a field can have one. Submitting calls the menu's matching
 * use method, and the first field then marked invalid gets the focus. The space choice has no
 * submit button and takes effect at once.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { checkBox } from '#common/widgets/controls.ts';
import type { ActionField } from '#contract/automations/catalogue.ts';
import { longest } from '#contract/automations/limits.ts';
import type { Schedule } from '#contract/automations/record.ts';
import { dayNames, firstTime } from '#contract/automations/schedule.ts';
import { readApp } from '#contract/automations/source.ts';
import { userLocale } from '#contract/locale.ts';
import type { MenuContent } from '../menu/MenuContent.ts';
import { spacesOf } from '../menu/place.ts';
import type { PartMenu } from '../PartMenu.ts';
import { inMenu } from './in-menu.ts';
import { valueIn } from './value-in.ts';

/** The fields of a pane, with the button that takes them. */
export function formView(menu: PartMenu, { form }: MenuContent): unknown {
  if (!form) return nothing;
  if (form === 'space') return spaceForm(menu);
  // The entries are functions, so just the chosen form is built. Each gives the fields, the
  // button's label and the work to do on submit.
  const [fields, label, take] = {
    schedule: () => [scheduleForm(menu), 'Use this time', () => menu.useSchedule()] as const,
    ask: () => [askForm(menu), 'Read this', () => menu.useAsked()] as const,
    describe: () => [describeForm(menu), 'Use these words', () => menu.useDescribe()] as const,
    action: () => [actionForm(menu), menu.copy.then ? 'Use this step' : 'Add this step', () => menu.useAction()] as const,
  }[form]();
  // The browser's own checks are off through novalidate, so the menu decides what is invalid. The
  // form is read from the event right away, because currentTarget is null once the event has been
  // dispatched. The search for an invalid field waits a frame, so that the redraw can set the
  // marks first.
  const submit = (event: Event) => {
    event.preventDefault();
    void inMenu(menu, take);
    const { currentTarget } = event;
    inNextFrame(() => (currentTarget as Element).querySelector<HTMLElement>('[aria-invalid="true"]')?.focus());
  };
  return html`<form class="builder-form" novalidate @submit=${submit}>${fields}<button class="qz-btn is-main" ?disabled=${menu.state.isBusy}>${label}</button></form>`;
}

/**
 * The key order here is the order of the choices in the menu, and the type demands a label for
 * each value that "every" can have.
 */
const frequencies: Readonly<Record<Schedule['every'], string>> = {
  hour: 'Every hour',
  day: 'Every day',
  weekday: 'Every weekday',
  days: 'On some days',
  week: 'Every week',
  month: 'Every month',
};

const options = (entries: readonly (readonly [string, string])[], chosen: string) =>
  entries.map(([value, label]) => html`<option value=${value} ?selected=${value === chosen}>${label}</option>`);

/**
 * Hands the chosen value to write as a string, so callers that store numbers convert it
 * themselves.
 */
const select = (label: string, entries: readonly (readonly [string, string])[], chosen: string, write: (value: string) => void) =>
  html`<select class="qz-select" aria-label=${label} @change=${(event: Event) => write(valueIn(event))}>${options(entries, chosen)}</select>`;

function scheduleForm(menu: PartMenu): TemplateResult {
  const { schedule } = menu.state;
  if (!schedule) return html``;
  // These defaults are for display. The set function below spreads the stored schedule and not
  // these values, so a field the user has not touched stays absent from it.
  const { every, time = firstTime, weekday = 0, monthday = 1, days = [] } = schedule;
  const set = (parts: Partial<Schedule>) => menu.set({ schedule: { ...schedule, ...parts }, invalid: '' });
  const app = readApp(menu.copy, menu.around.catalogue);
  // Rounds down to the five-minute steps on offer: a time of 09:47 gives 47 / 5 = 9, then 45. The
  // stored time keeps its 47 until another minute is picked.
  const minute = Math.floor(Number(time.slice(-2)) / 5) * 5;
  const two = (number: number) => String(number).padStart(2, '0');
  // The values are not padded but the labels are, as in "5" and ":05". The chosen minute is
  // compared as String(minute), so padding the values would stop 0 and 5 from matching.
  const minutes = Array.from({ length: 12 }, (_, at) => [String(at * 5), `:${two(at * 5)}`] as const);
  // Stops at 28 because each month has that day; "last" covers the end of longer months.
  const monthdays = [...Array.from({ length: 28 }, (_, at) => [String(at + 1), `Day ${at + 1}`] as const), ['last', 'Last day'] as const];
  // Adds or removes one day on a new array, so the stored one is not changed in place. The default
  // sort compares as text, which is right here because day numbers are single digits.
  const press = (day: number) => set({ days: days.includes(day) ? days.filter((each) => each !== day) : [...days, day].sort() });
  const day = (name: string, index: number) =>
    html`<button type="button" aria-pressed=${days.includes(index)} @click=${() => press(index)}>${name.slice(0, 3)}</button>`;
  // The cast only quiets the type check. For other frequencies the lookup gives undefined, and the
  // template then shows nothing before the clock.
  const when = {
    week: () =>
      select(
        'Day',
        dayNames.map((name, index) => [String(index), name]),
        String(weekday),
        (value) => set({ weekday: Number(value) }),
      ),
    month: () =>
      select('Day of the month', monthdays, String(monthday), (value) => set({ monthday: value === 'last' ? value : Number(value) })),
  }[every as 'week'];
  // An hourly schedule replaces the minutes and keeps the first three characters: 09:00 with 15
  // picked becomes 09:15. The other frequencies use a time input, where clearing the field falls
  // back to the first time.
  const clock =
    every === 'hour'
      ? html`at minute ${select('Minute past the hour', minutes, String(minute), (value) => set({ time: time.slice(0, 3) + two(Number(value)) }))}`
      : html`at <span class="qz-field"><input type="time" lang=${userLocale()} aria-label="Time" required .value=${live(time)} @change=${(event: Event) => set({ time: valueIn(event) || firstTime })} /></span>`;
  return html`<label class="qz-label">How often${select('How often', Object.entries(frequencies), every, (value) => set({ every: value as Schedule['every'] }))}</label>
    ${every === 'days' ? html`<div class="qz-seg" role="group" aria-label="Days" aria-invalid=${menu.state.invalid === 'days'} tabindex="-1">${dayNames.map(day)}</div>` : nothing}
    ${menu.state.invalid === 'days' ? html`<p class="qz-error" role="alert">Pick at least one day.</p>` : nothing}
    <div class="qz-line">${when?.() ?? nothing}${clock}<span class="qz-quiet">${menu.around.timezone}</span></div>
    ${app ? html`<p class="qz-quiet">Each time it reads what is new in ${app.name} since the last run.</p>` : nothing}`;
}

function askForm(menu: PartMenu): TemplateResult {
  const { query, words, invalid } = menu.state;
  const { label = '', placeholder = '', chips = [], isCode = false } = query?.ask ?? {};
  // Serves both typing and the chips, so pressing a chip replaces the whole text and does not add
  // to it.
  const write = (words: string) => menu.set({ words, invalid: '' });
  return html`<label class="qz-label">${label}<span class="qz-field ${isCode ? 'is-code' : ''}"><input maxlength="500" placeholder=${placeholder} aria-invalid=${invalid === 'words'} .value=${live(words)} @input=${(event: Event) => write(valueIn(event))} /></span></label>
    ${chips.length > 0 ? html`<div class="qz-line builder-chips">${chips.map((chip) => html`<button type="button" class="qz-btn" @click=${() => write(chip)}>${chip}</button>`)}</div>` : nothing}`;
}

function describeForm(menu: PartMenu): TemplateResult {
  const { words, invalid, isBusy, error } = menu.state;
  // Without an app the name is an empty string, which keeps "undefined" out of the texts below.
  const { name = '' } = readApp(menu.copy, menu.around.catalogue) ?? {};
  const example = menu.isExact
    ? 'Like: my last 10 emails from Acme about invoices'
    : 'Like: the messages this week in our feedback channel';
  return html`<label class="qz-label">What to read from ${name}<textarea class="qz-field qz-scroll" rows="3" maxlength=${longest.source} placeholder=${example} aria-invalid=${invalid === 'words'} .value=${live(words)} @input=${(event: Event) => menu.set({ words: valueIn(event), invalid: '' })}></textarea></label>
    ${menu.isExact ? html`<p class="qz-quiet">Quazel AI turns your words into a ${name} search once, now. Each run then gets exactly what that search finds, with no AI.</p>` : nothing}
    ${isBusy ? html`<p class="qz-line" role="status"><i class="qz-spinner"></i>Turning it into a ${name} search…</p>` : nothing}
    ${error ? html`<p class="qz-error" role="alert">${error}</p>` : nothing}`;
}

function actionForm(menu: PartMenu): TemplateResult {
  const { step, invalid } = menu.state;
  const app = menu.around.catalogue.apps.find(({ id }) => id === step?.app);
  const action = app?.actions.find(({ id }) => id === step?.action);
  // A saved step can name an app or action that the catalogue does not have. The fields cannot be
  // built then, so a hint takes their place.
  if (!step || !app || !action) return html`<p>This step is no longer there. Go back and pick another one.</p>`;
  const write = (key: string, value: string) => menu.set({ step: { ...step, config: { ...step.config, [key]: value } }, invalid: '' });
  const field = ({ key, label, required, picker, long, placeholder = '' }: ActionField) => {
    const value = String(step.config[key] ?? '');
    // A picked value has a readable name stored beside it: for the key "channel" that is
    // "channelName". Without such a name the stored value itself is shown.
    const shown = String(step.config[`${key}Name`] ?? value);
    const isInvalid = invalid === key;
    const input = (event: Event) => write(key, valueIn(event));
    // A picker wins over the long setting. Its button opens a list through startPick and does not
    // write a value here, while the two text controls write on each input.
    const control = picker
      ? html`<button type="button" class="qz-btn builder-picked" aria-invalid=${isInvalid} @click=${() => menu.startPick(app, picker, 'then', { key, label })}><span class="qz-grow qz-clip">${shown || placeholder || 'Pick one'}</span>${icon('chevron-right')}</button>`
      : long
        ? html`<textarea class="qz-field qz-scroll" rows="2" maxlength="1000" placeholder=${placeholder} aria-invalid=${isInvalid} .value=${live(value)} @input=${input}></textarea>`
        : html`<span class="qz-field"><input maxlength="300" placeholder=${placeholder} aria-invalid=${isInvalid} .value=${live(value)} @input=${input} /></span>`;
    return html`<label class="qz-label"><span>${label}${required ? ' *' : ''}</span>${control}</label>`;
  };
  const auto = { value: step.auto, write: (auto: boolean) => menu.set({ step: { ...step, auto } }) };
  // Raises the first letter and leaves the rest: "send a message" becomes "Send a message without
  // asking me first".
  const label = `${action.label.charAt(0).toUpperCase()}${action.label.slice(1)} without asking me first`;
  return html`${action.fields.map(field)}
    ${action.public ? html`${checkBox(label, auto)}<p class="qz-quiet">Otherwise each one waits, and you send it with one tap.</p>` : nothing}`;
}

function spaceForm(menu: PartMenu): unknown {
  const spaces = spacesOf(menu);
  const { space } = menu.state;
  // One space leaves nothing to choose between. A space that is already set still shows the
  // select, so that the user can go back to all of them.
  if (spaces.length < 2 && !space) return nothing;
  // Puts the chosen space right after "All spaces" even if the list does not have it, and the Set
  // drops the repeat. With B chosen from A and B, the order is All spaces, B, A.
  const entries = ['', ...new Set([...(space ? [space] : []), ...spaces])].map((name) => [name, name || 'All spaces'] as const);
  // Another space can change the rows below, so the highlight goes back to the first one.
  return html`<label class="qz-line builder-space">Only in ${select('Only in', entries, space, (space) => menu.set({ space, marked: 0 }))}</label>`;
}
