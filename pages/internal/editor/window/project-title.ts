import { html, nothing } from 'lit';
import { icon } from '../../common/icons.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { EditorController } from '../EditorController.ts';

/** The way back to the dashboard, and the project with its menu. A long title is cut; its tooltip has the whole and the page. */
export function projectTitle({ projectObj, page }: EditorController): unknown {
  const menu = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      ...(qz_main.protectionItems?.() ?? []),
      'line',
      { label: 'Back to the dashboard', icon: 'home', run: () => qz_main.openDashboard?.() },
    ]);
  return html`<svg class="qz-mark" viewBox="0 0 20 20" role="img" aria-label="Quazel">
      <path
        d="M10.5 17H5.5A2.5 2.5 0 0 1 3 14.5v-9A2.5 2.5 0 0 1 5.5 3h9A2.5 2.5 0 0 1 17 5.5v5"
        fill="none"
        stroke="currentColor"
        stroke-width="2.4"
        stroke-linecap="round"
      />
      <rect class="handle" x="13" y="13" width="5.6" height="5.6" rx="1.4" />
    </svg>
    ${
      projectObj
        ? html`<button class="qz-btn is-plain" title="${projectObj.title} / ${page?.pageName}" aria-haspopup="menu" @click=${menu}>
              <span class="qz-clip editor-title">${qz_main.REVISION ? 'Revision Preview' : projectObj.title}</span>${icon('chevron-down')}
            </button>
            ${projectObj.share || qz_main.FILEMODE ? nothing : html`<span class="qz-tag">${icon('lock')} Private board</span>`}`
        : nothing
    }`;
}
