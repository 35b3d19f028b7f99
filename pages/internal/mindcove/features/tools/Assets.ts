import { html, render } from 'lit';
import { tabs } from '#common/widgets/tabs.ts';
import { shapeDiagramPrompt } from './shape-diagram.ts';
import type { TopbarController } from './TopbarController.ts';

const names = { shapes: 'Diagram Shapes', icons: 'Vector Icons', illustrations: 'Sticker Packs', images: 'Uploaded Files' };

export type LibraryType = keyof typeof names;

/** The menu with the libraries, one on each tab. */
export class Assets {
  lastLibraryOpened: LibraryType = 'shapes';
  private element: HTMLElement | undefined;
  private frame = 0;

  constructor(private readonly topbar: TopbarController) {}

  /** The vector libraries come from the service, or with the store build. */
  private get offered(): Partial<typeof names> {
    return !globalThis.QZ_ISMAS && (qz_main.FILEMODE || qz_main.OFFLINE) ? { images: names.images } : names;
  }

  async showIn(element: HTMLElement): Promise<void> {
    element.classList.add('board-assets');
    this.element = element;
    await this.show(this.lastLibraryOpened in this.offered ? this.lastLibraryOpened : 'images');
  }

  redrawFiles(): void {
    cancelAnimationFrame(this.frame);
    if (this.lastLibraryOpened === 'images') this.frame = requestAnimationFrame(() => this.draw());
  }

  private async show(type: LibraryType): Promise<void> {
    this.lastLibraryOpened = type;
    await this.topbar.editor.use(type === 'images' ? 'imageController' : 'artworkController');
    this.draw();
    // A user who goes from tab to tab by the arrow keys stays there.
    if (!this.element?.querySelector('[role="tab"]:focus-visible')) this.element?.querySelector('input')?.focus();
  }

  private draw(): void {
    const { element, lastLibraryOpened: type } = this;
    if (!element?.isConnected) return;
    const { imageController: files, artworkController: artwork } = qz_main;
    const [content, tools] =
      type === 'images' ? [files?.panelContent(), files?.panelTools()] : [artwork?.panel(type).element, artwork?.panelTools(type)];
    const chosen = { value: type, write: (other: LibraryType) => this.show(other) };
    const prompt =
      type === 'shapes' && this.topbar.editor.hasFeature('hvoController')
        ? shapeDiagramPrompt(this.topbar, () => artwork?.panel('shapes').pack)
        : '';
    render(
      [tabs('Libraries', chosen, this.offered as typeof names, content), html`<div class="board-asset-tools">${tools}</div>`, prompt],
      element,
    );
  }
}
