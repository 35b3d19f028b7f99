import './powerups.css';
import { html, nothing, render } from 'lit';
import { type FontChoice, fontFamilyOf, loadFonts, quotedFamily } from '#common/fonts/local-fonts.ts';
import { focusedElement } from '#common/utils/focus.ts';
import { keyAgain, keyOf } from '#common/utils/press-key.ts';
import { type Told, tellSelected } from '#common/widgets/tell-selected.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { inkOnPaper } from '#editor/components/base/control.ts';
import { type LeftWriting, QZ_Component } from '#editor/model/QZ_Component.ts';
import { followers, renderSoon } from '#editor/model/render-queue.ts';
import { openPage } from '#editor/model/services.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { followDistance, followDistanceSoon, isIllegible, usualSize } from './afar.ts';
import { listenToClipboard } from './clipboard-events.ts';
import { type CopiedItem, type ItemHolder, takeItems } from './copied-items.ts';
import { type FieldWriting, type LeftField, newWords } from './FieldWriting.ts';
import { fitSoon, leaveRoom, watchRoom } from './fitting.ts';
import { followLetters, makeGround } from './ground.ts';
import type { PowerUpEditor } from './PowerUpEditor.ts';
import { Presence } from './Presence.ts';
import { elementAt } from './places.ts';

/** What the user was writing in one of the `writings`. */
interface LeftText extends LeftWriting {
  /** A title is also written by a user who has not gone into the component. */
  readonly isInside: boolean;
  readonly place: number;
  readonly field: LeftField;
}

/** A kind that the user can go into: it draws its content in an element of its own, and is used there. */
export abstract class Enterable extends QZ_Component {
  abstract override readonly kindTitle: string;

  /** What stands in the component, also in pictures and in exports. */
  protected abstract readonly filling: unknown;

  // What a kind may add
  /** Style sheets for a shadow root, which keeps the page's own rules out and these in. */
  protected readonly styles?: readonly CSSStyleSheet[];
  /** The content has its place in the page, or another size: for what the drawing has to measure of itself. */
  laidOut?(): void;
  /** The user has come in, or has left. */
  startInteract?(): void;
  stopInteract?(): void;
  /** Hears keys that no field has taken. Whatever uses one calls `preventDefault`. */
  pressKey?(event: KeyboardEvent): void;
  /** Letters begin a text in what is selected inside, or go on with it; elsewhere they are commands, or nothing. */
  readonly takesLetters: boolean = false;
  /** Its keys select something, or move it. Where one reads a page or presses buttons instead, a screen reader keeps the arrow keys. */
  readonly takesArrows: boolean = true;
  /** What its keys have selected, as one says it to somebody who cannot see it. Each drawing tells what is new. */
  get told(): Told | undefined {
    return undefined;
  }
  /** Selects what lies at a place of the window, as a press inside does. A letter then goes on with it. False where nothing does. */
  protected selectAt?(at: ScreenPoint): boolean;
  /** What a double click on the component opens, as it does inside. */
  protected readonly opens: string = '.powerup-title';
  /** Escape closes something inside, and answers true; or else the user leaves. */
  escape?(): boolean;

  /** Gives the keys to the text that somebody writes inside, with the caret where it was. False where nobody does. */
  focusText?(): boolean;

  /** The content has drawn pictures, which are as sharp as the zoom then was: another zoom draws them anew. */
  protected readonly hasPictures: boolean = false;

  /** What stands for the filling where nobody can read it, for a kind whose words take the browser long. */
  protected distantLook?(): unknown;

  // What one copies, cuts and pastes in it: all three, or none
  copyItems?(): readonly CopiedItem[];
  deleteItems?(): void;
  pasteItems?(items: readonly CopiedItem[]): void;

