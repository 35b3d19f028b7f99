import { html, nothing } from 'lit';
import { icon } from '../../common/icons.ts';
import { logo } from '../../common/logo.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { EditorController } from '../EditorController.ts';

/** The way back to the dashboard, and the project with its menu. A long title is cut; its tooltip has the whole and the page. */
export function projectTitle({ projectObj, page }: EditorController): unknown {
  const leave = () => void qz_main.openDashboard?.();
  const menu = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      ...(qz_main.protectionItems?.() ?? []),
      'line',
      { label: 'Back to the dashboard', icon: 'home', run: leave },
    ]);
  return html`<button class="qz-tool" aria-label="Back to the dashboard" @click=${leave}>${logo}</button>
    ${
      projectObj
        ? html`<button class="qz-btn is-plain" title="${projectObj.title} / ${page?.pageName}" aria-haspopup="menu" @click=${menu}>
              <span class="qz-clip editor-title">${qz_main.REVISION ? 'Revision Preview' : projectObj.title}</span>${icon('chevron-down')}
            </button>
            ${projectObj.share || qz_main.FILEMODE ? nothing : html`<span class="qz-tag">${icon('lock')} Private board</span>`}`
        : nothing
    }`;
}
