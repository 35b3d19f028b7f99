/*
 * Builds the menu for a media cell: its items, each with an entry that opens it and a tool that
 * removes it, a field for a pasted link and an entry for the library. Changes go through
 * table.change, and opening and picking are left to media.ts.
 */
import { html, nothing } from 'lit';
import { notice } from '#common/widgets/notice.ts';
import { fieldValueIn, type MediaItem } from '#contract/powerups/boardtable/document.ts';
import { isOneAddress, mediaItem } from '#contract/powerups/boardtable/values.ts';
import { openMedia, pickCellMedia } from './media.ts';
import type { TableMenuBuilder } from './TableMenu.ts';

/** The menu of a cell with pictures, videos and files: what lies there, and what can be added. */
export const mediaMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '' }) => {
  const found = menu.subject({ rowId, fieldId });
  if (!found) return undefined;
  const { table } = menu;
  const cell = { rowId, fieldId };
  const items = (fieldValueIn(found.row, found.field) ?? []) as MediaItem[];
  // The field is emptied after an accepted address, ready for the next. Other text stays there to
  // be corrected, with a notice, and an empty field does nothing.
  const add = (address: string, field: HTMLInputElement) => {
    if (isOneAddress(address)) {
      field.value = '';
      table.change('addmedia', { ...cell, items: [mediaItem(address)] });
    } else if (address) notice('Paste an address that begins with https://');
  };
  // The index is the place in the full list, files included, which is how openMedia finds the item
  // again.
  const row = (item: MediaItem, index: number) => html`<div class="boardtable-choice">
    ${menu.entry(item.n || item.u, {
      icon: item.k === 'file' ? 'file' : item.k === 'image' ? 'photo' : 'video',
      run: () => openMedia(table, cell, index),
    })}
    ${menu.tool(`Remove ${item.n || item.u}`, 'x', () => table.change('movemedia', { ...cell, item }))}
  </div>`;
  return html`${menu.head(found.field.name)}
    ${menu.field('Paste a link', { enter: add })}
    ${menu.entry('Choose from library', { icon: 'library-photo', run: () => void pickCellMedia(table, cell) })}
    ${items.length > 0 ? menu.line : nothing}${items.map(row)}`;
};
