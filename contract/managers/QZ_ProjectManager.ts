import { z } from 'zod';
import type { OpenPageRecord, PageRecord } from '../records/PageRecord.ts';
import type { OpenProjectRecord, ProjectRecord } from '../records/ProjectRecord.ts';
import { type Calls, call, company, count, email, flag, id, longText, projectId, spaceId, text, user } from '../shapes.ts';

/** What a page sends to make a project; the service fills in the rest. */
const newProject = z.object({
  id,
  title: text,
  projectType: text,
  drawingType: text,
  category: text.optional(),
  powerupId: text.optional(),
  spaceId: spaceId.optional(),
  options: longText.optional(),
  data: longText.optional(),
});
export type NewProject = z.output<typeof newProject>;

/** How far a saved text has come. Without it the text replaces whatever co-editors have done. */
const position = z.object({ seq: count, writer: text, number: count, replaces: flag.optional() }).optional();

const page = z.object({ eid: id, projectid: projectId });
const newPage = page.extend({ name: longText, data: longText, position });
export type NewPage = z.output<typeof newPage>;

/** Projects and their pages. */
export const QZ_ProjectManager = {
  /** Makes a project of the user's company; an unknown or empty `spaceId` puts it into no workspace. */
  create: call({ user }, { project: newProject }).answers<unknown>(),
  /** One page of the projects in no workspace, the last changed first. */
  listDefaultProjects: call({ user }, { start: count }, { length: count }, { search: text }).answers<ProjectRecord[]>(),
  /** The project with its XML. */
  getProjectInfoData: call({ user }, { company }, { projectId }).answers<OpenProjectRecord>(),
  rename: call({ user }, { company }, { project: z.object({ id: projectId, title: text }) }).answers<'updated'>(),
  /** `packOrder` lists the palettes in their order: "featured--||--1". */
  updateCategory: call({ user }, { projectId }, { company }, { category: text }, { packOrder: text }).answers(),
  /** Opens the project to another user of the service; only its owner adds administrators. */
  addCollaborator: call(
    { user },
    { projectId },
    { userid: email },
    { role: z.enum(['Reviewer', 'Editor', 'Admin'], 'There is no such role.') },
  ).answers<'success'>(),
  /** A copy with its pages and files, in no workspace, which belongs to the user. */
  duplicateSharedProject: call({ user }, { company }, { project: z.object({ id: projectId }) }, { username: email }).answers<unknown>(),
  /** Stores the project XML. Only a service that numbers edits answers false, when it lacks what co-editors have done. */
  saveNew: call({ user }, { project: z.object({ id: projectId, data: longText, position }) }).answers<unknown>(),

  /** Null for a page that was never saved. */
  getPageData: call(
    { user },
    { projectId },
    { company },
    { eid: id },
    { isPublic: flag },
    { revisionId: id.nullable() },
  ).answers<OpenPageRecord | null>(),
  /** Answers when the service stored it; null when the text lacks what co-editors have done, and has to be taken anew. */
  savePage: call({ user }, { page: newPage }).answers<Date | null>(),
  /** The saved pages that are neither in the list nor in the trash. */
  getOrphanedPages: call({ user }, { projectId }, { company }, { isPublic: flag }, { pageIds: z.array(text) }).answers<PageRecord[]>(),

  deletePage: call({ user }, { page }).answers(),
  restorePage: call({ user }, { page }).answers(),
  listDeletedPages: call({ user }, { company }, { projectId }).answers<PageRecord[]>(),
  deletePageForever: call({ user }, { page }).answers(),
  emptyPageTrash: call({ user }, { pages: z.array(z.object({ eid: id })) }, { projectId }).answers(),
};
export type QZ_ProjectManager = Calls<typeof QZ_ProjectManager>;
