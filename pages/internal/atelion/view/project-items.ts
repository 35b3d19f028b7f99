import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { formatAgo } from '#common/records/dates.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { card } from '#common/widgets/card.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { userLocale } from '#contract/locale.ts';
import { projectIconOf } from '#subjects/project-icon.ts';
import { isOwnProject } from '#subjects/sharing/open.ts';
import type { AtelionProjectController } from '../AtelionProjectController.ts';

/** One item of a workspace, as a card of the grid or a row of the list. */
export function projectItem(project: QZ_Project, mode: 'grid' | 'list', controller: AtelionProjectController): TemplateResult {
  const { title, updateDate, readonly } = project;
  const open = () => void controller.openProject(project);
  const openOptions = (event: Event) => {
    const anchor = event instanceof MouseEvent && event.type === 'contextmenu' ? event : (event.currentTarget as HTMLElement);
    controller.atelionProjectMenuId = project.id;
    openMenu(anchor, controller.optionsOf(project));
  };
  const useKey = (event: KeyboardEvent) => {
    if (event.key === 'F2') void controller.renameProject(project);
    if (event.key === 'Delete') void controller.openProjectDeleteModal(project);
  };
  const options = html`<button class="qz-tool is-small" aria-label="Options" @click=${openOptions}>${icon('dots')}</button>`;
  const lock = readonly ? html`<span class="dashboard-lock" role="img" aria-label="Locked" data-tooltip>${icon('lock')}</span>` : nothing;
  const globe = project.share
    ? html`<span class="dashboard-lock" role="img" aria-label="Public" data-tooltip>${icon('world')}</span>`
    : nothing;
  const edited = `Edited ${formatAgo(updateDate).replace('Just', 'just')}`;
  const content =
    mode === 'grid'
      ? card(
          {
            name: title,
            detail: edited,
            icon: projectIconOf(project),
            picture: projectPicture(project),
            tools: [globe, lock, options],
          },
          open,
        )
      : html`<div class="qz-row dashboard-row">
          <button class="qz-clip" @click=${open}>${icon(projectIconOf(project))}<span class="qz-clip">${title}</span>${globe}${lock}</button>
          <span class="qz-quiet" title=${updateDate?.toLocaleString(userLocale()) ?? nothing}>${edited}</span>
          <span class="qz-quiet qz-clip">${permissionTypeMsg(project)}</span>${options}
        </div>`;
  return html`<div draggable="true" @contextmenu=${openOptions} @keydown=${useKey}>${content}</div>`;
}

export const projectPicture = (project: QZ_Project): TemplateResult =>
  html`${pictureIfAny(project.thumbnailURL)}<span class="dashboard-no-picture">${icon(projectIconOf(project), 'large')}</span>`;

const permissionTypeMsg = (project: QZ_Project): string =>
  isOwnProject(project) ? 'Owned by me' : `Shared as '${project.permissionType}' by ${project.creator}`;
