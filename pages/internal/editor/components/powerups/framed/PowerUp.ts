import './framed.css';
import { html, nothing } from 'lit';
import {
  type CommonDown,
  type CommonUp,
  type DocumentFields,
  decodeDocument,
  dispatch,
  type Envelope,
  encodeDocument,
  type FrameNames,
  type Handlers,
  type InitFields,
  type Protocol,
  type ZoomMessage,
} from '../../../../../../contract/powerups/frame.ts';
import { defaultFont } from '../../../../common/fonts/local-fonts.ts';
import { type IconName, icon } from '../../../../common/icons.ts';
import { pictureAddress } from '../../../../common/media/picture-address.ts';
import { confirm } from '../../../../common/widgets/questions.ts';
import type { EditorController } from '../../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { QZ_Component } from '../../../model/QZ_Component.ts';
import { Frame } from './Frame.ts';
import { fontFields, lendFont, windowFields } from './host-fields.ts';
import { Presence } from './Presence.ts';
import { SharedDocument } from './SharedDocument.ts';
import { tend } from './tending.ts';

/** The stored font of a power-up; it follows the kind's own properties. */
export const powerUpFont = (fontSize = 14) => ({ isGoogleFontUsed: false, fontType: defaultFont, fontSize });

/** What the base reads of the stored properties, where a kind has them. */
type Stored = Partial<ReturnType<typeof powerUpFont> & { autoSize: boolean }>;

type Down<P extends Protocol> = CommonDown & P['down'];

/** Below this zoom nothing in a page could be read, and a card stands in for it. */
const smallestScale = 0.2;

/** A kind whose content is a page of its own, `modules/components/<kind>/editor.html`, and whose document is one stored text. */
export abstract class PowerUp<P extends Protocol = Protocol, Document = unknown> extends QZ_Component {
  abstract override readonly kindTitle: string;
  abstract readonly kindIcon: IconName;
  abstract readonly frameNames: FrameNames;
  /** The property that holds the document comes first. */
  abstract override readonly mergedTexts: readonly [string, ...string[]];
  /** What the page's own commands do. */
  protected abstract readonly commands: Handlers<P['up']>;

  /** Throws when the value is not such a document. */
  protected abstract read(value: unknown): Document;

  /** The kind's own fields of the first message. */
  protected abstract initFields(): P['init'];

  /** Commands that carry a stored property to the page. Each is posted when its fields change, by whom ever. */
  protected ownState?(): Partial<P['down']>;

  override readonly USERINTERACT = true;
  override readonly CANNOT_ROTATE = true;
  readonly frame: Frame = new Frame(this);
  readonly presence: Presence = new Presence(this as PowerUp);
  private readonly shared = new SharedDocument();
  /** The fields that the page has last had with each command of the state. */
  private readonly told = new Map<string, string>();
  private isPageDrawn = false;
  private reportedSize: CommonUp['sizechange'] | undefined;
  private parsed: { readonly text: string; readonly document: Document | undefined } | undefined;

