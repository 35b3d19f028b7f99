import { html, render } from 'lit';
import {
  type CommonDown,
  type CommonUp,
  type DocumentFields,
  decodeDocument,
  dispatch,
  encodeDocument,
  type FontFields,
  type FrameNames,
  type Handlers,
  type InitFields,
  type Protocol,
  readMessage,
} from '../../../contract/powerups/frame.ts';
import { isKnownFont, loadFonts, quotedFamily } from '../../internal/common/fonts/local-fonts.ts';
import { closePopovers } from '../../internal/common/widgets/popover.ts';
import { startTextMenu } from '../../internal/common/widgets/text-menu.ts';
import { forwardKeys } from './forward-keys.ts';

type Up<P extends Protocol> = CommonUp & P['up'];

/** The page in the frame of a power-up. It says how its document is read and drawn and what its commands do; `connect()` starts it. */
export abstract class PowerUpPage<P extends Protocol, Document> {
  /** What the component has said, kept up to date. There is none before the first drawing. */
  host!: InitFields & P['init'];
  /** Another object after every undo and every change of a co-editor: what outlasts a drawing holds ids. */
  document!: Document;
  /** The user works inside. */
  isEntered = false;
  focusMode = false;
  /** While true, as during a drag, the document still follows co-editors, but nothing is drawn. */
  private isHeld = false;
  private hasMissedDrawing = false;
  private isReadable = false;
  private isDrawingDue = false;
  private font: Promise<unknown> | undefined;
  private reportedSize = '';
  private readonly questions: ((isConfirmed: boolean) => void)[] = [];

  /** What the console says of a document that cannot be read, where the page has its own words. */
  protected readonly loadFailure?: string;

  constructor(private readonly names: FrameNames) {}

  /** Its own commands; it may add to the common ones too. They come only while there is a document. */
  protected abstract readonly commands: Handlers<P['down']> & Partial<Handlers<CommonDown>>;

  /** Throws when the value is not such a document. */
  protected abstract read(value: unknown): Document;

  /** The content of the body. */
  protected abstract draw(): unknown;

  /** The size that shows everything, for automatic sizing. */
  protected measure?(): { width?: number; height?: number };

  /** Escape closes something of the page, and answers true; or else the user leaves. */
  escape?(): boolean;

  /** Nothing may be changed. */
  get readonly(): boolean {
    return this.host.readonly || this.host.renderMode || !this.isReadable;
  }

  connect(lifetime: AbortSignal = new AbortController().signal): void {
    addEventListener('message', (event) => event.source === parent && event.origin === location.origin && this.receive(event.data), {
      signal: lifetime,
    });
    addEventListener('resize', () => this.redraw(), { signal: lifetime });
    window.document.fonts.addEventListener('loadingdone', () => this.redraw(), { signal: lifetime });
    forwardKeys(this, lifetime);
    startTextMenu(lifetime);
    parent.postMessage(JSON.stringify({ type: 'component', cmd: 'embedloaded' }), location.origin);
  }

  post<Name extends keyof Up<P> & string>(cmd: Name, fields: Up<P>[Name]): void {
    parent.postMessage(JSON.stringify({ type: 'component', cmd, compid: this.host.compid, ...fields }), location.origin);
  }

  /** Lets `change` alter the document, as one undo step that co-editors get. */
  change(change: (document: Document) => unknown): void {
    if (this.readonly) return;
    change(this.document);
    this.sendDataToParent();
    this.redraw();
  }

  /** Draws once, however often it is asked. */
  redraw(): void {
    if (this.isDrawingDue || !this.host) return;
    this.isDrawingDue = true;
    queueMicrotask(() => {
      this.isDrawingDue = false;
      this.hasMissedDrawing = this.isHeld;
      if (!this.isHeld) this.drawNow();
    });
  }

  /** For what goes on to use the elements. */
  drawNow(): void {
    const { body, activeElement } = window.document;
    const hadFocus = window.document.hasFocus();
    render(this.isReadable ? this.draw() : html`<p class="powerup-problem" role="alert">This content cannot be read.</p>`, body);
    // An element that changes its place loses the focus.
    if (hadFocus && window.document.activeElement === body) (activeElement as HTMLElement | null)?.focus({ preventScroll: true });
    this.reportSize();
  }

