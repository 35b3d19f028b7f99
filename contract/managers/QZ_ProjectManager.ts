import { z } from 'zod';
import type { DocumentRecord, TemplateRecord } from '../records/DocumentRecord.ts';
import type { ActivityRecord } from '../records/LogRecord.ts';
import type { OpenPageRecord, PageRecord } from '../records/PageRecord.ts';
import { longestOptions, longestWords, type OpenProjectRecord, type ProjectRecord } from '../records/ProjectRecord.ts';
import { savedPosition } from '../rooms/edits.ts';
import { type Calls, call, company, count, email, flag, id, longText, projectId, spaceId, text, unread, user } from '../shapes.ts';
import { projectSharing } from '../sharing.ts';

/** What a page sends to make a project; the service fills in the rest. */
const newProject = z.object({
  id,
  title: text,
  projectType: text,
  drawingType: text,
  category: text.optional(),
  powerupId: text.optional(),
  spaceId: spaceId.optional(),
  options: z.string().max(longestOptions).optional(),
  data: longText.optional(),
});
export type NewProject = z.output<typeof newProject>;

/** The last edit that the text has. Where it is missing, the text replaces whatever co-editors have done. */
const position = savedPosition.optional();

const page = z.object({ eid: id, projectid: projectId });
/** A page to be saved. Where `data` is empty, `compressedData` holds it: UTF-8, compressed by gzip, in Base64. */
const newPage = page.extend({ name: longText, data: longText, compressedData: longText.optional(), position });
export type NewPage = z.output<typeof newPage>;

const project = z.object({ id: projectId });

/** An entry of a feed; who made it and when is the service's to say. */
export const newActivity = z.object({
  id,
  type: text,
  /** It may hold the notes of a file. */
  operation: z.string().max(longestWords + 1000),
  label: text,
  action: flag,
  spaceid: spaceId.optional(),
  projectid: projectId.optional(),
  projectType: text.optional(),
  thumb: text.nullish(),
});
export type NewActivity = z.output<typeof newActivity>;

/** Content that another program has made: its kind, and the text that it holds. */
export interface StoredAction {
  type: string;
  json: string;
}

