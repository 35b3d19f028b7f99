/*
 * Shows the project's pages in a dialog with three views, of which this code draws only the cards;
 * the sitemap and the workflow come from controllers of their own. `lastViewOpened` decides what
 * the bar and the body draw, and it outlives the dialog, while `overview` holds the dialog only as
 * long as it is open. Changes of state become visible through `overview.redraw()`, which calls
 * both drawing methods again.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { card } from '#common/widgets/card.ts';
import { choice, searchField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { matchesSearch } from '#contract/search.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { commentBadge, pagePicture } from '../../window/page-picture.ts';
import { countComments } from '../count-comments.ts';
import type { PageController } from './PageController.ts';

/**
 * The keys are also the type `OverviewType` and the keys of `tools` in `overviewBar`, so a new
 * view needs an entry there and a branch in `overviewBody`.
 */
const views = { grid: 'Pages', sitemap: 'Sitemap', workflow: 'Workflow' };

export type OverviewType = keyof typeof views;

/** Shows all pages over the whole window: as cards, as a sitemap, and by their status. */
export const overviewOperations = {
  /** Opens the overview with the view that it had last, unless `isForced`. A file has no pictures, and so no overview. */
  async openPageGrid(type: string, { isForced = false } = {}): Promise<void> {
    // An open overview is not opened twice.
    if (this.overview || qz_main.IDEAMODE || qz_main.SUGGESTMODE || qz_main.FILEMODE || this.editor.CURRENTMODE === 'docs') return;
    // Pictures show what is saved.
    void this.editor.saveProject();
    // Any unknown type falls back to the cards.
    const asked = type === 'sitemap' || type === 'workflow' ? type : 'grid';
    const bar = (dialog: Dialog<void>) => {
      // The dialog is kept from here because `openDialog` returns only a promise for its closing.
      this.overview = dialog;
      return this.overviewBar();
    };
    const closed = openDialog({ title: this.editor.projectObj?.title ?? '', bar, body: () => this.overviewBody() });
    // If the workflow was shown last, a call with `grid` opens the workflow again; with `isForced`
    // it opens the cards.
    await this.switchView(isForced ? asked : (this.lastViewOpened ?? asked));
    void closed.then(() => {
      // Without this the check at the top of `openPageGrid` would refuse every later opening.
      this.overview = undefined;
      this.sitemapController?.showPanel(undefined);
      qz_main.workflowController?.closeView();
    });
  },

  closePageGrid(): void {
    this.overview?.close();
  },

  async switchView(view: OverviewType): Promise<void> {
    const redraw = () => this.overview?.redraw();
    // Set before anything is awaited, so that the redraw below already shows the new choice while
    // its controller may still be loading.
    this.lastViewOpened = view;
    redraw();
    if (view === 'grid') void countComments(this.editor);
    if (view === 'workflow') (await this.editor.use('workflowController'))?.openView({ redraw, open: (page) => this.goToPage(page) });
    else qz_main.workflowController?.closeView();
    if (view !== 'sitemap') this.sitemapController?.showPanel(undefined);
    if (view === 'sitemap') {
      const { SitemapController } = await import('./sitemap/SitemapController.ts');
      // One controller serves all later switches to the sitemap, also after the dialog was closed
      // and opened again.
      this.sitemapController ??= new SitemapController(this);
      this.sitemapController.open();
    }
    // The first redraw may have come before the controller existed, when its content was still
    // undefined. This one shows it.
    redraw();
  },

  /** Leaves the overview for a page, unless the user may not see that. */
  async goToPage(page: QZ_Page): Promise<void> {
    // For a folder, or a page hidden from this viewer, the overview stays open. `pageItemClick`
    // then makes its own checks.
    if (!page.folder && !(page.navHide && this.editor.isViewing)) this.closePageGrid();
    await this.pageItemClick({ id: page.eid, label: page.pageName, page });
  },

  overviewBar(): unknown {
    const view = this.lastViewOpened ?? 'grid';
    const search = (text: string) => {
      this.gridSearch = text;
      this.overview?.redraw();
    };
    // Functions, so that only the tools of the view shown are built.
    const tools = {
      grid: () => searchField('Search pages', { value: this.gridSearch, write: search }),
      sitemap: () => this.sitemapController?.tools(),
      workflow: () => qz_main.workflowController?.tools(),
    };
    return html`<div class="pages-views">${choice('View', { value: view, write: (chosen) => this.switchView(chosen) }, views)}</div>
      ${this.isGenerating ? busyLine('Writing the sitemap') : nothing}<span class="qz-grow"></span>${tools[view]()}`;
  },

  overviewBody(): unknown {
    if (this.lastViewOpened === 'sitemap') return this.sitemapController?.content();
    if (this.lastViewOpened === 'workflow') return qz_main.workflowController?.content();
    // Before the first `switchView` there is no view yet and the body stays empty, though the bar
    // already marks the cards.
    return this.lastViewOpened ? this.listPageGrid() : nothing;
  },

  /** A card for each page that viewers can reach and that the search admits. */
  listPageGrid(): unknown {
    const words = this.gridSearch.trim();
    const all = this.editor.isViewing ? QZ_PagePool.getOffered() : QZ_PagePool.getPages().data;
    // Hidden pages are left out for editors too, not just for viewers.
    const shown = all.filter((page) => !page.folder && !page.navHide && matchesSearch(page.pageName, words));
    const cardOf = (page: QZ_Page) =>
      card(
        { name: page.pageName, picture: html`${pagePicture(page)}`, tools: commentBadge(page.comments) },
        () => void this.goToPage(page),
      );
    // Keyed by page id, so that a card stays with its page while the search narrows the list.
    const cards = html`<div class="qz-cards">${repeat(shown, ({ eid }) => eid, cardOf)}</div>`;
    // An empty list has two reasons: with search words nothing matched them, without any there is
    // no visible page.
    const none = () => emptyState(words ? 'No page has such a name' : 'All pages are hidden', { icon: words ? 'search' : 'eye-off' });
    return html`<div class="qz-well pages-grid">${shown.length > 0 ? cards : none()}</div>`;
  },
} satisfies ThisType<PageController>;
