import { htmlEncode } from '#common/utils/escaping.ts';
import { allItems, type ListItem, listFrom, listLines, mostItems } from '#common/utils/pasted-items.ts';
import { announce } from '#common/widgets/announce.ts';
import { notice } from '#common/widgets/notice.ts';
import { isPlainData, isRecord, parsedJSON, recordsIn } from '#contract/plain-data.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { WrittenField } from './FieldWriting.ts';

/** A thing of a power-up that is copied: its words, what else its kind knows of it, and what lies below it. */
export interface CopiedItem extends ListItem {
  readonly fields?: Readonly<Record<string, unknown>>;
  readonly items: readonly CopiedItem[];
}

/** A kind in which one copies, cuts and pastes what is selected. */
export interface ItemHolder {
  readonly NAME: string;
  readonly isReadonly: boolean;
  /** The selected things; none where nothing is. */
  copyItems(): readonly CopiedItem[];
  deleteItems(): void;
  /** Adds them where something is selected, or else at the end, as one step. */
  pasteItems(items: readonly CopiedItem[]): void;
}

/** Beside the text for other programs lies the whole of it, for power-ups. */
const format = 'application/x-quazel-items+json';

/** Copies, cuts or pastes what is selected. False where that is nothing. */
export function takeItems(holder: ItemHolder, { type, clipboardData }: ClipboardEvent): boolean {
  const { NAME: kind, isReadonly } = holder;
  if (type === 'paste') {
    const items = isReadonly || !clipboardData ? [] : itemsIn(clipboardData, kind);
    if (items.length === 0) return false;
    holder.pasteItems(items);
    announce(`Pasted ${nameOf(items)}`);
    return true;
  }
  const items = holder.copyItems();
  if (items.length === 0) return false;
  clipboardData?.setData('text/plain', textOf(items));
  clipboardData?.setData('text/html', markupOf(items));
  clipboardData?.setData(format, JSON.stringify({ kind, items }));
  const isCut = type === 'cut' && !isReadonly;
  if (isCut) holder.deleteItems();
  announce(`${isCut ? 'Cut' : 'Copied'} ${nameOf(items)}`);
  return true;
}

const nameOf = ([first, ...others]: readonly ListItem[]) => (others.length > 0 ? `${others.length + 1} items` : first?.text);

/** How a kind names and adds what has names of its own, such as its lists. */
interface Named {
  name(id: string, text: string): unknown;
  /** Adds one behind another, and answers its id. */
  add(after: string): string | undefined;
  /** Takes each item that is set in below one. */
  fill?(id: string, text: string): unknown;
}

/** The field of such a name. A list that is pasted there goes on: its first item is the name, and the others come behind it. */
export const nameField = (id: string, label: string, text: string, named: Named): WrittenField => ({
  label,
  text,
  write: (text) => named.name(id, text),
  takeItems: (items) => nameByList(id, items, named),
});

function nameByList(id: string, items: readonly ListItem[], { name, add, fill }: Named): void {
  let last: string | undefined = id;
  QZ_ChangeManager.edit(items, (item) => {
    if (item !== items[0]) last = add(last ?? '');
    if (!last) return;
    name(last, item.text);
    for (const { text } of allItems(item.items)) fill?.(last, text);
  });
}

/** A list of another program, or of another kind, gives its words. */
function itemsIn(data: DataTransfer, kind: string): readonly CopiedItem[] {
  const copied = parsedJSON(data.getData(format));
  if (isRecord(copied) && isPlainData(copied)) return recordsIn(copied.items).map((item) => readItem(item, copied.kind === kind));
  const lines = listLines(data.getData('text/plain'));
  if (lines.length <= mostItems) return listFrom(lines);
  notice('This text is too long for a list.');
  return [];
}

const readItem = ({ text, fields, items }: Record<string, unknown>, isOwnKind: boolean): CopiedItem => ({
  text: String(text ?? ''),
  ...(isOwnKind && isRecord(fields) && { fields }),
  items: recordsIn(items).map((item) => readItem(item, isOwnKind)),
});

const textOf = (items: readonly ListItem[], indent = ''): string =>
  items.map(({ text, items }) => [indent + text.replace(/\s+/g, ' '), textOf(items, `${indent}\t`)].filter(Boolean).join('\n')).join('\n');

const markupOf = (items: readonly ListItem[]): string =>
  `<ul>${items.map(({ text, items }) => `<li>${htmlEncode(text)}${items.length > 0 ? markupOf(items) : ''}</li>`).join('')}</ul>`;