  static {
    // While its page says how large it is, it has no handles. Other kinds state these two as fields.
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

  /** A document of one's own to change. */
  readText(text: string): Document | undefined {
    try {
      return this.read(decodeDocument(text));
    } catch {
      return undefined;
    }
  }

  get isReadonly(): boolean {
    const { editor } = this;
    // On a board that is played, its editors go on working inside.
    const isViewer = qz_main.PUBLIC || qz_main.PERMISSION === 'Reviewer' || editor.VIEWER || !(editor.isEditing || editor.canAdd);
    return isViewer || editor.pageEditorLocked || this.onPage !== editor.page;
  }

  /** False while its page is still to come, with its font and its pictures. */
  get embedLoaded(): boolean {
    return (this.frame.isReady && this.isPageDrawn) || !this.wantsFrame;
  }

  get isOnCanvas(): boolean {
    return this.onPage?.layer?.isConnected === true;
  }

  get wantsFrame(): boolean {
    if (!this.isOnCanvas) return false;
    const isSeen = this.isDrawn && this.isShown && (this.editor.SCALE >= smallestScale || this.editor.RENDER);
    return isSeen || this.frame.hasWaiting || this.presence.isInUse;
  }

  /** It waits until the page is there, and finds it with the stored document. */
  post<Name extends keyof Down<P> & string>(cmd: Name, fields: Down<P>[Name]): void {
    this.tellChanges();
    this.frame.post(cmd, fields as object);
    if (this.frame.isReady || !this.isOnCanvas) return;
    this.renderNow();
    tend(this);
  }

  /** Replaces the document, as one undo step. */
  storeDocument(document: unknown, cmd: 'loaddata' | 'loadaidata' = 'loaddata'): void {
    this.store(encodeDocument(document));
    this.tellDocument(cmd);
  }

  setEmbedLoaded(val: boolean): void {
    if (!val) return;
    const { eid: compid, cid: compcid, state } = this;
    const own = { compid, compcid, ...state.rolechange, ...state.autosize, ...this.shared.send(this.data) };
    const fields: InitFields = {
      ...fontFields(this.font),
      ...windowFields(),
      ...(this.element.closest('.sheet') && { renderMode: true }),
      ...own,
    };
    this.frame.post(this.frameNames.initCommand, { ...fields, ...this.initFields() });
    this.isPageDrawn = false;
    for (const [cmd, fields] of Object.entries(state)) this.told.set(cmd, JSON.stringify(fields));
    this.presence.tellPage();
  }

  setReceiveMessage(message: Envelope): void {
    dispatch(Object.hasOwn(this.commands, message.cmd) ? this.commands : this.common, message);
    // What the page has changed is noted at once: taken back before the next drawing, it would look like no change.
    this.tellChanges();
  }

  receiveZoom({ direction, x, y }: ZoomMessage, source: Window): void {
    const { editor } = this;
    if (editor.focusComp) return;
    const at = editor.zoomAnchorOfFrame(source, Number(x) || 0, Number(y) || 0);
    if (direction === 'in') editor.zoomPlus(at);
    else if (direction === 'out') editor.zoomMinus(at);
    else if (direction === 'fit') editor.zoomFit();
    else if (direction === 'full') editor.zoomTo(1, at);
  }

  /** It is never an undo step. With `render` co-editors hear of it; an automatic size their own pages find. */
  setSize({ width, height }: { width?: number; height?: number }, render = false): void {
    const length = (given: unknown, present: number) =>
      typeof given === 'number' && given > 0 ? Math.min(given, this.editor.RESTRICT_SIZE_LIMIT) : present;
    const esize = { width: length(width, this.width), height: length(height, this.height) };
    if (esize.width === this.width && esize.height === this.height) return;
    this.esize = esize;
    if (!this.isReadonly && (render || this.presence.isInUse)) this.e2xml.share('esize');
  }

  override openEditor(): void {
    this.presence.enter();
  }

  /** These four tell the page. A kind may add to them. */
  startInteract(): void {
    this.tell('focusineditor', { editormode: this.editor.EDITOR });
  }

  stopInteract(): void {
    this.tell('clearedit', {});
  }

  override startFocusMode(): void {
    this.presence.enter();
    tend(this);
    this.tell('focusMode', { [this.frameNames.focusFlag ?? 'enabled']: true, noCallback: true });
  }

  override stopFocusMode(): void {
    this.tell('focusMode', { [this.frameNames.focusFlag ?? 'enabled']: false, noCallback: true });
  }

  sendImage(imgurl: string): void {
    this.tell('iconselected', { imgurl, type: 'image' });
  }

  sendIcon(imgurl: string, pack = ''): void {
    this.tell('iconselected', { imgurl, pack, type: 'icon' });
  }

  follow(): void {
    this.presence.follow();
    this.tellChanges();
    // A group that is resized takes its members along.
    const isResized = this.editor.draggedComponents.includes(this);
    if (this.state.autosize.autoSize && this.reportedSize && !isResized) this.setSize(this.reportedSize);
  }

  override renderIfNear(): void {
    super.renderIfNear();
    if (this.onPage && (this.isDrawn || this.frame.element)) tend(this);
  }

  override leaveLayer(): void {
    this.presence.leave();
    this.frame.close();
    super.leaveLayer();
  }

  protected override draw(): unknown {
    if (this.onPage) tend(this);
    const { presence, kindTitle } = this;
    const title = this.getLayerLabel?.() ?? kindTitle;
    return html`<div class="framed" ?data-transparent=${this.isTransparent}>
      <div class="powerup-card" style="font-size: ${Math.min(this.width, this.height) / 8}px">${icon(this.kindIcon)}<span class="qz-clip">${title}</span></div>
      ${this.frame.holder}${this.onPage && !qz_main.RENDER ? presence.button() : nothing}
    </div>`;
  }

  /** What lies behind it shows through its page. */
  protected get isTransparent(): boolean {
    return false;
  }

  private get font() {
    const { isGoogleFontUsed, fontType, fontSize } = { ...powerUpFont(), ...(this.e2xml.settings.properties as Stored) };
    return { isGoogleFontUsed, fontType, fontSize };
  }

  private get state() {
    const font = fontFields(this.font);
    return {
      rolechange: { readonly: this.isReadonly, permission: qz_main.PERMISSION ?? 'Owner' },
      fontsizechange: { fontSize: font.fontSize },
      fontchange: font,
      autosize: { autoSize: (this as Stored).autoSize === true },
      ...this.ownState?.(),
    };
  }

  private tell<Name extends keyof CommonDown>(cmd: Name, fields: CommonDown[Name]): void {
    this.post(cmd, fields as never);
  }

  private tellChanges(): void {
    if (!this.frame.isReady) return;
    for (const [cmd, fields] of Object.entries(this.state)) {
      const text = JSON.stringify(fields);
      if (this.told.get(cmd) === text) continue;
      this.told.set(cmd, text);
      this.frame.post(cmd, fields as object);
      if (cmd === 'fontchange') void lendFont(this.font, this.frame.element);
      if (cmd === 'autosize') this.reportedSize = undefined;
    }
    this.tellDocument('loaddata');
  }

  private tellDocument(cmd: 'loaddata' | 'loadaidata'): void {
    if (this.frame.isReady && this.shared.oldData !== this.data) this.frame.post(cmd, this.shared.send(this.data));
  }

  private store(data: string): void {
    QZ_ChangeManager.edit([this], () => Reflect.set(this, this.mergedTexts[0], data));
  }

  /** A page whose save is refused gets the stored document back. */
  private save(fields: DocumentFields): void {
    if (typeof fields.data !== 'string') return;
    const merged = this.shared.merge(fields, this.data, this.mergedSets);
    if (!this.isReadonly && this.document !== undefined) this.store(merged);
    this.tellDocument('loaddata');
  }

  private readonly common: Handlers<CommonUp> = {
    savedata: (fields) => this.save(fields),
    sizechange: (size) => {
      if (size.render && this.isReadonly) return;
      this.reportedSize = size.render ? undefined : size;
      this.setSize(size, size.render);
    },
    drawn: async () => {
      await lendFont(this.font, this.frame.element);
      this.isPageDrawn = true;
      this.frame.element?.classList.add('is-drawn');
      this.editor.checkLoaded();
    },
    undo: () => this.isReadonly || QZ_ChangeManager.execUndo(),
    redo: () => this.isReadonly || QZ_ChangeManager.execRedo(),
    saveproject: () => this.isReadonly || this.editor.saveProject(),
    leave: () => this.presence.stepOut(),
    pickimage: async () => {
      const image = await (await this.editor.use('imageController'))?.pick();
      if (image) this.sendImage(pictureAddress(image.id));
    },
    pickicon: async () => {
      const take = (path: string) => this.sendIcon(pictureAddress(path), path.split('/').at(-2));
      (await this.editor.use('artworkController'))?.pick(this.frame.holder, 'icons', take);
    },
    confirm: async ({ question, text, action, danger }) =>
      this.tell('answer', { question, isConfirmed: await confirm(text, { action, danger }) }),
  };
}
