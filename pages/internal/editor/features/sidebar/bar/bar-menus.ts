/*
 * Builds the choices of two pickers and acts on the one taken. The first finds another space for a
 * private board: a listed one, a new one, or, for inviting people, one that the user owns alone. A
 * successful move also updates the project record, and the bar if that board is the open one. The
 * second lists the projects of the open board's space. If the spaces or projects were not loaded,
 * no picker opens.
 */
import { QZ_DerezManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import type { NamedSpace } from '#subjects/notices/LogController.ts';
import { openSharing } from '#subjects/sharing/open.ts';
import { Privacy } from '#subjects/sharing/Privacy.ts';
import { moveAndTell, moveItem } from '#subjects/workspaces/moving.ts';
import { createSpace } from '#subjects/workspaces/spaces.ts';
import { isListed, slimProject } from '../records.ts';
import { rowIcon } from '../view/project-icons.ts';
import type { DerezBarController } from './DerezBarController.ts';
import { openPicker } from './picker.ts';

/** Moves a private board, which only its owner sees, to a workspace: to share it, its user chooses with whom. */
export async function openPrivateMove(bar: DerezBarController, anchor: HTMLElement, project = bar.editor.projectObj): Promise<void> {
  const spaces = await QZ_DerezManager.getSpaceList(QZ_UserSession.getUser()).catch(tellProblem);
  if (!spaces || !project) return;
  const targets = spaces.filter(({ builtIn, privateSpace, permissionType }) => !builtIn && !privateSpace && permissionType !== 'Reviewer');
  const failure = 'The board could not be moved.';
  // Kept before follow overwrites spaceId, so that takeSpace can still be told whether the board
  // stayed in the space it came from.
  const privateId = project.spaceId;
  const follow = ({ id, title, clientid }: NamedSpace) => {
    Object.assign(project, { spaceId: id, company: clientid });
    if (project.id === bar.editor.projectObj?.id) bar.takeSpace({ id, title, clientid }, id === privateId);
  };
  const moveTo = async (space: NamedSpace) => {
    if (!(await moveItem(project, space, failure))) return false;
    follow(space);
    return true;
  };
  // With a membersCount of 1 there is no other member who would see the board after the move. If
  // there is no such space, one is created, but only once the callback below runs.
  const ownAlone = targets.find(({ permissionType, membersCount }) => permissionType === 'Owner' && membersCount === 1);
  const privacy = new Privacy(ownAlone?.title ?? ownSpaceTitle(), async () => {
    // moveTo only returns false on failure, so the throw is what keeps this callback from
    // resolving as if the board had been moved.
    if (!(await moveTo(ownAlone ?? (await createSpace(ownSpaceTitle()))))) throw new Error('The board is still private.');
  });
  const invite = (emails = '') => openSharing({ project, privacy }, emails);
  const createFor = async () => {
    const { QZ_SpaceSettingsHost } = await keysWaitFor(import('#subjects/space-settings/QZ_SpaceSettingsHost.ts'));
    let made: QZ_Atelion | undefined;
    await QZ_SpaceSettingsHost.create((space) => {
      made = space;
    });
    // If the space was not created, made is still undefined, and the board is neither moved nor
    // shared.
    if (made && (await moveTo(made))) await openSharing({ space: made });
  };
  const choices = targets.map((space) => ({
    label: `Everyone in ${space.title}`,
    icon: 'layout-grid' as const,
    run: () => moveAndTell(project, space, { failure, follow }),
  }));
  openPicker(anchor, [{ label: 'People I invite, or a public link…', icon: 'user-plus', run: () => keysWaitFor(invite()) }, ...choices], {
    title: 'Share with',
    search: 'Email or space',
    typed: (text) => (text.includes('@') ? { label: `Invite ${text}`, icon: 'user-plus', run: () => invite(text) } : undefined),
    extra: { label: 'New space…', run: createFor },
  });
}

/**
 * The title of the space that is made when a user first shares something. It has their name, as those who are invited have one of their
 * own.
 */
function ownSpaceTitle(): string {
  // A first name of only spaces trims to an empty string, so || goes on to the username up to its
  // @. The first name " Ada " gives "Ada’s space".
  const { firstName, username } = QZ_UserSession.getUser();
  return `${firstName?.trim() || username?.split('@')[0]}’s space`;
}

export async function openProjectList(bar: DerezBarController, button: HTMLElement): Promise<void> {
  const { id: openId, spaceId = '' } = bar.editor.projectObj ?? {};
  const space = await QZ_DerezManager.getAtelionData(QZ_UserSession.getUser(), spaceId, false).catch(tellProblem);
  if (!space) return;
  const choices = space.projects.filter(isListed).map((project) => ({
    label: project.title,
    icon: rowIcon(slimProject(project)),
    isCurrent: project.id === openId,
    // Choosing the project that is already open does no more than close the picker.
    run: () => project.id === openId || bar.openProject(project),
  }));
  openPicker(button, choices, { title: space.title, search: 'Search projects', none: 'This space has no boards yet.' });
}
