import { QZ_DerezManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { notice } from '#common/widgets/notice.ts';
import { moveItem } from '#subjects/workspaces/items.ts';
import { isListed, slimProject } from '../records.ts';
import { rowIcon } from '../view/project-icons.ts';
import type { DerezBarController } from './DerezBarController.ts';
import { openPicker } from './picker.ts';

/** A private board is shared by moving it to a space. */
export async function openPrivateMove(bar: DerezBarController, tag: HTMLElement): Promise<void> {
  const spaces = await QZ_DerezManager.getSpaceList(QZ_UserSession.getUser()).catch(tellProblem);
  const { projectObj } = bar.editor;
  if (!spaces || !projectObj) return;
  const targets = spaces.filter(({ builtIn, privateSpace, permissionType }) => !builtIn && !privateSpace && permissionType !== 'Reviewer');
  const choices = targets.map(({ id, title, clientid }) => ({
    label: title,
    icon: 'layout-grid' as const,
    async run() {
      if (!(await moveItem(projectObj, { id, title, clientid }, 'The board could not be moved.'))) return;
      bar.takeSpace({ id, title, clientid }, false);
      notice(`Moved to ${title}`, { icon: 'check' });
    },
  }));
  openPicker(tag, choices, { title: 'Move to a space to share it', search: 'Search spaces', none: 'You have no space to move it to yet.' });
}

export async function openProjectList(bar: DerezBarController, button: HTMLElement): Promise<void> {
  const { id: openId, spaceId = '' } = bar.editor.projectObj ?? {};
  const space = await QZ_DerezManager.getAtelionData(QZ_UserSession.getUser(), spaceId, false).catch(tellProblem);
  if (!space) return;
  const choices = space.projects.filter(isListed).map((project) => ({
    label: project.title,
    icon: rowIcon(slimProject(project)),
    isCurrent: project.id === openId,
    run: () => project.id === openId || bar.openProject(project),
  }));
  openPicker(button, choices, { title: space.title, search: 'Search projects', none: 'This space has no boards yet.' });
}
