import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { logo } from '#common/logo.ts';
import { tellProblem } from '#common/problems.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { knownLayout } from '#subjects/workspaces/layout.ts';
import { QZ_WorkspaceSidebar } from './QZ_WorkspaceSidebar.ts';

const leave = () => qz_main.openDashboard?.().catch(tellProblem);

/**
 * The label of the home button. In the new layout it leads to the workspace window, on the board that was open last, and not to the
 * dashboard.
 */
export const homeLabel = (): string =>
  qz_main.WORKSPACE_WINDOW || knownLayout().layout === 'new' ? 'Back to my boards' : 'Back to the dashboard';

/** The logo leads to the dashboard. Where the sidebar stands for that, it has the sidebar's button beside it. */
export function homeButton(): unknown {
  if (!QZ_WorkspaceSidebar.isActive()) return html`<button class="qz-tool" aria-label=${homeLabel()} @click=${leave}>${logo}</button>`;
  const isOpen = QZ_WorkspaceSidebar.isOpen();
  return html`<span class="qz-tool editor-logo">${logo}</span>
    <button id="qzWSToggle" class="qz-tool" aria-label="Boards (Ctrl + \\)" aria-expanded=${isOpen} aria-controls="qzWSSidebar" @click=${QZ_WorkspaceSidebar.toggle}>
      ${icon('layout-sidebar')}
    </button>`;
}

export const homeItem = (): MenuItem => !QZ_WorkspaceSidebar.isActive() && { label: homeLabel(), icon: 'home', run: leave };
