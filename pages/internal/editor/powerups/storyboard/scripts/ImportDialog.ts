/*
 * Lets somebody paste, upload or pick a script, reads it and previews its first frames before the
 * import. The three sources all end in `content`, which `read` turns into `script` and `status`.
 * The state lives in plain fields that the body and the footer read at each drawing, so a change
 * shows only after `show` or a redraw of the dialog. Readings can overlap, and a counter lets only
 * the latest one report. `open` resolves with the script once `import` closes the dialog with it.
 */
import { inNextFrame } from '#common/utils/next-frame.ts';
import { readTextFile } from '#common/utils/read-text-file.ts';
import { cutText } from '#contract/cut-text.ts';
import './import-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { countText, sizeText } from '#common/utils/amounts.ts';
import { checkBox, dropDown, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { fileDrop } from '#common/widgets/file-drop.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { confirm } from '#common/widgets/questions.ts';
import { tabs } from '#common/widgets/tabs.ts';
import { extensionOf, kindOfFile, readScript, type ScriptKind, scriptKinds } from './read-script.ts';
import { samples } from './samples.ts';
import { type FrameMode, frameModes, type ImportFrame, type Script } from './script.ts';

const sources = { paste: 'Paste', upload: 'Upload', samples: 'Samples' } as const;
/**
 * The extensions carry their leading dot, which is why `readFile` puts one before the extension it
 * compares.
 */
const fileTypes = Object.values(scriptKinds).flatMap(({ extensions }) => extensions);
/**
 * In bytes. A file of exactly 10,485,760 bytes still passes, as only larger ones are refused.
 */
const largestFile = 10 * 1024 * 1024;
/** How long nobody types before the text is read, in milliseconds. */
const pause = 500;
const mostShown = 10;
/** How many frames a board takes with ease. */
const easyCount = 1000;

const kindNames = Object.fromEntries(Object.entries(scriptKinds).map(([kind, { name }]) => [kind, name]));
const formats = { auto: 'Recognize it', ...kindNames } as Readonly<Record<'auto' | ScriptKind, string>>;

export interface ImportedScript {
  readonly script: Script;
  /** The import takes the place of all that is there. */
  readonly replace: boolean;
}

interface Status {
  readonly text: string;
  readonly isError?: boolean;
}

/** What somebody chooses, and what a reading finds. */
interface Values {
  readonly source?: keyof typeof sources;
  readonly pasted?: string;
  readonly sample?: string;
  readonly content?: string;
  readonly format?: keyof typeof formats;
  readonly isFormatOfFile?: boolean;
  readonly frameMode?: FrameMode;
  readonly replace?: boolean;
  /**
   * An undefined that is given clears the field, while a key that is left out keeps it. The names
   * must match the fields of the dialog, since `Object.assign` copies them over.
   */
  readonly script?: Script | undefined;
  readonly status?: Status | undefined;
  readonly isReading?: boolean;
  readonly typing?: number;
}

/** Asks for a script, and shows the frames in it. */
export class ImportDialog {
  private source: keyof typeof sources = 'paste';
  /**
   * Kept apart from `content`, so that the pasted text can come back when an uploaded file is
   * removed.
   */
  private pasted = '';
  private file: File | undefined;
  private sample = '';
  /** What was pasted, uploaded or chosen last. */
  private content = '';
  private format: keyof typeof formats = 'auto';
  /** The format comes from the file that was uploaded, and not from the user. */
  private isFormatOfFile = false;
  private frameMode: FrameMode = 'scene';
  private replace = false;
  private script: Script | undefined;
  private status: Status | undefined;
  private isReading = false;
  /** Counts the readings: only the last one shows. */
  private reading = 0;
  /**
   * The id of the timer that waits for a pause in typing, or 0 when none waits. Browsers give ids
   * above 0, so a check for more than 0 is enough.
   */
  private typing = 0;
  private dialog: Dialog<ImportedScript> | undefined;

  async open(): Promise<ImportedScript | undefined> {
    const imported = await openDialog<ImportedScript>({
      title: 'Import script',
      width: 860,
      body: (dialog) => {
        // Kept for `show` and `import`, which need the dialog outside of its own drawing.
        this.dialog = dialog;
        return this.body();
      },
      footer: (dialog) => {
        // Import stays enabled while a reading is due or running, even with no frames yet, because
        // `import` reads the text to its end first.
        const isWaiting = this.typing > 0 || this.isReading;
        const isEmpty = !this.script?.frames.length;
        return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>
          <button class="qz-btn is-main" ?disabled=${isEmpty && !isWaiting} @click=${() => this.import()}>Import</button>`;
      },
    });
    // The dialog may close within the pause after the last key. Without this the text would still
    // be read for a dialog that is gone.
    clearTimeout(this.typing);
    return imported;
  }

  private body(): TemplateResult {
    const { source, status, isReading, frameMode, format, replace } = this;
    // Needs no redraw of its own: `read` calls `show` before its first wait, be the content blank
    // or not.
    const set = (values: Values) => {
      Object.assign(this, values);
      void this.read();
    };
    const show = (source: ImportDialog['source']) => this.show({ source });
    // Frames without tokens switch off the choice of what gets a frame. A reading without frames
    // leaves it open, so that another choice can be tried.
    const isPlain = this.script !== undefined && !this.script.tokens && this.script.frames.length > 0;
    return html`<div class="script-import">
      <div class="script-source">
        ${tabs('Where the script comes from', { value: source, write: show }, sources, this.panels[source]())}
        <div class="script-options">
          <label class="qz-label">Format${dropDown('Format', { value: format, write: (format) => set({ format, isFormatOfFile: false }) }, formats)}</label>
          <label class="qz-label">One frame for${dropDown('One frame for', { value: frameMode, write: (frameMode) => set({ frameMode }) }, frameModes, { disabled: isPlain })}</label>
        </div>
        ${checkBox('Replace the present storyboard', { value: replace, write: (replace) => this.show({ replace }) })}
      </div>
      <section class="script-preview" aria-label="Preview">
        ${isReading ? busyLine('Reading the script') : status ? html`<p class=${status.isError ? 'qz-error' : 'qz-quiet'} role=${status.isError ? 'alert' : 'status'}>${status.text}</p>` : nothing}
        ${this.preview()}
      </section>
    </div>`;
  }

  /**
   * Functions and not finished templates, so that only the panel of the present source is built,
   * with the values of that moment.
   */
  private readonly panels = {
    paste:
      () => html`<textarea class="qz-field qz-scroll" autofocus aria-label="Script" placeholder="Paste a screenplay, a shot list or a story"
      .value=${this.pasted} @input=${({ currentTarget }: Event) => this.type((currentTarget as HTMLTextAreaElement).value)}></textarea>`,
    upload: () =>
      this.file
        ? html`<div class="qz-line script-file"><span class="qz-grow qz-clip">${this.file.name}</span><span class="qz-quiet">${sizeText(this.file.size)}</span>
            ${toolButton('Remove file', 'x', () => this.removeFile())}</div>`
        : fileDrop(fileTypes.join(), 'TXT, Fountain, FDX or SPMD, up to 10 MB', (file) => this.readFile(file)),
    samples: () =>
      html`<div class="script-samples qz-scroll">${Object.entries(samples).map(
        ([key, { name, description }]) =>
          html`<button aria-pressed=${key === this.sample} @click=${() => this.takeSample(key)}><b>${name}</b><span>${description}</span></button>`,
      )}</div>`,
  };

  private preview(): unknown {
    const frames = this.script?.frames ?? [];
    // The hint gives way to a status or the busy line, which already fill the preview.
    if (frames.length === 0)
      return this.status || this.isReading ? nothing : html`<p class="qz-quiet">The frames of the script show here.</p>`;
    // With 12 frames this is 2 and the list ends in '+2 more'. With 10 or fewer it is 0 or less,
    // and that line is left out.
    const hidden = frames.length - mostShown;
    const frame = ({ sequence, title, description }: ImportFrame) =>
      html`<li><small>Frame ${sequence}</small><b>${title}</b><span>${cutText(description, 100)}</span></li>`;
    return html`<ol class="qz-scroll" tabindex="0" aria-label="Frames">${frames.slice(0, mostShown).map(frame)}
      ${hidden > 0 ? html`<li class="qz-quiet">+${hidden} more</li>` : nothing}</ol>`;
  }

  /**
   * The way to change fields and have them drawn. Before the dialog has handed itself over, only
   * the fields change.
   */
  private show(values: Values): void {
    Object.assign(this, values);
    this.dialog?.redraw();
  }

  private type(pasted: string): void {
    // Each key starts the pause anew, so a reading begins 500 milliseconds after the last one.
    clearTimeout(this.typing);
    const typing = window.setTimeout(() => void this.read(), pause);
    // A format that came with a file says nothing about typed text and falls back to 'auto'. One
    // that the user chose stays.
    const format = this.isFormatOfFile ? 'auto' : this.format;
    this.show({ pasted, content: pasted, sample: '', typing, format, isFormatOfFile: false });
  }

  private takeSample(key: string): void {
    const text = samples[key]?.content ?? '';
    // A sample opens in the text field, where it can be edited like pasted text. The fields are
    // set directly, since `read` draws them.
    this.source = 'paste';
    this.sample = key;
    this.pasted = text;
    this.content = text;
    void this.read();
    // The sample shows from its beginning, once it is drawn.
    inNextFrame(() => {
      const field = document.querySelector<HTMLTextAreaElement>('.script-source textarea');
      field?.setSelectionRange(0, 0);
      field?.scrollTo({ top: 0 });
    });
  }

  private async readFile(file: File): Promise<void> {
    const extension = extensionOf(file.name);
    // No field but the status changes until the file has passed all checks and is read, so a
    // refused file leaves the earlier script in place.
    if (!fileTypes.some((type) => type === `.${extension}`))
      return this.fail('Invalid file format. Supported formats: .txt, .fountain, .fdx, .spmd');
    if (file.size > largestFile) return this.fail('File too large. Maximum size is 10MB.');
    // Undefined stands for a failure only. An empty file gives an empty text, which goes on and
    // clears the preview.
    const content = await readTextFile(file).catch(() => undefined);
    if (content === undefined) return this.fail('Error reading file.');
    const kind = kindOfFile(file.name) ?? 'plaintext';
    this.file = file;
    this.content = content;
    this.sample = '';
    // A plain text file can hold any kind of script, so its content decides. For other kinds the
    // extension does.
    this.format = kind === 'plaintext' ? 'auto' : kind;
    this.isFormatOfFile = true;
    await this.read();
  }

  /** What was pasted before counts again. */
  private removeFile(): void {
    this.file = undefined;
    this.content = this.pasted;
    this.format = 'auto';
    this.isFormatOfFile = false;
    void this.read();
  }

  private fail(text: string): void {
    this.show({ status: { text, isError: true } });
  }

  /** Reads what there is now, and shows its frames. */
  private async read(): Promise<void> {
    // A reading that starts for another reason takes the place of the one that waits for the
    // pause.
    clearTimeout(this.typing);
    const { content, format, frameMode } = this;
    // If reading 1 is still busy when reading 2 starts, the counter is 2. Reading 1 then finds
    // that 1 is not 2, and its result is dropped.
    const reading = ++this.reading;
    const end = (values: { script?: Script; status?: Status }) => {
      // What a reading does not give is cleared: an error removes the former script, and a script
      // without a status removes the former message.
      if (reading === this.reading) this.show({ script: undefined, status: undefined, isReading: false, ...values });
    };
    this.typing = 0;
    // The counter has already gone up here, so clearing the text also silences a reading that
    // still runs.
    if (!content.trim()) return end({});
    this.show({ isReading: true });
    // A long script keeps the window busy: the user sees why.
    if (content.length > 500_000) await new Promise((resolve) => setTimeout(resolve, 50));
    try {
      const script = await readScript(content, format, { frameMode });
      const { frames, warnings } = script;
      const found = `Found ${frames.length} frames`;
      // Three frames and one warning give 'Found 3 frames. ' with the warning behind it. It shows
      // as an error, yet the script is kept and can be imported.
      end({ script, status: { text: [found, ...warnings].join('. '), isError: warnings.length > 0 } });
    } catch (error) {
      end({ status: { text: `Parse error: ${(error as Error).message}`, isError: true } });
    }
  }

  private async import(): Promise<void> {
    // What was typed last may not be read yet. The fields are taken only after this wait, or the
    // import would bring the script from before.
    if (this.typing > 0 || this.isReading) await this.read();
    const { script, replace } = this;
    const count = script?.frames.length ?? 0;
    const question = `This script has ${countText(count)} frames. So many make the board slow for everybody. Import them all?`;
    // Up to 1000 frames go in without a question. With no frames, or after a no, the dialog stays
    // open and its status remains visible.
    if (script && count > 0 && (count <= easyCount || (await confirm(question, { action: 'Import' }))))
      this.dialog?.close({ script, replace });
  }
}
