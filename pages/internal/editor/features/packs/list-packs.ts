/*
 * Shows a searchable dialog of the palette's packs, where one can be viewed, edited, deleted,
 * merged or made. Rows come from the shared list at each redraw, so the dialog can open with what
 * is there and redraw once `loadPacks` settles. Choices that lead elsewhere close it with a
 * function, which runs after the dialog has gone. A deletion leaves it open and redraws it.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import { searchField, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { matchesSearch } from '#contract/search.ts';
import { packIcon } from '../../window/pack-icon.ts';
import type { PackController } from './PackController.ts';
import type { Category } from './PackListState.ts';

/** The menu with every category that the palette can show, and the ways to more. */
export async function listPacks(packs: PackController): Promise<void> {
  const { list, editor } = packs;
  let [search, problem] = ['', ''];
  let shown: Dialog<() => unknown> | undefined;
  // Not awaited, so the dialog need not wait for the service. Since `catch` comes before `then`, a
  // failure is redrawn too. If loading settles before `shown` is set, the first drawing already
  // has the result.
  void list
    .loadPacks()
    .catch((error) => {
      problem = problemText(error);
    })
    .then(() => shown?.redraw());

  const row = (pack: Category) => {
    const { id, name, custompack, tradeloft, isMergeablePack, modify } = pack;
    // The first match wins, so a pack from the store is labelled as such even when it is also a
    // `custompack`.
    const kind = tradeloft ? 'From the store' : isMergeablePack ? 'Merged' : custompack ? 'Team' : id === packs.projectId ? 'Symbols' : '';
    // The list closes before the edit form opens, and a fresh list opens when that form has
    // resolved.
    const edit = () => shown?.close(() => packs.openEditPackHandler(pack).then(() => listPacks(packs)));
    const remove = () => packs.deletePackHandler(pack).then(() => shown?.redraw());
    return html`<li id="qzComponentCategoryItem_${id}">
      <button class="qz-row" aria-current=${id === list.currentCategory ? 'page' : nothing} @click=${() => shown?.close(() => list.viewCategory(id))}>
        ${packIcon(pack)}<span class="qz-clip qz-grow">${name}</span><small class="qz-quiet">${kind}</small>
      </button>
      ${custompack && modify ? toolButton(`Edit ${name}`, 'pencil', edit) : html`<i></i>`}
      ${custompack ? toolButton(`Delete ${name}`, 'trash', remove) : html`<i></i>`}
    </li>`;
  };

  const next = await openDialog<() => unknown>({
    title: 'Packs',
    width: 460,
    closesOutside: true,
    body(dialog) {
      // Kept for the loader and the row buttons, which act outside this callback.
      shown = dialog;
      const write = (text: string) => {
        search = text;
        dialog.redraw();
      };
      // The featured pack is listed whatever the search says. A search without matches therefore
      // shows that row together with the note, which counts `found` and not the rows.
      const found = list.categories.filter(({ name }) => matchesSearch(name, search));
      return html`<div class="qz-form">
        ${searchField('Search packs', { value: search, write })}
        <ul class="pack-list qz-scroll">
          ${list.categories.filter((pack) => pack.id === 'featured' || found.includes(pack)).map(row)}
          ${found.length === 0 ? html`<li class="qz-quiet is-note">No pack is called “${search.trim()}”.</li>` : nothing}
        </ul>
        ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
      </div>`;
    },
    footer(dialog) {
      const pickKit = async () => (await editor.use('storeController'))?.openKitPicker();
      const more = html`<button class="qz-btn is-large" @click=${() => dialog.close(pickKit)}>${icon('download')}Get more packs</button>`;
      return html`<button class="qz-btn is-large" @click=${() => dialog.close(() => packs.openNewPackHandler())}>${icon('plus')}New pack</button>
        <button class="qz-btn is-large" @click=${() => dialog.close(() => packs.mergePackHandler())}>Merge packs</button>
        <span class="qz-grow"></span>${editor.hasFeature('storeController') ? more : nothing}`;
    },
  });
  // Undefined when the dialog was closed without a choice.
  await next?.();
}
