import { html, nothing, render, svg } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { initials, peerColor } from '#common/widgets/avatar.ts';
import { runGesture } from '#stage/run-gesture.ts';
import { pageTranslation } from '../../canvas/view/page-layer.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import type { CommentController } from './CommentController.ts';
import { CommentDraft, readPlace, threadOf } from './CommentDraft.ts';
import { creatorAvatar } from './panel.ts';

/** In screen pixels; a shorter drag draws no arrow. */
const shortestArrow = 30;
/** In pixels of a page of a fixed size, at its lower edge: no arrow ends there. */
const lowerMargin = 15;

/** Draws the page in comment mode: a marker for each thread, and the arrow of the selected comment or of the draft. */
export const markerOperations = {
  /** A click places the new comment; a drag places it and draws its arrow, or that of the reply or edit that is being written. */
  pressPage(event: PointerEvent): void {
    const { editor } = this;
    const target = event.target as Element;
    const isOnScrollbar = target === editor.canvas.holder && (event.offsetX >= target.clientWidth || event.offsetY >= target.clientHeight);
    if (!this.isOpen || qz_main.PUBLIC || !editor.pageloaded || event.button !== 0 || isOnScrollbar || this.draft?.isPosting) return;
    if (target.closest('.comment-marker:not(.is-new)')) return;
    // The message box keeps the focus.
    event.preventDefault();
    const place = editor.canvas.toPage(event, editor.SCALE);
    const isOnDraft = target.closest('.comment-marker') !== null;
    const start = () => {
      const isAnswering = this.draft && this.draft.kind !== 'new' && this.draft.pageid === editor.page?.eid;
      const draft = ((isOnDraft || isAnswering) && this.draft) || this.placeMarker(place);
      const before = draft.arrow;
      const isHere = draft.pageid === editor.page?.eid;
      const aim = (arrow: Point | undefined) => {
        if (isHere) draft.arrow = arrow;
        editor.redraw();
      };
      const move = (to: PointerEvent) => aim(editor.canvas.toPage(to, editor.SCALE));
      return { cursor: 'crosshair', move, end: () => aim(this.saveAnnotation(draft)), cancel: () => aim(before) };
    };
    runGesture(event, editor.lifetime, start, () => isOnDraft || this.placeMarker(place));
  },

  /** What was typed for a new comment moves along; a reply that is begun is not thrown away for it. */
  placeMarker(place: Point): CommentDraft {
    const begun = this.draft && (this.draft.kind === 'new' || this.draft.message.trim()) ? this.draft : undefined;
    if (begun?.kind === 'new') begun.place = place;
    this.draft = begun ?? this.beginDraft(new CommentDraft('new', this.editor.page?.eid ?? '', place));
    if (this.draft.kind === 'new') this.selectedId = null;
    else this.remindOfDraft();
    this.editor.redraw();
    return this.draft;
  },

  remindOfDraft(): void {
    display_ActionIndicator('Post or cancel what you are writing first');
    document.querySelector<HTMLElement>('.comment-panel .comment-box')?.focus();
  },

  /** The end of the arrow, unless it is too near, or beyond or at the foot of a page of a fixed size. */
  saveAnnotation({ place, arrow }: CommentDraft): Point | undefined {
    const { page, projectObj, pageSize, SCALE } = this.editor;
    if (!place || !arrow || Math.hypot(arrow.x - place.x, arrow.y - place.y) * SCALE < shortestArrow) return undefined;
    const isFixed = sizeSettingsOf(page, projectObj).sizeType !== 'sizeless';
    return isFixed && (arrow.x > pageSize.width || arrow.y > pageSize.height - lowerMargin) ? undefined : arrow;
  },

  drawMarkers(): void {
    render(this.isOpen ? this.markers() : nothing, this.layer);
  },

  overCanvas(): unknown {
    this.drawMarkers();
    return this.isOpen && !qz_main.PUBLIC && this.draft?.kind === 'new' ? this.newCommentDialog(this.draft) : nothing;
  },

  markers(): unknown {
    const { draft, selectedComment: selected, editor } = this;
    const thread = selected && threadOf(selected);
    const shown = this.lists.commentCollection?.filter(({ id, reply }) => !reply && (this.showAllMarkers || id === thread)) ?? [];
    const pointing = draft ?? (selected && { pageid: selected.pageid, place: this.placeOf(selected), arrow: readPlace(selected.arrow) });
    const placer = draft?.kind === 'new' && draft.place;
    return [
      pointing?.place && pointing.arrow && pointing.pageid === editor.page?.eid
        ? arrow(pointing.place, pointing.arrow, editor.SCALE)
        : nothing,
      repeat(
        shown,
        ({ id }) => id,
        (comment) => this.marker(comment, comment.id === thread),
      ),
      placer
        ? html`<div id="qzCommentMarkerPlacer" class="comment-marker is-new" title="Drag to point at something" style=${at(placer)}>${icon('plus')}</div>`
        : nothing,
    ];
  },

  marker(comment: QZ_Feedback, isSelected: boolean): unknown {
    const { id, creator, creatorName, creatorNameStr, message, resolved } = comment;
    const place = this.placeOf(comment);
    if (!place) return nothing;
    return html`<button
      class="comment-marker ${resolved ? 'is-resolved' : ''}"
      style="${at(place)}; --peer: ${peerColor(creator ?? creatorName ?? '')}"
      data-comment=${id ?? ''}
      aria-pressed=${isSelected}
      @click=${() => this.markerItemClick(comment)}
    >
      ${resolved ? icon('check') : initials(creatorName ?? '')}
      <span class="qz-unseen">Comment by ${creatorName}</span>
      <span class="comment-bubble">${creatorAvatar(comment)}<b>${creatorNameStr}</b><span>${message}</span></span>
    </button>`;
  },
} satisfies ThisType<CommentController>;

/** The marker's bottom left corner is its tip. */
const at = ({ x, y }: Point) => `translate: ${pageTranslation(x, y)}`;

function arrow(from: Point, to: Point, scale: number): unknown {
  const length = Math.hypot(to.x - from.x, to.y - from.y) * scale;
  const turn = Math.atan2(to.y - from.y, to.x - from.x);
  const line = svg`<path d="M0 0H${length - 8}" /><path d="M${length} 0l-11 -4.5v9z" />`;
  return html`<svg id="qzAnnotateArrow" class="comment-arrow" style="${at(from)}; rotate: ${turn}rad" aria-hidden="true">${line}</svg>`;
}
