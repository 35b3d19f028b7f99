import { html, nothing, render } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type IconName, icon } from '#common/icons.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { keyName } from '#common/utils/key-name.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { openDatePicker } from '#common/widgets/fields/date-picker.ts';
import { edits, settled } from '#common/widgets/fields/edit.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { closePopovers, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { CoverType, PlannedItem } from '#contract/powerups/planning.ts';
import type { Redrawable } from '#editor/model/render-queue.ts';
import { hasMembers, projectFolders, projectMembers } from '../base/project.ts';
import { parseMarkdown } from '../markdown.ts';
import { getCoverMediaUrl, hasCover } from './covers.ts';
import { formatDay } from './days.ts';
import { type CommentStyle, itemComments, type Talk } from './item-comments.ts';
import { assigneeAvatar, drawCover, dueTag, priorityTag } from './item-parts.ts';
import { labelPicker, priorityItems } from './item-pickers.ts';
import { LiveDialog } from './LiveDialog.ts';
import { openMemberPicker } from './member-picker.ts';

/** An item as it is stored now. */
export interface ShownItem<Item> {
  readonly item: Item;
  /** The name of what it lies in. */
  readonly place?: string;
  readonly hasPrev: boolean;
  readonly hasNext: boolean;
}

export type ItemAction = 'Priority' | 'Members' | 'Dates' | 'Labels' | 'Cover';

const coverMenu = {
  image: { label: 'Image', icon: 'photo' },
  video: { label: 'Video', icon: 'video' },
  audio: { label: 'Sound', icon: 'music' },
} as const satisfies Readonly<Record<CoverType, { readonly label: string; readonly icon: IconName }>>;

/** A day of an item, like 2027-03-14; empty for none. */
export interface ItemDate {
  readonly label: string;
  /** Words before the day in its tag. */
  readonly prefix?: string;
  readonly day: string;
  /** What the side bar shows without a day. */
  readonly none?: string;
  readonly write: (day: string) => void;
}

/** What a power-up says of its items, each by its id. */
export interface ItemSource<Item extends PlannedItem> {
  readonly powerUp: Redrawable & {
    readonly kindIcon: IconName;
    readonly isReadonly: boolean;
    viewCovers(itemId: string, url: string, name?: string): void;
  };
  /** The name in lower case: "card". */
  readonly noun: string;
  /** The actions of the side bar, if the items do not have all. */
  readonly actions?: readonly ItemAction[];
  /** What a cover can be; without it a picture or a video. */
  readonly covers?: readonly CoverType[];
  /** What stands in an empty title and description, and what one without a title is called. */
  readonly prompts?: { readonly title: string; readonly description: string; readonly untitled?: string };
  /** False where the items have none. */
  readonly comments?: CommentStyle | false | undefined;
  /** The conversation about an item, if comments are more than a field of it. */
  talk?(id: string): Talk;
  /** The dates of an item; where this is missing, it has its due date. */
  dates?(item: Item): ItemDate[];
  /** Nothing once it is gone, which ends the dialog. */
  find(id: string): ShownItem<Item> | undefined;
  /** Changes the fields that the user has written, and no others. */
  update(id: string, fields: Partial<PlannedItem>): void;
  /** Deletes an item; where this is missing, nobody can here. */
  readonly remove?: ((id: string) => void) | undefined;
  /** Leads to `show` with the one before or after it. */
  step(id: string, dir: -1 | 1): void;
  pickCover?(id: string, type: CoverType): void;
  removeCover?(id: string): void;
  /** Controls of the kind's own, above the description. */
  fields?(item: Item): unknown;
  /** Controls of the kind's own above the title, and in the side bar. */
  marks?(item: Item): unknown;
  side?(item: Item): unknown;
  /** What stands in the place of the side bar, if something does. */
  panel?(item: Item): unknown;
  /** A picture in the place of a cover, where the item has one of another sort. */
  picture?(item: Item): unknown;
  /** The item still has the name that it was made with: what the user types takes its place. */
  readonly isUnnamed?: boolean;
  /** What the dialog is called otherwise, and its buttons. */
  readonly opening?: { readonly title?: string; readonly footer?: () => unknown };
}

const plain = { toText: String, toValue: String, isWords: true };

/** Shows and edits one card, task or event. It keeps no copy: what co-editors change shows at once, beside what the user types. */
export class ItemDialog<Item extends PlannedItem> extends LiveDialog {
  private id = '';
  /** The description before the user began to write. */
  private firstDescription: string | undefined;
  private isPlaying = false;
  private picker: (() => void) | undefined;

  constructor(private readonly source: ItemSource<Item>) {
    super(source.powerUp, source.noun);
  }

  /** Opens, or goes on to this item. */
  show(id: string): Promise<void> {
    this.id = id;
    this.firstDescription = undefined;
    this.isPlaying = false;
    return this.open({ width: 720, ...this.source.opening });
  }

  override renderNow(): void {
    super.renderNow();
    this.picker?.();
  }

