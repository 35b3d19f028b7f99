/*
 * Feeds the item dialog for one list of the storyboard, either characters or named scenes, and
 * turns what the user does there into changes. Before each showing, begin sets up the state: an
 * existing entry is read from the storyboard each time it is needed, while a new one lives in a
 * draft. Edits pass through one private writer, which sends them to the storyboard or puts them
 * into the draft. The draft reaches the storyboard only when the user presses Add in the footer
 * and it has a name.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { alert } from '#common/widgets/questions.ts';
import { neighbours, type PlannedItem } from '#contract/powerups/planning.ts';
import { type EntryList, entryNouns, type StoryboardEntry, storyboardEntries } from '#contract/powerups/storyboard.ts';
import { renderSoon } from '#editor/model/render-queue.ts';
import { ItemDialog, type ItemSource, type ShownItem } from '../planning/ItemDialog.ts';
import { talkOf } from './frame-source.ts';
import type { OpenedDialogs } from './OpenedDialogs.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

interface EntryItem extends PlannedItem {
  image?: string;
}

/**
 * Both are false when left out, and they hold for one showing only, as begin sets them again each
 * time.
 */
export interface EntryOpening {
  /** The entry was opened from the settings, and still needs a name. */
  readonly needsName?: boolean;
  /** The entry was only just added, as "Character 3". */
  readonly isUnnamed?: boolean;
}

/** What the dialog on a character or a named scene shows and does. */
export class EntrySource implements ItemSource<EntryItem> {
  readonly noun: string;
  readonly dialog: ItemDialog<EntryItem>;
  readonly actions = [];
  readonly prompts: { readonly title: string; readonly description: string; readonly untitled: string };
  /** A new one, which the storyboard holds only from the moment that it has a name. */
  private draft: StoryboardEntry | undefined;
  /** The settings keep no entry without a name. */
  private needsName = false;
  isUnnamed = false;

  constructor(
    readonly powerUp: QZ_StoryBoard_ID,
    private readonly list: EntryList,
    private readonly dialogs: OpenedDialogs,
  ) {
    // The list is already set here, as parameter properties are assigned before the body runs. The
    // dialog comes last because it is handed this source, which should have its noun and prompts
    // by then.
    this.noun = entryNouns[list];
    const name = list === 'characters' ? 'Character Name' : 'Scene Title';
    this.prompts = { title: name, description: 'Add a more detailed description...', untitled: `Unnamed ${this.label}` };
    this.dialog = new ItemDialog(this);
  }

  /** Prepares the next dialog. Answers the id to show: without one, that of a new entry. */
  begin(id: string | undefined, { needsName = false, isUnnamed = false }: EntryOpening = {}): string {
    // Must run before the dialog shows the id that it answers. An earlier draft is replaced or
    // dropped here and not on closing, so a draft survives while the dialog gives way to the
    // library.
    this.needsName = needsName;
    this.isUnnamed = isUnnamed;
    this.draft = id ? undefined : { id: 'draft', name: '', description: '', image: '' };
    return id ?? 'draft';
  }

  get opening() {
    // A new character from the settings gets "Add Character" and the footer, an existing one just
    // "Edit Character". Without needsName there is no title of its own.
    const title = `${this.draft ? 'Add' : 'Edit'} ${this.label}`;
    return { ...(this.needsName && { title }), ...(this.draft && { footer: () => this.footer() }) };
  }

  find(id: string): ShownItem<EntryItem> | undefined {
    const { draft, powerUp, entries } = this;
    // A draft has no neighbours to step to, and it is not shown where the storyboard is off the
    // canvas or may not be changed.
    if (draft) return powerUp.isOnCanvas && !powerUp.isReadonly ? { item: itemOf(draft), hasPrev: false, hasNext: false } : undefined;
    const index = entries.findIndex((entry) => entry.id === id);
    // An id that was deleted gives index -1, thus no entry, and the answer is undefined.
    const entry = powerUp.isOnCanvas ? entries[index] : undefined;
    return entry && { item: itemOf(entry), ...neighbours(entries, index) };
  }

  update(id: string, { title, description }: Partial<PlannedItem>): void {
    // Any title from the user counts as naming, even an empty one. Where a name is needed, an
    // empty title is not written and the old name stays; a draft may be empty until it is added.
    if (title !== undefined) this.isUnnamed = false;
    if (title === '' && this.needsName && !this.draft) this.askForName();
    else this.write(id, { ...(title !== undefined && { name: title }), ...(description !== undefined && { description }) });
  }

