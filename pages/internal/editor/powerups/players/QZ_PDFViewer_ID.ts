/*
 * Shows a PDF on the board by means of one `PdfPages` for each address that is opened. On each
 * drawing, `screen` reuses or opens it, tells it how wide and how sharp to be, and then shows its
 * pages, a busy line or a message, depending on its state. `PdfPages` asks for the next drawing
 * through the callback it gets in `open`, so loading and drawing drive each other.
 */
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { fetchFile } from '#common/media/picture-address.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { PdfPages } from '#subjects/designs/viewers/PdfPages.ts';
import { withProperties } from '../../components/base/kind.ts';
import { font } from '../../components/base/properties.ts';
import { isWebAddress } from '../../components/workshop/base/ask-address.ts';
import { openWebPage } from '../../components/workshop/base/parts.ts';
import { FilePlayer, type PlayedFile } from './FilePlayer.ts';

export { PlayerPanel as QZ_PDFViewer_IDSettings, PlayerToolbar as QZ_PDFViewer_IDQuickSettings } from './panels.ts';

/** How wide a page is read that has all the room, in pixels. */
const widest = 800;

const pdf = {
  fileID: '',
  pdftype: 'upload',
  textAlign: 'left' as const,
  ...font(),
  text: '',
  esize: { width: 420, height: 594 },
};

/** A PDF on the board. At rest it shows its first page, or the one where its reader has left it. */
export class QZ_PDFViewer_ID extends withProperties(FilePlayer, pdf) {
  override readonly kindTitle = 'PDF';
  /** The AI writes none. */
  readonly generating = undefined;
  override readonly kindIcon = 'file-type-pdf';
  override readonly file: PlayedFile = {
    kind: 'pdf',
    noun: 'PDF',
    source: 'pdftype',
    ending: /\.pdf(\?.*)?$/i,
    question: "The URL doesn't end with .pdf. Are you sure this is a PDF file?",
  };
  protected override readonly hasPictures = true;
  private pages: PdfPages | undefined;
  /**
   * The address that `pages` belongs to. It stays set after `leaveLayer`, which is why `screen`
   * checks that `pages` exists as well.
   */
  private opened = '';

  override getFileAssets(): string[] {
    const [id] = super.getFileAssets();
    // Outside `FILEMODE` the ending is cut off, so 'abc.pdf' is reported as 'abc'. Without a file
    // the list is empty.
    return id ? [qz_main.FILEMODE ? id : id.replace(/\.pdf$/i, '')] : [];
  }

  /** The keys turn its pages. */
  override startInteract(): void {
    // Without `preventScroll` the browser could move the board to bring the focused pages into
    // view.
    this.ground.querySelector<HTMLElement>('.pdf-pages')?.focus({ preventScroll: true });
  }

  protected override screen(address: string): unknown {
    const pages = this.opened === address && this.pages ? this.pages : this.open(address);
    // While focused, a ground 1200 pixels wide gives a page of 800 and one of 600 gives 600;
    // otherwise the component's own width counts. The size has to be set before `draw` is called
    // below.
    pages.resize(this.presence.isFocused ? Math.min(widest, this.ground.clientWidth) : this.width, this.sharpness);
    if (pages.state === 'broken') return this.problem();
    return html`<div class="player-pdf">${keyed(address, pages.draw())}${pages.state === 'loading' ? busyLine('Loading') : nothing}</div>`;
  }

  /** Another host may not give its file to the service, and show it itself. */
  private problem(): unknown {
    const open = html`<button class="qz-btn" @click=${() => openWebPage(this.fileID)}>Open in the browser</button>`;
    // Spreading `false` adds nothing, so a file that is not a web address gets the bare message
    // without the button.
    const words = {
      icon: 'alert-circle',
      ...(isWebAddress(this.fileID) && { text: 'Its host may not allow it.', actions: open }),
    } as const;
    return html`<div class="player-empty" role="alert">${emptyState('This PDF cannot be shown here', words)}</div>`;
  }

  /**
   * With `pages` gone, the next `screen` opens the file anew, even at the same address.
   */
  override leaveLayer(): void {
    super.leaveLayer();
    this.pages = undefined;
  }

  private get sharpness(): number {
    // With a pixel ratio of 2, a `SCALE` of 1.5 gives 3, while 3 would give 6 and is held at 4. A
    // `SCALE` below 1 counts as 1, so zooming out does not blur the page.
    return Math.min(4, devicePixelRatio * (this.isPicture ? 2 : Math.max(1, this.editor.SCALE)));
  }

  private open(address: string): PdfPages {
    // Set together with `pages`, so that the next drawing recognises them and does not load the
    // file again.
    this.opened = address;
    this.pages = new PdfPages(
      (signal) => fetchFile(seenThroughService(address), { signal }),
      () => this.redraw(),
      this.width,
      this.sharpness,
    );
    this.wait(this.pages.whenDrawn);
    return this.pages;
  }
}
