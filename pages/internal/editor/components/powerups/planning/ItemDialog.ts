/*
 * Draws a dialog for one item of a power-up and sends each change straight to the ItemSource that
 * the power-up supplies. The dialog holds only the id and looks the item up on every drawing; if
 * find() gives nothing, it closes. show() opens it or turns an open one to another item, and while
 * it is open it is among the followers, whose renderNow() draws it and an open picker again.
 * Fields, tags and the side bar all end in update(), whose result comes back through the next
 * drawing.
 */
import './item-dialog.css';
import { html, nothing, render } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import type { CoverType, PlannedItem } from '../../../../../../contract/powerups/planning.ts';
import { type IconName, icon } from '../../../../common/icons.ts';
import { getCoverMediaUrl, hasCover } from '../../../../common/powerups/covers.ts';
import { formatDay } from '../../../../common/powerups/days.ts';
import { assigneeAvatar, cover, dueTag, priorityTag } from '../../../../common/powerups/item-parts.ts';
import { parseMarkdown } from '../../../../common/powerups/markdown.ts';
import { keyName } from '../../../../common/utils/key-name.ts';
import { openDatePicker } from '../../../../common/widgets/date-picker.ts';
import { type Dialog, openDialog } from '../../../../common/widgets/dialog.ts';
import { edits, settled } from '../../../../common/widgets/edit.ts';
import { openMenu } from '../../../../common/widgets/menu.ts';
import { closePopovers, openPopover } from '../../../../common/widgets/popover.ts';
import { confirm } from '../../../../common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { type Drawn, type Follower, followers } from '../../../model/render-queue.ts';
import { projectFolders, projectMembers } from '../base/host-fields.ts';
import { itemComments } from './item-comments.ts';
import { labelPicker, memberPicker, priorityItems } from './item-pickers.ts';

/** An item as it is stored now. */
export interface Shown<Item> {
  readonly item: Item;
  /** The name of what it lies in. */
  readonly place?: string;
  readonly hasPrev: boolean;
  readonly hasNext: boolean;
}

/**
 * The names serve as the labels of the buttons and as the keys for their icons, values and what
 * they open, so a new one needs an entry in each place that the types demand.
 */
export type Action = 'Priority' | 'Members' | 'Due date' | 'Labels' | 'Cover';

/** What a power-up says of its items, each by its id. */
export interface ItemSource<Item extends PlannedItem> {
  readonly powerUp: Drawn & {
    readonly kindIcon: IconName;
    readonly isReadonly: boolean;
    viewCovers(itemId: string, url: string, name?: string): void;
  };
  /** In lower case: "card". */
  readonly noun: string;
  /** Those of the side bar, where the items do not have all. */
  readonly actions?: readonly Action[];
  /** Nothing once it is gone, which ends the dialog. */
  find(id: string): Shown<Item> | undefined;
  /** With only the fields that the user has changed. */
  update(id: string, fields: Partial<PlannedItem>): void;
  remove(id: string): void;
  /** Leads to `show` with the one before or after it. */
  step(id: string, dir: -1 | 1): void;
  /**
   * Called after the dialog has closed, so the source must not count on it being open.
   */
  pickCover(id: string, type: CoverType): void;
  removeCover(id: string): void;
  /** Controls of the kind's own, above the description. */
  fields?(item: Item): unknown;
}

/**
 * Text and value are the same here, so the title passes through unchanged in both directions.
 */
const plain = { toText: String, toValue: String };

/** Shows and edits one card, task or event. It keeps no copy: what co-editors change shows at once, beside what the user types. */
export class ItemDialog<Item extends PlannedItem> implements Follower {
  private id = '';
  /**
   * Set by the first drawing of the body, and so still undefined for a moment after show() has
   * begun.
   */
  private dialog: Dialog<void> | undefined;
  private isOpen = false;
  /** While the description is written, what it was before. */
  private firstDescription: string | undefined;
  private isPlaying = false;
  /**
   * Draws the content of the picker opened last again, or closes the popovers once the item is
   * gone.
   */
  private picker: (() => void) | undefined;

  constructor(private readonly source: ItemSource<Item>) {}

