import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { Point } from '#common/utils/geometry.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { isGroup } from '#editor/model/PropertyStore.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { hasLibrary } from '../../components/base/library-frame.ts';
import { toldOwner } from '../../components/base/told.ts';
import type { Enterable } from './Enterable.ts';
import { placeInside, placeInWindow } from './places.ts';

/** In pixels of the window. */
const buttonHeight = 28;

/** Whether the user works outside a power-up, which then moves like a shape, or inside it. In focus mode they are inside. */
export class Presence {
  private entered: AbortController | null = null;
  private isAtWork = false;
  /** The user has only pressed the page beside it, and may go on with the next press. */
  private isResting = false;
  /** Where the press was that has selected the component as a whole, in its own pixels. */
  private pressed: Point | undefined;

  constructor(private readonly powerUp: Enterable) {}

  get isEntered(): boolean {
    return this.entered !== null;
  }

  get isFocused(): boolean {
    return globalThis.qz_main?.editorController?.focusComp === this.powerUp;
  }

  get isInUse(): boolean {
    return this.isEntered || this.isFocused;
  }

  /** All of the content takes the pointer. A viewer or player has nothing to move and needs not enter. */
  get isOpen(): boolean {
    const editor = globalThis.qz_main?.editorController;
    return this.isInUse || this.isResting || (editor?.isViewing === true && editor.CURRENTMODE !== 'comment');
  }

  /** Where the component was last pressed as a whole, in the window as it is now: what a key begins, begins there. */
  get pressedAt(): ScreenPoint | undefined {
    return this.pressed && placeInWindow(this.powerUp, this.pressed);
  }

  notePress(at: ScreenPoint): void {
    this.pressed = placeInside(this.powerUp, at);
  }

  /** The content takes the pointer and the keys, until a press beside it. */
  enter(): void {
    const { powerUp } = this;
    const { editor, ground } = powerUp;
    if (this.entered || !editor.isHandlingPointer) return;
    // Among hundreds it may still wait for its turn, or only its look from afar shows.
    if (!powerUp.isDrawn || powerUp.isAwaited || powerUp.isDrawnAfar) {
      powerUp.fill();
      powerUp.renderNow();
    }
    editor.stopEditingText();
    editor.stepInto(editor.itemOf(powerUp), () => {
      this.openGroups();
      if (!this.isSelected) editor.selectItems([powerUp]);
    });
    this.entered = new AbortController();
    this.isAtWork = this.isResting;
    this.isResting = false;
    this.pressed = undefined;
    const options = { capture: true, signal: AbortSignal.any([this.entered.signal, editor.lifetime]) };
    const press = ({ target }: Event) => {
      if (this.isFocused || ground.contains(target as Node)) return;
      this.isResting = this.isAtWork;
      this.leave();
    };
    editor.canvas.holder.addEventListener('pointerdown', press, options);
    // The toolbar hands the keys back to the canvas, where Delete would take the whole component.
    addEventListener('focusin', ({ target }) => (target as Element).id === 'qzclipboard' && this.takeKeys(), options);
    editor.workInside(powerUp);
    this.show();
    powerUp.startInteract?.();
    // Soon wanted, and so it opens at once.
    if (hasLibrary(powerUp)) void editor.use('framePaletteController');
    if (!ground.contains(document.activeElement)) this.takeKeys();
  }

  /**
   * Notes that the user adds things here: a press on the page beside it ends what they write, and the next one in the component goes on.
   */
  stay(): void {
    this.isAtWork = true;
  }

  goOn(): void {
    if (this.isResting) this.enter();
  }

  leave(): void {
    if (!this.entered) return;
    this.isAtWork = false;
    const { powerUp } = this;
    const { editor, ground, element } = powerUp;
    this.entered.abort();
    this.entered = null;
    if (editor.inside === powerUp) editor.workInside(null);
    powerUp.stopInteract?.();
    if (ground.contains(document.activeElement)) focusCanvas(element);
    this.show();
  }

