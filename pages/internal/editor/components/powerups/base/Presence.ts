import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '../../../../common/icons.ts';
import { focusCanvas } from '../../../../common/widgets/canvas-focus.ts';
import { closePopovers } from '../../../../common/widgets/popover.ts';
import type { PowerUp } from './PowerUp.ts';

type Owner = Pick<
  PowerUp,
  | 'editor'
  | 'element'
  | 'frame'
  | 'kindTitle'
  | 'isOnCanvas'
  | 'isShown'
  | 'render'
  | 'renderNow'
  | `${'start' | 'stop'}${'Interact' | 'FocusMode'}`
>;

/** Where the user is: outside a power-up, which then moves like a shape; inside it; or with it alone, in focus mode. */
export class Presence {
  private entered: AbortController | null = null;
  private focused: AbortController | null = null;

  constructor(private readonly powerUp: Owner) {}

  get isEntered(): boolean {
    return this.entered !== null;
  }

  get isFocused(): boolean {
    return this.focused !== null;
  }

  get isInUse(): boolean {
    return this.isEntered || this.isFocused;
  }

  /** The page takes the pointer and the keys, until a press beside it. */
  enter(): void {
    const { editor, frame } = this.powerUp;
    if (this.entered || !editor.isHandlingPointer) return;
    editor.stopEditingText();
    if (!this.isSelected) editor.selectItems([this.powerUp as PowerUp]);
    this.entered = new AbortController();
    const options = { capture: true, signal: AbortSignal.any([this.entered.signal, editor.lifetime]) };
    const press = ({ target }: Event) => this.focused || (target as Element).closest('.powerup-buttons') || this.leave();
    editor.canvas.holder.addEventListener('pointerdown', press, options);
    // The toolbar hands the keys back to the canvas, where Delete would take the whole component.
    addEventListener('focusin', ({ target }) => (target as Element).id === 'qzclipboard' && frame.element?.focus(), options);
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

  /** It fills the window. Its frame stays where it is in the document, so the page goes on as it was. */
  enterFocusMode(): void {
    const { editor, frame } = this.powerUp;
    if (editor.focusMode) return;
    this.powerUp.renderNow();
    this.enter();
    closePopovers();
    this.focused = new AbortController();
    Object.assign(editor, { focusMode: true, focusComp: this.powerUp });
    const options = { capture: true, passive: false, signal: AbortSignal.any([this.focused.signal, editor.lifetime]) };
    const isFree = () => !document.querySelector(':modal, .qz-popover, .qz-menu');
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !isFree()) return;
      event.stopPropagation();
      this.exitFocusMode();
    };
    addEventListener('keydown', press, options);
    // The canvas beneath takes no part.
    for (const type of ['pointerdown', 'dblclick', 'contextmenu', 'wheel'])
      this.box?.addEventListener(type, keep, { signal: options.signal });
    lift(this.box, true);
    if (this.entered) lift(editor.lastQuickSetting?.element, true);
    this.show();
    if (frame.isReady) this.powerUp.startFocusMode();
    frame.element?.focus();
  }

  exitFocusMode(): void {
    if (!this.focused) return;
    const { editor, frame } = this.powerUp;
    this.focused.abort();
    this.focused = null;
    Object.assign(editor, { focusMode: false, focusComp: null });
    for (const element of document.querySelectorAll<HTMLElement>('.is-lifted')) lift(element, false);
    if (frame.isReady) this.powerUp.stopFocusMode();
    if (this.entered) frame.element?.focus();
    this.show();
  }

  stepOut(): void {
    if (this.focused) this.exitFocusMode();
    else this.leave();
  }

  leaveAll(): void {
    this.exitFocusMode();
    this.leave();
  }

  /** For a page that has come only now. */
  tellPage(): void {
    if (this.entered) this.tellEntered();
    if (this.focused) this.powerUp.startFocusMode();
  }

  /** Another selection, page or mode ends the visit. */
  follow(): void {
    const { editor, isOnCanvas, isShown, frame } = this.powerUp;
    if (!isOnCanvas || !isShown || (this.entered && !(this.isSelected && editor.isHandlingPointer))) this.leaveAll();
    // Who only looks has nothing to move, and reads inside at once.
    frame.holder.inert = !this.isInUse && !(editor.isViewing && editor.CURRENTMODE !== 'comment');
  }

  /** They show while the pointer is over the component. */
  buttons(): TemplateResult {
    const button = (label: string, name: IconName, run: () => void, className = '') =>
      html`<button class="qz-tool ${className}" aria-label=${label} tabindex=${this.focused ? 0 : -1} @click=${run}>${icon(name)}</button>`;
    const tools = this.focused
      ? button('Exit focus mode', 'x', () => this.exitFocusMode())
      : [
          button(`Work in the ${this.powerUp.kindTitle}`, 'pencil', () => this.enter(), 'qzSelectorInteractIcon'),
          button('Focus mode', 'arrows-maximize', () => this.enterFocusMode()),
        ];
    return html`<div class="qz-float powerup-buttons" @pointerdown=${keep} @dblclick=${keep}>${tools}</div>`;
  }

  private get isSelected(): boolean {
    const [item, other] = this.powerUp.editor.selectedItems;
    return item === (this.powerUp as PowerUp) && !other;
  }

  private get box(): HTMLElement | null {
    return this.powerUp.element.querySelector('.powerup');
  }

  private tellEntered(): void {
    this.powerUp.startInteract();
    this.powerUp.frame.element?.focus();
  }

  private show(): void {
    this.box?.classList.toggle('is-entered', this.isEntered);
    this.follow();
    this.powerUp.render();
  }
}

const keep = (event: Event) => event.stopPropagation();

/** Into the top layer, above the whole window and out of the canvas's zoom; or back. */
function lift(element: HTMLElement | null | undefined, isLifted: boolean): void {
  if (!element?.isConnected) return;
  element.classList.toggle('is-lifted', isLifted);
  element.popover = isLifted ? 'manual' : null;
  if (isLifted) element.showPopover();
}