  /**
   * The view is looked up on each reading; without an editor controller only the power-up is
   * followed.
   */
  get followed(): readonly Drawn[] {
    const view = qz_main.editorController?.view;
    return view ? [this.source.powerUp, view] : [this.source.powerUp];
  }

  /** Opens, or goes on to this item. */
  async show(id: string): Promise<void> {
    // The id changes before anything is drawn. Writing a description and playing a cover belong to
    // the item before, so both end here.
    Object.assign(this, { id, firstDescription: undefined, isPlaying: false });
    // This call is done after one drawing; the promise of the call that opened the dialog lasts
    // until it closes.
    if (this.isOpen) return this.renderNow();
    this.isOpen = true;
    // Followed from before the opening until the closing, which is when the promise of openDialog
    // resolves. A follower left in the set would still be drawn afterwards.
    followers.add(this);
    const title = this.source.noun.replace(/^./, (first) => first.toUpperCase());
    await openDialog({ title, width: 720, closesOutside: true, body: (dialog) => this.body(dialog) });
    followers.delete(this);
    Object.assign(this, { isOpen: false, dialog: undefined });
  }

  close(): void {
    this.dialog?.close();
  }

  renderNow(): void {
    // An item can vanish while it is shown, for example when a co-editor deletes it. The redraw
    // after that is harmless to the body, which draws nothing without an item.
    if (!this.source.find(this.id)) this.close();
    this.dialog?.redraw();
    this.picker?.();
  }

  private get item(): Item | undefined {
    return this.source.find(this.id)?.item;
  }

  /**
   * Goes to the item shown at the moment of the call, which can differ from the one shown when a
   * control was drawn. Where that matters, the id of the drawn item is used instead, as for title
   * and description.
   */
  private readonly update = (fields: Partial<PlannedItem>): void => this.source.update(this.id, fields);

  private body(dialog: Dialog<void>): unknown {
    this.dialog = dialog;
    const shown = this.source.find(this.id);
    if (!shown) return nothing;
    const { item, place, hasPrev, hasNext } = shown;
    const { powerUp, noun } = this.source;
    const { isReadonly } = powerUp;
    // The button is marked as disabled but not switched off, so it keeps the focus when the last
    // item is reached and the arrow keys still arrive here. The click therefore has to check
    // isPossible itself.
    const step = (label: string, name: IconName, dir: -1 | 1, isPossible: boolean) =>
      html`<button class="qz-tool" aria-label="${label} ${noun}" aria-disabled=${!isPossible} @click=${() => isPossible && this.source.step(this.id, dir)}>${icon(name)}</button>`;
    const assignees = qz_main.FILEMODE ? [] : (item.assignees ?? []);
    // Keyed by the id of the item below: after a step, the next item gets new elements instead of
    // an input with the state of the one before.
    const content = html`${this.cover(item)}
      <header>${this.title(item)}${place ? html`<p class="qz-line qz-quiet">${icon(powerUp.kindIcon)}<span>in <b>${place}</b></span></p>` : nothing}</header>
      ${this.tags(item)}
      ${assignees.length > 0 ? html`<div class="qz-avatars">${assignees.map((each) => assigneeAvatar(each, projectMembers()))}</div>` : nothing}
      ${this.source.fields?.(item)}
      <section><h3 class="qz-heading">Description</h3>${this.description(item)}</section>
      ${itemComments(item.comments ?? [], isReadonly ? undefined : (comments) => this.update({ comments }))}`;
    return html`<div class="item-dialog" tabindex="-1" autofocus @keydown=${this.press}>
      <div class="item-main">${keyed(item.id, content)}</div>
      ${isReadonly ? nothing : this.sidebar(item)}
      <nav>${step('Previous', 'chevron-left', -1, hasPrev)}${step('Next', 'chevron-right', 1, hasNext)}</nav>
    </div>`;
  }

  private cover(item: Item): unknown {
    const folders = projectFolders();
    const play = () => {
      this.isPlaying = true;
      this.renderNow();
    };
    const picture = cover(folders, item, { isPlaying: this.isPlaying, play });
    // Only an image with a stored file can be viewed large; other covers are returned as they are,
    // with their own way to play.
    if (item.coverType !== 'image' || !item.coverFileID) return picture;
    const url = getCoverMediaUrl(folders, item.coverFileID);
    return html`<button class="item-view" aria-label="View cover" @click=${() => this.source.powerUp.viewCovers(item.id, url, item.title)}>${picture}</button>`;
  }

