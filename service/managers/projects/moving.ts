/*
 * Moves a project into another workspace, or out of any workspace when the id is null. The call
 * first asks for rights in the project and in the target, then mayMove judges companies and
 * ownership, and move changes rows and folder together. Two triggers take ownership away when a
 * member leaves a workspace or becomes a Reviewer there, whichever code changes the members.
 */
import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, type Manager } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder } from '../../store/Files.ts';
import { PublicLinks } from '../../store/PublicLinks.ts';

/** A project belongs to the owner of its workspace, and to the user who brought it there for as long as they may edit there. */
export default {
  tables: {
    'owning a project ends with editing in its workspace': `
      CREATE TRIGGER ownerLeft AFTER DELETE ON spaceMembers BEGIN
        DELETE FROM projectMembers WHERE userid = old.userid AND type = 'Owner' AND projectid IN (SELECT id FROM projects WHERE spaceId = old.spaceid);
      END;
      CREATE TRIGGER ownerDemoted AFTER UPDATE OF type ON spaceMembers WHEN new.type = 'Reviewer' BEGIN
        DELETE FROM projectMembers WHERE userid = new.userid AND type = 'Owner' AND projectid IN (SELECT id FROM projects WHERE spaceId = new.spaceid);
      END;`,
  },

  calls: {
    QZ_AtelionManager: answer(QZ_AtelionManager, {
      updateProjectSpaceID: inProject('Admin', async (caller, project, { spaceId }): Promise<'success'> => {
        const space = spaceId === null ? undefined : caller.space(spaceId, 'Editor');
        if (!mayMove(caller, project, space)) throw new Refusal('Only the owner of this project can move it there.');
        await move(caller, project, space);
        return 'success';
      }),
    }),
  },
} satisfies Manager;

/** Nobody gains a project by moving it, and only its own company gives it away. */
function mayMove({ user }: Caller, project: ProjectRecord, space: AtelionRecord | undefined): boolean {
  // Without a workspace the project would go to the user's own company, so that one is compared.
  const staysInCompany = (space?.clientid ?? user.company) === project.company;
  // An owner from company B may move a project of company A within A, but neither into a workspace
  // of B nor out of all workspaces.
  if (project.permissionType === 'Owner') return staysInCompany || user.company === project.company;
  // Others need a target workspace that they do not own, as owning it would make the project
  // theirs.
  return staysInCompany && space !== undefined && space.permissionType !== 'Owner';
}

async function move({ service, user }: Caller, project: ProjectRecord, space: AtelionRecord | undefined): Promise<void> {
  const { database, files, projects, rooms } = service;
  const company = space?.clientid ?? user.company;
  const change = () => {
    projects.move(project, space?.id ?? null, company);
    // Owners stay only if they may edit in the new workspace. Without one, the comparison with
    // NULL finds no members, so all owners go.
    database.run(
      `DELETE FROM projectMembers WHERE projectid = ? AND type = 'Owner'
       AND userid NOT IN (SELECT userid FROM spaceMembers WHERE spaceid = ? AND type != 'Reviewer')`,
      project.id,
      space?.id ?? null,
    );
    if (space?.privateSpace) {
      // A private board offers no way to end its sharing later.
      database.run('DELETE FROM projectMembers WHERE projectid = ? AND userid != ?', project.id, user.username);
      database.run('DELETE FROM invitations WHERE projectid = ?', project.id);
      service.use(PublicLinks).publish('projects', project.id, false, null);
    }
    // This has to follow the deletion above, which would take the new owner's row away again.
    if (!space) database.run("REPLACE INTO projectMembers (projectid, userid, type) VALUES (?, ?, 'Owner')", project.id, user.username);
  };
  // The record still has the old company, so it gives the folder to move from, and the copy with
  // the new company gives the one to move to.
  await rooms.changeRights(change, () => files.moveFolder(projectFolder(project), projectFolder({ ...project, company })));
}
