import { z } from 'zod';
import { count, flag, id, longText, text } from '../shapes.ts';
import { change, places } from './changes.ts';

/** What co-editors hear of a page or folder of the project. */
const treeEntry = z.object({ eid: id, pageName: longText, parentPage: text, folder: flag, master: flag, masterPage: text, navHide: flag });
export type TreeEntry = z.output<typeof treeEntry>;

const length = z.number().nonnegative();

/** The fields of every command that changes a project, by its name. The service numbers them and keeps them until they are saved. */
export const editShapes = {
  changesync: z.object({ pageid: text, changeobj: change }),
  bgsync: z.object({ pageid: id, bgcolor: text.optional(), bgTransparentColor: text.optional(), pageoverride: flag, pagecolor: text }),
  /** One record of size settings travels as two edits: the project and the page are saved apart. */
  projectSize: z.object({ projectWidth: length, projectHeight: length, projectSizeType: text, projectAutoSize: flag }),
  pageSize: z.object({
    pageid: id,
    pageID: id,
    pageWidth: length,
    pageHeight: length,
    pageSizeType: text,
    pageAutoSize: flag,
    pageOverride: flag,
  }),
  addPage: treeEntry.extend({ pind: z.int().optional() }),
  delPage: treeEntry,
  renamePage: treeEntry,
  masterPage: treeEntry,
  navHide: treeEntry,
  /** `places` are those of the page and of all beneath it, in the order of all pages and folders. */
  updatePageParent: treeEntry.extend({ pos: z.int(), places: places.optional() }),
  /** One element of the project XML, by its name in lower case; an empty text takes it away. */
  projectSection: z.object({ section: text, xml: longText }),
  /** One persona of the sidebar. The fields that it names change, and the others stay. */
  sidebarConceptBuilder: z.object({ op: z.enum(['upsert', 'delete']), record: z.object({ cid: text.min(1) }).catchall(longText) }),
};

export type EditFields = { [Command in keyof typeof editShapes]: z.output<(typeof editShapes)[Command]> } & {
  /**
   * The service says that a page, or the list of pages, was stored by somebody who did not follow the others. It takes the place of all
   * before.
   */
  replaced: object;
};

export const editSignature = z.object({
  /** The page that an edit changes; empty for the project's list of pages. */
  document: id.or(z.literal('')),
  /** The window that made it, under the same id for as long as it lives, and the place among that window's edits. */
  writer: text,
  number: count,
  /** An addition: the last edit that the window had seen. Whoever has written since in what it deletes is told. */
  seen: count.optional(),
});

export type EditCommand = keyof EditFields;

/** An edit as its window sends it. */
export type Edit<Command extends EditCommand = EditCommand> = {
  [Each in Command]: EditFields[Each] & { cmd: Each } & z.output<typeof editSignature>;
}[Command];

/** An edit with its place in the one order that all windows of the project share. */
export type NumberedEdit = Edit & { seq: number };

/** How far a saved text has come: it holds the edits up to `seq`, and those of its writer up to `number`. */
export const savedPosition = z.object({
  seq: count,
  writer: text,
  number: count,
  /** The others take this text even where they know nothing of what was done to it. */
  replaces: flag.optional(),
});
export type SavedPosition = z.output<typeof savedPosition>;

/** What belongs to a saved text to be up to date. */
export interface Unsaved {
  /** The newest edit of the project. */
  seq: number;
  /** What has changed since the text was saved. */
  edits: NumberedEdit[];
}
