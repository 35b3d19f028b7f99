import { html } from 'lit';
import { icon } from '../../common/icons.ts';
import { logo } from '../../common/logo.ts';
import type { MenuItem } from '../../common/widgets/menu.ts';
import { QZ_WorkspaceSidebar } from './QZ_WorkspaceSidebar.ts';

const leave = () => void qz_main.openDashboard?.();

/** The logo leads to the dashboard. Where the sidebar stands for that, it has the sidebar's button beside it. */
export function homeButton(): unknown {
  if (!QZ_WorkspaceSidebar.isActive())
    return html`<button class="qz-tool" aria-label="Back to the dashboard" @click=${leave}>${logo}</button>`;
  const isOpen = QZ_WorkspaceSidebar.isOpen();
  return html`<span class="qz-tool editor-logo">${logo}</span>
    <button id="qzWSToggle" class="qz-tool" aria-label="Boards (Ctrl + \\)" aria-expanded=${isOpen} aria-controls="qzWSSidebar" @click=${QZ_WorkspaceSidebar.toggle}>
      ${icon('layout-sidebar')}
    </button>`;
}

export const homeItem = (): MenuItem => !QZ_WorkspaceSidebar.isActive() && { label: 'Back to the dashboard', icon: 'home', run: leave };
