import { html, nothing } from 'lit';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { firstStepButtons, newProjectButton, viewModeSwitch } from './controls.ts';
import type { WellContent, WorkView } from './WorkView.ts';

/** The recent projects, over the templates. Whoever has none is shown the first step. */
export function homeView({ main, projects }: WorkView): WellContent {
  const { gallery } = main.dashboardController;
  const recentProjects = main.dashboardController.recentProjects.filter(({ isdeleted }) => !isdeleted);
  const { atelionViewMode } = main.atelionController;
  const text = 'Draw the screens of an app or a website, and show them to others.';
  const isNew = recentProjects.length === 0;
  const welcome = html`<header class="qz-content-head">
    <h1 class="qz-title qz-grow qz-clip">Hi! ${QZ_UserSession.getUser().firstName}</h1>
    ${isNew ? nothing : [viewModeSwitch(main.atelionController), newProjectButton(main)]}
  </header>`;
  const recent = isNew
    ? html`<div class="dashboard-first-steps">${emptyState('Start your first project', { text, actions: firstStepButtons(main) })}</div>`
    : html`<h2 class="qz-heading qz-content-section">Recent projects</h2>
        ${projects.show(recentProjects, atelionViewMode)}`;
  return { content: [welcome, main.hvoController.drawHomePrompt(), recent, gallery?.draw()] };
}
