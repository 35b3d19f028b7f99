import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { homeButton, homeItem } from './home-button.ts';
import { publicTitle } from './public-title.ts';

/** The way back to the dashboard, and the project with its menu. A long title is cut; its tooltip has the whole and the page. */
export function projectTitle(editor: EditorController): unknown {
  if (qz_main.PUBLIC) return publicTitle(editor);
  const { projectObj, page } = editor;
  const menu = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      ...editor.featureItems('project'),
      'line',
      ...(qz_main.protectionItems?.() ?? []),
      'line',
      homeItem(),
    ]);
  return html`${homeButton()}
    ${
      projectObj
        ? html`<button class="qz-btn is-plain" title="${projectObj.title} / ${page?.pageName}" aria-haspopup="menu" @click=${menu}>
              <span class="qz-clip editor-title">${projectObj.title}</span>${icon('chevron-down')}
            </button>
            ${isPrivate(projectObj) ? html`<span class="qz-tag" title="Only you can open this project">${icon('lock')} Private</span>` : nothing}`
        : nothing
    }`;
}

/**
 * Whether nobody else sees the project. Members see those of a workspace, and the room hears of those who were invited since the window
 * opened.
 */
function isPrivate({ share, spaceId, collaborators }: QZ_Project): boolean {
  const others = qz_main.rtc?.memberCollection.data ?? [];
  return !qz_main.FILEMODE && !share && (!spaceId || spaceId === 'default') && Math.max(collaborators.length, others.length) < 2;
}
