import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '../../common/icons.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { formatAgo } from '../../common/records/dates.ts';
import type { QZ_Project } from '../../common/records/QZ_Project.ts';
import { card } from '../../common/widgets/card.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { AtelionProjectController } from '../AtelionProjectController.ts';

/** One item of a workspace, as a card of the grid or a row of the list. */
export function projectItem(project: QZ_Project, mode: 'grid' | 'list', controller: AtelionProjectController): TemplateResult {
  const { title, updateDate, readonly } = project;
  const open = () => void controller.openProject(project);
  const openOptions = (event: Event) => {
    const anchor = event instanceof MouseEvent && event.type === 'contextmenu' ? event : (event.currentTarget as HTMLElement);
    openMenu(anchor, controller.optionsOf(project));
  };
  const useKey = (event: KeyboardEvent) => {
    if (event.key === 'F2') void controller.renameProject(project);
    if (event.key === 'Delete') void controller.openProjectDeleteModal(project);
  };
  const options = html`<button class="qz-tool is-small" aria-label="Options" @click=${openOptions}>${icon('dots')}</button>`;
  const lock = readonly ? html`<span class="dashboard-lock" role="img" aria-label="Locked" data-tooltip>${icon('lock')}</span>` : nothing;
  const edited = `Edited ${formatAgo(updateDate).replace('Just', 'just')}`;
  const content =
    mode === 'grid'
      ? card(
          {
            name: title,
            detail: edited,
            icon: iconOf(project),
            picture: pictureOf(project),
            tools: [lock, options],
          },
          open,
        )
      : html`<div class="qz-row dashboard-row">
          <button class="qz-clip" @click=${open}>${icon(iconOf(project))}<span class="qz-clip">${title}</span>${lock}</button>
          <span class="qz-quiet" title=${updateDate?.toLocaleString() ?? nothing}>${edited}</span>
          <span class="qz-quiet qz-clip">${permissionTypeMsg(project)}</span>${options}
        </div>`;
  return html`<div draggable="true" @contextmenu=${openOptions} @keydown=${useKey}>${content}</div>`;
}

/** One that cannot be loaded gives way. */
export const picture = (address: string): TemplateResult =>
  html`<img src=${address} alt="" loading="lazy" decoding="async" @error=${({ currentTarget }: Event) => (currentTarget as Element).remove()} />`;

export const pictureOf = (project: QZ_Project): TemplateResult =>
  project.thumbnailURL ? picture(project.thumbnailURL) : html`<span class="dashboard-no-picture">${icon(iconOf(project), 'large')}</span>`;

function permissionTypeMsg({ company, permissionType, creator }: QZ_Project): string {
  return company === QZ_UserSession.getUser().company ? 'Owned by me' : `Shared as '${permissionType}' by ${creator}`;
}

/** The picture of what kind of item it is. */
export function iconOf({ projectType, drawingType, category }: QZ_Project): IconName {
  const icons: { [kind: string]: IconName } =
    projectType === 'designfile'
      ? { image: 'photo', pdf: 'file-type-pdf', video: 'video', audio: 'volume' }
      : { mindcove: 'sticker-2', flow: 'route', designer: 'shape', doc: 'file', sitemap: 'sitemap' };
  return icons[projectType === 'designfile' ? category : drawingType] ?? (projectType === 'uidrawing' ? 'layout' : 'file');
}
