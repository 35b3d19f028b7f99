/*
 * Lets the user reorder the parts of one merged pack and saves through `saveMergeablePackData`.
 * The rows are a working copy of what the shared list holds, and a failed save resets them from
 * it. Choosing other packs closes this dialog first and goes on in `mergePackHandler`.
 */
import { html } from 'lit';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { packIcon } from '../../window/pack-icon.ts';
import { OrderedRows } from './OrderedRows.ts';
import type { PackController } from './PackController.ts';
import type { Category } from './PackListState.ts';

/** The order of the packs in a merged pack. */
export async function organisePacks(packs: PackController, { id, name }: Category): Promise<void> {
  const { list } = packs;
  let shown: Dialog<boolean> | undefined;
  // Read anew at each call. A part whose pack the list does not have gives no row.
  const stored = () => list.findCategory(id)?.mergeablePackData?.flatMap((part) => list.findCategory(part.id) ?? []) ?? [];
  const parts = new OrderedRows<Category>({
    idOf: (part) => part.id,
    nameOf: (part) => part.name,
    redraw: () => shown?.redraw(),
    async save(rows) {
      if (
        await packs.saveMergeablePackData(
          id,
          rows.map((part) => part.id),
        )
      )
        return;
      // By now `change` has refreshed the list even though the save failed, so the rows return to
      // the order the list holds.
      parts.rows = stored();
      shown?.redraw();
    },
  });
  parts.rows = stored();
  const isChoosing = await openDialog<boolean>({
    title: 'Organise ',
    named: name,
    body(dialog) {
      shown = dialog;
      return [parts.draw((part) => html`${packIcon(part)}<span class="qz-clip">${part.name}</span>`), parts.actions()];
    },
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close(true)}>Choose packs</button>
      <button class="qz-btn is-large is-main" @click=${() => dialog.close()}>Done</button>`,
  });
  // Looked up again, because saves made in the dialog may have left the record passed in out of
  // date.
  if (isChoosing) await packs.mergePackHandler(list.findCategory(id));
}