  protected get isGone(): boolean {
    return !this.item;
  }

  protected step(dir: -1 | 1): void {
    this.source.step(this.id, dir);
  }

  /** The item does not exist yet: buttons of its own say what becomes of it. */
  private get isNew(): boolean {
    return this.source.opening?.footer !== undefined;
  }

  private get startsInTitle(): boolean {
    return this.isNew || this.source.isUnnamed === true;
  }

  private get item(): Item | undefined {
    return this.source.find(this.id)?.item;
  }

  private readonly update = (fields: Partial<PlannedItem>): void => this.source.update(this.id, fields);

  protected body(): unknown {
    const shown = this.source.find(this.id);
    if (!shown) return nothing;
    const { item, place } = shown;
    const { powerUp, comments: style } = this.source;
    const { isReadonly } = powerUp;
    const isNew = this.isNew;
    const assignees = hasMembers() ? (item.assignees ?? []) : [];
    const talk = this.source.talk?.(item.id) ?? this.talkOf(item);
    const content = html`${this.source.picture ? this.source.picture(item) : this.cover(item)}
      <header>${this.source.marks?.(item)}${this.title(item)}${place ? html`<p class="qz-line qz-quiet">${icon(powerUp.kindIcon)}<span>in <b dir="auto">${place}</b></span></p>` : nothing}</header>
      ${this.tags(item)}
      ${assignees.length > 0 ? html`<div class="qz-avatars">${assignees.map((each) => assigneeAvatar(each, projectMembers()))}</div>` : nothing}
      ${this.source.fields?.(item)}
      <section><h3 class="qz-heading">Description</h3>${this.description(item)}</section>
      ${style === false ? nothing : itemComments(item.comments ?? [], isReadonly ? undefined : talk, style)}`;
    return html`<div class="item-dialog" tabindex="-1" ?autofocus=${!this.startsInTitle} @keydown=${this.press}>
      <div class="item-main" data-about=${item.id}>${keyed(item.id, content)}</div>
      ${isReadonly ? nothing : (this.source.panel?.(item) ?? this.sidebar(item))}
      ${isNew ? nothing : this.steps(shown)}
    </div>`;
  }

  private talkOf({ comments = [] }: Item): Talk {
    return {
      add: (comment) => this.update({ comments: [...comments, comment] }),
      remove: (comment) => this.update({ comments: comments.filter((other) => other !== comment) }),
    };
  }

  private cover(item: Item): unknown {
    const folders = projectFolders();
    const play = () => {
      // The pressed button goes, and the next key would write in the title.
      document.querySelector<HTMLElement>('.item-dialog')?.focus();
      this.isPlaying = true;
      this.renderNow();
    };
    const picture = drawCover(folders, item, { isPlaying: this.isPlaying, play });
    if (item.coverType !== 'image' || !item.coverFileID) return picture;
    const url = getCoverMediaUrl(folders, item.coverFileID);
    return html`<button class="item-view" aria-label="View cover" @click=${() => this.source.powerUp.viewCovers(item.id, url, item.title)}>${picture}</button>`;
  }

  private title({ id, title }: Item): unknown {
    if (this.source.powerUp.isReadonly)
      return html`<h3 class="item-title" dir="auto">${title || (this.source.prompts?.untitled ?? 'Untitled')}</h3>`;
    const property = {
      value: title ?? '',
      write: (title: string) => this.source.update(id, { title: title.trim() }),
      stored: () => this.source.find(id)?.item.title ?? '',
    };
    const edit = edits(property, plain);
    const start = (event: Event) => {
      edit(event);
      if (this.source.isUnnamed) (event.currentTarget as HTMLInputElement).select();
    };
    return html`<input class="item-title" dir="auto" aria-label="Title" ?autofocus=${this.startsInTitle} placeholder=${this.source.prompts?.title ?? 'Heading'} .value=${settled(property, plain)} @focus=${start} />`;
  }

  private dates(item: Item): ItemDate[] {
    const write = (day: string) => this.update({ dueDate: day || null });
    return this.source.dates?.(item) ?? [{ label: 'Due date', day: formatDay(item.dueDate, 'yyyy-MM-dd'), write }];
  }

  private tags(item: Item): unknown {
    const tag = (content: unknown, open: (event: Event) => void) =>
      this.source.powerUp.isReadonly ? content : html`<button class="item-tag" @click=${open}>${content}</button>`;
    const tags = this.dates(item).flatMap((date) => (date.day ? [tag(dueTag(date.day, date.prefix), pickDate(date))] : []));
    if (item.priority) tags.push(tag(priorityTag(item.priority), (event) => this.choose('Priority', event)));
    return tags.length > 0 ? html`<div class="qz-line">${tags}</div>` : nothing;
  }

