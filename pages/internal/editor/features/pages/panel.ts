/*
 * Draws the page panel and handles its search field. The methods run with a `PageController` as
 * `this`, and read the tree, the search text and the user's rights from it. Each drawing brings
 * the tree up to date first; the buttons only call other methods of the controller, or load
 * another controller when clicked.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { searchField, smallButton, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { matchesSearch } from '#contract/search.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { PageController } from './PageController.ts';

/** The side panel: the tree under a search field, the buttons beside its title, and those at its foot. */
export const pagePanelOperations = {
  panelTools(): unknown {
    const thumbnails = { value: this.displayPageThumbnail, write: () => this.toggleThumbnail() };
    const adding = [
      smallButton('Add folder', 'folder', () => this.openAddFolderDialog({ names: true })),
      smallButton('Add page', 'plus', () => this.openAddPageDialog({ names: true })),
    ];
    // In `FILEMODE` there is no switch for pictures, and only those who may change pages can add
    // any.
    return [qz_main.FILEMODE ? nothing : toggleButton('Page pictures', thumbnails, 'photo'), this.canChangePages ? adding : nothing];
  },

  panelContent(): unknown {
    // Must come before the template, which places the tree's own element and does not fill it.
    this.refreshTree();
    return html`<div class="qz-side-tools">${searchField('Search pages', { value: this.search, write: (text) => this.find(text) })}</div>
      <div class="pages-tree">${this.treeview.element}</div>
      ${this.panelFoot()}`;
  },

  panelFoot(): unknown {
    const { editor, canChangePages } = this;
    // Neither the master, nor the overview of all pages, nor the editing tools would be left to
    // show.
    if (qz_main.FILEMODE && !canChangePages) return nothing;
    // Without an open page, a master or a page of that id, the button reads "Select Master".
    const master = QZ_PagePool.getPage(editor.page?.masterPage ?? '');
    const masterButton = html`<button class="qz-btn" title="Master page" @click=${() => this.openMasterChoice()}>
      ${icon('stack-2')}<span class="qz-clip">${master?.pageName ?? 'Select Master'}</span>
    </button>`;
    const allPages = html`<button class="qz-btn is-plain" @click=${() => this.openPageGrid('grid')}>${icon('layout-grid')}All pages</button>`;
    // Controllers are fetched on the click; if one is not available, nothing opens.
    const editing = [
      toolButton('Rename', 'pencil', () => this.pageEditHandler()),
      toolButton('Page size and background', 'aspect-ratio', async () => (await editor.use('pageSetupController'))?.open()),
      toolButton('Grid and snapping', 'grid-4x4', async () => (await editor.use('gridController'))?.openGridDialog()),
      toolButton('Trash', 'trash', () => this.openTrash()),
    ];
    return html`<div class="pages-foot">
      ${canChangePages ? masterButton : nothing}
      <div>${qz_main.FILEMODE || qz_main.IDEAMODE ? nothing : allPages}<span class="qz-grow"></span>${canChangePages ? editing : nothing}</div>
    </div>`;
  },

  find(text: string): void {
    // The text is kept as typed, so the field does not lose a space between two words; only the
    // filter uses the trimmed text. Blanks alone count as no search.
    this.search = text;
    const words = text.trim();
    this.treeview.filter = words ? ({ label }) => matchesSearch(label, words) : undefined;
    // After a search the selected page shows among the others again.
    if (!words && this.selectedPage) this.treeview.reveal(this.selectedPage.eid);
  },
} satisfies ThisType<PageController>;
