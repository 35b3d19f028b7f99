import { html, render } from 'lit';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { canvasMessage } from './canvas-message.ts';
import { dock } from './dock.ts';
import { editorTopBar } from './editor-top-bar.ts';
import { modeBar } from './mode-bars.ts';
import { followPrinting } from './printing.ts';
import { propertiesSide } from './properties-side.ts';
import { roomCovers } from './room-covers.ts';
import { sideRail } from './side-rail.ts';

/** Everything that the window shows, drawn from the state of the editor. Another editor overrides `layout`. */
export class EditorWindow<Editor extends EditorController = EditorController> {
  constructor(
    readonly editor: Editor,
    readonly element: HTMLElement,
  ) {
    editor.showIn(this);
    followPrinting(editor);
    this.renderNow();
  }

  renderNow(): void {
    const { editor } = this;
    // Features draw their parts for the present editor, which is another one by now.
    if (editor.lifetime.aborted) return;
    const [label, title] = [pageLabel(editor), qz_main.videoChatController?.tabTitle(this.title) ?? this.title];
    // The same text again would still be a new one to the browser, which then looks through the styles of the whole window.
    if (editor.canvas.label.textContent !== label) editor.canvas.label.textContent = label;
    if (document.title !== title) document.title = title;
    render(this.layout(), this.element);
  }

  protected get title(): string {
    return this.editor.projectObj?.title ?? 'Quazel';
  }

  protected layout(): unknown {
    const { editor } = this;
    return html`<div class="qz-window ${editor.fillsWindow ? 'is-filled-by-page' : ''}">${editorTopBar(editor)} ${sideRail(editor)} ${this.well()} ${propertiesSide(editor)}${dock(editor)}${editor.partsAt('foot')}</div>`;
  }

  /** The canvas with all that lies over it. */
  protected well(tools?: unknown): unknown {
    const { editor } = this;
    const { holder, floats } = editor.canvas;
    holder.classList.toggle('is-paper', editor.EDITCOMPMODE);
    return html`<main class="qz-well is-canvas">
      <h1 class="qz-unseen">${this.title}</h1>
      ${holder}${canvasMessage(editor)}${floats}${tools}${modeBar(editor)}${editor.partsAt('overCanvas')}${roomCovers(editor)}
    </main>`;
  }
}

/** The place of the open page among the pages, without the folders, and its name. */
function pageLabel({ page }: EditorController): string {
  const pages = QZ_PagePool.getPages().data.filter(({ folder }) => !folder);
  return page && pages.includes(page) ? `${pages.indexOf(page) + 1}. ${page.pageName}` : '';
}
