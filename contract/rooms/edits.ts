import type { Change, ChangeFields } from './changes.ts';

/** What co-editors hear of a page or folder of the project. */
export interface TreeEntry {
  eid: string;
  pageName: string;
  parentPage: string;
  folder: boolean;
  master: boolean;
  masterPage: string;
  navHide: boolean;
}

/** Places in the order of all pages and folders. */
type Places = readonly (readonly [eid: string, index: number])[];

/** The fields of every command that changes a project, by its name. The service numbers them and keeps them until they are saved. */
export interface EditFields {
  changesync: { pageid: string; changeobj: Change };
  bgsync: { pageid: string; bgcolor?: string; bgTransparentColor?: string; pageoverride: boolean; pagecolor: string };
  addPage: TreeEntry & { pind?: number };
  delPage: TreeEntry;
  renamePage: TreeEntry;
  masterPage: TreeEntry;
  navHide: TreeEntry;
  /** `places` are those of the page and of all beneath it. */
  updatePageParent: TreeEntry & { pos: number; places: Places };
  /** One element of the project XML, by its name in lower case; an empty text takes it away. */
  projectSection: { section: string; xml: string };
  /** A page, or the list of pages, was stored by somebody who did not follow the others: its saved form takes the place of all before. */
  replaced: object;
}

export type EditCommand = keyof EditFields;

/** An edit as its window sends it. */
export type Edit<Command extends EditCommand = EditCommand> = {
  [Each in Command]: EditFields[Each] & {
    cmd: Each;
    /** The page that it changes; empty for the project's list of pages. */
    document: string;
    /** The window that made it, under the same id for as long as it lives, and the place among that window's edits. */
    writer: string;
    number: number;
  };
}[Command];

/** An edit with its place in the one order that all windows of the project share. */
export type NumberedEdit = Edit & { seq: number };

/** How far a saved text has come: it holds the edits up to `seq`, and those of its writer up to `number`. */
export interface SavedPosition {
  seq: number;
  writer: string;
  number: number;
  /** The others take this text even where they know nothing of what was done to it. */
  replaces?: boolean;
}

/** What belongs to a saved text to be up to date. */
export interface Unsaved {
  /** The newest edit of the project. */
  seq: number;
  /** What has changed since the text was saved. */
  edits: NumberedEdit[];
}

/** Records that show something for a moment and change nothing that is stored. Sender and receiver ask the same. */
export function isTransientChange(type: keyof ChangeFields): boolean {
  return transient.has(type);
}

const transient = new Set<keyof ChangeFields>([
  'resetSelectors',
  'showCursor',
  'hideCursor',
  'chatCursor',
  'locateCursor',
  'locatedCursor',
  'presenterScroll',
  'presenterZoom',
  'updateDraw',
  'loadScripts',
]);
