import './item-dialog.css';
import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { keyName } from '#common/utils/key-name.ts';
import { type Dialog, type DialogOptions, openDialog } from '#common/widgets/dialog.ts';
import { closeWithThing } from '#common/widgets/lost-words.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { type Follower, followers, type Redrawable } from '#editor/model/render-queue.ts';
import { openInFront } from '#editor/model/undo/front.ts';

/** A dialog on one item of a power-up. It is drawn again whenever the document changes, and ends when the item is gone. */
export abstract class LiveDialog implements Follower {
  protected dialog: Dialog<void> | undefined;
  /** Ends once the dialog has gone, which is a moment after it was closed. */
  private showing: Promise<void> | undefined;
  private isClosing = false;

  /** `noun` is in lower case: "card". */
  constructor(
    private readonly owner: Redrawable & { readonly isReadonly: boolean },
    private readonly noun: string,
  ) {}

  protected abstract get isGone(): boolean;

  protected abstract body(): unknown;

  /** Goes on to the item before or after this one. */
  protected abstract step(dir: -1 | 1): void;

  get followed(): readonly Redrawable[] {
    const view = qz_main.editorController?.view;
    return view ? [this.owner, view] : [this.owner];
  }

  get isOpen(): boolean {
    return this.dialog !== undefined && !this.isClosing;
  }

  close(): void {
    this.isClosing = this.dialog !== undefined;
    this.dialog?.close();
  }

  renderNow(): void {
    if (this.isGone && this.isOpen) closeWithThing(() => this.close());
    this.dialog?.redraw();
  }

  /** One that is open is drawn again. */
  protected async open(
    options: Pick<DialogOptions<void>, 'width' | 'footer' | 'closesOutside' | 'loss'> & { title?: string },
  ): Promise<void> {
    if (this.isClosing) await this.showing;
    // The item may have been deleted while this file was loading.
    if (this.isGone) return;
    if (this.showing) return this.renderNow();
    followers.add(this);
    const title = this.noun.replace(/^./, (first) => first.toUpperCase());
    const body = (dialog: Dialog<void>) => {
      this.dialog = dialog;
      return this.body();
    };
    this.showing = openDialog({ title, closesOutside: true, body, ...options }).then(() => {
      followers.delete(this);
      this.showing = undefined;
      this.isClosing = false;
      this.dialog = undefined;
    });
    openInFront(() => this.showing !== undefined && !this.isClosing);
    await this.showing;
  }

  protected steps({ hasPrev, hasNext }: { readonly hasPrev: boolean; readonly hasNext: boolean }): TemplateResult {
    const step = (label: string, name: IconName, dir: -1 | 1, isPossible: boolean) =>
      html`<button class="qz-tool" aria-label="${label} ${this.noun}" aria-disabled=${!isPossible} @click=${() => isPossible && this.step(dir)}>${icon(name)}</button>`;
    return html`<nav class="item-steps">${step('Previous', 'chevron-left', -1, hasPrev)}${step('Next', 'chevron-right', 1, hasNext)}</nav>`;
  }

  /** The keys of the canvas rest while a dialog is open. */
  protected readonly press = (event: KeyboardEvent): void => {
    const name = keyName(event);
    const isInField = (event.target as Element).matches(':read-write, select, audio, video');
    if (name === 'Ctrl+s' && !this.owner.isReadonly) void qz_main.editorController?.save();
    else if (isInField) return;
    else if (name === 'ArrowLeft' || name === 'ArrowRight') this.step(name === 'ArrowLeft' ? -1 : 1);
    else if (name === 'Ctrl+z') QZ_ChangeManager.execUndo();
    else if (name === 'Ctrl+y' || name === 'Ctrl+Shift+z') QZ_ChangeManager.execRedo();
    else return;
    event.preventDefault();
  };
}