  get remove() {
    // A draft is in no list yet, so there is nothing to delete.
    return this.draft ? undefined : (id: string) => void this.powerUp.change('deleteentry', { list: this.list, id });
  }

  step(id: string, dir: -1 | 1): void {
    const next = this.entries[this.entries.findIndex((entry) => entry.id === id) + dir];
    // At either end there is no next entry and nothing happens. needsName has to be handed on,
    // since begin would otherwise reset it to false.
    if (next && !this.draft) void this.dialogs.showEntry(this.list, next.id, { needsName: this.needsName });
  }

  talk(id: string) {
    return talkOf(this.powerUp, this.list, id);
  }

  get comments() {
    return this.draft ? (false as const) : undefined;
  }

  setPicture(id: string, image: string): void {
    // An empty string takes the picture away, as itemOf leaves out an empty image.
    this.write(id, { image });
  }

  marks({ id }: EntryItem): unknown {
    return this.draft
      ? nothing
      : html`<div class="qz-line frame-marks"><b class="qz-tag">#${this.entries.findIndex((entry) => entry.id === id) + 1}</b></div>`;
  }

  picture({ id, image }: EntryItem): unknown {
    if (!image) return nothing;
    const address = shownAddress(image);
    const view = () => this.powerUp.viewEntries(this.list, id);
    return html`<button class="item-view" aria-label="View picture" @click=${view}><div class="item-cover"><img src=${address} alt="" /></div></button>`;
  }

  side({ id, image }: EntryItem): unknown {
    // The menu is put together at the press, and the entry for removing is there only with a
    // picture.
    const open = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: 'Choose a picture', icon: 'photo', run: () => void this.dialogs.pickEntryPicture(this.list, id) },
        Boolean(image) && { label: 'Remove picture', icon: 'photo-off', run: () => this.setPicture(id, '') },
      ]);
    // A drawn picture is sent to the storyboard under the id of the entry, which a draft does not
    // have yet.
    const drawing = this.draft ? nothing : this.dialogs.drawingButton(this.kind, id);
    return html`<button class="qz-btn" aria-haspopup="menu" @click=${open}>${icon('photo')}Picture</button>${drawing}`;
  }

  panel({ id }: EntryItem): unknown {
    return this.dialogs.drawing.panel(this.kind, id);
  }

  private get kind() {
    return entryNouns[this.list];
  }

  private get label(): string {
    return this.list === 'characters' ? 'Character' : 'Scene';
  }

  private get entries(): readonly StoryboardEntry[] {
    const { document } = this.powerUp;
    return document ? storyboardEntries(document, this.list) : [];
  }

  private write(id: string, entry: Partial<StoryboardEntry>): void {
    // Without a draft the change goes to the storyboard. A draft is altered in place, which
    // nothing else would notice, so it asks for a redraw itself.
    if (!this.draft) return void this.powerUp.change('updateentry', { list: this.list, id, entry });
    Object.assign(this.draft, entry);
    renderSoon(this.powerUp);
  }

  private footer(): unknown {
    const add = () => {
      // The id "draft" is a placeholder and is not sent along. Without a name the dialog stays
      // open with everything that was entered.
      const { id: _, ...entry } = this.draft ?? { id: '' };
      if (!entry.name) return this.askForName();
      this.powerUp.change('addentry', { list: this.list, entry });
      this.dialog.close();
    };
    return html`<button class="qz-btn" @click=${() => this.dialog.close()}>Cancel</button>
      <button class="qz-btn is-main" @click=${add}>Add ${this.noun}</button>`;
  }

  /** The field then has the old one again. */
  private askForName(): void {
    renderSoon(this.powerUp);
    void alert(this.list === 'characters' ? 'Please enter a character name' : 'Please enter a scene title');
  }
}

/**
 * Optional values are left out altogether when missing. An empty description is kept, but an empty
 * image is not.
 */
const itemOf = ({ id, name = '', description, comments, image }: StoryboardEntry): EntryItem => ({
  id,
  title: name,
  ...(description !== undefined && { description }),
  ...(comments && { comments }),
  ...(image && { image }),
});
