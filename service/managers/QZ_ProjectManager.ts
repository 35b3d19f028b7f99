/*
 * Connects the calls on projects to the stores, after the wrappers have checked the user's role.
 * Some calls need more than that one check: creating in a workspace and naming an Admin ask the
 * caller for a second right. Duplicating is the longest path, through files, the project's row and
 * then each manager that keeps data of its own.
 */
import { randomUUID } from 'node:crypto';
import { QZ_ProjectManager } from '../../contract/managers/QZ_ProjectManager.ts';
import { answer, inProject, type Manager, signedIn } from '../base/manager.ts';
import { projectFolder } from '../store/Files.ts';

export default {
  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      create: signedIn((caller, { project }) => {
        const { spaceId } = project;
        // With no workspace or 'default' the project is created outside any. Otherwise the user
        // must be at least an Editor there, or the call is refused before anything is stored.
        const space = spaceId && spaceId !== 'default' ? caller.space(spaceId, 'Editor') : undefined;
        return caller.service.projects.create(caller.user, project, space);
      }),
      listDefaultProjects: signedIn(({ service, user }, { start, length, search }) =>
        service.projects.listDefault(user, start, length, search),
      ),
      getProjectInfoData: inProject('Reviewer', ({ service }, project) => ({
        ...service.projects.open(project),
        unsaved: service.edits.unsaved(project.id, ''),
      })),
      rename: inProject('Editor', ({ service }, project, given) => {
        service.projects.rename(project, given.project.title);
        return 'updated';
      }),
      updateCategory: inProject('Editor', ({ service }, project, { category, packOrder }) =>
        service.projects.setCategory(project, category, packOrder),
      ),
      addCollaborator: inProject('Admin', (caller, project, { userid, role }) => {
        const { projects, accounts, rooms } = caller.service;
        // An Admin may add others, but only the Owner may add an Admin. The lookup is made for its
        // refusal alone.
        if (role === 'Admin') caller.project(project.id, 'Owner');
        projects.addMember(project, accounts.username(userid), role);
        rooms.tellPresence(project.id);
        return 'success';
      }),
      duplicateSharedProject: inProject('Reviewer', async (caller, original) => {
        const { service, user } = caller;
        // "Copy of " adds 8 characters, so a title of 200 would become 208 and loses its last 8.
        const copy = { ...service.projects.open(original), id: randomUUID(), title: `Copy of ${original.title}`.slice(0, 200) };
        // Files come first, since the transaction's function below is synchronous and cannot wait
        // for them. If copying fails, no project is created. The target lies under the company of
        // the user who copies, not that of the original.
        await service.files.copyFolder(projectFolder(original), projectFolder({ ...copy, company: user.company }));
        return service.database.transaction(() => {
          const created = service.projects.create(user, copy, undefined);
          // Managers without copyProject are passed over. All of this shares one transaction, so
          // if one manager throws, the new project does not stay behind half filled.
          for (const manager of service.registry.managers) manager.copyProject?.(service, original, created);
          return caller.project(created.id);
        });
      }),
      saveNew: inProject('Editor', (caller, project, { project: { data, position } }) => {
        const { rooms, projects } = caller.service;
        // The store is written by a function handed to the rooms, which receive the position along
        // with it, rather than directly as in rename.
        return rooms.save(caller, project.id, '', position, () => projects.save(project, data));
      }),
    }),
  },
} satisfies Manager;
