import './pages.css';
import { html, nothing } from 'lit';
import { icon } from '../../../common/icons.ts';
import { searchField, toggleButton } from '../../../common/widgets/controls.ts';
import type { SidePanel } from '../../window/side-panels.ts';
import type { PageController } from './PageController.ts';

let search = '';

export const pagesPanel: SidePanel = {
  id: 'qzNavPagesBtn',
  title: 'Pages',
  icon: 'files',
  tools: ({ pageController: pages }) => {
    const thumbnails = { value: pages.displayPageThumbnail, write: () => pages.toggleThumbnail() };
    const button = (label: string, name: 'plus' | 'folder', run: () => Promise<void>) =>
      html`<button class="qz-tool is-small" aria-label=${label} @click=${run}>${icon(name)}</button>`;
    return html`${qz_main.FILEMODE ? nothing : toggleButton('Page pictures', thumbnails, 'photo')}
      ${
        pages.canChangePages
          ? [
              button('Add folder', 'folder', () => pages.openAddFolderDialog({ names: true })),
              button('Add page', 'plus', () => pages.openAddPageDialog({ names: true })),
            ]
          : nothing
      }`;
  },
  content: ({ pageController: pages }) => {
    pages.refreshTree();
    return html`<div class="qz-side-tools">${searchField('Search pages', { value: search, write: (text) => find(text, pages) })}</div>
      <div class="pages-tree">${pages.treeview.element}</div>`;
  },
};

function find(text: string, { treeview }: PageController): void {
  search = text;
  const words = text.trim().toLowerCase();
  treeview.filter = words ? ({ label }) => label.toLowerCase().includes(words) : undefined;
}