  private title({ id, title }: Item): unknown {
    if (this.source.powerUp.isReadonly) return html`<h3 class="item-title">${title || 'Untitled'}</h3>`;
    // Holds the id of the item that was drawn. If a title typed for one item is written only after
    // a step to the next, it still goes to the first. Spaces around it are removed on writing, not
    // while typing.
    const property = { value: title ?? '', write: (title: string) => this.source.update(id, { title: title.trim() }) };
    return html`<input class="item-title" aria-label="Title" placeholder="Heading" .value=${settled(property, plain)} @focus=${edits(property, plain)} />`;
  }

  private tags({ dueDate, priority }: Item): unknown {
    if (!dueDate && !priority) return nothing;
    // A tag without content passes through as it is, so no empty button appears when only one of
    // the two is set.
    const tag = (content: unknown, action: Action) =>
      content === nothing || this.source.powerUp.isReadonly
        ? content
        : html`<button class="item-tag" @click=${(event: Event) => this.open(action, event)}>${content}</button>`;
    return html`<div class="qz-line">${tag(dueTag(dueDate), 'Due date')}${tag(priorityTag(priority), 'Priority')}</div>`;
  }

  private description({ id, description }: Item): unknown {
    const { isReadonly } = this.source.powerUp;
    const { firstDescription: first } = this;
    // The field is bound to the text from before the writing, not to the current one. That value
    // stays the same on each redraw, so lit leaves the field alone and a change by a co-editor
    // does not replace what is being typed.
    if (first !== undefined && !isReadonly) {
      const leave = ({ currentTarget }: Event) => {
        const { value } = currentTarget as HTMLTextAreaElement;
        // Compared with the text at the start: whoever only looked and left writes nothing, and so
        // does not overwrite what a co-editor has stored meanwhile.
        if (value !== first) this.source.update(id, { description: value });
        this.firstDescription = undefined;
        this.dialog?.redraw();
      };
      const press = (event: KeyboardEvent) => {
        if (event.key !== 'Escape' && keyName(event) !== 'Ctrl+Enter') return;
        event.preventDefault();
        // Moving the focus to the dialog blurs the field, and leave() then stores the text. Escape
        // thus keeps what was written, just as Ctrl+Enter does.
        (event.currentTarget as HTMLElement).closest<HTMLElement>('.item-dialog')?.focus();
      };
      return html`<textarea class="qz-field qz-scroll" aria-label="Description" .value=${first} @blur=${leave} @keydown=${press}></textarea>`;
    }
    const start = (event: Event) => {
      // Serves clicks and keys alike. A link in the text keeps its own click, and of the keys only
      // Enter begins the writing.
      if (isReadonly || (event.target as Element).closest('a') || (event instanceof KeyboardEvent && event.key !== 'Enter')) return;
      event.preventDefault();
      // Taken now, because currentTarget is empty once the event is over and the redraw replaces
      // the description by the field. The section around them stays, and the next frame finds the
      // field in it.
      const section = (event.currentTarget as HTMLElement).parentElement;
      this.firstDescription = description ?? '';
      this.dialog?.redraw();
      requestAnimationFrame(() => section?.querySelector('textarea')?.focus());
    };
    const prompt = html`<span class="is-empty">${isReadonly ? 'No description' : 'Add a more detailed description...'}</span>`;
    return html`<div class="item-description" tabindex=${isReadonly ? nothing : 0} @click=${start} @keydown=${start}>${description ? unsafeHTML(parseMarkdown(description)) : prompt}</div>`;
  }

