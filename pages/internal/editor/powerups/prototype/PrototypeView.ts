import { leadToSame } from '#common/frame-key.ts';
import { focusedElement } from '#common/utils/focus.ts';
import { cutText } from '#contract/cut-text.ts';
import { type FromPrototype, type PickedElement, prototypeMessages, type ToPrototype } from '#contract/powerups/prototype.ts';
import { Allowance, Failure, patienceForAI } from '../artifact/Allowance.ts';
import { Budget } from '../artifact/Budget.ts';
import { isForBoard } from '../artifact/frame-keys.ts';
import { Placeholder } from '../artifact/Placeholder.ts';

/** The component on the board that has the prototype. */
export interface PrototypeOwner {
  readonly isReadonly: boolean;
  /** Shown for a picture alone. */
  readonly isPicture: boolean;
  /** What its frame shows; empty for nothing. */
  getDisplayURL(): string;
  /** The prototype is one of a design tool, which runs without the user's sign-ins. */
  readonly isOutside: boolean;
  askAI(prompt: string, options: { readonly json: boolean; readonly fast: boolean }): Promise<unknown>;
  /** Another screen shows. */
  followScreens(): void;
  editElement(picked: PickedElement): void;
  pressKey(key: KeyboardEventInit): void;
  zoomBoard(wheel: WheelEventInit): void;
}

/** A prototype that never says that it runs shows after so long all the same, in milliseconds. */
const patience = 20_000;
/** The most messages in a second. */
const mostMessages = 200;

/** Shows a prototype in a frame of its own. Each address loads in a new one. */
export class PrototypeView {
  readonly element = Object.assign(document.createElement('div'), { className: 'artifact-view' });
  readonly placeholder = new Placeholder(this.element, () => this.owner.isPicture, patience);
  screenIndex = 0;
  screenCount = 0;
  activeScreenId = '';
  private isSelecting = false;
  private frame: HTMLIFrameElement | undefined;
  private shown = '';
  private readonly allowance = new Allowance();
  private readonly messages = new Budget(mostMessages, 1000);
  private end = new AbortController();

  constructor(private readonly owner: PrototypeOwner) {}

  get isOpen(): boolean {
    return this.frame !== undefined;
  }

  whenPainted(): Promise<void> {
    return this.placeholder.whenHidden();
  }

  /** The record may be another one. An open prototype goes on unless its address is new. */
  follow(): void {
    if (this.isOpen && !leadToSame(this.shown, this.owner.getDisplayURL())) this.open();
  }

  open(): void {
    const { owner } = this;
    // After a change the user goes on where they were.
    const { activeScreenId } = this;
    this.close();
    this.shown = owner.getDisplayURL();
    if (!this.shown) return;
    this.end = new AbortController();
    const { signal } = this.end;
    const frame = Object.assign(document.createElement('iframe'), { ariaLabel: 'Prototype', tabIndex: -1 });
    frame.setAttribute('sandbox', `allow-scripts allow-forms allow-same-origin${owner.isOutside ? ' allow-popups' : ''}`);
    if (owner.isOutside) frame.setAttribute('credentialless', '');
    frame.referrerPolicy = owner.isOutside ? 'strict-origin-when-cross-origin' : 'no-referrer';
    frame.addEventListener('load', () => this.placeholder.hide());
    frame.src = this.shown;
    this.frame = frame;
    this.placeholder.show('Loading prototype…');
    addEventListener('message', (event) => event.source === frame.contentWindow && this.receive(event.data, activeScreenId), { signal });
    this.element.prepend(frame);
  }

  close(): void {
    this.end.abort();
    this.allowance.forget();
    this.frame?.remove();
    this.frame = undefined;
    this.shown = '';
    this.screenIndex = 0;
    this.screenCount = 0;
    this.activeScreenId = '';
    this.placeholder.hide(true);
  }

