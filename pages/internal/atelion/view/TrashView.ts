/*
 * Draws the trash as two sections, workspaces first and then items, from the collections that the
 * trash controller holds. A failed listing replaces the whole view with a retry. Each section
 * keeps one list per view mode, and both kinds of entry share the same drawing code. The code for
 * restoring and deleting is loaded when one of these actions is used.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { daysLeftText } from '#common/records/dates.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { card } from '#common/widgets/card.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { LongList } from '#common/widgets/lists/long-list.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { trashDays } from '#contract/records/ProjectRecord.ts';
import { projectIconOf } from '#subjects/project-icon.ts';
import { spaceIcon } from '#subjects/workspaces/space-icon.ts';
import type { AtelionPage } from '../AtelionPage.ts';
import { loadTrashOperations } from '../AtelionTrashController.ts';
import { viewModeSwitch } from './controls.ts';
import { projectPicture } from './project-items.ts';
import { failed, type WellContent } from './WorkView.ts';

/**
 * Both records carry the `id`, `title` and `deletedon` that the shared code reads; `instanceof`
 * tells them apart where they differ.
 */
type Entry = QZ_Atelion | QZ_Project;

/** The deleted workspaces and items, each with its days left. */
export class TrashView {
  /**
   * Keyed by label and view mode together, as in `Spacesgrid`, so lists are reused between draws.
   */
  private readonly lists = new Map<string, LongList<Entry>>();

  constructor(private readonly main: AtelionPage) {}

  draw(): WellContent {
    const { atelionController: atelion } = this.main;
    const { atelionTrashController: trash } = atelion;
    if (trash.listing === 'failed') return failed('Trash could not be loaded.', () => trash.fetchSpaceTrashData());
    const { atelionTrashCollection: spaces, designProjectTrashCollection: items } = trash;
    const isEmpty = spaces.length + items.length === 0;
    const head = html`${atelion.openSpace ? atelion.coverController.draw(atelion.openSpace) : nothing}<header class="qz-content-head">
      <span class="qz-cover is-large">${icon('trash')}</span>
      <div class="qz-grow qz-clip">
        <h1 class="qz-title">Trash</h1>
        <p class="qz-quiet">What is here is deleted for good after ${trashDays} days.</p>
      </div>
      ${isEmpty ? nothing : viewModeSwitch(atelion)}
    </header>`;
    // Entries already at hand are shown even while the listing is still loading.
    if (!isEmpty) return { content: [head, this.section('Spaces', spaces), this.section('Projects and files', items)] };
    const empty = emptyState('The trash is empty', { icon: 'trash', text: 'Deleted spaces and projects can be restored from here.' });
    // Having no entries may only mean that they have not come yet, so the empty message waits
    // until loading is over.
    return { isEmpty, content: [head, trash.listing === 'loading' ? busyLine('Loading the trash') : empty] };
  }

  private section(label: string, entries: Entry[]): unknown {
    if (entries.length === 0) return nothing;
    const { atelionViewMode: mode } = this.main.atelionController;
    // The mode is fixed in the options when a list is made, both for its layout and for its
    // entries. This is why switching the mode needs another list instead of a change to this one.
    const options = { label, cards: mode === 'grid', key: ({ id }: Entry) => id, item: (entry: Entry) => trashEntry(entry, mode) };
    const list = this.lists.get(label + mode) ?? new LongList(options, this.main.lifetime);
    this.lists.set(label + mode, list);
    // Set at every draw, since a reused list would otherwise still show the entries of the last
    // one.
    list.items = entries;
    return html`<h2 class="qz-heading qz-content-section">${label}</h2>${list.element}`;
  }
}

function trashEntry(entry: Entry, mode: 'grid' | 'list'): TemplateResult {
  const isSpace = entry instanceof QZ_Atelion;
  const restore = async () => {
    const { restoreSpace, restoreItem } = await loadTrashOperations();
    // The notice appears only if the operation answers with a truthy value, so a restore that did
    // not happen is not announced.
    if (await (isSpace ? restoreSpace(entry) : restoreItem(entry))) notice(`Restored “${entry.title}”`, { icon: 'check' });
  };
  const deleteForever = async () => {
    const { deleteSpaceForever, deleteItemForever } = await loadTrashOperations();
    await (isSpace ? deleteSpaceForever(entry) : deleteItemForever(entry));
  };
  // Offers the same two actions as the buttons, in both view modes.
  const openOptions = (event: MouseEvent) =>
    openMenu(event, [
      { label: 'Restore', icon: 'restore', run: restore },
      { label: 'Delete forever', icon: 'trash', danger: true, run: deleteForever },
    ]);
  const tools = html`<button class="qz-tool is-small" aria-label="Restore" @click=${restore}>${icon('restore')}</button>
    <button class="qz-tool is-small" aria-label="Delete forever" @click=${deleteForever}>${icon('trash')}</button>`;
  const [name, detail, kind] = [entry.title, `${daysLeftText(entry.deletedon)} left`, isSpace ? 'folder' : projectIconOf(entry)] as const;
  const picture = isSpace ? html`<span class="dashboard-no-picture">${spaceIcon(entry, 'large')}</span>` : projectPicture(entry);
  // A deleted entry cannot be opened: clicking its card offers to restore it instead. A row has no
  // click of its own, only its buttons and the context menu.
  const content =
    mode === 'grid'
      ? card({ name, detail, icon: kind, picture, tools }, () => notice('Restore it to open it.', { action: 'Restore', run: restore }))
      : html`<div class="qz-row">${icon(kind)}<span class="qz-clip qz-grow">${name}</span><span class="qz-quiet">${detail}</span>${tools}</div>`;
  return html`<div class="dashboard-trashed" @contextmenu=${openOptions}>${content}</div>`;
}
