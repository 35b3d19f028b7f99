/*
 * Holds one picture between choosing and saving. A file from the picker or from a drop goes
 * through the same checks and becomes a preview; Save then hands it to the owner's callback, and
 * Clear discards it. The owner supplies the stored picture and the redraw, which the panel calls
 * after each change of its own state.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { alert } from '#common/widgets/questions.ts';
import { type ChosenPicture, decorationRefusal, measurePicture } from './pictures.ts';

export interface UploadOptions {
  /** In bytes. */
  largest: number;
  hint: string;
  /** The address of what was uploaded before; empty for nothing. */
  current(): string;
  /**
   * The panel waits for this promise under a spinner but does not look at its result.
   */
  save(picture: ChosenPicture): Promise<unknown>;
  remove(): Promise<unknown>;
  redraw(): void;
}

/** Lets the user choose or drop a picture, look at it, and save it. */
export class UploadPanel {
  /**
   * The address is an object URL that this panel creates and must revoke, which is why the field
   * is set only in show().
   */
  private chosen?: ChosenPicture & { address: string };
  private isBusy = false;

  constructor(
    private readonly options: UploadOptions,
    lifetime: AbortSignal,
  ) {
    // When the owner's lifetime ends, dropping the picture also frees its object URL.
    lifetime.addEventListener('abort', () => this.show(undefined));
  }

  draw(): TemplateResult {
    const { chosen, isBusy, options } = this;
    // A picture just chosen hides the stored one until it is cleared.
    const shown = chosen?.address ?? options.current();
    const drop = (event: DragEvent) => {
      // Otherwise the browser would open the dropped file in place of the page. Cancelling
      // dragover, below, is what lets the element receive a drop at all.
      event.preventDefault();
      void this.take(event.dataTransfer?.files[0]);
    };
    return html`<div class="decoration-upload" @dragover=${(event: Event) => event.preventDefault()} @drop=${drop}>
      ${shown ? html`<img src=${shown} alt="Preview" />` : icon('photo', 'large')}
      <p class="qz-quiet">${options.hint}</p>
      <div class="qz-line">${isBusy ? html`<i class="qz-spinner" role="status" aria-label="Uploading"></i>` : this.buttons()}</div>
    </div>`;
  }

  private buttons(): TemplateResult {
    const { chosen, options } = this;
    if (chosen)
      return html`<button class="qz-btn" @click=${() => this.show(undefined)}>Clear</button>
        <button class="qz-btn is-main" @click=${() => this.run(options.save(chosen))}>Save</button>`;
    // Only a stored upload can be removed; it also turns "Upload" into "Change".
    const hasUpload = options.current() !== '';
    return html`${hasUpload ? html`<button class="qz-btn" @click=${() => options.remove()}>Remove</button>` : nothing}
      <button class="qz-btn is-main" @click=${() => this.choose()}>${icon('upload')}${hasUpload ? 'Change' : 'Upload'}</button>`;
  }

  private async choose(): Promise<void> {
    const [file] = await pickFiles({ accept: '.gif,.png,.jpg,.jpeg' });
    await this.take(file);
  }

  private async take(file: File | undefined): Promise<void> {
    // Covers an empty pick, a drop without files, and a drop while a save is running, when the
    // buttons are hidden but the drop area still listens.
    if (!file || this.isBusy) return;
    // The cheap check of the file comes first; measuring then shows whether it really can be read
    // as a picture, and a failure there leads to the message below.
    const refusal = decorationRefusal(file, this.options.largest);
    if (refusal) return alert(refusal);
    const picture = await measurePicture(file).catch(() => undefined);
    if (picture) this.show(picture);
    else await alert('Only images are allowed!');
  }

  private show(picture: ChosenPicture | undefined): void {
    // The old address is revoked before it is overwritten, since afterwards nothing would refer to
    // it and its file would stay in memory. Passing undefined just clears.
    if (this.chosen) URL.revokeObjectURL(this.chosen.address);
    this.chosen = picture && { ...picture, address: URL.createObjectURL(picture.file) };
    this.options.redraw();
  }

  /**
   * The work has already begun when it is passed in; this only shows the spinner until it is done.
   */
  private async run(work: Promise<unknown>): Promise<void> {
    this.isBusy = true;
    this.options.redraw();
    await work;
    this.isBusy = false;
    this.options.redraw();
  }
}
