import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { answer, inSpace, type Manager } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { projectFolder, spaceFolder } from '../store/Files.ts';
import { isConfirmed } from './sharing/Members.ts';
import { TeamMembers } from './sharing/TeamMembers.ts';

/** Leaving a workspace, and handing it over. */
export default {
  calls: {
    QZ_AtelionShareManager: answer(QZ_AtelionShareManager, {
      removeAccessCollaborator: inSpace('Reviewer', async ({ service, user }, space) => {
        if (space.permissionType === 'Owner') throw new Refusal('The owner cannot leave a workspace: hand it over first.');
        await service.rooms.changeRights(() => service.spaces.removeMember(space, user.username));
        return true;
      }),
    }),

    QZ_AtelionManager: answer(QZ_AtelionManager, {
      changeOwner: inSpace('Owner', async ({ service, user }, space, { email }) => {
        const heir = service.accounts.find(email);
        const team = service.use(TeamMembers).list(user.company);
        const status = team.find((teammate) => teammate.email === email.trim().toLowerCase())?.status;
        if (!heir && !status) return 'notexists';
        if (heir?.username === user.username) return 'fail';
        // Nobody is given a workspace who has not said yes to the team.
        if (!heir || status !== 'accepted' || !isConfirmed(heir)) return 'notaccepted';
        // Whom its owner has invited can still come.
        for (const inviter of ['invitedBy', 'handedBy'])
          service.database.run(
            `UPDATE invitations SET ${inviter} = ? WHERE spaceid = ? AND ${inviter} = ?`,
            heir.username,
            space.id,
            user.username,
          );
        await handOver(service, space, user, heir);
        return `newclientid_${heir.company}`;
      }),
    }),
  },
} satisfies Manager;

/** Hands a workspace over to an heir. Its items and their files go to the heir's company with it; its members get no seat there. */
export async function handOver(service: Service, space: AtelionRecord, owner: UserRow, { username, company }: UserRow): Promise<void> {
  const { database, spaces, files, rooms } = service;
  const { id } = space;
  const projects = database.all<{ id: string; company: string }>('SELECT id, company FROM projects WHERE spaceId = ?', id);
  const change = () => {
    database.run('UPDATE spaces SET clientid = ?, creator = ? WHERE id = ?', company, username, id);
    database.run('UPDATE projects SET company = ? WHERE spaceId = ?', company, id);
    database.run(
      "INSERT INTO spaceMembers (spaceid, userid, type) VALUES (?, ?, 'Owner') ON CONFLICT DO UPDATE SET type = 'Owner'",
      id,
      username,
    );
    spaces.removeMember(space, owner.username);
  };
  await rooms.changeRights(change, () => {
    for (const project of projects) files.moveFolder(projectFolder(project), projectFolder({ ...project, company }));
    files.moveFolder(spaceFolder(space), spaceFolder({ id, clientid: company }));
  });
}
