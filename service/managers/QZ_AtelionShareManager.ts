/*
 * Ends or transfers a user's part in a workspace. The calls belong to two contracts but share the
 * stores and the team's list. Leaving changes the members within the rooms' change of rights;
 * handing over first sorts out who cannot be the heir, and answers with a word for each case
 * instead of a refusal.
 */
import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import { answer, inSpace, type Manager } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';
import { handOverSpace } from './sharing/handing-over.ts';
import { TeamMembers } from './sharing/TeamMembers.ts';

/** Leaving a workspace, and handing it over. */
export default {
  calls: {
    QZ_AtelionShareManager: answer(QZ_AtelionShareManager, {
      removeAccessCollaborator: inSpace('Reviewer', async ({ service, user }, space) => {
        // Reviewer is the least role asked for, so owners get this far too and must be stopped
        // here.
        if (space.permissionType === 'Owner') throw new Refusal('The owner cannot leave a workspace: hand it over first.');
        await service.rooms.changeRights(() => service.spaces.removeMember(space, user.username));
        return true;
      }),
    }),

    QZ_AtelionManager: answer(QZ_AtelionManager, {
      changeOwner: inSpace('Owner', async ({ service, user }, space, { email }) => {
        const heir = service.accounts.find(email);
        const team = service.use(TeamMembers);
        // An address without an account passes if it is on the team's list, and then ends at
        // 'notaccepted' below. Only one that is in neither place is 'notexists'.
        if (!heir && !team.list(user.company).some((teammate) => teammate.email === email.trim().toLowerCase())) return 'notexists';
        if (heir?.username === user.username) return 'fail';
        // Nobody is given a workspace who has not said yes to the team.
        if (!heir || !team.heirsOf(user).includes(heir.username)) return 'notaccepted';
        await handOverSpace(service, space, user, heir);
        return `newclientid_${heir.company}`;
      }),
    }),
  },
} satisfies Manager;
