import { html, nothing, type TemplateResult } from 'lit';
import { askFrameKey } from '#common/frame-key.ts';
import { offersAI } from '#common/utils/ai.ts';
import type { DocumentChanges } from '#contract/powerups/document.ts';
import type { GenerationProgress } from '#contract/rooms/replies.ts';
import { TitledPowerUp } from '../base/TitledPowerUp.ts';
import { askForApplication } from './asking.ts';
import { pressOn } from './frame-keys.ts';
import type { Placeholder } from './Placeholder.ts';
import { forget, tend } from './tending.ts';

/** What shows an application in a frame. */
interface FrameView {
  readonly isOpen: boolean;
  readonly placeholder: Placeholder;
  open(): void;
  close(): void;
  focus(): void;
  whenPainted(): Promise<void>;
}

/** A power-up that the AI has written and the service stores. It runs in a frame of its own, which is open while it is near the view. */
export abstract class Framed<Document = unknown, Table extends DocumentChanges<never> = DocumentChanges<never>> extends TitledPowerUp<
  Document,
  Table
> {
  abstract readonly view: FrameView;
  /** Whether there is something to run. */
  abstract readonly isMade: boolean;
  override readonly takesArrows = false;
  protected isGenerating = false;
  readonly askAI: typeof askForApplication = askForApplication;

  override renderIfNear(): void {
    super.renderIfNear();
    tend(this);
  }

  /** A page is drawn before it stands in the window. */
  override laidOut(): void {
    tend(this);
  }

  /** A picture waits for the frame, too. */
  override get embedLoaded(): boolean {
    return super.embedLoaded && (!this.isPicture || this.view.isOpen || !this.isMade);
  }

  override get hasOwnColors(): boolean {
    return this.isMade;
  }

  /** Opens the application when it comes near the view: `tend` calls this. */
  openFrame(): void {
    if (this.view.isOpen || !this.isMade) return;
    if (qz_main.FILEMODE) void askFrameKey().then(() => this.isOnCanvas && this.showFrame());
    else this.showFrame();
  }

  private showFrame(): void {
    if (this.view.isOpen) return;
    this.view.open();
    this.wait(this.view.whenPainted());
  }

  closeFrame(): void {
    this.view.close();
  }

  override leaveLayer(): void {
    forget(this);
    super.leaveLayer();
  }

  override startInteract(): void {
    this.view.focus();
  }

  /** It has the keys where it stands. */
  override async goInside(): Promise<void> {
    this.view.focus();
  }

  override pressKey(event: KeyboardEvent | KeyboardEventInit): void {
    if (!(event instanceof KeyboardEvent)) pressOn(this.ground, event);
  }

  /** What stands in an empty one, for a user who may have it made. */
  protected invitation(promise: string, ask: () => void): TemplateResult {
    if (qz_main.FILEMODE)
      return html`<p class="artifact-empty">${this.kindTitle}s are stored by the service, so none can be made in a local file. Save the board to the cloud first.</p>`;
    return html`<div class="artifact-empty">
      <p>${promise}</p>
      ${offersAI() ? html`<button class="qz-btn is-main" @click=${ask}>Make one with AI</button>` : nothing}
    </div>`;
  }

  /** Shows how far the AI is. */
  async whileGenerating<Result>(caption: string, work: () => Promise<Result>): Promise<Result> {
    const show = (isGenerating: boolean) => {
      this.isGenerating = isGenerating;
      this.redraw();
      this.editor.updateQuickSettings();
      this.editor.updateFullSettings();
    };
    this.view.placeholder.startWriting(caption);
    show(true);
    try {
      return await work();
    } finally {
      this.view.placeholder.endWriting();
      show(false);
    }
  }

  /** How much of it the model has written. */
  onGenProgress({ letters, caption, share }: GenerationProgress): void {
    this.view.placeholder.noteLetters(letters, caption, share);
  }
}