  private sidebar(item: Item): unknown {
    const { noun, actions = ['Priority', 'Members', 'Due date', 'Labels', 'Cover'] } = this.source;
    const icons = { Priority: 'flag', Members: 'users', 'Due date': 'clock', Labels: 'tag', Cover: 'photo' } as const;
    // Actions without an entry show no value. An item without labels gives an empty text, since
    // lit would print a count of 0.
    const values: Partial<Record<Action, unknown>> = {
      'Due date': formatDay(item.dueDate, 'MMM dd, yy'),
      Labels: item.labels?.length || '',
    };
    const button = (action: Action) =>
      html`<button class="qz-btn" aria-label=${action} aria-haspopup="true" @click=${(event: Event) => this.open(action, event)}>
        ${icon(icons[action])}${action}<small class="qz-quiet">${values[action]}</small>
      </button>`;
    // Deletes the item that the question was asked about, even if another one is shown by the time
    // it is answered.
    const remove = async () => {
      if (await confirm(`Are you sure you want to delete this ${noun}?`, { danger: true })) this.source.remove(item.id);
    };
    // In FILEMODE there are no members to choose, so that button is left out even if the source
    // names it.
    return html`<aside>
      ${actions.filter((action) => action !== 'Members' || !qz_main.FILEMODE).map(button)}
      <button class="qz-btn is-plain item-delete" @click=${remove}>${icon('trash')}Delete ${noun}</button>
    </aside>`;
  }

  private open(action: Action, { currentTarget }: Event): void {
    const anchor = currentTarget as HTMLElement;
    // Looked up again at the click, because the item may have gone since the button was drawn.
    const { item, source, update } = this;
    if (!item) return;
    // Closes the dialog first and then hands over to the source, with the id kept from before the
    // closing.
    const pick = (type: CoverType) => () => {
      this.close();
      source.pickCover(item.id, type);
    };
    // The record makes the compiler ask for an entry for each action. A due date that is cleared
    // arrives as an empty day and is stored as null.
    const opening: Record<Action, () => void> = {
      Priority: () =>
        openMenu(
          anchor,
          priorityItems(item.priority, (priority) => update({ priority })),
        ),
      // The list is built from the item as it is at each drawing, not from the one at the click.
      // If a co-editor adds a member while the picker is open, the next choice starts from a list
      // that has them.
      Members: () =>
        this.openPicker(anchor, action, (now) => memberPicker(now.assignees ?? [], projectMembers(), (assignees) => update({ assignees }))),
      'Due date': () =>
        openDatePicker(anchor, { value: formatDay(item.dueDate, 'yyyy-MM-dd'), write: (day) => update({ dueDate: day || null }) }),
      Labels: () => this.openPicker(anchor, action, (now) => labelPicker(now.labels ?? [], (labels) => update({ labels }))),
      Cover: () =>
        openMenu(anchor, [
          { label: 'Image', icon: 'photo', run: pick('image') },
          !qz_main.FILEMODE && { label: 'Video', icon: 'video', run: pick('video') },
          hasCover(item) && { label: 'Remove cover', icon: 'photo-off', run: () => source.removeCover(item.id) },
        ]),
    };
    opening[action]();
  }

  /** It stays open for several choices, and follows the item. */
  private openPicker(anchor: HTMLElement, ariaLabel: string, draw: (item: Item) => unknown): void {
    const element = Object.assign(document.createElement('div'), { className: 'qz-popover', role: 'dialog', ariaLabel });
    // Each call renders into the same element, so the popover stays where it is while its choices
    // change.
    this.picker = () => (this.item ? render(draw(this.item), element) : closePopovers());
    this.picker();
    openPopover(anchor, element);
  }

  /** The keys of the canvas rest while a dialog is open. */
  private readonly press = (event: KeyboardEvent): void => {
    const { powerUp } = this.source;
    const name = keyName(event);
    // In a field the arrows and undo belong to the text, so only saving is handled there.
    // Elsewhere the arrows step without a look at hasPrev or hasNext, so the source is also asked
    // at either end.
    const isInText = (event.target as Element).matches(':read-write');
    if (name === 'Ctrl+s' && !powerUp.isReadonly) void qz_main.editorController?.saveProject();
    else if (isInText) return;
    else if (name === 'ArrowLeft' || name === 'ArrowRight') this.source.step(this.id, name === 'ArrowLeft' ? -1 : 1);
    else if (name === 'Ctrl+z') QZ_ChangeManager.execUndo();
    else if (name === 'Ctrl+y' || name === 'Ctrl+Shift+z') QZ_ChangeManager.execRedo();
    else return;
    // Reached only by keys handled above; for the others the browser keeps its own behaviour.
    event.preventDefault();
  };
}
