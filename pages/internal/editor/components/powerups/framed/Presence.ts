import { html, type TemplateResult } from 'lit';
import { icon } from '../../../../common/icons.ts';
import { focusCanvas } from '../../../../common/widgets/canvas-focus.ts';
import type { PowerUp } from './PowerUp.ts';

/** Where the user is: outside a power-up, which then moves like a shape, or inside it. In focus mode they are inside. */
export class Presence {
  private entered: AbortController | null = null;

  constructor(private readonly powerUp: PowerUp) {}

  get isEntered(): boolean {
    return this.entered !== null;
  }

  get isFocused(): boolean {
    return this.powerUp.editor.focusComp === this.powerUp;
  }

  get isInUse(): boolean {
    return this.isEntered || this.isFocused;
  }

  /** The page takes the pointer and the keys, until a press beside it. */
  enter(): void {
    const { editor, frame } = this.powerUp;
    if (this.entered || !editor.isHandlingPointer) return;
    editor.stopEditingText();
    if (!this.isSelected) editor.selectItems([this.powerUp]);
    this.entered = new AbortController();
    const options = { capture: true, signal: AbortSignal.any([this.entered.signal, editor.lifetime]) };
    editor.canvas.holder.addEventListener('pointerdown', () => this.isFocused || this.leave(), options);
    // The toolbar hands the keys back to the canvas, where Delete would take the whole component.
    addEventListener('focusin', ({ target }) => (target as Element).id === 'qzclipboard' && this.takeKeys(), options);
    this.show();
    if (frame.isReady) this.tellEntered();
  }

  leave(): void {
    if (!this.entered) return;
    const { frame, element } = this.powerUp;
    this.entered.abort();
    this.entered = null;
    if (frame.isReady) this.powerUp.stopInteract();
    if (document.activeElement === frame.element) focusCanvas(element);
    this.show();
  }

  stepOut(): void {
    if (this.isFocused) this.powerUp.editor.exitFocusMode();
    else this.leave();
  }

  /** For a page that has come only now. */
  tellPage(): void {
    if (this.entered) this.tellEntered();
    if (this.isFocused) this.powerUp.startFocusMode();
  }

  /** Another selection, page or mode ends the visit. */
  follow(): void {
    const { editor, isOnCanvas, isShown, frame } = this.powerUp;
    if (!isOnCanvas || !isShown || !this.isSelected || !editor.isHandlingPointer) this.leave();
    // Who only looks has nothing to move, and reads inside at once.
    frame.holder.inert = !this.isInUse && !(editor.isViewing && editor.CURRENTMODE !== 'comment');
  }

  /** It shows while the pointer is over the component. */
  button(): TemplateResult {
    return html`<div class="qz-float qzSelectorInteractIcon" @pointerdown=${(event: Event) => event.stopPropagation()}>
      <button class="qz-tool" aria-label="Work inside" tabindex="-1" @click=${() => this.enter()}>${icon('pencil')}</button>
    </div>`;
  }

  private get isSelected(): boolean {
    const [item, other] = this.powerUp.editor.selectedItems;
    return item === this.powerUp && !other;
  }

  private tellEntered(): void {
    this.powerUp.startInteract();
    this.takeKeys();
  }

  private takeKeys(): void {
    this.powerUp.frame.element?.focus({ preventScroll: true });
  }

  private show(): void {
    this.powerUp.frame.holder.classList.toggle('is-entered', this.isEntered);
    this.follow();
    this.powerUp.editor.updateQuickSettings();
  }
}
