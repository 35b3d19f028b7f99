import { isRecord } from '../plain-data.ts';

export interface ProjectMember {
  readonly name: string;
  readonly email: string;
  readonly profileImage: string;
}

/** The folders in which files lie; each takes a path directly. */
export interface Folders {
  /** The project's own pictures. */
  readonly imageFolder: string;
  /** What "lattico/store/…" lies in. */
  readonly assetFolder: string;
}

export type CoverType = 'image' | 'video' | 'audio';

export interface Covered {
  coverType?: CoverType | null;
  /** A file of the project's pictures, or a path in the store. */
  coverFileID?: string | null;
}

export interface ItemLabel {
  color: string;
  text: string;
}

/** `id` is the e-mail address, and counts before `email`. */
export interface Assignee {
  name?: string;
  email?: string;
  id?: string;
}

export interface Comment {
  id?: string;
  text?: string;
  author?: string;
  authorEmail?: string;
  createdAt?: string;
}

/** What a card, a task and an event have in common. */
export interface PlannedItem extends Covered {
  id: string;
  title?: string;
  /** Markdown. */
  description?: string;
  /** A date like 2027-03-14. */
  dueDate?: string | null;
  priority?: string | null;
  labels?: ItemLabel[];
  assignees?: Assignee[];
  comments?: Comment[];
}

/** Whether a list has items before and after the one at this index. */
export const neighbours = (list: readonly unknown[], index: number): { hasPrev: boolean; hasNext: boolean } => ({
  hasPrev: index > 0,
  hasNext: index >= 0 && index < list.length - 1,
});

/** The id before this one when `dir` is below 0, else the one after it. */
export const adjacent = (ids: readonly string[], id: string, dir: number): string | undefined =>
  ids.includes(id) ? ids[ids.indexOf(id) + (dir < 0 ? -1 : 1)] : undefined;

/** The records of a list that may be missing. Throws when it is something else: nothing of a document may be dropped unseen. */
export function recordsOf(list: unknown): Record<string, unknown>[] {
  if (list === undefined || list === null) return [];
  if (!Array.isArray(list) || !list.every(isRecord)) throw new TypeError('This is no list of records');
  return list;
}

/** Gives each record an id that no other has. Whoever reads the same document finds the same ones. */
export function giveIds(records: readonly Record<string, unknown>[], prefix: string): void {
  const taken = new Set<string>();
  for (const [index, record] of records.entries()) {
    let id = String(record.id ?? '') || `${prefix}-${index + 1}`;
    while (taken.has(id)) id += '+';
    taken.add(id);
    record.id = id;
  }
}

/** Makes the fields of an item what their types say; generated documents take liberties. */
export function tidyItem(item: Record<string, unknown>): void {
  tidyTexts(item, 'title', 'description', 'dueDate', 'priority', 'coverFileID');
  const lists = { labels: 'text', assignees: 'name', comments: 'text' };
  for (const [name, field] of Object.entries(lists)) {
    if (item[name] === undefined) continue;
    const entries = [item[name] ?? []].flat().map((entry) => (isRecord(entry) ? entry : { [field]: entry }));
    for (const entry of entries) tidyTexts(entry, 'id', 'text', 'color', 'name', 'email', 'author', 'authorEmail');
    item[name] = entries;
  }
}

export function tidyTexts(record: Record<string, unknown>, ...names: string[]): void {
  for (const name of names) {
    const value = record[name];
    if (typeof value !== 'string' && value !== undefined && value !== null) record[name] = JSON.stringify(value);
  }
}
