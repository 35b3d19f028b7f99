/*
 * Draws one timeline row for a design element and turns drags of its bars into new motion times.
 * laneOf places the bars as shares of the scene's length and hands pullBar a function that works
 * out a changed anim from a distance in seconds. pullBar converts pixels to seconds by the same
 * length, previews the result while the pointer moves, and stores it once at the end or drops the
 * preview.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { clamp } from '#contract/clamp.ts';
import { cutText } from '#contract/cut-text.ts';
import { plainText } from '#contract/powerups/design/marks.ts';
import type { Anim, DesignElement } from '#contract/powerups/design.ts';
import { runGesture } from '#stage/run-gesture.ts';
import { TYPE_LABELS } from '../../design/DesignScene.ts';
import { EMPHASES, ENTRANCES, EXITS, TEXT_ENTRANCES } from '../effects.ts';
import type { VideoTimeline } from './VideoTimeline.ts';

/**
 * An empty result falls through to the next choice, so a text of nothing but white space shows the
 * label of its type.
 */
const nameOf = (element: DesignElement) =>
  element.name ||
  (element.type === 'text' ? cutText(plainText(element.text).replace(/\s+/g, ' ').trim(), 60) : '') ||
  TYPE_LABELS[element.type];

/**
 * Steps are a twentieth of a second: 0.51 becomes 10.2, then 10, then 0.5.
 */
const rounded = (seconds: number) => Math.round(seconds * 20) / 20;

/** What an element does in its scene, which is so long. Its bars are dragged, and pulled at their ends. */
export function laneOf(timeline: VideoTimeline, element: DesignElement, length: number): TemplateResult {
  const { video } = timeline;
  const { id, anim = {} } = element;
  const { in: enter, emph, out } = anim;
  const isSelected = video.stage?.selection.parts.some((part) => part.id === id) ?? false;
  const share = (seconds: number) => `${(clamp(seconds / length, 0, 1) * 100).toFixed(3)}%`;
  // Emphasis fills the time between entrance and exit. In a scene of 2 s with an entrance of 0.5 s
  // at 0.5 and an exit of 0.5 s, it runs from 1 to 1.5. Where the two meet or overlap, no bar is
  // drawn.
  const begin = (enter?.at ?? 0) + (enter?.dur ?? 0);
  const end = length - (out?.dur ?? 0);
  const drag = (change: (anim: Anim, way: number) => Anim) => (event: PointerEvent) => pullBar(timeline, event, element, length, change);
  const select = () => {
    video.player.leave();
    video.select([id]);
  };
  return html`<div class="video-lane ${isSelected ? 'is-selected' : ''}">
    <button type="button" class="qz-clip" aria-pressed=${isSelected} ?disabled=${video.isReadonly} @click=${select}>${nameOf(element)}</button>
    <div>
      ${
        enter
          ? html`<i class="video-bar is-in" title=${{ ...ENTRANCES, ...TEXT_ENTRANCES }[enter.fx as 'fade'] ?? enter.fx} style="left: ${share(enter.at)}; width: ${share(enter.dur)}"
              @pointerdown=${drag((now, way) => ({ ...now, ...(now.in && { in: { ...now.in, at: clamp(rounded(now.in.at + way), 0, Math.max(0, length - 0.1)) } }) }))}
              ><i @pointerdown=${drag((now, way) => ({ ...now, ...(now.in && { in: { ...now.in, dur: clamp(rounded(now.in.dur + way), 0.1, 10) } }) }))}></i></i>`
          : nothing
      }
      ${emph && end > begin ? html`<i class="video-bar is-there" title=${EMPHASES[emph.fx as 'float'] ?? emph.fx} style="left: ${share(begin)}; width: ${share(end - begin)}"></i>` : nothing}
      ${
        out
          ? html`<i class="video-bar is-out" title=${EXITS[out.fx as 'fade'] ?? out.fx} style="left: ${share(end)}; width: ${share(out.dur)}"
              ><i @pointerdown=${drag((now, way) => ({ ...now, ...(now.out && { out: { ...now.out, dur: clamp(rounded(now.out.dur - way), 0.1, 10) } }) }))}></i></i>`
          : nothing
      }
    </div>
  </div>`;
}

/** Changes one motion by dragging, as far as the element is not locked. */
function pullBar(
  { video, chip }: VideoTimeline,
  event: PointerEvent,
  { id, lock, anim = {} }: DesignElement,
  length: number,
  change: (anim: Anim, way: number) => Anim,
): void {
  if (event.button !== 0 || lock || video.isReadonly) return;
  // The handle lies inside its bar, and both can listen: without this, pulling the end of an
  // entrance would also move its start.
  event.stopPropagation();
  const lane = (event.currentTarget as HTMLElement).closest('.video-lane > div') as HTMLElement;
  const scale = lane.getBoundingClientRect().width / length;
  // Stays the very same object until the first move, by which finish knows that a mere press has
  // nothing to store.
  let next = anim;
  const fields = () => ({ els: [{ id, anim: next }] });
  const finish = (isKept: boolean) => {
    chip.hide();
    if (isKept && next !== anim) video.changeVideo('applyProps', fields());
    else video.endPreview();
  };
  runGesture(event, video.editor.lifetime, ({ clientX }) => ({
    cursor: 'ew-resize',
    move(at) {
      // Reckoned from the anim at the start of the drag, not from the last step; otherwise
      // rounding would swallow slow, small moves.
      next = change(anim, (at.clientX - clientX) / scale);
      // The change functions copy just the motion they touch, so a new "in" object means that the
      // entrance is being dragged.
      const shown = next.in && next.in !== anim.in ? next.in : next.out;
      chip.show(next.in && next.in.at !== anim.in?.at ? `at ${next.in.at} s` : `${shown?.dur ?? 0} s`, at);
      video.previewVideo('applyProps', fields());
    },
    end: (isReset) => finish(!isReset),
    cancel: () => finish(false),
  }));
}
