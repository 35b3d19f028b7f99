import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { DocumentRecord } from '#contract/records/DocumentRecord.ts';
import type { PageRecord } from '#contract/records/PageRecord.ts';
import type { Unsaved } from '#contract/rooms/edits.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { Drafts } from './Drafts.ts';
import type { ProjectFiles } from './ProjectFiles.ts';

/** The store of the open project: the service, or a file of this machine. A failed call rejects. */
export interface ProjectStore {
  readonly files: ProjectFiles;
  readonly document: DocumentStore;
  /** What lies on this machine of the project, where somebody has opened it ahead. */
  readonly drafts?: Promise<Drafts | null> | undefined;
  /** Nothing lies there, as far as anybody knows: the project is shown before it is certain. */
  readonly lacksDrafts?: boolean;
  /** The project with its XML in `data`. */
  open(): Promise<QZ_Project>;
  saveProject(project: { readonly id: string; readonly data: string }): Promise<void>;
  /** Null for a page that was never saved. */
  loadPage(eid: string): Promise<StoredPage | null>;
  /** The text of a large page with only what lies in view, which is there sooner than the page. Nothing the second time. */
  takePart?(eid: string): Promise<string | undefined>;
  /** Answers when the page was stored. A text that lacks what co-editors have done is refused, and has to be taken anew. */
  savePage(page: QZ_Page, text: string): Promise<Date>;
  /** Puts a page into the trash. */
  deletePage?(eid: string, name: string): Promise<void>;
  /** Takes a page out of the trash, so that it can be loaded again. */
  restorePage?(eid: string): Promise<void>;
  listDeletedPages?(): Promise<DeletedPage[]>;
  /** Deletes a page for good, with its pictures and revisions. */
  deletePageForever?(page: DeletedPage): Promise<void>;
  emptyPageTrash?(pages: readonly DeletedPage[]): Promise<void>;
  readonly revisions?: RevisionStore;
  /** Saved pages that the project no longer lists. */
  findOrphans(pageIds: string[]): Promise<StoredPage[]>;
  /** Keeps the category that the palette opens with, and the order of those used last. */
  saveCategory(project: QZ_Project, shown: string, order: string): Promise<void>;
  /** The masters of symbols. */
  loadSymbols?(ids: string[]): Promise<{ id: string; data: string }[]>;
  /** The service draws what is exported; otherwise the application does. */
  readonly drawsPages?: boolean;
  /** Keeps an exported file for this user alone, under a key of its own. */
  keepExport?(file: File, key: string): Promise<unknown>;
  /** Has new pictures of saved pages made, where others see them. */
  requestPictures?(eids: readonly string[]): Promise<void>;
}

/** The text document beside the pages. */
export interface DocumentStore {
  load(): Promise<Partial<DocumentRecord> | null>;
  /** Saves the text in `data`. If a newer one is stored, that stays, and is answered. */
  save(record: { readonly data: string; readonly version: number }): Promise<DocumentReply | null>;
}

export type DocumentReply = Awaited<ReturnType<QZ_ProjectManager['saveDocs']>>;

/** Earlier states of pages. */
export interface RevisionStore {
  /** The newest first. */
  list(pageid: string): Promise<QZ_Revision[]>;
  /** Nothing when its text is gone. */
  read(revision: QZ_Revision): Promise<string | undefined>;
  /** Older automatic ones may give way to it. */
  add(revision: QZ_Revision, text: string): Promise<void>;
  changeNote(revision: QZ_Revision): Promise<void>;
  delete(revision: QZ_Revision): Promise<void>;
}

export type DeletedPage = Pick<PageRecord, 'eid' | 'name' | 'data' | 'deletedBy' | 'deleteDate' | 'isWithoutText'>;

export type StoredPage = Pick<PageRecord, 'eid' | 'name' | 'data'> &
  Partial<PageRecord> & { symbols?: { id: string; data: string }[]; unsaved?: Unsaved };
