import { html, render } from 'lit';
import type { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';

interface Spot extends Point {
  readonly pageId: string;
  /** The id of the message that has the spot; none while that is being written. */
  readonly id?: string | null;
}

/** The arrow from the chat to a spot of the page: that of the message being written, or of one that was clicked. */
export class Pointer {
  private spot: Spot | null = null;
  private readonly element = Object.assign(document.createElement('div'), { id: 'qzVideoChatAnnotateArrow', className: 'chat-arrow' });
  private frame = 0;

  constructor(
    private readonly editor: EditorController,
    private readonly changed: () => void,
  ) {
    const release = ({ target }: Event) => {
      const keeper = this.draggedPos ? '.chat-composer, .qz-emoji, .editor-shield' : '.chat-body';
      if (this.spot && !(target instanceof Element && target.closest(keeper))) this.show(null);
    };
    addEventListener('pointerup', release, { signal: editor.lifetime, capture: true });
  }

  /** What the message that is being written points at. */
  get draggedPos(): Point | undefined {
    const { spot } = this;
    return spot && spot.id === undefined && spot.pageId === this.editor.page?.eid ? spot : undefined;
  }

  /** A press on the chat's button for it: the arrow follows the pointer until that lets go. */
  aim(press: PointerEvent, done: () => void): void {
    if (press.button !== 0) return;
    press.preventDefault();
    const start = () => {
      let last: ScreenPoint = press;
      const move = (event: ScreenPoint) => {
        last = event;
        this.show(this.spotAt(event));
      };
      const end = () => {
        if (!this.isOnPage(last)) this.show(null);
        done();
      };
      return { cursor: 'crosshair', move, end, cancel: () => this.show(null) };
    };
    runGesture(press, this.editor.lifetime, start);
  }

  /** Points at the middle of the selection, without a drag. A spot that was taken is dropped. */
  aimAtSelection(): void {
    const { componentSelect, page } = this.editor;
    if (this.draggedPos) this.show(null);
    else if (componentSelect.length === 0 || !page) display_ActionIndicator('Drag this button onto the page to point at something');
    else {
      const { x, y, width, height } = this.editor.selectionBox;
      this.show({ x: Math.round(x + width / 2), y: Math.round(y + height / 2), pageId: page.eid });
    }
  }

  /** The spot of a message comes into view; asked again, its arrow goes. */
  showAnnotateForChat(item: QZ_VideoTextChatItem): void {
    const { editor } = this;
    const place = spotOf(item);
    const pageId = item.annotatePageId ?? '';
    const isElsewhere = place && pageId !== editor.page?.eid;
    if (isElsewhere) display_ActionIndicator('The selected annotation is not available for this page.');
    const isWanted = place && !isElsewhere && this.spot?.id !== item.id;
    this.show(isWanted ? { ...place, pageId, id: item.id } : null);
    if (!isWanted) return;
    const seen = editor.areaAround(0);
    const [left, top] = [(place.x - seen.x) * editor.SCALE - 100, (place.y - seen.y) * editor.SCALE - 100];
    editor.canvas.holder.scrollBy({ left, top, behavior: 'smooth' });
  }

  /** Hides the pointer; with `keepsOwn` only that of a sent message. */
  hideAnnotationPointer(keepsOwn = false): void {
    if (!keepsOwn || !this.draggedPos) this.show(null);
  }

  private spotAt(point: ScreenPoint): Spot {
    const { x, y } = this.editor.canvas.toPage(point, this.editor.SCALE);
    return { x: Math.round(x), y: Math.round(y), pageId: this.editor.page?.eid ?? '' };
  }

  /** Whether a point is in the visible canvas, and not beyond a page that has an edge. */
  private isOnPage(point: ScreenPoint): boolean {
    const { page, projectObj, pageSize, canvas } = this.editor;
    const { left, top, right, bottom } = canvas.holder.getBoundingClientRect();
    const { clientX, clientY } = point;
    if (!page || clientX < left || clientX > right || clientY < top || clientY > bottom - 10) return false;
    if (qz_main.IDEAMODE) return true;
    const { x, y } = this.spotAt(point);
    const isBounded = sizeSettingsOf(page, projectObj).sizeType !== 'sizeless';
    return x >= 0 && y >= 0 && (!isBounded || (x <= pageSize.width - 15 && y <= pageSize.height - 15));
  }

  private show(spot: Spot | null): void {
    this.spot = spot;
    this.place();
    this.changed();
  }

  /** Places the pointer with every frame, as scrolling, zooming and the sides of the window all move its ends. */
  private place(): void {
    cancelAnimationFrame(this.frame);
    const { spot, editor, element } = this;
    const tail = document.getElementById('qzVideoTextChatAnnotateBtn')?.getBoundingClientRect();
    if (!spot || !tail || spot.pageId !== editor.page?.eid) {
      this.spot = null;
      element.remove();
      return;
    }
    const page = editor.canvas.area.getBoundingClientRect();
    if (!element.isConnected) document.body.append(element);
    render(arrow(tail, { x: page.x + spot.x * editor.SCALE, y: page.y + spot.y * editor.SCALE }), element);
    this.frame = requestAnimationFrame(() => this.place());
  }
}

export function spotOf({ isAnnotate, pos }: QZ_VideoTextChatItem): Point | undefined {
  const [x = Number.NaN, y = Number.NaN, more] = String(pos).split(',').map(Number.parseFloat);
  return isAnnotate && more === undefined && Number.isFinite(x + y) ? { x, y } : undefined;
}

/** The shaft ends inside the head, so that its round end does not show at the tip. */
function arrow(from: Point, to: Point): unknown {
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  const head = Math.min(13, length);
  const turn = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  return html`<svg aria-hidden="true">
    <g transform="translate(${from.x} ${from.y}) rotate(${turn})">
      <path d="M0 0H${length - 0.7 * head}" stroke-width="2.5" /><path d="M${length} 0l${-head} ${0.45 * head}v${-0.9 * head}z" stroke-width="1.5" />
    </g>
  </svg>`;
}
