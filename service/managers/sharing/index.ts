/*
 * Answers the calls and the open forms by which workspaces and boards are shared, and leaves the
 * work itself to Members. Most calls pass through a wrapper such as inSpace or inProject, which
 * names the role that is needed and hands over the space or project. The record is then tagged
 * with its kind, so one set of Members methods serves both. An invitation travels as a key:
 * openedBy turns the key into the invitation, and accept takes it up. A key that opens nothing
 * ends in the same refusal, whatever has become of the invitation.
 */
import { lastName, newPassword } from '#contract/account-shapes.ts';
import { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import { text } from '#contract/shapes.ts';
import { guestOf } from '../../base/guest.ts';
import { answer, anybody, formPath, inProject, inSpace, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { staysPrivate } from '../../store/Spaces.ts';
import { Members, memberTables, type Shared } from './Members.ts';
import { contactTables, teamCalls } from './team.ts';

/**
 * The kind comes after the spread, so it wins even if the record carries a field of that name at
 * run time.
 */
const ofSpace = (space: Omit<Shared, 'kind'>): Shared => ({ ...space, kind: 'space' });
const ofProject = (project: Omit<Shared, 'kind'>): Shared => ({ ...project, kind: 'project' });

const usedInvitation = 'This invitation was used, withdrawn or replaced: ask for a new one.';

/** Members, invitations and the contacts of a team. */
export default {
  tables: { ...memberTables, ...contactTables },

  calls: {
    ...teamCalls,

    QZ_AtelionShareManager: answer(QZ_AtelionShareManager, {
      getSpaceShareData: inSpace('Reviewer', ({ service, user }, space) => ({
        ...space,
        collaborators: service.spaces.listMembers(user, space),
        invited: service.use(Members).listInvited(ofSpace(space)),
      })),
      addCollaborator: inSpace('Admin', ({ service, user }, space, grant) => service.use(Members).add(user, ofSpace(space), grant)),
      updateCollaborator: inSpace('Admin', ({ service, user }, space, grant) => service.use(Members).update(user, ofSpace(space), grant)),
      removeCollaborator: inSpace('Admin', ({ service, user }, space, { userid }) =>
        service.use(Members).remove(user, ofSpace(space), userid),
      ),
      getSpaceInviteLink: inSpace('Admin', ({ service, user }, space, { userid }) =>
        service.use(Members).linkFor(user, ofSpace(space), userid),
      ),
      sendSpaceInvite: inSpace('Admin', ({ service, user }, space, { member }) =>
        service.use(Members).mail(user, ofSpace(space), member.userid),
      ),
    }),

    QZ_ProjectManager: answer(QZ_ProjectManager, {
      getProjectCollaborators: inProject(
        'Reviewer',
        ({ service }, project) => ({
          collaborators: project.collaborators,
          invited: service.use(Members).listInvited(ofProject(project)),
        }),
        { needs: 'canViewMembers' },
      ),
      addCollaborator: inProject('Admin', ({ service, user }, project, grant) => {
        // A board in a private workspace takes no collaborators of its own. If find yields no
        // space, the optional chaining gives undefined and the board is shared as usual.
        if (service.spaces.find(user, project.spaceId)?.privateSpace) throw new Refusal(staysPrivate);
        return service.use(Members).add(user, ofProject(project), grant);
      }),
      updateCollaborator: inProject('Admin', ({ service, user }, project, grant) =>
        service.use(Members).update(user, ofProject(project), grant),
      ),
      removeCollaborator: inProject('Admin', ({ service, user }, project, { userid }) =>
        service.use(Members).remove(user, ofProject(project), userid),
      ),
    }),

    QZ_UserManager: answer(QZ_UserManager, {
      getInviteLink: inProject('Admin', ({ service, user }, project, { userid }) =>
        service.use(Members).linkFor(user, ofProject(project), userid),
      ),
      sendInvite: inProject('Admin', ({ service, user }, project, { userid }) =>
        service.use(Members).mail(user, ofProject(project), userid),
      ),
      countInvitations: signedIn(({ service, user }) => service.use(Members).countFor(user)),
      acceptInvitation: signedIn(({ service, user }, { key }) => {
        const members = service.use(Members);
        // The key is looked up before the names are compared, because the invitation alone says
        // whom it is for.
        const invitation = members.openedBy(key);
        if (!invitation) throw new Refusal(usedInvitation);
        if (invitation.userid.toLowerCase() !== user.username.toLowerCase())
          throw new Refusal(`This invitation is for ${invitation.userid}.`);
        members.accept(user.username, invitation);
      }),
    }),
  },

  paths: {
    /** Describes an invitation, for the page that its link opens. */
    'GET /invitation': formPath(
      { key: text },
      anybody((service, { key }) => {
        // The key alone decides what is shown, since the reader may have no account yet.
        const invitation = service.use(Members).describe(key);
        if (!invitation) throw new Refusal(usedInvitation);
        return invitation;
      }),
    ),

    /** Makes the account of the invited address. One that was made meanwhile must be the user's own. */
    'POST /join': formPath(
      { key: text, firstName: lastName.default(''), lastName: lastName.default(''), password: newPassword },
      anybody(async (service, { key, ...account }, _caller, cookies) => {
        const { accounts } = service;
        const members = service.use(Members);
        const invitation = members.openedBy(key);
        if (!invitation) throw new Refusal(usedInvitation);
        // The address is taken from the invitation and not from the form, so a key can make or
        // open no account but that of the invited address.
        const [username, guest] = [invitation.userid, guestOf(cookies)];
        // A user with an account gives no more than its password.
        if (!account.firstName && !accounts.username(username)) throw new Refusal('First name is required');
        // Nothing is checked at this point. The function goes to the gate, and only after signUp
        // has made no account, so a new account skips the guess altogether.
        const check = () => accounts.checkPassword(username, account.password, guest);
        if (
          !(await accounts.signUp({ ...account, username }, guest)) &&
          !(await service.gate.guess(accounts.knows(username, guest), check))
        )
          throw new Refusal(`There is an account for ${username} already: enter its password.`);
        // Checking takes time, in which the invitation may have been withdrawn.
        const standing = members.openedBy(key);
        // Only this second lookup counts. If the invitation went away during the wait, the account
        // stays, nothing is joined and no error is raised. The spelling that the account has for
        // the name is preferred to that of the invitation.
        if (standing) members.accept(accounts.username(username) ?? username, standing);
      }),
    ),
  },
} satisfies Manager;
