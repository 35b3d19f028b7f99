import { allItems } from '#common/utils/pasted-items.ts';
import type { KanbanColumn } from '#contract/powerups/kanban.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import type { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/** A list with its cards, without what people have said about them. */
export function copyOf({ title = '', color, fontColor, cards }: KanbanColumn): CopiedItem {
  const items = cards.map(({ id, title, comments, createdAt, ...fields }) => ({ text: title ?? '', fields, items: [] }));
  return { text: title, fields: { color, fontColor }, items };
}

/** What has something below it becomes a list; anything else is a card of the selected list, or of the first. */
export function pasteInto(kanban: QZ_Kanban_ID, items: readonly CopiedItem[]): void {
  const present = kanban.selectedColumn ?? kanban.document?.columns[0];
  const add = (columnId: string, { text: title, fields: card = {} }: CopiedItem) => kanban.change('addcard', { columnId, title, card });
  QZ_ChangeManager.edit(items, (item) => {
    const isList = item.items.length > 0 || (item.fields && 'fontColor' in item.fields);
    if (present && !isList) return void add(present.id, item);
    const columnId = kanban.change('addcolumn', { title: item.text });
    if (!columnId) return;
    const { color, fontColor } = item.fields ?? {};
    if (color) kanban.change('setcolumncolor', { columnId, color: String(color) });
    if (fontColor) kanban.change('setcolumnfontcolor', { columnId, color: String(fontColor) });
    for (const card of allItems(item.items)) add(columnId, card);
  });
}
