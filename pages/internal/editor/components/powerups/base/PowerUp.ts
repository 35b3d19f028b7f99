import './powerups.css';
import { html, nothing, render } from 'lit';
import {
  type AnswerOf,
  type Changes,
  type DocumentForm,
  encodedJSON,
  type FieldsOf,
} from '../../../../../../contract/powerups/document.ts';
import { defaultFont, type FontChoice, fontFamilyOf, loadFonts, quotedFamily } from '../../../../common/fonts/local-fonts.ts';
import { focusedElement } from '../../../../common/utils/focus.ts';
import type { EditorController } from '../../../canvas/EditorController.ts';
import { keepingCorner } from '../../../model/fit.ts';
import { longestSide } from '../../../model/page-size.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { QZ_Component } from '../../../model/QZ_Component.ts';
import { followers, renderSoon } from '../../../model/render-queue.ts';
import { openPage } from '../../../model/services.ts';
import { fitSoon, leaveRoom, watchRoom } from './fitting.ts';
import { makeGround } from './ground.ts';
import { Presence } from './Presence.ts';

/** The stored font of a power-up; it follows the kind's own properties. */
export const powerUpFont = (fontSize = 14) => ({ isGoogleFontUsed: false, fontType: defaultFont, fontSize });

/** What the base reads of the stored properties, where a kind has them. */
type Stored = Partial<ReturnType<typeof powerUpFont> & { autoSize: boolean }>;

export interface Size {
  readonly width?: number;
  readonly height?: number;
}

/**
 * A kind with a document of its own, in one stored text. It draws it in its element and is worked on there: `content()` is what
 * stands on the board, in pictures and in exports, and `change()` is the one way to alter it.
 */
export abstract class PowerUp<Document = unknown, Table extends Changes<never> = Changes<never>> extends QZ_Component {
  abstract override readonly kindTitle: string;
  /** The property that holds the document comes first. */
  abstract override readonly mergedTexts: readonly [string, ...string[]];
  /** What can be done to the document. The service's AI and automations use the same functions. */
  abstract readonly changes: Table;
  /** How the document is written in its property. */
  protected readonly form: DocumentForm = encodedJSON;

  /** Throws when the value is not such a document. */
  protected abstract read(value: unknown): Document;

  /** What stands in the component. It is drawn anew for every change, whoever made it. */
  protected abstract content(document: Document): unknown;

  // What a kind may add
  /** Style sheets for a shadow root, which keeps the page's own rules out and these in. */
  protected readonly styles?: readonly CSSStyleSheet[];
  /** The size that shows everything, for a component that fits its content. */
  protected measure?(): Size;
  /** The content has its place in the page, or another size: for what the drawing has to measure of itself. */
  laidOut?(): void;
  /** What goes into the document along with whatever is changed next; alone it is no change. */
  protected bringUpToDate?(name: keyof Table, document: Document): void;
  /** What one of the changes does to the component besides, such as to its size. It is in the same undo step. */
  protected followChange?(name: keyof Table, document: Document, before: Document): void;
  /** The user has come in, or has left. */
  startInteract?(): void;
  stopInteract?(): void;
  /** For keys that no field has taken. Whoever uses one calls `preventDefault`. */
  pressKey?(event: KeyboardEvent): void;
  /** Escape closes something inside, and answers true; or else the user leaves. */
  escape?(): boolean;

  /** Other things are laid on it: it stays beneath them while the user is inside. */
  readonly isUnderlay: boolean = false;

  override readonly USERINTERACT = true;
  /** Holds the content, and has the keys while the user is inside. */
  readonly ground: HTMLElement = makeGround(this);
  readonly presence: Presence = new Presence(this);
  /** The id of what the user drags within it. */
  heldId = '';
  private parsed: { readonly text: string; readonly document: Document | undefined } | undefined;
  private previewed: { readonly name: string; readonly fields: readonly unknown[] } | undefined;
  /** Something has changed that is no stored property. */
  private isStale = false;
  private loadedFamily = '';
  /** What pictures and exports still wait for. */
  private awaited = 0;
  private wasReadonly: boolean | undefined;
  /** What its size was last right for. */
  private fitted: { readonly data: string; readonly height: number } | undefined;

  static {
    // While it fits its content, it has no handles. Other kinds state these two as fields.
    const isFitted = {
      get(this: Stored) {
        return this.autoSize === true;
      },
    };
    Object.defineProperties(PowerUp.prototype, { HRESIZE: isFitted, VRESIZE: isFitted });
  }