  hold(isHeld: boolean): void {
    this.isHeld = isHeld;
    if (!isHeld && this.hasMissedDrawing) this.redraw();
  }

  /** Asks over the whole window: the frame may be small, or partly out of view. */
  confirm(text: string, { action = 'OK', danger = false } = {}): Promise<boolean> {
    return new Promise((resolve) => this.tell('confirm', { question: this.questions.push(resolve) - 1, text, action, danger }));
  }

  /** Posts a command that all power-ups have. */
  tell<Name extends keyof CommonUp>(cmd: Name, fields: CommonUp[Name]): void {
    this.post(cmd, fields as never);
  }

  private sendDataToParent(): void {
    const data = encodeDocument(this.document);
    if (data === this.host.data) return;
    this.take({ data });
    this.tell('savedata', { data, revision: this.host.revision });
  }

  private reportSize(): void {
    const size = this.host.autoSize && this.isReadable && !this.focusMode && innerWidth > 0 ? this.measure?.() : undefined;
    const text = JSON.stringify(size) ?? '';
    if (size && text !== this.reportedSize) this.tell('sizechange', { ...size, render: false });
    this.reportedSize = text;
  }

  private receive(data: unknown): void {
    const message = readMessage(data);
    if (message?.id !== this.names.id) return;
    if (message.cmd === this.names.initCommand) this.start(message as never);
    if (!this.host) return;
    dispatch(this.common, message);
    if (this.isReadable) dispatch(this.commands, message);
    this.redraw();
  }

  private start(host: InitFields & P['init']): void {
    this.host = host;
    this.setFont(host);
    this.load(host);
    void this.whenDrawn().then(() => this.tell('drawn', {}));
  }

  private async whenDrawn(): Promise<void> {
    await this.font;
    this.drawNow();
    await window.document.fonts.ready;
    // A picture that fails may try another address.
    for (let tries = 0; tries < 3; tries++) await Promise.allSettled(Array.from(window.document.images, (image) => image.decode()));
    this.drawNow();
  }

  private readonly common: Handlers<Omit<CommonDown, 'iconselected'>> = {
    loaddata: (fields) => this.load(fields),
    loadaidata: (fields) => fields.data && this.load(fields),
    focusineditor: () => Object.assign(this, { isEntered: true }),
    clearedit: () => {
      this.isEntered = false;
      closePopovers();
      (window.document.activeElement as HTMLElement | null)?.blur();
    },
    focusMode: (fields) => Object.assign(this, { focusMode: fields[this.names.focusFlag ?? 'enabled'] === true }),
    fontchange: (fields) => this.setFont(fields),
    fontsizechange: ({ fontSize }) => this.setFont({ ...this.host, fontSize }),
    autosize: ({ autoSize }) => this.take({ autoSize }),
    rolechange: ({ readonly, permission }) => this.take({ readonly, permission }),
    answer: ({ question, isConfirmed }) => this.questions[question]?.(isConfirmed),
  };

  private take(fields: Partial<InitFields>): void {
    this.host = { ...this.host, ...fields };
  }

  private load({ data, revision }: DocumentFields): void {
    this.take({ data, revision });
    try {
      this.document = this.read(decodeDocument(data));
      this.isReadable = true;
    } catch (error) {
      console.warn(this.loadFailure ?? `Error parsing ${this.names.suffix} data:`, error);
      this.isReadable = false;
    }
  }

  /** The component lends the faces of fonts that do not ship with the application. */
  private setFont({ fontFamily, fontUrl, fontSize }: FontFields): void {
    this.take({ fontFamily, fontUrl, fontSize });
    const { style } = window.document.body;
    Object.assign(style, { fontFamily: `${quotedFamily(fontFamily)}, system-ui, sans-serif`, fontSize: `${fontSize}px` });
    if (isKnownFont({ fontType: fontFamily })) this.font = loadFonts([fontFamily]);
  }
}
