/*
 * Holds a message field and an optional file, and turns both into a StartWish. A file comes in
 * with an earlier wish through take, or from a picker through attach, and both end in stage, which
 * sets the file and the field's hint together. The kind is kept beside the file because it picks
 * the chip's icon and the words used when nothing is typed. What the user does to the file is told
 * through changed, while take tells nobody.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { pickFiles } from '#common/utils/pick-files.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { cutText } from '#contract/cut-text.ts';
import { attachmentChip } from '#subjects/assistant/Attachment.ts';
import { MessageField } from '#subjects/mentions/MessageField.ts';
import { type ConvertKind, experienceConvertKinds, type StartFile, validateExperienceFile } from './convert-kinds.ts';
import type { StartWish } from './keep-start.ts';

const hint = 'Enter to send, Shift+Enter for new line';
const hintWithFile = 'Add instructions (optional), then press Enter to convert';

interface Options {
  send(): unknown;
  changed(): unknown;
}

/** The box in which users write what Veka is to make, and add a file for it. */
export class AIStartBox {
  private readonly box: MessageField;
  private file: StartFile | undefined;
  private kind: ConvertKind = 'document';

  constructor(
    wish: StartWish,
    private readonly options: Options,
  ) {
    this.box = new MessageField({ id: 'qzDerezMindcoveAIInput', candidates: () => [], ...options });
    // Whole documents are pasted too, and refused with a word about it.
    this.box.field.maxLength = 100_000;
    // Has to come after the field is made, since take writes the text and the hint into it.
    this.take(wish);
  }

  take({ words, file }: StartWish): void {
    this.box.text = words;
    // A transcript has the attachType 'doc' as well, so a wish that brings one back is taken as a
    // document.
    if (file) this.kind = file.attachType === 'doc' ? 'document' : file.attachType;
    this.stage(file);
  }

  /** A file without words is converted as its kind is. */
  get wish(): StartWish {
    const { box, file, kind } = this;
    return { words: box.text.trim() || (file ? experienceConvertKinds[kind].prompt : ''), file };
  }

  get words(): string {
    return this.box.text.trim();
  }

  focus(): void {
    this.box.focus();
  }

  clearDashAttachment(): void {
    this.stage(undefined);
    this.options.changed();
    this.focus();
  }

  draw({ takesFiles = true } = {}): TemplateResult {
    if (!takesFiles) return html`<div class="qz-composer create-ai-box">${this.box.element}</div>`;
    const { file, kind } = this;
    const attached = file && { icon: experienceConvertKinds[kind].icon, name: shortName(file.file.name), fields: () => ({}) };
    // This kind is the button's own and hides the one above, which belongs to the file already
    // staged.
    const attach = (kind: ConvertKind) => {
      const { label, icon } = experienceConvertKinds[kind];
      return toolButton(`Add ${label.toLowerCase()}`, icon, () => this.attach(kind));
    };
    return html`<div class="qz-composer create-ai-box">
      ${attached ? attachmentChip(attached, () => this.clearDashAttachment()) : nothing}${this.box.element}
      <div class="qz-line">${attach('document')}${attach('image')}${attach('whiteboard')}</div>
    </div>`;
  }

  /** Another file takes the place of the one before, also when the user then picks none. */
  private async attach(kind: ConvertKind): Promise<void> {
    this.clearDashAttachment();
    const [picked] = await pickFiles({ accept: experienceConvertKinds[kind].accept });
    const file = picked && (await validateExperienceFile(kind, picked));
    // Undefined when nothing was picked, null when the check refused it. The kind is set only
    // after this, so that it fits the staged file.
    if (!file) return;
    this.kind = kind;
    this.stage(file);
    this.options.changed();
    this.focus();
  }

  private stage(file: StartFile | undefined): void {
    this.file = file;
    this.box.hint = file ? hintWithFile : hint;
  }
}

/**
 * A name of 30 characters stays whole, one of 31 is cut by cutText with 28 and gets the dots.
 */
const shortName = (name: string) => (name.length > 30 ? `${cutText(name, 28)}...` : name);
