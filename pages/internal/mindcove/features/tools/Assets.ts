import { html, render } from 'lit';
import { tabs } from '../../../common/widgets/tabs.ts';
import type { TopbarController } from './TopbarController.ts';

const names = { shapes: 'Diagram Shapes', icons: 'Vector Icons', illustrations: 'Sticker Packs', images: 'Uploaded Files' };

export type LibraryType = keyof typeof names;

/** The menu with the libraries of pictures, one on each tab. */
export class Assets {
  lastLibraryOpened: Exclude<LibraryType, 'images'> = 'shapes';

  constructor(private readonly topbar: TopbarController) {}

  async showIn(element: HTMLElement): Promise<void> {
    element.classList.add('board-assets');
    const artwork = await this.topbar.editor.use('artworkController');
    if (!artwork || !element.isConnected) return;
    const show = (type: LibraryType) => {
      if (type === 'images') return void this.addUploaded();
      this.lastLibraryOpened = type;
      const tools = html`<div class="board-asset-tools">${artwork.panelTools(type)}</div>`;
      render([tabs('Libraries', { value: type, write: show }, names, artwork.panel(type).element), tools], element);
      // Who goes from tab to tab by the arrows stays there.
      if (!element.querySelector('[role="tab"]:focus-visible')) element.querySelector('input')?.focus();
    };
    show(this.lastLibraryOpened);
  }

  /** The board's own pictures have a dialog, which also uploads. */
  async addUploaded(): Promise<void> {
    const { editor } = this.topbar;
    editor.makeWayForTool();
    const library = await editor.use('imageController');
    const image = await library?.pick(names.images);
    if (!image) return;
    const { x, y } = editor.viewCenter;
    const placed = await library?.placeImage(image, { x: x - image.width / 2, y: y - image.height / 2 });
    if (placed) editor.flyToComp(placed);
  }
}