/** Projects and their pages. */
export const QZ_ProjectManager = {
  /** Makes a project of the user's company; an unknown or empty `spaceId` puts it into no workspace. */
  create: call({ user }, { project: newProject }).answers<unknown>(),
  /** One page of the projects in no workspace, the last changed first. */
  listDefaultProjects: call({ user }, { start: count }, { length: count }, { search: text }, { label: text.optional() }).answers<
    ProjectRecord[]
  >(),
  /**
   * The project with its XML. Given a `pageId`, that page comes along, and with an empty one the first. Of a large page only what lies in the
   * `view` does, where that is given.
   */
  getProjectInfoData: call(
    { company },
    { projectId },
    { pageId: text.optional() },
    { takesCompressed: flag.optional() },
    { view: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }).optional() },
    { takesPatches: flag.optional() },
  ).answers<OpenProjectRecord>(),
  rename: call({ user }, { company }, { project: z.object({ id: projectId, title: text }) }).answers<'updated'>(),
  /** `packOrder` lists the palettes in their order: "featured--||--1". */
  updateCategory: call({ user }, { projectId }, { company }, { category: text }, { packOrder: text }).answers(),
  /** Stores the icon as `icon` in the project's options; empty for none. */
  setProjectIcon: call({ user }, { company }, { projectId }, { icon: z.string().regex(/^[\w-]{0,64}$/) }).answers<string>(),
  ...projectSharing,
  /** The user leaves a project of somebody else. */
  deleteSharedProject: call({ user }, { projectId }).answers(),
  /** A copy with its pages and files, in no workspace, which belongs to the user. */
  duplicateSharedProject: call({ user }, { company }, { project: z.object({ id: projectId }) }, { username: email }).answers<unknown>(),
  /** Packs a project of the former Flash editor into an archive at that key, or answers "fail". The local service has none. */
  exportFlashAsHTML5: call({ title: text }, { key: text }, { fileName: text }, { project }, { user }).answers<string>(),
  /** What another program has stored for a board, to be shown when it opens. The local service has none. */
  getGPTActionObj: call({ actionId: text }, { projectId }).answers<StoredAction | null>(),
  /** The text of one clip of the caller, compressed by "deflate", as base64; null for one that is not there. */
  getChromeData: call({ clip: text }).answers<string | null>(),
  /** Takes an item of a power-up from its workspace, and answers its names as JSON. */
  unpinPowerupData: call({ user }, { projectId }).answers<string>(),
  /** A copy beside the original. */
  duplicate: call({ user }, { company }, { project }, { newId: id }).answers<unknown>(),
  /** Gives another account a copy of its own. */
  copyProject: call({ user }, { company }, { project }, { email }).answers<'success' | 'notexist' | 'fail'>(),
  /** Locks it: nobody can change it. */
  updateReadonlyProject: call({ user }, { project }).answers<boolean>(),
  restoreReadonlyProject: call({ user }, { project }).answers<boolean>(),
  /** Stores the project XML. Only a service that numbers edits answers false, when it lacks what co-editors have done. */
  saveNew: call({ user }, { project: z.object({ id: projectId, data: longText, position }) }).answers<unknown>(),

  /**
   * Null for a page that was never saved; with a `revisionId`, the page as it was then. A window that `takesPatches` also gets the edits that
   * lack their whole text.
   */
  getPageData: call(
    { user },
    { projectId },
    { company },
    { eid: id },
    { isPublic: flag },
    { revisionId: id.nullable() },
    { takesCompressed: flag.optional() },
    { takesPatches: flag.optional() },
  ).answers<OpenPageRecord | null>(),
  /** Answers when the service stored it; null when the text lacks what co-editors have done, and has to be taken anew. */
  savePage: call({ user }, { page: newPage }).answers<Date | null>(),
  /** Has the service draw a saved page, unless the project says that it `takesPictures`. */
  createPageScreenshotChrome: call({ projectId }, { company }, { eid: id }).answers<unknown>(),
  /** The saved pages that are neither in the list nor in the trash. */
  getOrphanedPages: call({ user }, { projectId }, { company }, { isPublic: flag }, { pageIds: z.array(text) }).answers<PageRecord[]>(),

  /** The trash lists it under this name, also when it was never saved. */
  deletePage: call({ user }, { page: page.extend({ name: longText.optional() }) }).answers(),
  restorePage: call({ user }, { page }).answers(),
  listDeletedPages: call({ user }, { company }, { projectId }).answers<PageRecord[]>(),
  deletePageForever: call({ user }, { page }).answers(),
  emptyPageTrash: call({ user }, { pages: z.array(z.object({ eid: id })) }, { projectId }).answers(),

  /** How many comments each page has, by its eid. */
  getCommentData: call({ user }, { projectId }, { company }, { isPublic: flag }).answers<Record<string, number> | null>(),
  /** Null while the project has no document. */
  getDocs: call({ user }, { projectId }).answers<DocumentRecord | null>(),
  /** Given the `version` that it began with, it is not stored over a newer one, which is the answer then. */
  saveDocs: call({ user }, { projectId }, { document: z.object({ compressedData: longText, version: count.optional() }) }).answers<{
    version?: number;
    newer?: DocumentRecord;
  } | null>(),
  listAllDocTemplates: call().answers<TemplateRecord[]>(),
  getDocTemplate: call({ template: z.object({ id }) }).answers<Pick<DocumentRecord, 'data'>>(),
  saveDocTemplate: call(
    { user },
    { template: z.object({ id, title: text.min(1), tags: text.nullish(), compressedData: longText }) },
  ).answers(),

  moveToTrashCan: call({ user }, { company }, { projectId }).answers<unknown>(),
  restoreFromTrashCan: call(
    { user },
    { company },
    { projectId },
    { projectType: unread<string>() },
    { space: unread<string>() },
    { drawingType: unread<string>() },
  ).answers<string>(),
  /** Deleting for good takes both, in this order. */
  deleteProjectOnly: call({ user }, { company }, { projectId }, { space: unread<string>() }).answers<unknown>(),
  deleteProject: call({ user }, { company }, { projectId }, { space: unread<string>() }).answers<unknown>(),

  addActivity: call({ user }, { activity: newActivity }, { flag }).answers(),
  listProjectActivity: call(
    { user },
    { company },
    { projectId },
    { limit: count },
    { start: count },
    { search: text },
    { category: text },
  ).answers<ActivityRecord[] | null>(),
  /** The newest first; the category is "all" or the type of the entries. */
  listSpaceActivity: call(
    { user },
    { company },
    { spaceId },
    { limit: count },
    { start: count },
    { search: text },
    { category: text },
  ).answers<ActivityRecord[]>(),
  /** Invites a member to the team chat. */
  sendInvite: call({ user }, { project }, { userid: email }).answers(),
};
export type QZ_ProjectManager = Calls<typeof QZ_ProjectManager>;
