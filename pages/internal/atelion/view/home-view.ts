import { html } from 'lit';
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
  const recent =
    recentProjects.length === 0
      ? html`<div class="dashboard-first-steps">${emptyState('Start your first project', { text, actions: firstStepButtons(main) })}</div>`
      : html`<header class="qz-content-head">
            <h2 class="qz-title qz-grow">Recent projects</h2>
            ${viewModeSwitch(main.atelionController)}${newProjectButton(main)}
          </header>
          <div class="qz-content-section">${projects.show(recentProjects, atelionViewMode)}</div>`;
  const welcome = html`<h1 class="qz-title">Hi! ${QZ_UserSession.getUser().firstName}</h1>`;
  return { content: [welcome, main.hvoController.drawHomePrompt(), recent, gallery?.draw()] };
}
