import { readTextFile } from '#common/utils/read-text-file.ts';
import './document-import.css';
import { html, nothing, type TemplateResult } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { fileDrop } from '#common/widgets/file-drop.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { ImportProblem } from './import-problem.ts';

/** A longer text would be slow to write in. */
const longestShown = 200_000;

/** What a kind says in the dialog. */
export interface ImportWords {
  /** What is read, as in "This wireframe could not be read.". */
  readonly noun: string;
  /** The endings of its files, and what they hold. */
  readonly accept: string;
  readonly hint: string;
  /** How a text looks that can be pasted. */
  readonly placeholder: string;
}

/** What was read, as the user sees it before it is taken. */
export interface ImportPreview {
  readonly stats: string;
  readonly notes: readonly string[];
  /** The preview is several times as high as wide. */
  readonly isLong?: boolean;
}

/** Reads a document from a text or a file, and shows it before it takes the place of the present one. */
export abstract class DocumentImport<Read extends object> {
  parsed: Read | undefined;
  private pasted = '';
  private problem = '';
  private busy = '';
  private picture = '';
  private dialog: Dialog<Read> | undefined;
  /** Counts what was asked to be read: only the last one shows. */
  private turn = 0;

  protected abstract readonly words: ImportWords;
  /** The most letters that can be imported. */
  protected abstract readonly longest: number;
  /** Says on the last button what is done, and whether there is something that goes. */
  protected abstract readonly taking: { readonly label: string; readonly replaced?: string };
  /** Throws an `ImportProblem` for what is no such document. */
  protected abstract parse(text: string): Read | Promise<Read>;
  protected abstract describe(read: Read): ImportPreview;
  /** The markup of a picture of it. */
  protected abstract draw(read: Read): string | Promise<string>;
  /** What has to come along before it is handed over, with what that is called. */
  protected readonly prepare?: { readonly label: string; run(read: Read): Promise<unknown> };

  /** Answers what the user takes. */
  protected ask(): Promise<Read | undefined> {
    return openDialog<Read>({
      title: `Import a ${this.words.noun}`,
      width: 560,
      body: (dialog) => {
        this.dialog = dialog;
        return html`<div class="document-import">${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing}${this.body()}</div>`;
      },
      footer: (dialog) => this.footer(dialog),
    });
  }

  async readFile(file: File): Promise<void> {
    const text = file.size > this.longest ? '' : await readTextFile(file).catch(() => undefined);
    if (text === undefined) return this.show({ problem: 'Could not read that file.' });
    if (file.size > this.longest) return this.show({ problem: `This file is too large for a ${this.words.noun}.` });
    if (text.length < longestShown) this.pasted = text;
    await this.preview(text);
  }

  async preview(text: string): Promise<void> {
    const turn = ++this.turn;
    const { noun } = this.words;
    this.show({ busy: `Reading the ${noun}` });
    const read = await (async () => this.parse(text))().catch((error: unknown) => error);
    if (turn !== this.turn || this.dialog?.lifetime.aborted) return;
    if (read instanceof Error) {
      if (!(read instanceof ImportProblem)) console.error(read);
      return this.show({ problem: read instanceof ImportProblem ? read.message : `This ${noun} could not be read.` });
    }
    this.parsed = read as Read;
    this.picture = '';
    this.show({});
    // The words show before a large document is drawn.
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (turn !== this.turn) return;
    const picture = await this.draw(this.parsed);
    if (turn !== this.turn) return;
    this.picture = picture;
    this.dialog?.redraw();
  }

  private show({ problem = '', busy = '' }: { problem?: string; busy?: string }): void {
    this.problem = problem;
    this.busy = busy;
    this.dialog?.redraw();
  }

  private body(): TemplateResult {
    if (this.busy) return busyLine(this.busy);
    return this.parsed ? this.found(this.parsed) : this.input();
  }

  private input(): TemplateResult {
    const { accept, hint, placeholder } = this.words;
    const write = ({ currentTarget }: Event) => {
      this.pasted = (currentTarget as HTMLTextAreaElement).value;
    };
    return html`${fileDrop(accept, hint, (file) => this.readFile(file))}
      <label class="qz-label">Or paste a text
        <textarea class="qz-field qz-scroll" rows="9" autofocus placeholder=${placeholder} .value=${this.pasted} @input=${write}></textarea></label>`;
  }

  private found(read: Read): TemplateResult {
    const { stats, notes, isLong } = this.describe(read);
    const { replaced } = this.taking;
    return html`<p role="status">${stats}</p>
      ${notes.map((note) => html`<p class="qz-quiet">${note}</p>`)}
      <div class="document-preview ${isLong ? 'is-long qz-scroll' : ''}">${this.picture ? unsafeHTML(this.picture) : 'Rendering preview…'}</div>
      ${replaced ? html`<p class="qz-quiet">${replaced} is replaced. Undo brings it back.</p>` : nothing}`;
  }

  private footer(dialog: Dialog<Read>): TemplateResult {
    const { parsed, busy, prepare } = this;
    if (busy || !parsed)
      return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>
        ${busy ? nothing : html`<button class="qz-btn is-main" @click=${() => this.preview(this.pasted)}>Continue</button>`}`;
    const back = () => {
      this.parsed = undefined;
      this.turn++;
      this.show({});
    };
    const take = async () => {
      if (prepare) {
        this.show({ busy: prepare.label });
        await prepare.run(parsed);
      }
      dialog.close(parsed);
    };
    return html`<button class="qz-btn" @click=${back}>Back</button>
      <button class="qz-btn is-main" @click=${take}>${this.taking.label}</button>`;
  }
}
