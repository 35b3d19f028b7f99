/*
 * Turns the items of media cells into thumbnails, links and viewer pictures, and takes files and
 * icons from the library into cells. A press goes through openMedia, which hands pictures and
 * videos to viewMedia and downloads or opens files. What is picked is written back through the
 * table, after waiting for the library's controller.
 */
import { html, type TemplateResult } from 'lit';
import { downloadStored } from '#common/media/download-stored.ts';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { addressNow, pictureAddress, thumbnailAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { type ViewerPicture, viewPictures } from '#common/utils/loading.ts';
import { assetPath } from '#contract/artwork.ts';
import { fieldValueIn, type MediaItem } from '#contract/powerups/boardtable/document.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { openAddress } from '../../components/base/open-address.ts';
import { iconPath } from '../base/pictures.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

const still = (id: string, name: string) => `https://i.ytimg.com/vi/${id}/${name}.jpg`;

/** The small picture of an item; empty for one that has none. */
export function mediaThumb({ k, u, yt, th, img }: MediaItem): string {
  // The order matters: a YouTube still comes before all else, then a file of the library by its
  // id, and last a thumbnail from elsewhere. An image without one stands for itself, while other
  // kinds yield an empty address.
  if (yt) return still(yt, 'hqdefault');
  if (img) return k === 'file' ? '' : thumbnailAddress(img);
  return seenThroughService(th || (k === 'image' ? addressNow(u) || u : ''));
}

/** The address at which the whole of an item opens. */
export const mediaHref = ({ u, img }: MediaItem): string => (img && pictureAddress(img)) || u;

/** The item for a file of the project's library. */
export const mediaItemOf = ({ id, type, name }: Pick<QZ_Image, 'id' | 'type' | 'name'>): MediaItem => ({
  k: type === 'image' || type === 'video' ? type : 'file',
  u: pictureAddress(id),
  n: name,
  img: id,
});

/** Shows the pictures and videos of a field, from this one on; files have none. */
export function viewMedia(table: QZ_BoardTable_ID, { rowId, fieldId }: OfCell, index: number): void {
  const { document: read } = table;
  const field = table.fieldOf({ fieldId });
  if (!read || !field) return;
  const named = read.cols.find(({ type }) => type === 'text');
  // The viewer leafs through the whole field across all rows. The pressed item is marked here,
  // before files are dropped, because its index counts them: in a cell with a file and a photo,
  // the photo has index 1 but may come first in the viewer.
  const all = read.rows.flatMap((row) =>
    ((fieldValueIn(row, field) ?? []) as MediaItem[]).map((item, place) => ({ item, row, isOpened: row.id === rowId && place === index })),
  );
  const shown = all.filter(({ item }) => item.k !== 'file');
  const pictures = shown.map(({ item, row }): ViewerPicture => {
    const kinds = { youtube: 'YouTube video', video: 'Video', image: '', file: '' };
    // A picture is named after its row's first text field, then by its own name, then by its kind;
    // a plain image may end up without a name.
    const name = (named && String(fieldValueIn(row, named) ?? '').trim()) || item.n || kinds[item.k];
    const about = { name, sub: field.name, fallback: mediaThumb(item), href: mediaHref(item) };
    if (item.yt) return { ...about, kind: 'youtube', src: still(item.yt, 'maxresdefault'), minWidth: 200 };
    return item.k === 'video' ? { ...about, kind: 'video', src: mediaThumb(item) } : { ...about, kind: 'image', src: mediaHref(item) };
  });
  const start = shown.findIndex(({ isOpened }) => isOpened);
  // If no item is marked, findIndex gives -1 and the viewer starts at the first picture.
  void viewPictures(pictures, Math.max(0, start));
}

/** What a press on an item of a cell opens. */
export function openMedia(table: QZ_BoardTable_ID, cell: OfCell, index: number): void {
  // The value is read at the press, so an index beyond the present list opens nothing.
  const item = ((table.valueAt(cell) ?? []) as MediaItem[])[index];
  if (!item) return;
  if (item.k !== 'file') viewMedia(table, cell, index);
  else if (item.img) void downloadStored(mediaHref(item), item.n || item.img);
  else openAddress(item.u);
}

/**
 * A web address or image data that iconPath leaves as it is gets used directly. Other values are
 * taken as paths in the library, with the stored text as a last resort.
 */
export function drawCellIcon(stored: string): TemplateResult {
  const path = iconPath(stored);
  const address = path === stored && /^(?:https?:|data:image)/.test(stored) ? stored : pictureAddress(path) || stored;
  return html`<img class="boardtable-icon" src=${seenThroughService(address)} alt="" draggable="false" />`;
}

/** Lets the user take an icon of the library for a cell. */
export async function pickIcon(table: QZ_BoardTable_ID, cell: OfCell): Promise<void> {
  const anchor = table.elementOf(cell);
  const library = await table.editor.use('artworkController');
  const present = String(table.valueAt(cell) ?? '');
  const first = iconPath(present) || assetPath('icons', 'default', '');
  // Checked at the moment of picking: while the library was open the field may have been converted
  // or deleted, and then no path is written into it.
  const take = (path: string) => table.fieldOf(cell)?.type === 'icon' && table.setCell(cell, path);
  if (anchor) library?.pick(anchor, 'icons', take, first);
}

/** Lets the user take a file of the library, or upload one. */
export async function pickCellMedia(table: QZ_BoardTable_ID, { rowId, fieldId }: OfCell): Promise<void> {
  // The cell is changed after both waits, and without a chosen file nothing is stored.
  const file = await (await table.editor.use('imageController'))?.pick('Choose a file', 'file');
  if (file) table.change('addmedia', { rowId, fieldId, items: [mediaItemOf(file)] });
}