  override readonly USERINTERACT = true;
  /** Holds the content, and has the keys while the user is inside. */
  readonly ground: HTMLElement = makeGround(this);
  readonly presence: Presence = new Presence(this);
  /** The texts of the component that are written where they stand. Each adds itself. */
  readonly writings: FieldWriting[] = [];
  /** Something has changed that is no stored property. */
  private isStale = false;
  private loadedFamily = '';
  /** What pictures and exports still wait for. */
  private awaited = 0;
  private wasForReaders: boolean | undefined;
  /** Whether the user has had it before them, on the open page. */
  private hasShown = false;
  private drawnScale: number | undefined;
  /** Whether its look from afar shows. */
  isDrawnAfar = false;
  /** The filling was drawn, or has to be, and stays as long as it is near the view. */
  private wasFilled = false;
  private sharpening: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    super();
    if (this.pasteItems) listenToClipboard(this.ground, (event) => takeItems(this as ItemHolder, event));
  }

  get editor(): PowerUpEditor {
    return qz_main.editorController as PowerUpEditor;
  }

  /** Somebody has chosen them, or it shows a work that has its own: on every board it looks the same. */
  get hasOwnColors(): boolean {
    return false;
  }

  override inkColor(): string | undefined {
    return this.hasOwnColors ? undefined : inkOnPaper(this);
  }

  /** Nobody may change it here: the window only shows the board, or the component is part of a picture. */
  get isReadonly(): boolean {
    const editor = globalThis.qz_main?.editorController;
    return !editor?.rights.mayWorkInside || this.isPicture;
  }

  /** The component is drawn for a picture, an export or beneath the page that is open: controls such as a search have no place there. */
  get isPicture(): boolean {
    const editor = globalThis.qz_main?.editorController;
    return !editor || editor.RENDER || (this.onPage !== openPage() && !this.isAway);
  }

  /** The user has left its page, or taken it from there. A picture would have all of a long table, which nobody sees now. */
  private get isAway(): boolean {
    return this.hasShown && !this.isOnCanvas;
  }

  get isOnCanvas(): boolean {
    return this.onPage?.layer?.isConnected === true;
  }

  /** Pictures and exports wait until it is true. */
  get embedLoaded(): boolean {
    return this.awaited === 0;
  }

  /** Draws the content again with the next frame: for what is no stored property, such as a selection within it. */
  redraw(): void {
    this.isStale = true;
    renderSoon(this.inside);
  }

  /** Redraws at once, for what goes on to use the elements. */
  redrawNow(): void {
    this.fill();
    this.renderNow();
    if (this.isStale) this.drawInside();
  }

  /** Draws it now, and answers a copy of that for paper. */
  protected drawnCopy(): HTMLElement {
    this.redraw();
    this.redrawNow();
    return this.ground.cloneNode(true) as HTMLElement;
  }

  get letterSize(): number {
    return (this as { fontSize?: number }).fontSize ?? usualSize;
  }

  /** From its next drawing on, the filling shows: somebody comes near, or it has to be measured. */
  fill(): void {
    this.wasFilled = true;
    if (this.isDrawnAfar) this.drawnSize = '';
  }

  /** From its next drawing on it looks as from afar again, where nobody can read it. */
  protected showAfar(): void {
    if (!this.distantLook || !isIllegible(this) || this.presence.isInUse) return;
    this.wasFilled = false;
    this.redraw();
  }

  /** That shows, and could be read by now. */
  get isOutgrown(): boolean {
    return this.isDrawnAfar && !isIllegible(this);
  }

  private get mayBeDrawnAfar(): boolean {
    return this.distantLook !== undefined && !this.wasFilled && isIllegible(this) && !this.presence.isInUse;
  }

  /** The next zoom looks whether somebody can read it then, however little else that changes. */
  private awaitZoom(): void {
    if (this.isDrawnAfar && this.onPage) this.onPage.hasDrawnAfar = true;
  }

  private drawInside(): void {
    this.isStale = false;
    const distant = this.mayBeDrawnAfar ? this.distantLook?.() : undefined;
    this.isDrawnAfar = distant !== undefined;
    this.wasFilled = !this.isDrawnAfar;
    this.awaitZoom();
    this.drawnScale = globalThis.qz_main?.editorController?.SCALE;
    const focused = focusedElement() as HTMLElement | null;
    const held = focused !== this.ground && this.root.contains(focused) ? focused : null;
    this.dress();
    render(distant ?? this.filling, this.root);
    // An element that changes its place loses the focus, and with one that has gone the keys would go to the page.
    const isLost = held !== null && focusedElement() === this.ground.ownerDocument.body;
    if (isLost && held.isConnected) held.focus({ preventScroll: true });
    else if (isLost) this.presence.takeKeys();
    this.wasDrawn();
    followLetters(this.ground);
    tellSelected(this.ground, this.presence.isInUse ? this.told : undefined, this.selectedElement);
  }

  /** Where an input method writes. */
  get selectedElement(): Element | null {
    return this.root.querySelector('td[aria-selected="true"], [aria-selected="true"], [data-selected]');
  }

  /** Once the zoom has come to rest. What is far from the view waits until it comes near. */
  private sharpenSoon(): void {
    const isSharp = () => !this.isOnCanvas || !this.isNear || this.drawnScale === this.editor.SCALE;
    if (!this.hasPictures || isSharp()) return;
    clearTimeout(this.sharpening);
    this.sharpening = setTimeout(() => isSharp() || this.redraw(), 150);
  }

  override renderIfNear(): void {
    if (!this.isDrawn) followDistance(this);
    if (this.isOutgrown && this.isNear) this.fill();
    // The browser would lay out all of it anew as it comes back.
    if (!this.isDrawn && !this.isDrawnAfar && this.mayBeDrawnAfar) this.drawnSize = '';
    super.renderIfNear();
    if (this.isDrawn) this.awaitZoom();
    else this.wasFilled = false;
    this.sharpenSoon();
  }

  /** Whether it is drawn for somebody who only reads it. When that changes, it is drawn anew. */
  protected get isForReaders(): boolean {
    return this.isReadonly;
  }

  protected wasDrawn(): void {
    if (this.laidOut && !this.isDrawnAfar) fitSoon(this);
  }

  /** What is drawn later than the rest, such as a map: pictures and exports wait for it. */
  protected wait(until: Promise<unknown>): void {
    this.awaited++;
    const end = () => {
      this.awaited--;
      this.redraw();
      globalThis.qz_main?.editorController?.checkLoaded();
    };
    until.then(end, end);
  }

  /** The element or shadow root that the content is drawn in. */
  get root(): HTMLElement | ShadowRoot {
    const { ground, styles } = this;
    const shadow = ground.shadowRoot as ShadowRoot;
    if (styles && shadow.adoptedStyleSheets.length === 0) {
      shadow.adoptedStyleSheets.push(...styles);
      shadow.replaceChildren();
    }
    return styles ? shadow : ground;
  }

  /** Enters it at a place of the window: where the double click was, or the last press before Enter. */
  override openEditor(_editor?: EditorController, at?: ScreenPoint): void {
    this.presence.enter();
    if (!at || !this.presence.isInUse) return;
    const opened = elementAt(this, at, this.opens);
    if (opened) opened.dispatchEvent(new MouseEvent('click', { ...at, detail: 2 }));
    else this.selectAt?.(at);
  }

  /** What lies where it was last pressed as a whole, of those that match. */
  protected pressed(selector: string): HTMLElement | undefined {
    return this.pressedAt && elementAt(this, this.pressedAt, selector);
  }

  override get pressedAt(): ScreenPoint | undefined {
    return this.presence.pressedAt;
  }

  override notePress(at: ScreenPoint): void {
    this.presence.notePress(at);
  }

  override writeAtPress(event: KeyboardEvent): boolean {
    const { pressedAt: at, presence, ground } = this;
    if (!at || !this.selectAt) return false;
    presence.enter();
    if (!presence.isInUse || !this.selectAt(at)) return false;
    // The letter itself goes to the field that takes the focus now.
    if (!ground.dispatchEvent(keyAgain(keyOf(event)))) event.preventDefault();
    return true;
  }

  /** Takes the text as it does while the user is inside. */
  override takePaste(text: string): boolean {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    this.presence.enter();
    document.body.dispatchEvent(event);
    if (!event.defaultPrevented) this.presence.leave();
    return event.defaultPrevented;
  }

  override closeEditor(): void {
    this.presence.leave();
  }

  override handOver(): LeftWriting | undefined {
    for (const [place, writing] of this.writings.entries()) {
      const field = writing.handOver();
      const left: LeftText | undefined = field && { words: newWords(field), isInside: this.presence.isEntered, place, field };
      if (left) return left;
    }
    return undefined;
  }

  override continueWriting(left: LeftWriting): unknown {
    const { isInside, place, field } = left as LeftText;
    if (isInside) this.presence.enter();
    this.writings[place]?.take(field);
    return undefined;
  }

  override startFocusMode(): void {
    this.presence.enter();
    this.presence.nameGround();
    this.redraw();
  }

  override stopFocusMode(): void {
    this.presence.nameGround();
    this.redraw();
  }

  /** Among all others on a page the Tab key passes what lies in it. */
  override async goInside(): Promise<void> {
    await this.editor.enterFocusMode(this);
    this.presence.takeKeys();
  }

  override enter(layer: HTMLElement): void {
    followers.add(this.follower);
    if (this.laidOut) watchRoom(this, this.ground);
    // Else its element would begin with all that is in it.
    if (!this.ground.parentElement && !this.isNear) this.isDrawn = false;
    this.element.addEventListener('pointerenter', this.meetPointer);
    super.enter(layer);
    if (this.isStale) this.redraw();
  }

  override showPlace(): void {
    if (this.isAwaited || !this.isShown || (this.isDrawn && this.isDrawnAfar)) return;
    const { element, x, y, width, height, angle } = this;
    this.isAwaited = true;
    element.classList.add('is-awaited');
    const place = { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px`, rotate: angle ? `${angle}deg` : '' };
    Object.assign(element.style, place, { display: '' });
  }

  override hidePlace(): void {
    if (!this.isAwaited) return;
    this.isAwaited = false;
    this.element.classList.remove('is-awaited');
    if (!this.isDrawn) this.element.style.display = 'none';
  }

  override renderNow(): void {
    if (this.isAwaited && this.laidOut) fitSoon(this);
    this.hidePlace();
    super.renderNow();
  }

  private readonly meetPointer = () => {
    // A press may mean something in it.
    if (this.isAwaited) this.renderNow();
    this.presence.placeButton();
  };

  override leaveLayer(): void {
    this.presence.leave();
    followers.delete(this.follower);
    leaveRoom(this.ground);
    super.leaveLayer();
  }

  protected override draw(): unknown {
    this.drawInside();
    return html`${this.ground}${this.isPicture ? nothing : this.presence.button()}`;
  }

  private dress(): void {
    const family = fontFamilyOf(this as FontChoice);
    const fontSize = `${this.letterSize}px`;
    Object.assign(this.ground.style, { fontFamily: `${quotedFamily(family)}, system-ui, sans-serif`, fontSize });
    this.ground.style.setProperty('--font-size', fontSize);
    followDistance(this);
    this.wasForReaders = this.isForReaders;
    if (family === this.loadedFamily) return;
    this.loadedFamily = family;
    this.wait(loadFonts([family]).then(() => this.whenPicturesShow()));
  }

  private async whenPicturesShow(): Promise<void> {
    // A picture that fails may go on to another address, up to two times, or give way to something that is waited for.
    for (let tries = 0; tries < 3; tries++) {
      const shown = await Promise.allSettled(Array.from(this.root.querySelectorAll('img'), (image) => image.decode()));
      if (shown.every(({ status }) => status === 'fulfilled')) return;
      // The component hears of the failure right after this, and may change the address.
      await new Promise((resolve) => setTimeout(resolve));
      this.inside.renderNow();
    }
  }

  private readonly inside = { renderNow: () => this.isStale && !this.isGone && this.drawInside() };

  /** Follows each drawing of the selection or the window: the mode, the user's role, the selection or the zoom may be another. */
  private readonly follower = {
    get followed() {
      const editor = globalThis.qz_main?.editorController;
      return [editor?.selectorResize, editor?.view].filter((drawn) => drawn != null);
    },
    renderNow: () => {
      this.hasShown ||= this.isOnCanvas && this.onPage === openPage();
      this.presence.follow();
      // What was never drawn is drawn for whoever is there when its turn comes.
      if (this.wasForReaders !== undefined && this.wasForReaders !== this.isForReaders) this.redraw();
      this.sharpenSoon();
      if (this.isDrawn) followDistanceSoon(this);
    },
  };
}
