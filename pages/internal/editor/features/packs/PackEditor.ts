/*
 * Shows one pack in a dialog with two tabs, where its components and its categories can be
 * searched, ordered, assigned, renamed and deleted. open() starts load() and shows the dialog;
 * load() fills two OrderedRows, and content() draws whichever tab is chosen. Edits made here
 * mostly go through change(), which sends them and then loads again, so the rows end up as the
 * server has them. The count of running changes keeps an older answer from overwriting newer
 * edits.
 */
import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { icon } from '#common/icons.ts';
import { QZ_PackManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, searchField, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { confirm } from '#common/widgets/questions.ts';
import { tabs } from '#common/widgets/tabs.ts';
import type { PackFilter, SavedComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import { formProperty } from '#subjects/store/form.ts';
import { OrderedRows } from './OrderedRows.ts';
import type { PackController } from './PackController.ts';

/** The dialog with the components of one pack and its filters, which users know as categories. */
export class PackEditor {
  tab: 'components' | 'categories' = 'components';
  search = '';
  private dialog: Dialog<SavedComponentRecord> | undefined;
  /**
   * Turns true after the first load that was not discarded, even a failed one. Until then the
   * skeleton shows.
   */
  private isLoaded = false;
  private problem = '';
  /** The id of the filter whose name is being typed. */
  private renamed = '';
  /**
   * A count and not a flag, because a second change can start before the first has ended.
   */
  private changesUnderWay = 0;
  /**
   * Has to stand above the two row lists, whose initializers read it. Before the dialog exists it
   * does nothing, so load() may finish early.
   */
  private readonly redraw = () => this.dialog?.redraw();

  private readonly components = new OrderedRows<SavedComponentRecord>({
    idOf: ({ n }) => n,
    nameOf: ({ l }) => l,
    redraw: this.redraw,
    // Components are numbered downwards, so the top row has the highest sort: three rows get 3, 2,
    // 1.
    save: (rows) =>
      this.change(() =>
        QZ_PackManager.sortComponents(
          rows.map(({ n }, index) => ({ n, sort: rows.length - index })),
          this.id,
        ),
      ),
  });

  private readonly filters = new OrderedRows<PackFilter>({
    idOf: ({ id }) => id,
    nameOf: ({ name }) => name,
    redraw: this.redraw,
    // Categories count upwards from 1, the reverse of the components.
    save: (rows) =>
      this.change(() =>
        QZ_PackManager.updateFilterSortorder(
          this.packs.user,
          rows.map((row, index) => ({ ...row, sort: index + 1 })),
          this.id,
        ),
      ),
  });

  constructor(
    private readonly packs: PackController,
    private readonly id: string,
  ) {}

  /** Opens the editor of the pack. The form of one component takes its place, and gives it back. */
  async open(): Promise<void> {
    // Not awaited, so the dialog opens at once with the skeleton. load() catches a failed fetch
    // and shows it as the problem.
    void this.load();
    const edited = await openDialog<SavedComponentRecord>({
      title: this.packs.list.findCategory(this.id)?.name ?? 'Pack',
      width: 560,
      body: (dialog) => {
        this.dialog = dialog;
        const content = html`<div class="pack-editor">${this.content()}</div>`;
        return tabs(
          'Pack',
          formProperty(this as PackEditor, 'tab', this.redraw),
          { components: 'Components', categories: 'Categories' },
          content,
        );
      },
    });
    // The dialog gives back a component only when its Edit button closed it. Any other way of
    // closing ends here.
    if (!edited) return;
    await this.packs.openComponentEditModal(edited);
    // Opens again on the same instance, so the tab and the search text are as the user left them,
    // while the rows are fetched anew.
    await this.open();
  }

  private async load(): Promise<void> {
    try {
      const rows = await QZ_PackManager.listComponents(this.packs.user, this.id);
      // What the user has done since is not in this answer.
      if (this.changesUnderWay > 0) return;
      this.components.rows = rows;
      // The categories come from the pack list that the page already holds, not from the answer
      // above. The copy keeps this array apart from the one in that record.
      this.filters.rows = [...(this.packs.list.findCategory(this.id)?.filterList ?? [])];
      this.problem = '';
    } catch (error) {
      this.problem = problemText(error);
    }
    this.isLoaded = true;
    this.redraw();
  }

  private async change(send: () => Promise<unknown>): Promise<boolean> {
    // The count goes down before load() runs, otherwise load() would discard its own answer. With
    // two changes under way, the first to end still finds a count of 1 and its load is dropped;
    // the last one brings the rows.
    this.changesUnderWay++;
    const isDone = await this.packs.change(this.id, send);
    this.changesUnderWay--;
    await this.load();
    return isDone;
  }

  private content(): unknown {
    // A problem hides both tabs until a later load succeeds and clears it.
    if (this.problem) return emptyState('The pack could not be fetched', { icon: 'wifi-off', text: this.problem });
    if (!this.isLoaded) return skeleton();
    return this.tab === 'components' ? this.componentList() : this.filterList();
  }

  private componentList(): unknown {
    const { components, filters, packs } = this;
    if (components.rows.length === 0) return emptyState('No saved components', { icon: 'components' });
    // The guard draws a picture again only when the component's data or thumbnail changes, not at
    // each key typed in the search. Edit closes the dialog with the item, which is what open()
    // waits for.
    const row = (item: SavedComponentRecord) => html`${guard([item.data, item.thumbnail], () => packs.list.pictureOf(item))}
      <span class="qz-clip qz-grow">${item.l}</span>
      ${filters.rows.flatMap(({ id, name }) => (id === item.filter ? html`<span class="qz-tag">${name}</span>` : []))}
      ${toolButton(`Edit ${item.l}`, 'pencil', () => this.dialog?.close(item))}`;
    // The keys choose and none are no category ids: choose is the resting value of the menu, and
    // none is turned into an empty filter when it is written.
    const choices = {
      choose: 'Select Category',
      ...Object.fromEntries(filters.rows.map(({ id, name }) => [id, name])),
      none: 'Remove Category',
    };
    const assign = dropDown<string>(
      'Category',
      { value: 'choose', write: (filter) => this.assign(filter === 'none' ? '' : filter) },
      choices,
    );
    // This does not go through change(), so it has to load the rows itself.
    const remove = () => packs.deleteComponentHandler(components.ticked).then(() => this.load());
    return [
      searchField('Search components', formProperty(this, 'search', this.redraw)),
      components.draw(row, { isShown: ({ l }) => matchesSearch(l, this.search) }),
      components.actions(filters.rows.length > 0 ? assign : nothing, toolButton('Delete', 'trash', remove)),
    ];
  }

  private async assign(filter: string): Promise<void> {
    // Taken before the request, as the reload replaces the rows. Ticked rows that the search hides
    // are included.
    const items = this.components.ticked.map(({ n }) => ({ n, filter }));
    const isDone = await this.change(() => QZ_PackManager.updateMultipleComponentFilter(this.packs.user, items, this.id));
    if (isDone) display_ActionIndicator('Category assigned to the selected component(s)');
  }

  private filterList(): unknown {
    const { rows } = this.filters;
    const add = (event: SubmitEvent) => {
      const field = (event.currentTarget as HTMLFormElement).elements[0] as HTMLInputElement;
      event.preventDefault();
      // The new category goes last: after sorts 1, 2 and 5 it gets 6, and in an empty pack it gets
      // 1. Its name is empty here, so saveFilter() sees any typed name as a change.
      this.saveFilter({ id: guidGenerator(), name: '', sort: Math.max(0, ...rows.map(({ sort }) => sort)) + 1 }, field.value);
      field.value = '';
    };
    return html`<form class="qz-line" @submit=${add}>
        <span class="qz-field qz-grow"><input aria-label="New category" placeholder="New category" maxlength="200" /></span>
        <button class="qz-btn">${icon('plus')}Add</button>
      </form>
      ${this.filters.draw((filter) => this.filterRow(filter), { hasTicks: false })}
      ${rows.length > 0 ? html`<p class="qz-line pack-actions qz-quiet">Drag to order. Double-click a name to change it.</p>` : nothing}`;
  }

  private filterRow(filter: PackFilter): unknown {
    const rename = (id: string) => {
      this.renamed = id;
      this.redraw();
      // The input exists only after the redraw, so focus waits for the next frame. Called with an
      // empty id, rename() ends the typing and finds no input to focus.
      inNextFrame(() => {
        const field = document.querySelector<HTMLInputElement>('#qzEditPackCategoryName');
        field?.focus();
        field?.setSelectionRange(field.value.length, field.value.length);
      });
    };
    const finish = ({ currentTarget }: Event) => {
      // Enter saves and then removes the input, which may fire blur and come here again. As
      // renamed is already cleared, the second call stops. Escape clears it too, so a blur after
      // it saves nothing.
      if (this.renamed !== filter.id) return;
      rename('');
      this.saveFilter(filter, (currentTarget as HTMLInputElement).value);
    };
    const useKey = (event: KeyboardEvent) => {
      if (event.key === 'Enter') finish(event);
      if (event.key !== 'Escape') return;
      event.preventDefault();
      rename('');
    };
    const remove = async () => {
      const detail = 'Its components stay in the pack.';
      if (await confirm(`Delete the category “${filter.name}”?`, { action: 'Delete', danger: true, detail }))
        await this.change(() => QZ_PackManager.deleteFilter(this.packs.user, filter.id, this.id));
    };
    const name =
      this.renamed === filter.id
        ? html`<span class="qz-field qz-grow"><input id="qzEditPackCategoryName" aria-label="Category name" maxlength="200" value=${filter.name} @blur=${finish} @keydown=${useKey} /></span>`
        : html`<span class="qz-clip qz-grow" @dblclick=${() => rename(filter.id)}>${filter.name}</span>`;
    return [
      name,
      toolButton(`Rename ${filter.name}`, 'pencil', () => rename(filter.id)),
      toolButton(`Delete ${filter.name}`, 'trash', remove),
    ];
  }

  private saveFilter(filter: PackFilter, typed: string): void {
    // A blank name, or " Icons " typed for "Icons", sends nothing. Otherwise a copy with the new
    // name is sent, and the row shows the old name until the reload.
    const name = typed.trim();
    if (name && name !== filter.name) void this.change(() => QZ_PackManager.saveFilter(this.packs.user, { ...filter, name }, this.id));
  }
}
