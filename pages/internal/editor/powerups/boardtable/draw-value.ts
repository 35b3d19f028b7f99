/*
 * Decides what a cell shows for each type of field. drawValue gives way to the element in which
 * somebody writes, and otherwise goes down a list of types whose order matters: those that show
 * something even when empty come first, then a missing value ends it, and later branches can count
 * on a value. The larger types have helpers of their own, and drawNumber also serves the sums
 * below the table.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { colorOr } from '#common/utils/colours.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { fieldValueIn, findOption, type MediaItem, noteColor, type Sticky } from '#contract/powerups/boardtable/document.ts';
import { formatDate, formatNumber } from '#contract/powerups/boardtable/values.ts';
import type { TableField, TableRow } from '#contract/powerups/boardtable.ts';
import { chip } from './field-menus.ts';
import { drawCellIcon, mediaThumb } from './media.ts';
import { isSameCell } from './places.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

/** What stands in a cell, or the field in which somebody writes there. */
export function drawValue(table: QZ_BoardTable_ID, row: TableRow, field: TableField): unknown {
  const { type } = field;
  const value = fieldValueIn(row, field);
  const writing = table.field;
  const isWriting = writing !== undefined && isSameCell(writing.cell, { rowId: row.id, fieldId: field.id });
  // The live element itself goes into the cell, so drawing again does not replace it. When a
  // single note is written, the cell is drawn as usual and drawNote puts the element into that
  // note.
  if (isWriting && !writing.noteId) return writing.element;
  if (type === 'checkbox')
    return html`<i class="boardtable-check" role="checkbox" aria-checked=${value === true}>${value ? icon('check') : nothing}</i>`;
  if (type === 'votes') return drawVotes((value ?? []) as readonly string[], table.isPicture);
  if (value === undefined) return nothing;
  if (type === 'text') return value;
  if (type === 'number') return drawNumber(table, value, field);
  if (type === 'date') return formatDate(String(value), field.date);
  // One id and a list of ids are treated alike. An id without an option draws nothing.
  if (type === 'select' || type === 'multi') return [value].flat().map((id) => optional(findOption(field, id), chip));
  if (type === 'url')
    return html`<a class=${table.isReadonly ? 'is-control' : nothing}>${String(value).replace(/^https?:\/\/(?:www\.)?/i, '')}</a>`;
  if (type === 'person') return drawPerson(table, String(value));
  if (type === 'icon') return html`<span class="boardtable-media" data-size=${field.size ?? 'm'}>${drawCellIcon(String(value))}</span>`;
  if (type === 'media')
    return html`<span class="boardtable-media" data-size=${field.size ?? 'm'}>${(value as MediaItem[]).map((item, index) => drawItem(item, index, table.isReadonly))}</span>`;
  // A type not tested above ends here and is read as notes, so a new type needs its branch before
  // this line.
  return (value as Sticky[]).map((note) => drawNote(note, isWriting && writing.noteId === note.id ? writing.element : undefined, table));
}

/** No number breaks between its digits: one that is wider than its column is written smaller. */
export function drawNumber({ fontSize, presence, scale }: QZ_BoardTable_ID, number: unknown, field: TableField): unknown {
  const text = formatNumber(number, field);
  // Separators count half: 1,234.50 has 8 characters, 2 of them separators, so it needs 0.56 * (8
  // - 1) = 3.92.
  const widthOf = (word: string) => digitWidth * (word.length - (word.match(/[.,’\p{Z}]/gu)?.length ?? 0) / 2);
  // The text can break at plain spaces, so its widest part decides.
  const needed = Math.max(...text.split(' ').map(widthOf));
  // A width of 80 at scale 1 with letters of 16 leaves 80 / 16 - 1.5 = 3.5, so a number that needs
  // 3.92 is drawn at 0.89em. The floor of 0.2 below also covers a column so narrow that the room
  // is negative.
  const room = (field.w * (presence.isFocused ? 1 : scale)) / fontSize - cellPadding;
  return needed > room ? html`<span style="font-size: ${Math.max(0.2, room / needed).toFixed(2)}em">${text}</span>` : text;
}
/** Both in sizes of the font. What stands between digits is half as wide. */
const [digitWidth, cellPadding] = [0.56, 1.5];

const optional = <Value>(value: Value | undefined, draw: (value: Value) => unknown) => (value === undefined ? nothing : draw(value));

function drawPerson(table: QZ_BoardTable_ID, id: string): unknown {
  const name = table.memberName(id);
  return html`<span class="boardtable-person">${avatar({ id, name })}<span class="qz-clip">${name}</span></span>`;
}

/** Draws the votes. A picture has only their count: there is nothing to press. */
function drawVotes(voters: readonly string[], isPicture: boolean): unknown {
  // With PUBLIC set the session is not asked for a user, and no vote is marked as one's own.
  const isOwn = !qz_main.PUBLIC && voters.includes(QZ_UserSession.getUser().username ?? '');
  // No votes show the thumb without a 0.
  const count = html`${icon('thumb-up')}${voters.length || nothing}`;
  if (isPicture) return voters.length > 0 ? html`<span class="boardtable-votes">${count}</span>` : nothing;
  return html`<button class="boardtable-votes" aria-pressed=${isOwn} aria-label="Vote, ${voters.length} so far">${count}</button>`;
}

const signs = { image: 'photo', video: 'video', youtube: 'brand-youtube', file: 'file' } as const;

function drawItem(item: MediaItem, index: number, isReadonly: boolean): unknown {
  const picture = mediaThumb(item);
  // An item without a name goes by its u, both in the title and where there is no thumbnail.
  const name = item.n || item.u;
  return html`<span class="boardtable-item ${isReadonly ? 'is-control' : ''}" data-kind=${item.k} data-index=${index} title=${name}>${icon(signs[item.k] ?? 'file')}${
    picture ? pictureIfAny(picture, { alt: name, isEager: true }) : html`<small class="qz-clip">${name}</small>`
  }</span>`;
}

function drawNote(note: Sticky, field: HTMLElement | undefined, { isReadonly, presence }: QZ_BoardTable_ID): unknown {
  const color = html`<button class="boardtable-note-color" aria-label="Sticky colour" tabindex="-1"></button>`;
  return html`<span class="boardtable-note" data-note=${note.id} style="--ground: ${colorOr(noteColor(note), '#FFF8C4')}">${field ?? note.t}${
    isReadonly || !presence.isInUse ? nothing : color
  }</span>`;
}
