import { html, nothing, type TemplateResult } from 'lit';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { AtelionPage } from '../AtelionPage.ts';
import { handleDesignFileDrop } from './adding-files.ts';
import { homeView } from './home-view.ts';
import { ProjectList } from './ProjectList.ts';
import { searchView } from './search-view.ts';
import { spaceView } from './space-view.ts';
import { TrashView } from './TrashView.ts';

/** The content of one view in the well of a workspace window. */
export interface WellContent {
  content: unknown;
  /** Nothing but an empty state, which takes the middle. */
  isEmpty?: boolean;
}

/** The well: the home view, or the open workspace. */
export class WorkView {
  readonly projects: ProjectList;
  readonly files: ProjectList;
  /** The head of the open workspace is out of sight. */
  isScrolled = false;
  private readonly trash: TrashView;
  private shown: QZ_Atelion | null = null;
  private shownPlace?: string = '';

  constructor(readonly main: AtelionPage) {
    this.projects = new ProjectList('Projects', main.atelionController, main.lifetime);
    this.trash = new TrashView(main);
    this.files = new ProjectList('Design files', main.atelionController, main.lifetime);
  }

  draw(): TemplateResult {
    const { content, isEmpty } = this.view();
    // A view that is nothing but an empty state has no head with its title.
    const title = isEmpty && !Array.isArray(content) ? html`<h1 class="qz-unseen">Projects</h1>` : nothing;
    return html`<main class="qz-well qz-scroll qz-content ${isEmpty ? 'is-empty' : ''}" @scroll=${this.follow}
      @dragover=${this.takeFiles} @dragleave=${this.takeFiles} @drop=${this.takeFiles}>${title}${content}</main>`;
  }

  /** Each workspace comes back where it was left. */
  afterDraw(): void {
    const { HOME, atelionController: atelion } = this.main;
    const place = HOME ? `${atelion.openLabelId} ${atelion.showsPersonas}` : undefined;
    if (place !== undefined && place !== this.shownPlace) document.querySelector('.qz-well')?.scrollTo({ top: 0 });
    this.shownPlace = place;
    const shown = HOME || atelion.globalSearchText ? null : atelion.selectedAtelion;
    if (shown === this.shown || (shown && !shown.projects)) return;
    this.shown = shown;
    const well = document.querySelector('.qz-well');
    for (const list of [this.projects, this.files]) list.measure();
    if (well) well.scrollTop = shown?.lastScrollPos ?? 0;
  }

  private readonly takeFiles = (event: DragEvent): void => handleDesignFileDrop(event, this.main.atelionController);

  private readonly follow = (event: Event): void => {
    const well = event.currentTarget as Element;
    const { atelionController: atelion, dashboardController: dashboard } = this.main;
    if (atelion.isAtHome && !atelion.globalSearchText) dashboard.gallery?.followScroll(event);
    if (atelion.showsPersonas && !atelion.globalSearchText) atelion.personas?.shelves.followScroll(event);
    if (atelion.openLabelId && !atelion.globalSearchText) void atelion.projectLabels?.followScroll(well);
    if (well.scrollTop > 116) atelion.coverController.cancelCoverartReposition();
    if (this.isScrolled !== well.scrollTop > 200) this.main.redraw();
    this.isScrolled = well.scrollTop > 200;
    if (this.shown) this.shown.lastScrollPos = well.scrollTop;
    dashboard.projectListScrollHandler(well);
  };

  private view(): WellContent {
    const { main } = this;
    const { dashboardController: dashboard } = main;
    if (main.OFFLINE) {
      const text = 'Open projects stay open: the Windows menu lists them. Your spaces come back with the connection.';
      const actions = html`<button class="qz-btn is-main is-large" @click=${() => main.checkNetwork()}>Try again</button>
        <button class="qz-btn is-large" @click=${() => dashboard.projectController.openCompCategoryHandler()}>New local file…</button>`;
      return { isEmpty: true, content: emptyState('You are offline', { icon: 'wifi-off', text, actions }) };
    }
    if (dashboard.listing === 'failed') {
      const title = 'Your projects could not be loaded';
      const signIn = html`<button class="qz-btn is-main is-large" @click=${() => main.signInAgain()}>Sign in again</button>`;
      if (dashboard.refusal)
        return { isEmpty: true, content: emptyState(title, { icon: 'lock', text: dashboard.refusal, actions: signIn }) };
      return failed(title, () => dashboard.fetchDashboardData());
    }
    if (dashboard.listing === 'loading') return { isEmpty: true, content: busyLine('Loading your projects') };
    if (main.atelionController.globalSearchText) return searchView(this);
    if (main.atelionController.openSpace?.id === 'trash') return this.trash.draw();
    const { openLabelId, projectLabels, showsPersonas, personas } = main.atelionController;
    if (showsPersonas) return personas?.draw() ?? { isEmpty: true, content: busyLine('Loading the library') };
    if (openLabelId && projectLabels) return projectLabels.views.drawProjects(this);
    return main.HOME ? homeView(this) : spaceView(this);
  }
}

/** The message that something could not be loaded, with a button to try again. */
export function failed(title: string, retry: () => void): WellContent {
  const actions = html`<button class="qz-btn is-main is-large" @click=${retry}>Try again</button>`;
  return { isEmpty: true, content: emptyState(title, { icon: 'alert-triangle', text: 'The service did not answer.', actions }) };
}