  get editor(): EditorController {
    return qz_main.editorController as EditorController;
  }

  /** The stored text of the document. */
  get data(): string {
    return String(Reflect.get(this, this.mergedTexts[0]));
  }

  /** As it is stored now; nothing when it cannot be read. It is not to be changed. */
  get document(): Document | undefined {
    if (this.parsed?.text !== this.data) this.parsed = { text: this.data, document: this.readText(this.data) };
    return this.parsed.document;
  }

  /** For a kind that reads the stored text another way now. */
  protected readAnew(): void {
    this.parsed = undefined;
    this.redraw();
  }

  /** A document of one's own. */
  readText(text: string): Document | undefined {
    try {
      return this.read(this.form.read(text));
    } catch {
      return undefined;
    }
  }

  /** Nobody may change it here: the window only shows the board, or the component is part of a picture. */
  get isReadonly(): boolean {
    const editor = globalThis.qz_main?.editorController;
    if (!editor || qz_main.PUBLIC || qz_main.PERMISSION === 'Reviewer' || editor.VIEWER) return true;
    // On a board that is played, its editors go on working inside.
    return !(editor.isEditing || editor.canAdd) || editor.pageEditorLocked || this.isPicture;
  }

  /** It is drawn in a picture, an export or beneath the page that is open: controls such as a search have no place there. */
  get isPicture(): boolean {
    const editor = globalThis.qz_main?.editorController;
    return !editor || editor.RENDER || this.onPage !== openPage();
  }

  get isOnCanvas(): boolean {
    return this.onPage?.layer?.isConnected === true;
  }

  /** Pictures and exports wait until it is true. */
  get embedLoaded(): boolean {
    return this.awaited === 0;
  }

