/*
 * Runs the import dialog: a text from a file or the text area is parsed, summed up with a preview,
 * and applied to the wireframe once the user accepts it. Body and footer are built from the
 * controller's fields, so each step changes those fields and then asks for a redraw. The dialog
 * yields the parsed screen or nothing, and only open applies it. A counter lets slow work notice
 * that it has been overtaken.
 */
import './import-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { addressNow } from '../../../../../common/media/picture-address.ts';
import { display_ActionIndicator } from '../../../../../common/utils/notices.ts';
import { type Dialog, openDialog } from '../../../../../common/widgets/dialog.ts';
import { fileDrop } from '../../../../../common/widgets/file-drop.ts';
import { busyLine } from '../../../../../common/widgets/progress.ts';
import { deviceOr } from '../drawing/devices.ts';
import { render } from '../drawing/screen.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { type Imported, ImportProblem, mostLetters, parse } from './read-import.ts';
import { storePictures } from './store-pictures.ts';

/** A longer text would be slow to write in. */
const longestShown = 200_000;

/** Reads a wireframe from a text or a file, shows it, and puts it in the place of the present one. */
export class QZ_WireframeImportController {
  /**
   * Decides which step shows: the input while undefined, the findings once set. Back clears it.
   */
  parsed: Imported | undefined;
  /**
   * Held outside the text area, so the text is still there after a problem or on the way back.
   */
  private pasted = '';
  private problem = '';
  private busy = '';
  /**
   * Stays empty until the preview is drawn; a waiting line stands in for it until then.
   */
  private picture = '';
  private dialog: Dialog<Imported> | undefined;
  /** Counts what was asked to be read: only the last one shows. */
  private turn = 0;

  constructor(private readonly wireframe: QZ_Wireframe_ID) {}

  async open(): Promise<void> {
    const { wireframe } = this;
    const read = await openDialog<Imported>({
      ...{ title: 'Import a wireframe', width: 560 },
      body: (dialog) => {
        this.dialog = dialog;
        return html`<div class="wireframe-import">${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing}${this.body()}</div>`;
      },
      footer: (dialog) => this.footer(dialog),
    });
    if (!read) return;
    // Asked after the dialog, since the wireframe may have become read-only while it was open.
    if (wireframe.isReadonly) return display_ActionIndicator('This wireframe can no longer be changed here.');
    wireframe.applyImport(read.page);
    // It may be larger than what stood here.
    wireframe.editor.showBox(wireframe);
  }

  async readFile(file: File): Promise<void> {
    // The size is tested first, so a file that is too large is not loaded at all. Undefined marks
    // a failed read, and the empty text for a large file is dealt with two lines on.
    const text = file.size > mostLetters ? '' : await file.text().catch(() => undefined);
    if (text === undefined) return this.show({ problem: 'Could not read that file.' });
    if (file.size > mostLetters) return this.show({ problem: 'This file is too large for a wireframe.' });
    // A longer text is still previewed, but it does not enter the text area.
    if (text.length < longestShown) this.pasted = text;
    await this.preview(text);
  }

  async preview(text: string): Promise<void> {
    const turn = ++this.turn;
    this.show({ busy: 'Reading the wireframe' });
    // A failure becomes an ordinary value here, so the test for an overtaken turn comes before any
    // message is shown.
    const read = await parse(text).catch((error: unknown) => error);
    if (turn !== this.turn || this.dialog?.lifetime.aborted) return;
    if (read instanceof Error) {
      // Only an ImportProblem has its own message shown; another error goes to the console and the
      // user gets a general sentence.
      if (!(read instanceof ImportProblem)) console.error(read);
      return this.show({ problem: read instanceof ImportProblem ? read.message : 'This wireframe could not be read.' });
    }
    this.parsed = read as Imported;
    this.picture = '';
    this.show({});
    // The words show before a large screen is drawn.
    await new Promise((resolve) => setTimeout(resolve, 50));
    // Back may have been pressed during the pause. It clears parsed, which the next line reads,
    // and raises the turn.
    if (turn !== this.turn) return;
    const { nodes, device, w, h, theme, mode, accent, font } = this.parsed.page;
    // Spreading an unset value adds no key, so the look names only what the import chose.
    const look = { ...(theme && { theme }), ...(mode && { mode }), ...(accent && { accent }), ...(font && { font }) };
    // A picture without a present address keeps the one in the import.
    this.picture = render({ nodes }, { theme: look, device, w, h, addressOf: (stored) => addressNow(stored) || stored });
    this.dialog?.redraw();
  }

  private show({ problem = '', busy = '' }: { problem?: string; busy?: string }): void {
    // What is left out becomes empty, so show({}) clears both the problem and the busy line.
    Object.assign(this, { problem, busy });
    this.dialog?.redraw();
  }

  private body(): TemplateResult {
    // Busy comes first: while pictures are being taken in, parsed is already set and would show
    // the findings.
    if (this.busy) return busyLine(this.busy);
    return this.parsed ? this.found(this.parsed) : this.input();
  }

  private input(): TemplateResult {
    const write = ({ currentTarget }: Event) => {
      this.pasted = (currentTarget as HTMLTextAreaElement).value;
    };
    return html`${fileDrop('.json,.txt,.md,.html,.htm', 'The JSON of a screen, or a web page', (file) => this.readFile(file))}
      <label class="qz-label">Or paste a text
        <textarea class="qz-field qz-scroll" rows="9" autofocus placeholder='{"device": "phone", "nodes": [{"type": "button", "text": "Go"}]}' .value=${this.pasted} @input=${write}></textarea></label>`;
  }

  private found({ page, notes }: Imported): TemplateResult {
    const { nodes, device, w, h, title } = page;
    const stats = `${nodes.length} widgets · ${deviceOr(device).label} ${w} × ${h}${title ? ` · "${title}"` : ''}`;
    return html`<p role="status">${stats}</p>
      ${notes.map((note) => html`<p class="qz-quiet">${note}</p>`)}
      <div class="wireframe-preview ${h > 3 * w ? 'is-long qz-scroll' : ''}">${this.picture ? unsafeHTML(this.picture) : 'Rendering preview…'}</div>
      ${this.wireframe.isBlank ? nothing : html`<p class="qz-quiet">The present screen is replaced. Undo brings it back.</p>`}`;
  }

  private footer(dialog: Dialog<Imported>): TemplateResult {
    const { parsed, busy } = this;
    // While work runs only Cancel is offered, which keeps a second start out of reach.
    if (busy || !parsed)
      return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>
        ${busy ? nothing : html`<button class="qz-btn is-main" @click=${() => this.preview(this.pasted)}>Continue</button>`}`;
    const back = () => {
      this.parsed = undefined;
      // A preview still under way sees the new turn and stops before it draws.
      this.turn++;
      this.show({});
    };
    const take = async () => {
      this.show({ busy: 'Taking in the pictures' });
      // Must finish before the dialog closes, because open applies the page as soon as it has the
      // result.
      await storePictures(this.wireframe.editor, parsed.page.nodes);
      dialog.close(parsed);
    };
    return html`<button class="qz-btn" @click=${back}>Back</button>
      <button class="qz-btn is-main" @click=${take}>${this.wireframe.isBlank ? 'Add the screen' : 'Replace the screen'}</button>`;
  }
}
