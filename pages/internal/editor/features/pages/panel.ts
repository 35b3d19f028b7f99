import { html, nothing } from 'lit';
import { icon } from '../../../common/icons.ts';
import { searchField, toggleButton } from '../../../common/widgets/controls.ts';
import type { PageController } from './PageController.ts';

/** The side panel: the tree under a search field, and the buttons beside its title. */
export const panelOperations = {
  panelTools(): unknown {
    const thumbnails = { value: this.displayPageThumbnail, write: () => this.toggleThumbnail() };
    const button = (label: string, name: 'plus' | 'folder', run: () => Promise<void>) =>
      html`<button class="qz-tool is-small" aria-label=${label} @click=${run}>${icon(name)}</button>`;
    const adding = [
      button('Add folder', 'folder', () => this.openAddFolderDialog({ names: true })),
      button('Add page', 'plus', () => this.openAddPageDialog({ names: true })),
    ];
    return [qz_main.FILEMODE ? nothing : toggleButton('Page pictures', thumbnails, 'photo'), this.canChangePages ? adding : nothing];
  },

  panelContent(): unknown {
    this.refreshTree();
    return html`<div class="qz-side-tools">${searchField('Search pages', { value: this.search, write: (text) => this.find(text) })}</div>
      <div class="pages-tree">${this.treeview.element}</div>`;
  },

  find(text: string): void {
    this.search = text;
    const words = text.trim().toLowerCase();
    this.treeview.filter = words ? ({ label }) => label.toLowerCase().includes(words) : undefined;
  },
} satisfies ThisType<PageController>;
