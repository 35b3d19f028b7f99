import { QZ_Global } from '#common/QZ_Global.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { BoardAnswers } from '#contract/powerups/artifact/board-calls.ts';
import type { EmbedRequest, ToApplication } from '#contract/powerups/artifact/messages.ts';
import { Budget } from './Budget.ts';
import { type Area, boundedNumber, embedRect, placeElement } from './geometry.ts';

/** The most letters of a message, and the most messages in a second. */
const longestMessage = 20_000;
const mostMessages = 60;

interface Size {
  readonly w: number;
  readonly h: number;
}

type Played = BoardAnswers['play'];

/** A linked item of the board that can be played, such as a prototype, which an application lays over itself. */
export class EmbedLayer {
  private wrapper: HTMLElement | undefined;
  private frame: HTMLIFrameElement | undefined;
  private request: EmbedRequest = { op: 'close' };
  private played: Played | undefined;
  /** The origin of the page in the frame; empty until that has sent something. */
  private origin = '';
  private readonly messages = new Budget(mostMessages, 1000);
  private life = new AbortController();

  constructor(
    private readonly holder: HTMLElement,
    /** How the board has it played. */
    private readonly play: (cid: string) => Promise<unknown>,
    private readonly tell: (event: ToApplication['embed']) => void,
  ) {}

  handle(request: EmbedRequest): void {
    const { op, data } = request;
    if (op === 'show') void this.show(request);
    else if (op === 'close') this.close();
    else if (op === 'hide' && this.wrapper) this.wrapper.style.display = 'none';
    else if (op === 'send' && typeof data === 'object' && data !== null) this.send(data);
  }

  close(): void {
    this.life.abort();
    this.wrapper?.remove();
    this.wrapper = undefined;
    this.frame = undefined;
    this.played = undefined;
    this.request = { op: 'close' };
  }

  private async show(request: EmbedRequest): Promise<void> {
    const cid = String(request.cid ?? '');
    const isSame = this.wrapper !== undefined && this.request.cid === cid;
    if (!isSame) this.close();
    this.request = { ...request, cid };
    if (isSame) {
      this.layout();
      return;
    }
    this.life = new AbortController();
    const { signal } = this.life;
    this.wrapper = Object.assign(document.createElement('div'), { className: 'artifact-layer' });
    this.holder.append(this.wrapper);
    const played = (await this.play(cid).catch(() => undefined)) as Played | undefined;
    if (signal.aborted) return;
    // A page of ours would have the rights of the user in such a frame. Prototypes are led to a host of their own.
    const own = [location.origin, new URL(QZ_Global.serverURL()).origin, new URL(QZ_Global.getNodeServerURL()).origin];
    const isPrototype = played?.url.startsWith(`${QZ_Global.getNodeServerURL()}/prototype/`) === true;
    if (!played || !URL.canParse(played.url) || (own.includes(new URL(played.url).origin) && !isPrototype)) {
      this.close();
      return;
    }
    this.played = played;
    this.origin = isPrototype ? '' : new URL(played.url).origin;
    addEventListener('message', (event) => this.hear(event), { signal });
    this.load(this.wrapper, played);
  }

  private load(wrapper: HTMLElement, { url, device }: Played): void {
    const frame = Object.assign(document.createElement('iframe'), { title: 'Prototype' });
    frame.setAttribute('sandbox', 'allow-scripts allow-forms allow-same-origin');
    frame.referrerPolicy = 'strict-origin-when-cross-origin';
    this.frame = frame;
    wrapper.append(frame);
    const scale = this.layout();
    frame.src = url;
    const { w: width, h: height } = this.size;
    this.tell({ ev: 'shown', cid: this.request.cid ?? '', width, height, scale, device });
  }

  private get size(): Size {
    const { size } = this.request;
    const side = (value: unknown) => Math.round(boundedNumber(value, 120, 4000));
    if (typeof size === 'object' && size !== null) return { w: side(size.w), h: side(size.h) };
    return { w: this.played?.width ?? 0, h: this.played?.height ?? 0 };
  }

  /** Answers at what scale the item shows. */
  private layout(): number {
    const { wrapper, frame, request, size } = this;
    if (!wrapper) return 1;
    const area = embedRect(request.rect, request.clip, { w: this.holder.clientWidth, h: this.holder.clientHeight });
    placeElement(wrapper, area);
    wrapper.style.pointerEvents = request.interactive === true ? '' : 'none';
    wrapper.style.filter = request.gray === true ? 'grayscale(1)' : '';
    if (!frame || !size.w || !size.h) return 1;
    const scale = Math.min(request.fill === true ? 3 : 1, area.full.w / size.w, area.full.h / size.h);
    Object.assign(frame.style, {
      width: `${size.w}px`,
      height: `${size.h}px`,
      scale: String(scale),
      transformOrigin: '0 0',
      borderRadius: cornersOf(request.radius, scale),
      ...placeIn(area, size, scale),
    });
    return scale;
  }

  private send(data: object): void {
    const text = JSON.stringify(data);
    const { frame, origin } = this;
    if (frame && origin && text.length <= longestMessage) frame.contentWindow?.postMessage(text, origin);
  }

  private hear({ source, origin, data }: MessageEvent): void {
    const { frame } = this;
    const isOurs = frame && source === frame.contentWindow && origin === (this.origin || origin);
    if (!isOurs || typeof data !== 'string' || data.length > longestMessage) return;
    this.origin = origin;
    const message = readObject(data);
    if (message && this.messages.allows()) this.tell({ ev: 'message', cid: this.request.cid ?? '', data: message });
  }
}

/** Places the content in the middle of the whole area, of which the wrapper may show only a part. */
function placeIn({ x, y, full }: Area & { readonly full: Area }, { w, h }: Size, scale: number): { left: string; top: string } {
  const [left, top] = [full.x - x + (full.w - w * scale) / 2, full.y - y + (full.h - h * scale) / 2];
  return { left: `${Math.round(left)}px`, top: `${Math.round(top)}px` };
}

function cornersOf(radius: unknown, scale: number): string {
  if (radius === 'round') return '50%';
  if (!Array.isArray(radius) || radius.length !== 4) return '';
  return radius.map((corner) => `${Math.round(boundedNumber(corner, 0, 2000) / Math.max(scale, 0.01))}px`).join(' ');
}

function readObject(text: string): object | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
