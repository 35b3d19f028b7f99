import { randomUUID } from 'node:crypto';
import type { QZ_ProjectManager as Contract } from '../../contract/managers/QZ_ProjectManager.ts';
import type { ProjectRecord } from '../../contract/records/ProjectRecord.ts';
import { projectFolder } from '../store/Files.ts';
import type { Implementation } from './manager.ts';

export const QZ_ProjectManager: Implementation<Contract> = {
  create(caller, project) {
    const isInSpace = project.spaceId && project.spaceId !== 'default';
    return caller.service.projects.create(caller.user, project, isInSpace ? caller.space(project.spaceId as string, 'Editor') : undefined);
  },
  listDefaultProjects: ({ service, user }, start, length, search) => service.projects.listDefault(user, start, length, search),
  getProjectInfoData(caller, _company, projectId) {
    const { projects, edits } = caller.service;
    return { ...projects.open(caller.project(projectId)), unsaved: edits.unsaved(projectId, '') };
  },
  rename(caller, _company, { id, title }) {
    caller.service.projects.rename(caller.project(id, 'Editor'), title);
    return 'updated';
  },
  updateCategory: (caller, projectId, _company, category, packOrder) =>
    caller.service.projects.setCategory(caller.project(projectId, 'Editor'), category, packOrder),
  addCollaborator(caller, projectId, userid, role) {
    const { projects, accounts, rooms } = caller.service;
    const project = caller.project(projectId, role === 'Admin' ? 'Owner' : 'Admin');
    projects.addMember(project, accounts.username(userid), role);
    rooms.tellPresence(projectId);
    return 'success';
  },
  async duplicateSharedProject(caller, _company, { id }) {
    const { projects, pages, savedComponents, files } = caller.service;
    const original = caller.project(id);
    const copy = { ...projects.open(original), id: randomUUID(), title: `Copy of ${original.title}`.slice(0, 200), spaceId: 'default' };
    await files.copyFolder(projectFolder(original), projectFolder({ ...copy, company: caller.user.company }));
    return caller.service.database.transaction(() => {
      const created = projects.create(caller.user, copy, undefined);
      pages.copy(original, created);
      savedComponents.copy(original, created);
      return projects.find(caller.user, created.id) as ProjectRecord;
    });
  },
  saveNew(caller, { id, data, position }) {
    const { rooms, projects } = caller.service;
    const project = caller.project(id, 'Editor');
    return rooms.save(caller, id, '', position, () => projects.save(project, data));
  },

  getPageData(caller, projectId, _company, eid) {
    const { pages, edits } = caller.service;
    const project = caller.project(projectId);
    const page = pages.find(project, eid);
    const unsaved = edits.unsaved(projectId, eid);
    if (!page && unsaved.edits.length === 0) return null;
    const unsavedPage = { eid, name: '', projectid: projectId, clientid: project.company, data: '' };
    return { ...unsavedPage, updateDate: new Date(0), deletedBy: null, deleteDate: null, ...page, unsaved };
  },
  savePage(caller, page) {
    const { rooms, pages } = caller.service;
    const project = caller.project(page.projectid, 'Editor');
    const isSaved = rooms.save(caller, project.id, page.eid, page.position, () => pages.save(project, page));
    return isSaved ? (pages.find(project, page.eid)?.updateDate ?? null) : null;
  },
  getOrphanedPages: (caller, projectId, _company, _isPublic, pageIds) =>
    caller.service.pages.listOrphaned(caller.project(projectId), pageIds),

  deletePage: (caller, { eid, projectid }) => caller.service.pages.delete(caller.project(projectid, 'Editor'), eid, caller.user.username),
  restorePage: (caller, { eid, projectid }) => caller.service.pages.restore(caller.project(projectid, 'Editor'), eid),
  listDeletedPages: (caller, _company, projectId) => caller.service.pages.listDeleted(caller.project(projectId)),
  deletePageForever: (caller, { eid, projectid }) => caller.service.pages.deleteForever(caller.project(projectid, 'Editor'), [eid]),
  emptyPageTrash: (caller, pages, projectId) =>
    caller.service.pages.deleteForever(
      caller.project(projectId, 'Editor'),
      pages.map(({ eid }) => eid),
    ),
};
