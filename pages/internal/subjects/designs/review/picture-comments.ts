/*
 * Draws the layer over a picture: a pin for each thread, a plus pin for a comment that is being
 * added, and the box to read or write in. A position travels as text "x,y" in pixels of the
 * picture's own size: `markerPlace` makes it from window coordinates, and `positionOf` turns it
 * into percentages for the styles. Clicks and drags go to the controller, which holds the open
 * thread and its place, so the layer keeps no state between drawings.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import type { QZ_DesignFileCommentMarker as Marker } from '#common/records/design-files.ts';
import { clamp } from '#contract/clamp.ts';
import { followDrag } from '../fields.ts';
import type { CommentsController } from './CommentsController.ts';
import { authorOf, threadBox } from './threads.ts';

type Size = { width: number; height: number };

/** The stored form of a point of the window, on a picture of its own `size` that shows in `box`. */
export function markerPlace(x: number, y: number, box: DOMRect, size: Size): string {
  // A picture 2000 pixels wide that shows at 500 turns an offset of 100 into 100 * 2000 / 500 =
  // 400. A point dragged past an edge is held at 0 or at the full length.
  const own = (offset: number, shown: number, length: number) => Math.trunc(clamp((offset * length) / shown, 0, length));
  return `${own(x - box.x, box.width, size.width)},${own(y - box.y, box.height, size.height)}`;
}

/** The layer over a picture. Markers stand at parts of its size, so they follow every zoom. */
export function pictureComments(comments: CommentsController, size: Size): TemplateResult {
  const { thread, isAdding, place } = comments;
  const add = ({ target, currentTarget, clientX, clientY }: MouseEvent) => {
    // Clicks on pins and inside the box bubble up to the layer too; only one on the bare layer may
    // add or close.
    if (target !== currentTarget) return;
    // Beside an open thread without a reply in writing, the first click only closes it, and the
    // next one starts a comment.
    if (comments.thread && !comments.draft) comments.closeThread();
    else comments.openAddComment(markerPlace(clientX, clientY, (target as Element).getBoundingClientRect(), size));
  };
  const pins = repeat(
    comments.markers,
    ({ id }) => id,
    (marker) => pin(comments, marker, size),
  );
  const provisional = html`<span class="design-pin is-open" style=${styleMap(positionOf(place, size))}>${icon('plus')}</span>`;
  const box = html`<div class="design-box" role="group" aria-label="Thread">${threadBox(comments, () => comments.send())}</div>`;
  return html`<div class="design-layer" @click=${add}>${pins}${isAdding ? provisional : nothing}${isAdding || thread ? keyed(place, box) : nothing}</div>`;
}

function pin(comments: CommentsController, marker: Marker, size: Size): TemplateResult {
  const { id, messages } = marker;
  const drag = (press: PointerEvent) => {
    const element = press.currentTarget as HTMLElement;
    const [layer, start] = [(element.parentElement as Element).getBoundingClientRect(), element.getBoundingClientRect()];
    let place = '';
    const move = ({ clientX, clientY }: PointerEvent) => {
      const [dx, dy] = [clientX - press.clientX, clientY - press.clientY];
      // Under 4 pixels the press still counts as a click: a shift of 2 and 2 is about 2.8. Once
      // `place` is set, moving back near the start remains a drag. Who may not move the pin leaves
      // `place` empty, so letting go opens the thread.
      if (!comments.mayMove(marker) || (!place && Math.hypot(dx, dy) < 4)) return;
      place = markerPlace(start.x + start.width / 2 + dx, start.y + start.height / 2 + dy, layer, size);
      element.style.transform = `translate(${dx}px, ${dy}px)`;
    };
    followDrag(press, move, () => {
      if (!place) return comments.viewMessage(marker);
      void comments.editCommentMarker(id, place);
      // The new left and top already contain the shift, so the transform must go or the pin would
      // stand twice as far away.
      requestAnimationFrame(() => element.style.removeProperty('transform'));
    });
  };
  // A click with `detail` 0 comes from the keyboard. The pointer is handled by `drag`.
  const open = ({ detail }: MouseEvent) => detail === 0 && comments.viewMessage(marker);
  return html`<button class="design-pin ${marker === comments.thread ? 'is-open' : ''}" aria-label="Comment by ${messages[0]?.creatorName}"
    style=${styleMap(positionOf(marker.marker, size))} @pointerdown=${drag} @click=${open}>
    ${authorOf(messages[0])}${messages.length > 1 ? html`<small>${messages.length}</small>` : nothing}
  </button>`;
}

function positionOf(place: string, { width, height }: Size): { left: string; top: string } {
  // "800,300" on a picture of 1600 by 1200 gives 50% and 25%. A missing part counts as 0, and a
  // place beyond the size stays at 100%.
  const [x = 0, y = 0] = place.split(',').map(Number);
  return { left: `${Math.min(x / width, 1) * 100}%`, top: `${Math.min(y / height, 1) * 100}%` };
}
