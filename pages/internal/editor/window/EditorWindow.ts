import { html, render } from 'lit';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { canvasMessage } from './canvas-message.ts';
import { propertiesSide } from './properties-side.ts';
import { roomCovers } from './room-covers.ts';
import { sideRail } from './side-rail.ts';
import { topBar } from './top-bar.ts';

/** Everything that the window shows: four regions, each drawn from the state of the editor. */
export class EditorWindow {
  constructor(
    readonly editor: EditorController,
    readonly element: HTMLElement,
  ) {
    editor.view = this;
    this.renderNow();
  }

  renderNow(): void {
    const { editor } = this;
    const { holder, floats, label } = editor.canvas;
    label.textContent = pageLabel(editor);
    document.title = editor.projectObj?.title ?? 'Quazel';
    render(
      html`<div class="qz-window">
        ${topBar(editor)} ${sideRail(editor)}
        <main class="qz-well is-canvas">${holder}${canvasMessage(editor)}${floats}${roomCovers(editor)}</main>
        ${propertiesSide(editor)}
      </div>`,
      this.element,
    );
  }
}

/** The place of the open page among the pages, without the folders, and its name. */
function pageLabel({ page }: EditorController): string {
  const pages = QZ_PagePool.getPages().data.filter(({ folder }) => !folder);
  return page ? `${pages.indexOf(page) + 1}. ${page.pageName}` : '';
}
