/*
 * Offers the storyboard in several file formats and reports how the export went. A click on a card
 * leads through `exportFormat` to a text writer, the PDF printer or the ZIP of covers. All of them
 * report through `show`, which replaces the one state object and redraws the open dialog. While
 * `busy` is set no other export can start, and closing the dialog drops the result of one that is
 * running.
 */
import './export-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { downloadWithNotice } from '#common/utils/download.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine, progressBar } from '#common/widgets/progress.ts';
import { frameOrder, type Storyboard } from '#contract/powerups/storyboard.ts';
import { type FormatCard, formatCards } from '../../base/format-cards.ts';
import { downloadText } from '../../base/PowerUpToolbar.ts';
import { printPDF } from '../../writing/export-pdf.ts';
import { storyboardCovers, zipPictures } from './pictures.ts';
import { printedStoryboard } from './printed.ts';
import { textFormats } from './texts.ts';

/**
 * Exactly 500 frames still pass, as do 200 pictures below. The first limit counts frames, the
 * second only the covers found; the text formats have none.
 */
const MAX_FRAMES_PDF = 500;
const MAX_IMAGES_ZIP = 200;

type Format = keyof typeof textFormats | 'pdf' | 'images';

const cards: readonly (FormatCard & { readonly format: Format })[] = [
  { format: 'pdf', label: 'PDF', hint: 'To print, with all pictures', icon: 'file-type-pdf' },
  { format: 'images', label: 'Pictures', hint: 'All covers, as a ZIP file', icon: 'library-photo' },
  { format: 'csv', label: 'CSV', hint: 'For spreadsheets', icon: 'table' },
  { format: 'markdown', label: 'Markdown', hint: 'For wikis and notes', icon: 'markdown' },
  { format: 'txt', label: 'Text', hint: 'For anything that reads text', icon: 'file-text' },
  { format: 'fountain', label: 'Fountain', hint: 'For screenwriting programs', icon: 'movie' },
  { format: 'json', label: 'JSON', hint: 'All data, for other programs', icon: 'code' },
];

/**
 * Replaced as a whole, never merged: a field left out of the next state is gone. No `busy` means
 * that nothing is running.
 */
interface State {
  readonly busy?: string;
  /** How much of the running export is done, from 0 to 1. */
  readonly share?: number;
  readonly status?: string;
  readonly isError?: boolean;
}

/** Offers a storyboard as a file of any of its formats. */
export class StoryboardExportDialog {
  private state: State = {};
  /**
   * Set when the dialog first draws its body. The exports need it for redrawing and for its
   * `lifetime`, which is aborted once the dialog is closed.
   */
  private dialog: Dialog<void> | undefined;

  /** `read` answers the storyboard as it is at that moment. */
  constructor(private readonly read: () => Storyboard | undefined) {}

  open(): Promise<void> {
    return openDialog({
      title: 'Export storyboard',
      width: 560,
      body: (dialog) => {
        this.dialog = dialog;
        return this.body();
      },
    });
  }

  private body(): TemplateResult {
    const { busy, share, status, isError } = this.state;
    // `inert` takes the cards out of reach of pointer and keyboard during an export. The bar waits
    // for a first share, so a PDF, which reports none, shows just the busy line.
    return html`<div class="storyboard-export">
      <div ?inert=${busy !== undefined}>${formatCards(cards, ({ format }) => this.exportFormat(format))}</div>
      ${busy === undefined ? nothing : html`${busyLine(busy)}${share === undefined ? nothing : progressBar(busy, share)}`}
      ${status ? html`<p class=${isError ? 'qz-error' : 'qz-quiet'} role=${isError ? 'alert' : 'status'}>${status}</p>` : nothing}
    </div>`;
  }

  private async exportFormat(format: Format): Promise<void> {
    // Read at the click and not when the dialog opened, so the file holds the board as it is now.
    const board = this.read();
    // Both long exports set `busy` before their first `await`, so a second call cannot slip in
    // between.
    if (this.state.busy !== undefined) return;
    if (!board) this.fail('No data to export');
    else if (format === 'pdf') await this.exportPDF(board);
    else if (format === 'images') await this.exportImages(board);
    else {
      const { write, ending, done } = textFormats[format];
      // Text is written in one go, so these formats pass through no busy state.
      downloadText(write(board), `storyboard_export.${ending}`);
      this.show({ status: done });
    }
  }

  private async exportPDF(board: Storyboard): Promise<void> {
    if (frameOrder(board).length > MAX_FRAMES_PDF) return this.fail(`Too many frames. Max ${MAX_FRAMES_PDF} allowed.`);
    this.show({ busy: 'Generating PDF...' });
    try {
      const file = await printPDF(printedStoryboard(board), true);
      // The dialog was closed while the PDF was being made: the file is dropped and nothing is
      // downloaded.
      if (this.dialog?.lifetime.aborted) return;
      if (file) downloadWithNotice(new Blob([file], { type: 'application/pdf' }), 'storyboard_export.pdf');
      // Printing may end without a file and without an error. The empty state then frees the cards
      // again and shows no message.
      this.show(file ? { status: 'PDF exported successfully!' } : {});
    } catch (error) {
      console.error(error);
      this.fail('Failed to generate PDF');
    }
  }

  private async exportImages(board: Storyboard): Promise<void> {
    const pictures = storyboardCovers(board);
    const { dialog } = this;
    if (pictures.length === 0) return this.fail('No images to export');
    if (pictures.length > MAX_IMAGES_ZIP) return this.fail(`Too many images. Max ${MAX_IMAGES_ZIP} allowed.`);
    if (!dialog) return;
    const busy = 'Preparing images...';
    this.show({ busy });
    try {
      // `busy` has to be repeated with each share, since the new state replaces the old one:
      // without it the first report would free the cards in the middle of the run.
      const { file, missing } = await zipPictures(pictures, (share) => this.show({ busy, share }), dialog.lifetime);
      if (dialog.lifetime.aborted) return;
      downloadWithNotice(file, 'storyboard_images.zip');
      // The ZIP is handed over even when pictures are missing. With 3 of 20 unavailable the user
      // gets the other 17, and an alert that names the 3.
      if (missing === 0) this.show({ status: 'Images exported successfully!' });
      else
        this.fail(
          missing === 1 ? 'One image could not be loaded and is missing.' : `${missing} images could not be loaded and are missing.`,
        );
    } catch (error) {
      // Closing the dialog aborts the loading, so an error that follows is expected and is neither
      // logged nor shown.
      if (dialog.lifetime.aborted) return;
      console.error(error);
      this.fail('Failed to generate ZIP');
    }
  }

  private fail(status: string): void {
    this.show({ status, isError: true });
  }

  private show(state: State): void {
    // Passing a state without `busy` is what ends a run, so each way out of an export whose dialog
    // is still open has to come through here.
    this.state = state;
    this.dialog?.redraw();
  }
}
