import { html, type TemplateResult } from 'lit';
import { emptyState } from '../../common/widgets/empty-state.ts';
import { busyLine } from '../../common/widgets/progress.ts';
import type { QZ_Main } from '../../dashboard/QZ_Main.ts';
import { homeView } from './home-view.ts';
import { ProjectList } from './ProjectList.ts';
import { spaceView } from './space-view.ts';

/** One of the views in the well. */
export interface View {
  content: unknown;
  /** Nothing but an empty state, which takes the middle. */
  isEmpty?: boolean;
}

/** The well: the home view, or the open workspace. */
export class WorkView {
  readonly projects: ProjectList;
  readonly files: ProjectList;

  constructor(readonly main: QZ_Main) {
    this.projects = new ProjectList('Projects', main.atelionController, main.lifetime);
    this.files = new ProjectList('Design files', main.atelionController, main.lifetime);
  }

  draw(): TemplateResult {
    const { content, isEmpty } = this.view();
    return html`<main class="qz-well qz-scroll qz-content ${isEmpty ? 'is-empty' : ''}">${content}</main>`;
  }

  afterDraw(): void {}

  private view(): View {
    const { main } = this;
    const { dashboardController: dashboard } = main;
    if (main.OFFLINE) {
      const text = 'Open projects stay open: the Windows menu lists them. Your spaces come back with the connection.';
      return { isEmpty: true, content: emptyState('You are offline', { icon: 'wifi-off', text }) };
    }
    if (dashboard.listing === 'failed') {
      const retry = html`<button class="qz-btn is-main is-large" @click=${() => dashboard.fetchDashboardData()}>Try again</button>`;
      return failed('Your projects could not be loaded', retry);
    }
    if (dashboard.listing === 'loading') return { isEmpty: true, content: busyLine('Loading your projects') };
    return main.HOME ? homeView(this) : spaceView(this);
  }
}

export const failed = (title: string, actions: TemplateResult): View => ({
  isEmpty: true,
  content: emptyState(title, { icon: 'alert-triangle', text: 'The service did not answer.', actions }),
});
