import type { NewPage, OpenPageRecord, PageRecord } from '../records/PageRecord.ts';
import type { NewProject, OpenProjectRecord, ProjectRecord, Role } from '../records/ProjectRecord.ts';
import type { Credentials } from '../records/UserRecord.ts';
import type { SavedPosition } from '../rooms/edits.ts';

/** Projects and their pages. */
export interface QZ_ProjectManager {
  /** Makes a project of the user's company; an unknown or empty `spaceId` puts it into no workspace. */
  create(user: Credentials, project: NewProject): Promise<unknown>;
  /** One page of the projects in no workspace, the last changed first. */
  listDefaultProjects(user: Credentials, start: number, length: number, search: string): Promise<ProjectRecord[]>;
  /** The project with its XML. */
  getProjectInfoData(user: Credentials, company: string, projectId: string): Promise<OpenProjectRecord>;
  rename(user: Credentials, company: string, project: Pick<ProjectRecord, 'id' | 'title'>): Promise<'updated'>;
  /** `packOrder` lists the palettes in their order: "featured--||--1". */
  updateCategory(user: Credentials, projectId: string, company: string, category: string, packOrder: string): Promise<void>;
  /** Opens the project to another user of the service; only its owner adds administrators. */
  addCollaborator(user: Credentials, projectId: string, userid: string, role: Exclude<Role, 'Owner'>): Promise<'success'>;
  /** A copy with its pages and files, in no workspace, which belongs to the user. */
  duplicateSharedProject(user: Credentials, company: string, project: Pick<ProjectRecord, 'id'>, username: string): Promise<unknown>;
  /** Stores the project XML. Only a service that numbers edits answers false, when it lacks what co-editors have done. */
  saveNew(user: Credentials, project: Pick<OpenProjectRecord, 'id' | 'data'> & { position?: SavedPosition }): Promise<unknown>;

  /** Null for a page that was never saved. */
  getPageData(
    user: Credentials,
    projectId: string,
    company: string,
    eid: string,
    isPublic: boolean,
    revisionId: string | null,
  ): Promise<OpenPageRecord | null>;
  /** Answers when the service stored it; null when the text lacks what co-editors have done, and has to be taken anew. */
  savePage(user: Credentials, page: NewPage): Promise<Date | null>;
  /** The saved pages that are neither in the list nor in the trash. */
  getOrphanedPages(user: Credentials, projectId: string, company: string, isPublic: boolean, pageIds: string[]): Promise<PageRecord[]>;

  deletePage(user: Credentials, page: Pick<PageRecord, 'eid' | 'projectid'>): Promise<void>;
  restorePage(user: Credentials, page: Pick<PageRecord, 'eid' | 'projectid'>): Promise<void>;
  listDeletedPages(user: Credentials, company: string, projectId: string): Promise<PageRecord[]>;
  deletePageForever(user: Credentials, page: Pick<PageRecord, 'eid' | 'projectid'>): Promise<void>;
  emptyPageTrash(user: Credentials, pages: Pick<PageRecord, 'eid'>[], projectId: string): Promise<void>;
}
