/*
 * Lets the user stage one file, add instructions and start a convert, all within a dialog. A
 * dropped and a picked file take the same path: it is validated, kept in a field, and the dialog
 * is redrawn from that field. The work itself is done by the callback given to the constructor,
 * whose answer decides whether the dialog closes.
 */
import { html, type TemplateResult } from 'lit';
import { createRef, ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { droppingFile } from '#common/widgets/file-drop.ts';
import { cutText } from '#contract/cut-text.ts';
import { type ConvertKind, experienceConvertKinds, validateExperienceFile } from '#subjects/workspaces/create/ai/convert-kinds.ts';

/** Asks for a file of one kind, and what to make of it. */
export class ExperienceDialog {
  /**
   * Set when the body is drawn, since the methods outside the drawing need it to redraw and close.
   */
  private dialog?: Dialog<void>;
  private expFile: File | undefined;
  private readonly instructions = createRef<HTMLTextAreaElement>();

  constructor(
    private readonly expKind: ConvertKind,
    /** Answers whether the convert has started. */
    private readonly convert: (file: File, instructions: string) => Promise<boolean>,
  ) {}

  /** Opens the dialog, with a file if one was dropped already. */
  async openExpModal(file?: File): Promise<void> {
    // Not awaited here, because the promise lasts until the dialog closes and the dropped file has
    // to be staged while it is open.
    const closed = openDialog({
      title: experienceConvertKinds[this.expKind].title,
      width: 480,
      body: (dialog) => {
        this.dialog = dialog;
        return this.draw();
      },
      footer: () =>
        html`<span class="qz-grow qz-quiet create-caption">A convert uses AI credits</span>
          <button class="qz-btn is-main is-large" ?disabled=${!this.expFile} @click=${() => this.runExpConvert()}>Convert to board</button>`,
    });
    void this.stageExpFile(file);
    await closed;
  }

  /** A file that cannot be converted leaves all as it was. */
  private async stageExpFile(file: File | undefined): Promise<void> {
    if (!file || !(await validateExperienceFile(this.expKind, file))) return;
    // Kept only after the check has passed, so the button and the Enter key never see a refused
    // file. A second good file replaces the first.
    this.expFile = file;
    this.dialog?.redraw();
    this.instructions.value?.focus();
  }

  private clearExpFile(): void {
    this.expFile = undefined;
    this.dialog?.redraw();
  }

  private async runExpConvert(): Promise<void> {
    const { expFile, instructions } = this;
    // The instructions are read from the text area only now. If the convert does not start, the
    // dialog stays with file and words, ready for another try.
    if (expFile && (await this.convert(expFile, instructions.value?.value ?? ''))) this.dialog?.close();
  }

  private draw(): TemplateResult {
    const { desc, prompt } = experienceConvertKinds[this.expKind];
    const press = (event: KeyboardEvent) => {
      // Enter starts the convert and Shift+Enter makes a new line. Without a staged file Enter
      // does nothing, as `runExpConvert` checks for one itself.
      if (event.key !== 'Enter' || event.shiftKey) return;
      event.preventDefault();
      void this.runExpConvert();
    };
    return html`<div class="qz-form">
      <p class="qz-quiet">${desc}</p>
      ${this.dropZone()}
      <label class="qz-label"
        >Instructions<textarea class="qz-field" rows="2" maxlength="10000" placeholder=${prompt} ${ref(this.instructions)} @keydown=${press}></textarea
      ></label>
    </div>`;
  }

  private dropZone(): TemplateResult {
    const { expFile } = this;
    const { formats, accept } = experienceConvertKinds[this.expKind];
    const drag = droppingFile((file) => this.stageExpFile(file));
    // An empty pick gives undefined, which `stageExpFile` passes over, so a file staged before
    // stays.
    const pick = async () => this.stageExpFile((await pickFiles({ accept }))[0]);
    // The button to choose a file exists only while none is staged; removing the file brings it
    // back.
    const content = expFile
      ? html`<span class="qz-line">
          ${icon('file')}<span class="qz-clip">${shortName(expFile.name)}</span>${toolButton('Remove', 'x', () => this.clearExpFile())}
        </span>`
      : html`${icon('upload', 'large')}<span>Drop a file here</span><button class="qz-btn" autofocus @click=${pick}>Choose a file…</button>
          <small class="qz-quiet">${formats}</small>`;
    return html`<div class="start-ai-drop" @dragover=${drag} @dragleave=${drag} @drop=${drag}>${content}</div>`;
  }
}

/**
 * A name of 34 characters stays whole; one of 35 is cut with a limit of 32 and gets three dots.
 */
const shortName = (name: string) => (name.length > 34 ? `${cutText(name, 32)}...` : name);
