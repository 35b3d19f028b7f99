/*
 * Builds the bar across the top of the dashboard from the main object's state at the moment of
 * drawing. Nothing is kept here, so a change of that state shows only when the window is drawn
 * again.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { logo } from '#common/logo.ts';
import { dashboard_template, menuButtons } from '#subjects/application-menu.ts';
import { openChosenFiles } from '#subjects/files/file-windows.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function dashboardTopBar(main: QZ_Main): TemplateResult {
  // Built in any case, but placed only when the controller offers a tour and the window is online.
  const tour = html`<button class="qz-btn is-plain" @click=${() => main.openTour()}>${icon('route')}Take the tour</button>`;
  return html`<header class="qz-bar">
    <button class="qz-tool" aria-label="Home" @click=${() => main.atelionController.openDashboardHome()}>
      ${logo}
    </button>
    <strong class="qz-name">Quazel</strong>
    <span class="qz-grow"></span>
    ${main.workspaceHost.banner()}
    ${main.dashboardController.offersTour && !main.OFFLINE ? tour : nothing}
    ${main.OFFLINE ? nothing : main.clipTray?.launcher()}
    <button class="qz-btn is-plain" @click=${openChosenFiles}>${icon('folder-open')}Open file</button>
    ${menuButtons(dashboard_template())}
  </header>`;
}
