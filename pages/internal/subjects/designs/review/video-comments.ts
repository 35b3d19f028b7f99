/*
 * Shows the comments of a video by time, in a side panel and as buttons along the timeline, and
 * opens a thread when playback reaches it. The stored place of a marker is read here as a whole
 * second, through `timeOf`. Both ways of opening a thread, by a click in `visit` and by playback
 * in `checkLivePreview`, first ask `commentEditEnabled`, so that a text in writing stays in view.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_DesignFileCommentMarker as Marker } from '#common/records/design-files.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { cutText } from '#contract/cut-text.ts';
import { frameOf } from '../viewers/posters.ts';
import type { VideoViewer } from '../viewers/VideoViewer.ts';
import type { CommentsController } from './CommentsController.ts';
import { authorOf, threadBox } from './threads.ts';

/** The side panel of a video in comment mode: the list by time, one thread, or a new comment at the second that shows. */
export function videoComments(comments: CommentsController, viewer: VideoViewer): TemplateResult {
  const { thread, isAdding, markers } = comments;
  const { video } = viewer;
  // Half seconds round up, so 12.5 becomes 13; without a video it is 0.
  const second = Math.round(video?.currentTime ?? 0);
  if (thread || isAdding) {
    // A new comment gets the second of the latest drawing, not the one at which its box was
    // opened. A reply keeps the place of its thread, so `send` ignores the second, and no picture
    // is taken for it.
    const send = () => comments.send(String(second), thread || !video ? undefined : frameOf(video));
    const back = html`<button class="qz-btn" @click=${() => comments.closeThread()}>${icon('arrow-left')}All comments</button>`;
    const box = threadBox(comments, send, `At ${formatMediaTime(thread ? timeOf(thread) : second)}`);
    return html`<section>${thread ? [back, frame(thread)] : html`<h3>New comment</h3>`}${box}</section>`;
  }
  const add = () => {
    video?.pause();
    comments.openAddComment(String(second));
  };
  const row = (marker: Marker) =>
    html`<li class="design-version"><button @click=${() => visit(comments, viewer, marker)}>
      <span class="design-thumb">${frame(marker)}</span>
      <span class="qz-clip qz-grow"><b>${marker.messages[0]?.creatorName}</b><br />${marker.messages[0]?.message}</span>
      <span class="qz-count">${formatMediaTime(timeOf(marker))}</span>
    </button></li>`;
  // `toSorted` orders a copy, which leaves the controller's own list as it was.
  return html`<section>
    <header class="qz-line"><h3 class="qz-grow">Comments</h3><button class="qz-btn" @click=${add}>${icon('plus')}Add comment</button></header>
    <ul aria-label="Comments">${markers.toSorted((one, other) => timeOf(one) - timeOf(other)).map(row)}</ul>
    ${markers.length === 0 ? html`<p class="qz-quiet">A comment stays at the second of the video that shows.</p>` : nothing}
  </section>`;
}

/**
 * Second 30 of 120 stands at 25%. Rounding can go past the end: in a video of 9.6 seconds a
 * comment may lie at second 10, which is held at 100%.
 */
export function timelineMarkers(comments: CommentsController, viewer: VideoViewer): TemplateResult[] {
  return comments.markers.map(
    (marker) => html`<button aria-label="${formatMediaTime(timeOf(marker))} ${cutText(marker.messages[0]?.message ?? '', 140)}" data-tooltip
      style="left: ${Math.min(timeOf(marker) / viewer.duration, 1) * 100}%" @click=${() => visit(comments, viewer, marker)}>
      <span inert>${authorOf(marker.messages[0])}</span>
    </button>`,
  );
}

/** A thread opens when the video comes by its second, unless the user is writing. */
export function checkLivePreview(comments: CommentsController, time: number): void {
  const isNow = (marker?: Marker) => marker && timeOf(marker) === Math.round(time);
  // Second 12 lasts from 11.5 to just under 12.5, and many calls can fall into it. An open thread
  // of that second stays, so they don't redraw it, nor replace it with another thread of the same
  // second.
  if (!comments.COMMENT_MODE || comments.commentEditEnabled || isNow(comments.thread)) return;
  const marker = comments.markers.find(isNow);
  if (marker) comments.viewMessage(marker);
}

function visit(comments: CommentsController, viewer: VideoViewer, marker: Marker): void {
  viewer.seek(timeOf(marker));
  // The video moves in either case; only the box stays on what is being written.
  if (!comments.commentEditEnabled) comments.viewMessage(marker);
}

const timeOf = ({ marker }: Marker) => Number.parseInt(marker, 10);

const frame = ({ frameURL }: Marker) => pictureIfAny(frameURL, { className: 'design-frame' });
