/*
 * Writes the automation as one sentence whose parts are buttons. The words come from the shared
 * `sentence` function; here each part becomes a slot, and a slot becomes a button that opens or
 * closes the menu of that part. The middle has two forms: `component` when the target is an
 * existing item, `made` otherwise. Which part is open is known by the menu alone, so nothing is
 * stored here.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { contentTypeOf } from '#contract/automations/catalogue.ts';
import { modeOf } from '#contract/automations/modes.ts';
import { missingWatch } from '#contract/automations/saving.ts';
import { sentence } from '#contract/automations/sentence.ts';
import { fromOf, readApp } from '#contract/automations/source.ts';
import { type SentencePart, todosOf } from '#contract/automations/todo.ts';
import type { AutomationBuilder } from '../AutomationBuilder.ts';
import type { MenuPicture } from '../menu/MenuContent.ts';
import type { PartMenu } from '../PartMenu.ts';
import { menuPicture } from './pictures.ts';

/**
 * Looked up by the result of `modeOf`, so each mode that can reach `how` needs its wording here.
 */
const ways = { ai: 'made by AI', copy: 'added as they are', pick: 'filled in by AI', listed: 'made by AI from what you pick' };

/**
 * An empty `text` means that nothing is picked: the button then shows `empty`, gets the `is-empty`
 * look and leaves out its picture.
 */
interface Slot {
  readonly part: SentencePart;
  readonly text: string;
  /** What it asks for while nothing is picked. */
  readonly empty?: string;
  readonly picture?: MenuPicture | undefined;
  readonly isWarning?: boolean;
}

/** The sentence that says what the automation does. Each part opens its menu. */
export function sentenceView({ copy, around, menu }: AutomationBuilder): TemplateResult {
  const { catalogue } = around;
  const todos = todosOf(copy, catalogue);
  const isComponent = copy.in?.mode === 'item';
  return html`<header class="builder-head">
      <h3 class="qz-heading">What happens</h3>
      ${todos.length > 0 ? html`<span class="qz-quiet" role="status">${todos.length === 1 ? 'One part left' : `${todos.length} parts left`}</span>` : nothing}
    </header>
    <p class="builder-sentence">${start(copy, menu)}${isComponent ? component(copy, menu) : made(copy, menu)}${last(copy, menu)}</p>`;
}

type Copy = AutomationBuilder['copy'];

function start(copy: Copy, menu: PartMenu): TemplateResult {
  const { catalogue } = menu.around;
  const { from: source, when: text, read } = sentence(copy, catalogue);
  const { when } = copy;
  const app = readApp(copy, catalogue);
  const from = fromOf(copy);
  // The id may be empty while no app is known; `slot` draws no picture as long as the text is
  // empty.
  const picture: MenuPicture = from?.kind === 'quazel' ? 'quazel' : { app: app?.id ?? '' };
  // The bolt covers app events and also the case where no trigger is picked yet. `as const` keeps
  // the icon names literal, which the type of the slot's picture needs.
  const clock = { icon: when?.kind === 'schedule' ? 'clock' : when?.kind === 'manual' ? 'hand-stop' : 'bolt' } as const;
  const trigger: Slot = {
    part: 'when',
    text,
    empty: 'pick when it runs',
    picture: clock,
    isWarning: missingWatch(copy, catalogue) !== undefined,
  };
  const reading: Slot = { part: 'read', text: read, empty: 'pick what it reads', picture: { icon: 'file-text' } };
  // Without a source the sentence opens with a plus button in place of "From …,". What is read is
  // asked for only once there is both an app and a trigger.
  return html`${from?.kind === 'none' ? html`${added(menu, 'from', 'From an app')} ` : html`From ${slot(menu, { part: 'from', text: source, empty: 'pick an app', picture })}, `}${slot(menu, trigger)}${app && when ? html`, read ${slot(menu, reading)}` : nothing}`;
}

function made(copy: Copy, menu: PartMenu): TemplateResult {
  const { catalogue } = menu.around;
  const { make, place } = sentence(copy, catalogue);
  const type = contentTypeOf(catalogue, copy);
  // Only the `board` mode needs a board id to count as placed. With `{ mode: 'board' }` and no id
  // the text stays empty, so the button asks where it goes.
  const isPlaced = copy.in !== null && (copy.in.mode !== 'board' || copy.in.boardId);
  const goes: Slot = { part: 'in', text: isPlaced ? place : '', empty: 'pick where it goes', picture: { icon: 'layout' } };
  return html`, make ${slot(menu, { part: 'make', text: make, empty: 'pick what it makes', picture: type && { type } })}${how(copy, menu)} ${slot(menu, goes)}`;
}

/** What exists is kept up to date. */
function component({ in: place, ...copy }: Copy, menu: PartMenu): TemplateResult {
  // An item that is picked but has no title is still a picked one, so it reads “the frame” and not
  // the empty wording.
  const what: Slot = {
    part: 'in',
    text: place?.itemId ? `“${place.itemTitle || 'the frame'}”` : '',
    empty: 'pick what',
    picture: { icon: 'frame' },
  };
  const board: Slot = {
    part: 'inboard',
    text: place?.boardId ? `the Quazel board “${place.title ?? ''}”` : '',
    empty: 'a board you pick',
    picture: { icon: 'layout' },
  };
  // Anything but `add` reads as a rewrite, also when `how` is not set. The parameter list took
  // `in` out of the copy, so it is put back for the call to `how`, which takes a whole copy.
  return html`, ${place?.how === 'add' ? 'add what is new to' : 'rewrite'} ${slot(menu, what)}${how({ ...copy, in: place }, menu)} on ${slot(menu, board)}`;
}

/** The part that says how the result is made. There is only one way without an app. */
const how = (copy: Copy, menu: PartMenu): unknown =>
  copy.make.type && readApp(copy, menu.around.catalogue) ? html`, ${slot(menu, { part: 'how', text: ways[modeOf(copy)] })},` : nothing;

/**
 * Both branches supply the full stop: after the follow-up step when there is one, otherwise before
 * the button that adds it.
 */
const last = (copy: Copy, menu: PartMenu): TemplateResult =>
  copy.then
    ? html`, then ${slot(menu, { part: 'then', text: sentence(copy, menu.around.catalogue).then, picture: { app: copy.then.app } })}.`
    : html`. ${added(menu, 'then', 'Then…')}`;

const slot = (menu: PartMenu, { part, text, empty = '', picture, isWarning = false }: Slot): TemplateResult =>
  opener(menu, part, `${text ? '' : 'is-empty'} ${isWarning ? 'is-warning' : ''}`, [
    text && picture ? menuPicture(picture) : nothing,
    text || empty,
  ]);

const added = (menu: PartMenu, part: SentencePart, text: string): TemplateResult =>
  opener(menu, part, 'is-empty is-added', [icon('plus'), text]);

/**
 * A second press on the open part closes its menu. `isOpen` belongs to this draw, so the button
 * relies on a redraw after the menu changes.
 */
function opener(menu: PartMenu, part: SentencePart, look: string, content: unknown): TemplateResult {
  const isOpen = menu.part === part;
  const press = () => (isOpen ? menu.close() : menu.open(part));
  return html`<button class="builder-slot ${look}" data-slot=${part} aria-haspopup="dialog" aria-expanded=${isOpen} @click=${press}>${content}</button>`;
}
