/*
 * Moves projects and workspaces to the trash, brings them back and deletes them for good. Moving
 * and restoring only change a mark in the `Trash` store; deleting for good needs that mark to be
 * set already, and has the rooms check their rights afterwards. For projects, restoring and
 * deleting both pass through `trashOf`, which refuses before anything is changed.
 */
import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, inSpace, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { Trash, trashTables } from '../../store/Trash.ts';

/**
 * For the calls that have to reach what is in the trash already: restoring and deleting for good.
 */
const inTrash = { evenInTrash: true };

/** The trash of projects and workspaces. */
export default {
  tables: trashTables,
  calls: {
    QZ_AtelionManager: answer(QZ_AtelionManager, {
      getAtelionTrashList: signedIn(({ service, user }) => service.use(Trash).listSpaces(user)),
      getDesignProjectTrashList: signedIn(({ service, user }) => service.use(Trash).listProjects(user)),
      deleteAtelion: inSpace('Owner', async ({ service }, { id }) => {
        await service.use(Trash).mark('spaces', id, true);
        return true;
      }),
      restoreSpaceFromTrash: inSpace(
        'Owner',
        async ({ service }, { id, isdeleted }) => {
          await service.use(Trash).mark('spaces', id, false);
          // The value from before the change: true if the workspace was in the trash, false if
          // there was nothing to restore.
          return isdeleted;
        },
        inTrash,
      ),
      deleteSpacefromTrash: inSpace(
        'Owner',
        ({ service }, space) => {
          // `inTrash` also lets through a workspace that is still in use, so this keeps it from
          // being deleted in one step.
          if (!space.isdeleted) throw new Refusal('This workspace is not in the trash.');
          service.use(Trash).deleteSpace(space);
          service.rooms.checkRights();
          return true;
        },
        inTrash,
      ),
    }),

    QZ_ProjectManager: answer(QZ_ProjectManager, {
      moveToTrashCan: inProject('Admin', async ({ service }, { id }) => {
        await service.use(Trash).mark('projects', id, true);
        return true;
      }),
      restoreFromTrashCan: inProject(
        'Admin',
        async (caller, project) => {
          await trashOf(caller, project).mark('projects', project.id, false);
          return 'restored';
        },
        inTrash,
      ),
      deleteProjectOnly: inProject('Admin', deleteForGood, inTrash),
      // After `deleteProjectOnly` nothing is left of it here.
      deleteProject: signedIn((caller, { projectId }) => {
        // A project that is gone counts as deleted, so the second of two calls answers true.
        // Looking it up through `caller.project` first would not allow that.
        const isLeft = caller.service.database.get('SELECT 1 FROM projects WHERE id = ?', projectId);
        return !isLeft || deleteForGood(caller, caller.project(projectId, 'Admin', inTrash));
      }),
    }),
  },

  tidy: (service) => service.use(Trash).deleteExpired(),
} satisfies Manager;

export function deleteForGood(caller: Caller, project: ProjectRecord): boolean {
  trashOf(caller, project).deleteProject(project);
  // Comes after the deletion, so that the check already finds the project gone.
  caller.service.rooms.checkRights();
  return true;
}

/**
 * The trash with this project, if it is the user's: one in another company's trash is out of reach, also for the user who has put it there.
 */
function trashOf({ service, user }: Caller, { isdeleted, company }: ProjectRecord): Trash {
  if (!isdeleted || company !== user.company) throw new Refusal('This project is not in your trash.');
  return service.use(Trash);
}