  focus(): void {
    this.frame?.focus({ preventScroll: true });
  }

  navigate(to: string): void {
    this.say('navigate', { to });
  }

  /** Presses pick elements instead of operating them. */
  select(value: boolean): void {
    this.isSelecting = value;
    this.say('selectMode', { value });
  }

  private say<Name extends keyof ToPrototype>(cmd: Name, fields: ToPrototype[Name]): void {
    if (!this.owner.isOutside) this.frame?.contentWindow?.postMessage(JSON.stringify({ ...fields, id: prototypeMessages, cmd }), '*');
  }

  private receive(text: unknown, wanted: string): void {
    const message = this.messages.allows() ? read(text) : undefined;
    if (!message || this.owner.isOutside) return;
    const { owner } = this;
    const { cmd } = message;
    if (cmd === 'ready') {
      this.placeholder.hide();
      if (wanted && wanted !== this.activeScreenId) this.navigate(wanted);
      if (this.isSelecting) this.select(true);
    } else if (cmd === 'screens') {
      const { index, count, screen } = message as Partial<FromPrototype['screens']>;
      this.screenIndex = Number(index) || 0;
      this.screenCount = Number(count) || 0;
      if (screen) this.activeScreenId = String(screen);
      owner.followScreens();
    } else if (cmd === 'editrequest') {
      if (this.isSelecting) owner.editElement(pickedOf(message));
    } else if (cmd === 'ai') this.ask(message as Partial<FromPrototype['ai']>);
    else if (cmd === 'key') {
      if (focusedElement() === this.frame && isForBoard(message)) owner.pressKey(message);
    } else if (cmd === 'zoom') this.zoom(message as Partial<FromPrototype['zoom']>);
  }

  /** What a running prototype asks costs the user, as it does with artifacts: the same limits and rights hold. */
  private ask({ prompt, reqid }: Partial<FromPrototype['ai']>): void {
    if (typeof reqid !== 'string' || !reqid) return;
    const { signal } = this.end;
    const end = (error: string | null, result?: unknown) => signal.aborted || this.say('answer', { reqid, error, result });
    const work = async () => {
      if (this.owner.isReadonly) throw new Failure('readonly');
      const words = this.allowance.wordsOf(prompt);
      return this.allowance.spend(patienceForAI, () => this.owner.askAI(words, { json: false, fast: false }));
    };
    work().then(
      (result) => end(null, result),
      (error: Error) => end(error.message || 'failed'),
    );
  }

  /** The pointer is told as the frame sees it, which may show at another scale. */
  private zoom({ deltaY, ctrlKey, metaKey, x, y }: Partial<FromPrototype['zoom']>): void {
    const { frame } = this;
    if (!frame || !Number.isFinite(deltaY)) return;
    const box = frame.getBoundingClientRect();
    const scale = box.width / (frame.offsetWidth || 1);
    const at = { clientX: box.x + (Number(x) || 0) * scale, clientY: box.y + (Number(y) || 0) * scale };
    this.owner.zoomBoard({ ...at, deltaY: Number(deltaY), ctrlKey: ctrlKey === true, metaKey: metaKey === true });
  }
}

const textOf = (value: unknown, most = 300) => (typeof value === 'string' ? cutText(value, most) : '');

const pickedOf = ({ screen, label, selector, html, qzid }: Readonly<Record<string, unknown>>): PickedElement => ({
  screen: textOf(screen),
  label: textOf(label),
  selector: textOf(selector),
  html: textOf(html, 2000),
  qzid: textOf(qzid),
});

/** Nothing for what is meant for somebody else. */
function read(text: unknown): Readonly<Record<string, unknown>> | undefined {
  if (typeof text !== 'string' || text.length > 20_000) return undefined;
  try {
    const message = Object(JSON.parse(text));
    return message.id === prototypeMessages && message.type === 'proto' ? message : undefined;
  } catch {
    return undefined;
  }
}
