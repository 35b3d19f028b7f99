/*
 * Shows the pages of a PDF at a width that the zoom tools change. `PdfPages` does the loading and
 * drawing and reports each change of state through the callback, which redraws the file; `draw`
 * and `tools` then read that state.
 */
import { html, nothing } from 'lit';
import { fetchFromService } from '#common/remote.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { PdfPages } from './PdfPages.ts';
import { loading, unreadable, type Viewer } from './Viewer.ts';

export class PdfViewer implements Viewer {
  /** The width of a page, in pixels. */
  private width = 820;
  private readonly pages: PdfPages;

  constructor(file: DesignFilesController) {
    // The address is read when the pages ask for it, so a later load gets the version that is
    // selected then.
    const load = (signal: AbortSignal) => fetchFromService(file.selectedDesignFileVersion.previewURL, { signal });
    this.pages = new PdfPages(load, () => file.redraw(), this.width);
  }

  draw(): unknown {
    const { pages } = this;
    return html`${pages.draw()}${pages.state === 'shown' ? nothing : pages.state === 'loading' ? loading() : unreadable()}`;
  }

  tools(): unknown {
    const { state, count } = this.pages;
    if (state !== 'shown') return nothing;
    return html`<span class="qz-count">${count} ${count === 1 ? 'page' : 'pages'}</span>
      ${toolButton('Zoom out', 'zoom-out', () => this.zoom(-1))}${toolButton('Zoom in', 'zoom-in', () => this.zoom(1))}`;
  }

  zoom(direction: number): void {
    // One step in makes 820 into 1025, one step out makes it 656.
    this.width = clamp(this.width * 1.25 ** direction, 260, 2600);
    this.pages.resize(this.width);
  }
}
