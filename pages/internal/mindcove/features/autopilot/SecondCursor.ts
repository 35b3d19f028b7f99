import './autopilot.css';
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Point } from '#common/utils/geometry.ts';
import { peerColor } from '#common/widgets/avatar.ts';
import { floatingParent } from '#common/widgets/dialog.ts';
import { sleep } from './acting/sleep.ts';

/** The way to a place takes so long, in milliseconds. */
const travel = 380;

/** Shows where the autopilot works, beside the user's own pointer, also over menus and dialogs. Co-editors see it too. */
export class SecondCursor {
  pos: Point | undefined;
  readonly element = Object.assign(document.createElement('div'), { className: 'qz-cursor autopilot-cursor', popover: 'manual' });

  constructor(private readonly stop: () => void) {
    this.element.dataset.qzAutopilotIgnore = '';
    this.element.style.setProperty('--peer', peerColor(QZ_UserSession.getUser().username));
    this.tell('', false);
  }

  /** What it does, in a word. */
  tell(status: string, isBusy: boolean): void {
    const button = html`<button class="qzAutopilotStop" @click=${this.stop}>Stop</button>`;
    render(
      html`${icon('pointer-filled')}<span>${isBusy ? html`<i class="qz-spinner"></i>` : ''}${status || 'Veka'}${isBusy ? button : ''}</span>`,
      this.element,
    );
    if (this.element.isConnected) this.raise();
  }

  show(at: Point = this.pos ?? { x: innerWidth / 2, y: innerHeight / 2 }): void {
    this.raise();
    this.put(at);
    this.broadcast();
  }

  hide(): void {
    this.element.remove();
    qz_main.cursorController?.sendPilot(undefined);
  }

  async moveTo(at: Point): Promise<void> {
    this.raise();
    this.element.classList.add('is-travelling');
    this.put(at);
    if (!matchMedia('(prefers-reduced-motion: reduce)').matches) await sleep(travel);
    this.element.classList.remove('is-travelling');
    this.broadcast();
  }

  /** Moves the cursor at once. */
  put(at: Point): void {
    this.pos = { x: at.x, y: at.y };
    this.element.style.translate = `${at.x}px ${at.y}px`;
  }

  /** Tells co-editors where it is. */
  broadcast(): void {
    if (this.pos) qz_main.cursorController?.sendPilot({ clientX: this.pos.x, clientY: this.pos.y });
  }

  /** Raises the cursor above what has opened last. */
  private raise(): void {
    const parent = floatingParent();
    if (this.element.parentElement !== parent) parent.append(this.element);
    else if (this.element.matches(':popover-open')) this.element.hidePopover();
    this.element.showPopover();
  }
}