  private description({ id, description }: Item): unknown {
    const { isReadonly } = this.source.powerUp;
    const { firstDescription: first } = this;
    if (first !== undefined && !isReadonly) {
      const follow = ({ currentTarget }: Event) => {
        const field = currentTarget as HTMLTextAreaElement;
        const left = new AbortController();
        let stored = first;
        const store = () => {
          const { value } = field;
          const present = this.source.find(id)?.item.description ?? '';
          if (value !== stored) this.source.update(id, { description: mergePlainWords(stored, value, present) });
          stored = value;
        };
        const leave = () => {
          left.abort();
          store();
          this.firstDescription = undefined;
          this.dialog?.redraw();
        };
        joinUnfinished({ store }, left.signal);
        field.addEventListener('blur', leave, { once: true });
      };
      const press = (event: KeyboardEvent) => {
        if (event.key !== 'Escape' && keyName(event) !== 'Ctrl+Enter') return;
        event.preventDefault();
        (event.currentTarget as HTMLElement).closest<HTMLElement>('.item-dialog')?.focus();
      };
      return html`<textarea class="qz-field qz-scroll" aria-label="Description" .value=${first} @focus=${follow} @keydown=${press}></textarea>`;
    }
    const start = (event: Event) => {
      if (isReadonly || (event.target as Element).closest('a') || (event instanceof KeyboardEvent && event.key !== 'Enter')) return;
      event.preventDefault();
      const section = (event.currentTarget as HTMLElement).parentElement;
      this.firstDescription = description ?? '';
      this.dialog?.redraw();
      inNextFrame(() => section?.querySelector('textarea')?.focus());
    };
    const prompt = html`<span class="is-empty">${isReadonly ? 'No description' : (this.source.prompts?.description ?? 'Add a more detailed description...')}</span>`;
    return html`<div class="item-description" tabindex=${isReadonly ? nothing : 0} @click=${start} @keydown=${start}>${description ? unsafeHTML(parseMarkdown(description)) : prompt}</div>`;
  }

  private sidebar(item: Item): unknown {
    const { noun, actions = ['Priority', 'Members', 'Dates', 'Labels', 'Cover'] } = this.source;
    const icons = { Priority: 'flag', Members: 'users', Labels: 'tag', Cover: 'photo' } as const;
    const entry = (label: string, name: IconName, value: unknown, open: (event: Event) => void) =>
      html`<button class="qz-btn" aria-label=${label} aria-haspopup="true" @click=${open}>${icon(name)}${label}<small class="qz-quiet">${value}</small></button>`;
    const button = (action: ItemAction) =>
      action === 'Dates'
        ? this.dates(item).map((date) => entry(date.label, 'clock', formatDay(date.day, 'MMM dd, yy') || date.none, pickDate(date)))
        : entry(action, icons[action], (action === 'Labels' && item.labels?.length) || '', (event) => this.choose(action, event));
    const remove = async () => {
      if (await confirm(`Are you sure you want to delete this ${noun}?`, { danger: true })) this.source.remove?.(item.id);
    };
    return html`<aside>
      ${actions.filter((action) => action !== 'Members' || hasMembers()).map(button)}${this.source.side?.(item)}
      ${this.source.remove ? html`<button class="qz-btn is-plain item-delete" @click=${remove}>${icon('trash')}Delete ${noun}</button>` : nothing}
    </aside>`;
  }

  private choose(action: Exclude<ItemAction, 'Dates'>, { currentTarget }: Event): void {
    const anchor = currentTarget as HTMLElement;
    const { item, source, update } = this;
    if (!item) return;
    const pick = (type: CoverType) => () => {
      this.close();
      source.pickCover?.(item.id, type);
    };
    const opening: Record<typeof action, () => void> = {
      Priority: () =>
        openMenu(
          anchor,
          priorityItems(item.priority, (priority) => update({ priority })),
        ),
      Members: () => {
        const assignees = () => this.item && (this.item.assignees ?? []);
        this.picker = openMemberPicker(anchor, { members: projectMembers(), assignees, write: (assignees) => update({ assignees }) });
      },
      Labels: () => this.openPicker(anchor, action, (now) => labelPicker(now.labels ?? [], (labels) => update({ labels }))),
      Cover: () =>
        openMenu(anchor, [
          ...(source.covers ?? (['image', 'video'] as const)).map(
            (type) => (type !== 'video' || !qz_main.FILEMODE) && { ...coverMenu[type], run: pick(type) },
          ),
          hasCover(item) && { label: 'Remove cover', icon: 'photo-off', run: () => source.removeCover?.(item.id) },
        ]),
    };
    opening[action]();
  }

  /** Opens a choice that stays open for several picks, and follows the item. */
  private openPicker(anchor: HTMLElement, ariaLabel: string, draw: (item: Item) => unknown): void {
    const element = popoverElement(ariaLabel);
    this.picker = () => (this.item ? render(draw(this.item), element) : closePopovers());
    this.picker();
    openPopover(anchor, element);
  }
}

const pickDate =
  ({ day, write }: ItemDate) =>
  ({ currentTarget }: Event) =>
    openDatePicker(currentTarget as HTMLElement, { value: day, write });
