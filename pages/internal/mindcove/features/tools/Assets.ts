import { html, render } from 'lit';
import { tabs } from '../../../common/widgets/tabs.ts';
import type { TopbarController } from './TopbarController.ts';

const names = { shapes: 'Diagram Shapes', icons: 'Vector Icons', illustrations: 'Sticker Packs' };

export type LibraryType = keyof typeof names;

/** The menu with the libraries of pictures, one on each tab. */
export class Assets {
  lastLibraryOpened: LibraryType = 'shapes';

  constructor(private readonly topbar: TopbarController) {}

  async showIn(element: HTMLElement): Promise<void> {
    element.classList.add('board-assets');
    const artwork = await this.topbar.editor.use('artworkController');
    if (!artwork || !element.isConnected) return;
    const show = (type: LibraryType) => {
      this.lastLibraryOpened = type;
      const tools = html`<div class="board-asset-tools">${artwork.panelTools(type)}</div>`;
      render([tabs('Libraries', { value: type, write: show }, names, artwork.panel(type).element), tools], element);
      // Who goes from tab to tab by the arrows stays there.
      if (!element.querySelector('[role="tab"]:focus-visible')) element.querySelector('input')?.focus();
    };
    show(this.lastLibraryOpened);
  }
}
