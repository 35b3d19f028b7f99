import { areOfPlace } from '#editor/components/base/rendering.ts';
import type { Resizes } from '#editor/model/QZ_Component.ts';
import './workshop.css';
import { html, nothing, type TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { getContrastColor } from '#common/utils/colours.ts';
import { announce } from '#common/widgets/announce.ts';
import { leaveControl } from '#common/widgets/canvas-focus.ts';
import type { Act } from '#contract/rooms/acts.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { outerBox } from '#editor/model/box-around.ts';
import { keepingCorner } from '#editor/model/fit.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { followers } from '#editor/model/render-queue.ts';
import { services } from '#editor/model/services.ts';
import { isStepUnderWay } from '#editor/model/undo/step.ts';
import { sharedStyles } from '../../base/box.ts';
import { border, corners, customLook, fill, font, inkOnPaper, inlineStyle, QZ_Component, withProperties } from '../../base/kind.ts';
import { performAct } from '../../base/taking-part.ts';
import { followGrowth } from '../../sections/make-room.ts';
import { defaultAccent, getAccentColors } from './accent.ts';

const card = {
  ...fill(),
  ...border({ borderColor: defaultAccent }),
  ...corners({ borderRadius: 12 }),
  ...font({ fontSize: 15, fontColor: '#1F2330' }),
};

/** A card that draws itself on the board. Its buttons and fields take the pointer at once; by all the rest it moves like a shape. */
export abstract class Widget extends withProperties(QZ_Component, card) {
  abstract override readonly kindTitle: string;
  override readonly plainText = 'text';
  /** A strip has its content in one row. */
  protected readonly layout: '' | 'is-strip' = '';
  private drawnRights = '';
  private drawnTexts: string | undefined;
  private drawnHeight: number | undefined;
  /** How often its height was put right since its texts changed. Windows whose fonts differ would do so for ever. */
  private fits = 0;
  private isFitDue = false;
  /** This window has changed the height without telling anybody, so nobody else will put it right. */
  private hasOwnHeight = false;
  private following: AbortController | undefined;

  /** The handles: only the width has some while the height follows the content. */
  override get resizes(): Resizes {
    return this.followsContent ? 'width' : 'both';
  }

  /** What stands in the card. */
  protected abstract content(): unknown;

  /** Missing where the model works alone. */
  get editor(): EditorController | undefined {
    return services().editorController as EditorController | undefined;
  }

  override inkColor(): string | undefined {
    return inkOnPaper(this);
  }

  get followsContent(): boolean {
    return Reflect.get(this, 'autoHeight') === true;
  }

  /** The widget stands on the open page. */
  protected get isAtHand(): boolean {
    return Boolean(this.onPage) && this.onPage === this.editor?.page;
  }

  /** Nobody takes part here: the window only shows the board, or nobody would hear of it. */
  get readOnly(): boolean {
    const { editor } = this;
    return !editor?.rights.mayTakePart || !this.isAtHand;
  }

  get canEdit(): boolean {
    return !this.readOnly && this.editor?.EDITOR === true && !this.editor.isViewing;
  }

  /** False when the height stays. Inside an edit the new one is a part of that step. */
  calculateAutoHeight(): boolean {
    const size = this.followsContent && this.editor?.focusComp !== this && this.naturalSize();
    // On a page that does not show there is nothing to measure: it follows when the page is back.
    if (size === undefined && !this.element.isConnected) this.isFitDue = true;
    if (!size || Math.abs(size.height - this.height) < 5) return false;
    keepingCorner(this, () => {
      this.height = size.height;
    });
    this.hasOwnHeight ||= !this.canEdit;
    return true;
  }

  /** What its content needs at the present width, or with `isWidthFree` at any. */
  naturalSize(isWidthFree = false): { width: number; height: number } | undefined {
    this.renderNow();
    const { element } = this;
    const isApart = !element.isConnected;
    if (isApart && element.parentNode) return undefined;
    if (isApart) document.body.append(element);
    const card = element.querySelector<HTMLElement>('.widget');
    card?.classList.add('is-measured');
    card?.classList.toggle('is-width-free', isWidthFree);
    const size = card?.offsetHeight ? { width: card.offsetWidth + 1, height: card.offsetHeight } : undefined;
    card?.classList.remove('is-measured', 'is-width-free');
    if (isApart) element.remove();
    return size;
  }

  override prepare(): void {
    this.calculateAutoHeight();
  }

  override followEdit(changed: ReadonlySet<string>): void {
    if (areOfPlace(changed)) return;
    // A widget that is drawn narrower may get higher at once: its user sees what it covers.
    if (changed.has('esize')) this.calculateAutoHeight();
    else this.growWithContent();
  }

  override followReplay(): void {
    this.growWithContent();
  }

  override enter(layer: HTMLElement): void {
    this.element.addEventListener('click', this.followPress, { capture: true });
    // People and rights may have changed while it was away.
    this.render();
    super.enter(layer);
  }

  override leaveLayer(): void {
    this.following?.abort();
    this.following = undefined;
    super.leaveLayer();
  }

  /**
   * Redraws the widget after a change without a step of this user, such as another screen or somebody's arrival. The height follows then.
   */
  protected refresh(): void {
    this.isFitDue = true;
    this.render();
  }

  /** Does it to a merged text and tells co-editors, with no undo entry. */
  protected perform(propName: string, act: Act): void {
    performAct(this, propName, act);
  }

  /** One undo step, with the height that follows from it. */
  edit(change: () => void): void {
    QZ_ChangeManager.edit([this], () => {
      change();
      this.growWithContent();
    });
  }

  /** What lies beneath makes room, and the frame around it grows. */
  private growWithContent(): void {
    const before = outerBox(this);
    if (this.calculateAutoHeight() && this.onPage && isStepUnderWay() && !this.angle) followGrowth(this.onPage, this, before);
  }

  /** Records how what was just done is taken back. By then the page may have been fetched anew, with another object for this widget. */
  protected undoBy(takeBack: (widget: this) => void): void {
    const undoChange = () => {
      const widget = this.e2xml.current?.owner;
      if (widget) takeBack(widget as this);
    };
    QZ_ChangeManager.addUndo({ obj: this, undoChange });
  }

  /** Goes to the field that adds a row. */
  override writeOn(): boolean {
    const field = this.element.querySelector<HTMLElement>('.widget-adding textarea');
    if (!field || !this.canEdit) return false;
    this.editor?.stopEditingText();
    field.focus({ preventScroll: true });
    return true;
  }

  protected heading(aside: unknown = nothing, sign: unknown = nothing): TemplateResult {
    return html`<header class="widget-head">${sign}<div class="widget-title" dir="auto" data-words>${Reflect.get(this, 'text')}</div>${aside}</header>`;
  }

  /** False where another user sees more of it, whose height then counts. */
  protected get showsAll(): boolean {
    return true;
  }

  /** Styles of the kind's own for the card. */
  protected get cardLook(): StyleInfo {
    return {};
  }

  protected override draw(): unknown {
    this.followWindow();
    this.drawnRights = this.rights;
    const texts = this.mergedTexts?.map((name) => Reflect.get(this, name)).join();
    const hasOtherTexts = texts !== (this.drawnTexts ?? texts);
    if (hasOtherTexts) this.fits = 0;
    // Two who add a row at once each send a height that lacks the row of the other, and it may come after that row.
    const isDoubtful = texts !== undefined && this.height !== (this.drawnHeight ?? this.height) && this.fits < 2;
    if ((hasOtherTexts || isDoubtful) && (this.canEdit || this.hasOwnHeight)) this.isFitDue = true;
    if (this.isUntold) this.isFitDue = true;
    this.drawnTexts = texts;
    this.drawnHeight = this.height;
    if (this.isFitDue) requestAnimationFrame(() => this.fitAsDue());
    const { light, medium, border, text } = getAccentColors(this.borderColor);
    const tints = { '--tint': light, '--bar': medium, '--accent': border, '--ink': text, '--on-accent': getContrastColor(border) };
    return html`<div
      class="widget ${this.layout} ${this.followsContent && this.editor?.focusComp !== this ? 'is-snug' : ''}"
      role="group"
      aria-label=${this.kindTitle}
      style=${inlineStyle(...sharedStyles(this), tints, this.cardLook, customLook(this))}
      @pointerdown=${keepFromCanvas}
      @click=${keepFromCanvas}
      @dblclick=${keepFromCanvas}
    >${this.content()}</div>`;
  }

  /** Whoever presses a button by keys goes on from there, also where it goes with its row, or with what it has done. */
  private readonly followPress = ({ target }: Event): void => {
    const button = (target as Element).closest<HTMLElement>('button:focus-visible');
    if (!button) return;
    const goOnFrom = this.placeOf(button);
    const row = button.closest('li');
    const words = row?.querySelector('.widget-text')?.textContent;
    const goOn = () => {
      this.renderNow();
      if (button.isConnected) return;
      if (words && !row?.isConnected) announce(`Deleted ${words}`);
      goOnFrom();
    };
    // After the button's own listener.
    button.addEventListener('click', goOn, { once: true });
  };

  /** Shows something else after a while. Whoever was on a button that goes with it, by keys, goes on from there. */
  protected turnTo(change: () => void): void {
    const button = this.element.querySelector<HTMLElement>('button:focus-visible');
    const goOnFrom = button && this.placeOf(button);
    change();
    this.renderNow();
    if (button?.isConnected === false) goOnFrom?.();
  }

  /** Leads to the control that will stand where this one does. */
  private placeOf(control: HTMLElement): () => void {
    const controls = () => [...this.element.querySelectorAll<HTMLElement>('button, textarea')];
    const at = controls().indexOf(control);
    return () => {
      const left = controls();
      (left[at] ?? left.at(-1))?.focus({ preventScroll: true });
    };
  }

  /** Somebody has come or gone. */
  protected followPresence?(): void;

  /** Redraws the widget when the user may do more or less than before, and one that shows people also when somebody comes or goes. */
  private followWindow(): void {
    const view = this.editor?.view;
    if (this.following || !this.onPage?.layer) return;
    this.following = new AbortController();
    const { signal } = this.following;
    const follower = { followed: view ? [view] : [], renderNow: () => this.drawnRights === this.rights || this.render() };
    followers.add(follower);
    signal.addEventListener('abort', () => followers.delete(follower));
    if (this.followPresence) globalThis.qz_main?.rtc?.events?.addEventListener('presence', () => this.followPresence?.(), { signal });
  }

  private fitAsDue(): void {
    const isDue = this.isFitDue && this.onPage && this.showsAll;
    this.isFitDue = false;
    const { isUntold } = this;
    if (!isDue || !(this.calculateAutoHeight() || isUntold)) return;
    this.fits++;
    if (!this.canEdit) return;
    this.hasOwnHeight = false;
    this.e2xml.share('esize');
  }

  /** The height changed while this user might not edit, as on a locked board, and they may by now. */
  private get isUntold(): boolean {
    return this.hasOwnHeight && this.canEdit;
  }

  private get rights(): string {
    return `${this.readOnly} ${this.canEdit}`;
  }
}

/** A press on a control neither selects nor moves the widget. */
function keepFromCanvas(event: MouseEvent): void {
  const control = (event.target as Element).closest('button, input, textarea, .is-control');
  if (!control || event.button !== 0) return;
  event.stopPropagation();
  if (event.type === 'click' && control.matches('button') && control === document.activeElement) leaveControl(control);
}