  /**
   * Does one of the `changes` to the document as it is now: one undo step, or a part of the edit under way. It works on a
   * component that is far from the view, too. Answers what the change answers; nothing where the document cannot be changed.
   */
  change<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): AnswerOf<Table[Name]> | undefined {
    this.endPreview();
    const document = this.isReadonly ? undefined : this.documentFor(name);
    if (document === undefined) return undefined;
    const [old, before] = [this.document as Document, this.form.write(document)];
    let answer: unknown;
    QZ_ChangeManager.edit([this], () => {
      answer = this.apply(name, document, fields);
      const after = this.form.write(document);
      if (after === before) return;
      this.store(after);
      this.followChange?.(name, document, old);
    });
    return answer as AnswerOf<Table[Name]>;
  }

  /** Shows what `change` would do, as during a drag. What others do meanwhile shows too. It lasts until `change` or `endPreview`. */
  preview<Name extends keyof Table & string>(name: Name, ...fields: FieldsOf<Table[Name]>): void {
    this.previewed = { name, fields };
    this.redraw();
  }

  endPreview(): void {
    if (!this.previewed) return;
    this.previewed = undefined;
    this.redraw();
  }

  /** Puts another document in its place, as one undo step. */
  storeDocument(document: Document): void {
    if (!this.isReadonly) QZ_ChangeManager.edit([this], () => this.store(this.form.write(document)));
  }

  /** Draws the content again with the next frame: for what is no part of the document, such as a selection within it. */
  redraw(): void {
    this.isStale = true;
    renderSoon(this.inside);
  }

  /** At once, for what goes on to use the elements. */
  redrawNow(): void {
    this.renderNow();
    if (this.isStale) this.drawInside();
  }

  private drawInside(): void {
    this.isStale = false;
    const focused = focusedElement() as HTMLElement | null;
    const held = focused !== this.ground && this.root.contains(focused) ? focused : null;
    const document = this.shownDocument;
    const problem = html`<p class="powerup-problem" role="alert">This content cannot be read.</p>`;
    this.dress();
    render(document === undefined ? problem : this.content(document), this.root);
    // An element that changes its place loses the focus, and with one that has gone the keys would go to the page.
    const isLost = held !== null && focusedElement() === this.ground.ownerDocument.body;
    if (isLost && held.isConnected) held.focus({ preventScroll: true });
    else if (isLost) this.presence.takeKeys();
    if (this.measure || this.laidOut) fitSoon(this);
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

  /** Where the content is drawn. */
  get root(): HTMLElement | ShadowRoot {
    const { ground, styles } = this;
    const shadow = ground.shadowRoot as ShadowRoot;
    if (styles && shadow.adoptedStyleSheets.length === 0) {
      shadow.adoptedStyleSheets.push(...styles);
      shadow.replaceChildren();
    }
    return styles ? shadow : ground;
  }

  /** It follows its content now. In focus mode it has the room of the window. */
  get isFitted(): boolean {
    return (this as Stored).autoSize === true && !this.presence.isFocused;
  }

  /** The size that its content needs, where it follows that and is drawn. */
  get neededSize(): Size | undefined {
    return this.isFitted && this.document !== undefined && this.ground.offsetWidth > 0 ? this.measure?.() : undefined;
  }

  /** Inside an edit the new size is a part of that step. Outside one, every window finds it for itself. */
  takeSize({ width = this.width, height = this.height }: Size): void {
    if (this.isHeld || (width === this.width && height === this.height)) return;
    keepingCorner(this, () => {
      this.esize = { width: Math.min(width, longestSide), height: Math.min(height, longestSide) };
    });
  }

  override followEdit(changed: ReadonlySet<string>): void {
    if (!this.measure || [...changed].every((name) => /^(ecoordinates|eangle|GROUPID|transformLock)$/.test(name))) return;
    this.renderNow();
    this.takeSize(this.neededSize ?? {});
  }

  /** Two people who change it at once each find a size for their own text, and the merged one may need another: also out of sight. */
  override renderIfNear(): void {
    const { data, height, fitted } = this;
    const isChanged = fitted !== undefined && (fitted.data !== data || fitted.height !== height);
    if (isChanged && this.measure && this.isFitted && !this.isNear) {
      this.renderNow();
      this.takeSize(this.neededSize ?? {});
    }
    this.fitted = { data, height: this.height };
    super.renderIfNear();
  }

  override openEditor(_editor?: EditorController, _event?: MouseEvent): void {
    this.presence.enter();
  }

  override closeEditor(): void {
    this.presence.leave();
  }

  override startFocusMode(): void {
    this.presence.enter();
    this.redraw();
  }

  override stopFocusMode(): void {
    this.redraw();
  }

  override enter(layer: HTMLElement): void {
    followers.add(this.follower);
    if (this.laidOut) watchRoom(this, this.ground);
    super.enter(layer);
  }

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

  private get shownDocument(): Document | undefined {
    const { previewed } = this;
    const document = previewed ? this.documentFor(previewed.name) : this.document;
    if (document !== undefined && previewed) this.apply(previewed.name, document, previewed.fields);
    return document;
  }

  private documentFor(name: string): Document | undefined {
    const document = this.readText(this.data);
    if (document !== undefined) this.bringUpToDate?.(name as keyof Table, document);
    return document;
  }

  private apply(name: string, document: Document, fields: readonly unknown[]): unknown {
    const change: (document: Document, ...fields: readonly unknown[]) => unknown = Reflect.get(this.changes as object, name);
    return change(document, ...fields);
  }

  private store(data: string): void {
    Reflect.set(this, this.mergedTexts[0], data);
  }

  private dress(): void {
    const family = fontFamilyOf(this as FontChoice);
    const fontSize = `${(this as Stored).fontSize ?? 14}px`;
    Object.assign(this.ground.style, { fontFamily: `${quotedFamily(family)}, system-ui, sans-serif`, fontSize });
    this.wasReadonly = this.isReadonly;
    if (family === this.loadedFamily) return;
    this.loadedFamily = family;
    this.wait(loadFonts([family]).then(() => this.whenPicturesShow()));
  }

  private async whenPicturesShow(): Promise<void> {
    // A picture that fails may go on to another address, up to two times.
    for (let tries = 0; tries < 3; tries++)
      await Promise.allSettled(Array.from(this.root.querySelectorAll('img'), (image) => image.decode()));
  }

  private readonly inside = { renderNow: () => this.isStale && this.drawInside() };

  /** After the selection or the window was drawn: the mode, the user's role or the selection may be another. */
  private readonly follower = {
    get followed() {
      const editor = globalThis.qz_main?.editorController;
      return [editor?.selectorResize, editor?.view].filter((drawn) => drawn != null);
    },
    renderNow: () => {
      this.presence.follow();
      if (this.wasReadonly !== this.isReadonly) this.redraw();
    },
  };
}