  /** False when there is nothing to leave. */
  stepOut(): boolean {
    const wasInUse = this.isInUse;
    if (this.isFocused) this.powerUp.editor.exitFocusMode();
    else this.leave();
    return wasInUse;
  }

  /** Gives the keys to the text that is written inside, or else to the component or the canvas. */
  takeKeys(): void {
    const { powerUp } = this;
    if (!this.isInUse) focusCanvas(powerUp.element);
    else if (!powerUp.focusText?.()) powerUp.ground.focus({ preventScroll: true });
  }

  /** Another selection, page or mode ends the visit. */
  follow(): void {
    const { powerUp } = this;
    const { editor, isOnCanvas, isShown, ground } = powerUp;
    if (!isOnCanvas || !isShown || !this.isSelected || !editor.isHandlingPointer) this.leave();
    if (!this.isSelected) this.pressed = undefined;
    if (editor.selectedItems.some((item) => item !== powerUp) || !editor.isHandlingPointer) this.isResting = false;
    // A press on a button inside has only just selected the component.
    if (this.isEntered) editor.selectorResize.setVisible(false);
    ground.classList.toggle('is-open', this.isOpen);
    ground.classList.toggle('is-selected', this.isSelected);
    // Of hundreds, the others show none: each change would have the browser look through the styles of all that lies on the page.
    if (this.isSelected || powerUp.element.matches(':hover')) this.sizeButton();
  }

  /** The button that leads inside. It shows while the pointer is over the component, and on a touch screen while that is selected. */
  button(): TemplateResult {
    return html`<div class="qz-float qzSelectorInteractIcon" style="--unit: ${1 / this.powerUp.editor.SCALE}" @pointerdown=${(event: Event) => event.stopPropagation()}>
      <button class="qz-btn is-plain" tabindex="-1" @click=${() => this.enter()}>${icon('pencil')}Work inside</button>
    </div>`;
  }

  /** Where the view ends right above the component, its button lies inside. */
  placeButton(): void {
    const { editor, element, ground } = this.powerUp;
    const room = element.getBoundingClientRect().top - editor.canvas.holder.getBoundingClientRect().top;
    ground.nextElementSibling?.classList.toggle('is-within', room < buttonHeight);
    this.sizeButton();
  }

  /** It is as large at every zoom. */
  private sizeButton(): void {
    const { editor, ground } = this.powerUp;
    const button = ground.nextElementSibling;
    if (button instanceof HTMLElement) button.style.setProperty('--unit', String(1 / editor.SCALE));
  }

  private get isSelected(): boolean {
    const [item, other] = this.powerUp.editor.selectedItems;
    return item === this.powerUp && !other;
  }

  /** A member of a group is worked on like its texts: with the group open. */
  private openGroups(): void {
    const { editor } = this.powerUp;
    for (let item = editor.itemOf(this.powerUp); item && isGroup(item); item = editor.itemOf(this.powerUp))
      if (!editor.performGroupEditing(item.GROUPID)) return;
  }

  /** Whoever hears where the keys are hears what they are in. */
  nameGround(): void {
    const { powerUp, isInUse } = this;
    // A screen reader leaves its keys where they select something.
    const role = powerUp.takesArrows ? 'application' : 'group';
    Object.assign(powerUp.ground, isInUse ? { role, ariaLabel: toldOwner(powerUp).words } : { role: null, ariaLabel: null });
  }

  private show(): void {
    const { editor, ground, isUnderlay } = this.powerUp;
    const { isEntered } = this;
    ground.classList.toggle('is-entered', isEntered);
    this.nameGround();
    // The handles and what lies over the component would be in the way.
    this.powerUp.showInFront(isEntered && !isUnderlay);
    editor.selectorResize.setVisible(!isEntered);
    this.follow();
    editor.updateQuickSettings();
    editor.updateFullSettings();
    this.powerUp.redraw();
  }
}
