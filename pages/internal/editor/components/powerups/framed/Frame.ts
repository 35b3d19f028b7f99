import { type Envelope, type FrameNames, readMessage, type ZoomMessage } from '../../../../../../contract/powerups/frame.ts';

/** What a frame asks of the component that it stands in. */
export interface FrameOwner {
  readonly eid: string;
  readonly NAME: string;
  readonly kindTitle: string;
  readonly frameNames: FrameNames;
  /** Its page has announced itself, for the first time or after it was loaded again. */
  setEmbedLoaded(val: boolean): void;
  setReceiveMessage(message: Envelope): void;
  receiveZoom(message: ZoomMessage, source: Window): void;
}

/** A server for development has the whole project as its root. */
const folder = `${import.meta.env.DEV ? '/pages' : ''}/modules/components`;

const open = new Set<Frame>();

/** A message is for the component whose frame has sent it, whatever it claims; any other is ignored. */
addEventListener('message', ({ source, origin, data }) => {
  if (source && origin === location.origin) [...open].find(({ element }) => element?.contentWindow === source)?.receive(data);
});

/** The frame of one power-up, and the messages to and from its page. It comes and goes; commands wait for it. */
export class Frame {
  /** Its place in the component. A frame that is moved loads again, so this is never moved. */
  readonly holder = Object.assign(document.createElement('div'), { className: 'powerup-holder' });
  element: HTMLIFrameElement | null = null;
  private announced: Window | null = null;
  private waiting: object[] = [];

  constructor(private readonly owner: FrameOwner) {}

  /** The page listens. */
  get isReady(): boolean {
    return this.announced !== null && this.announced === this.element?.contentWindow;
  }

  get hasWaiting(): boolean {
    return this.waiting.length > 0;
  }

  open(): void {
    const { eid, NAME, kindTitle, frameNames } = this.owner;
    const src = `${folder}/${NAME}/editor.html`;
    this.element = Object.assign(document.createElement('iframe'), { id: `${eid}_${frameNames.suffix}`, ariaLabel: kindTitle, src });
    open.add(this);
    this.holder.append(this.element);
  }

  close(): void {
    this.element?.remove();
    open.delete(this);
    Object.assign(this, { element: null, announced: null, waiting: [] });
  }

  post(cmd: string, fields: object): void {
    this.send({ id: this.owner.frameNames.id, cmd, ...fields });
  }

  /** An element of this window that lies over what has the focus in the page, for one popover to open beside. */
  anchorAtFocus(): HTMLElement {
    const outer = this.holder.getBoundingClientRect();
    const scale = outer.width / this.holder.offsetWidth;
    const inner = this.element?.contentDocument?.activeElement?.getBoundingClientRect() ?? new DOMRect();
    const box = { left: outer.left + inner.left * scale, top: outer.top + inner.top * scale, height: inner.height * scale };
    const anchor = Object.assign(document.createElement('i'), { className: 'powerup-anchor' });
    for (const [name, pixels] of Object.entries(box)) anchor.style.setProperty(name, `${pixels}px`);
    document.querySelector('.powerup-anchor')?.remove();
    return document.body.appendChild(anchor);
  }

  receive(data: unknown): void {
    const { owner } = this;
    const source = this.element?.contentWindow;
    const message = readMessage(data);
    if (!source) return;
    if (message?.cmd === 'embedloaded' || (message?.cmd === 'iframeready' && message.id === owner.frameNames.id)) {
      this.announced = source;
      owner.setEmbedLoaded(true);
      for (const each of this.waiting.splice(0)) this.send(each);
    } else if (!this.isReady) return;
    else if (message?.type === 'component' && message.compid === owner.eid) owner.setReceiveMessage(message);
    else if (Object(data).type === 'zoom') owner.receiveZoom(data as ZoomMessage, source);
  }

  private send(message: object): void {
    if (this.isReady) this.announced?.postMessage(JSON.stringify(message), location.origin);
    else this.waiting.push(message);
  }
}
