/*
 * Draws the bars of a Gantt chart and lets the pointer move or stretch them by whole days. A pull
 * is kept in `held`, and `shownSpan` lays it over the dates of its task, so the bar and the line
 * of its group follow on each redraw while the document stays as it was. Only a release that is
 * kept and comes to at least one day either way writes new dates.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { clamp } from '#contract/clamp.ts';
import { type DaySpan, type Task, taskDatesOf, taskSpan } from '#contract/powerups/gantt.ts';
import { placeInside } from '../base/places.ts';
import { followPull } from '../base/pulling.ts';
import { showDay } from '../planning/days.ts';
import type { ShownGroup } from './ChartView.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';
import { joinSpans } from './Scale.ts';

/** What the pointer holds of a bar, and by how many days it has taken that. */
interface Held {
  readonly id: string;
  readonly grip: string;
  readonly days: number;
}

/** In pixels. */
const edge = 24;

/** The bars on the scale, which are moved and stretched by whole days. */
export class Bars {
  /** The scale stays as it is meanwhile, so this is no preview of the document. */
  private held: Held | undefined;

  constructor(private readonly gantt: QZ_GanttChart_ID) {}

  draw(groups: readonly ShownGroup[]): unknown {
    const { view } = this.gantt;
    // A group's own row comes before its tasks: row 4 with three tasks gives them 5, 6 and 7. Rows
    // are numbered before the far ones are filtered out, so the rest keep their places.
    const bars = groups.flatMap(({ tasks, row, color }) =>
      tasks.map((task, index) => ({ task, color, row: row + 1 + index })).filter(({ row }) => view.isNear(row)),
    );
    // Bars are keyed by task id, so an element stays with its task while others come and go.
    return [
      groups.map((group) => (view.isNear(group.row) ? this.drawSummary(group) : nothing)),
      repeat(
        bars,
        ({ task }) => task.id,
        ({ task, row, color }) => this.drawBar(task, row, color),
      ),
    ];
  }

  /** A line from the first day of a group to its last, which is all that a folded one shows. */
  private drawSummary({ group, row, color }: ShownGroup): unknown {
    // Goes over all cards of the group, not just the shown tasks. Those without dates drop out,
    // and since `reduce` without a first value throws on an empty list, the length is checked
    // first.
    const spans = group.cards.flatMap((task) => this.shownSpan(task) ?? []);
    const line = spans.length > 0 ? html`<i style=${this.gantt.view.scale.place(spans.reduce(joinSpans))}></i>` : nothing;
    return html`<div class="gantt-summary" style="--at: ${row}; --color: ${color}">${line}</div>`;
  }

  private drawBar(task: Task, row: number, color: string): unknown {
    const { view, selectedTaskId, isReadonly, fontSize } = this.gantt;
    const { id } = task;
    const span = this.shownSpan(task);
    if (!span) return nothing;
    const title = task.title || 'Untitled';
    const isHeld = id === this.held?.id;
    // The last day counts too: from day 10 to day 12 is three days wide.
    const width = (span.end - span.start + 1) * view.scale.dayWidth;
    // With less than 120 pixels left after the bar, the title goes inside, however narrow the bar
    // is.
    const isAtEnd = view.scale.dateToX(span.end) + 120 > Math.max(view.scale.totalWidth, view.room.width - view.listWidth);
    // Estimates half the font size for each character, plus 16: 20 characters at size 14 need a
    // bar wider than 156 pixels.
    const isTitleInside = isAtEnd || (title.length * fontSize) / 2 + 16 < width;
    const days = html`<output>${showDay(span.start, 'MMM d')} – ${showDay(span.end, 'MMM d')}</output>`;
    const grips = html`<i data-grip="start"></i><i data-grip="end"></i>`;
    return html`<div class="gantt-bar" data-id=${id} style="${view.scale.place(span)}; --at: ${row}; --color: ${color}"
      ?data-selected=${isHeld || id === selectedTaskId} @pointerdown=${(press: PointerEvent) => this.press(press, id)}
      @click=${({ target }: Event) => (target as HTMLElement).dataset.grip || this.gantt.showTask(id)}
      ><span class=${isTitleInside ? 'qz-clip' : 'is-beside'} dir="auto">${title}</span>${isReadonly ? nothing : grips}${isHeld ? days : nothing}</div>`;
  }

  private shownSpan(task: Task): DaySpan | undefined {
    const span = taskSpan(task);
    return span && this.held?.id === task.id ? pulled(span, this.held) : span;
  }

  private press(press: PointerEvent, id: string): void {
    const { gantt } = this;
    const { view } = gantt;
    const { grip = 'whole' } = (press.target as HTMLElement).dataset;
    const pressed = placeInside(gantt, press).x;
    // The pointer's latest place, and how far the scale has scrolled since the press. Both count:
    // pulled by 30 pixels and scrolled by 50, at 20 pixels a day, makes 4 days.
    let [x, scrolled] = [pressed, 0];
    const follow = () => {
      const days = Math.round((x - pressed + scrolled) / view.scale.dayWidth);
      // Redraws only when the count of days changes. The first call gets through even with 0, as
      // nothing is held yet.
      if (days === this.held?.days) return;
      this.held = { id, grip, days };
      gantt.redraw();
    };
    // Held at an edge of the scale, it scrolls that.
    const scroll = () => {
      const { scroller, listWidth, room } = view;
      // Zero between the two edges, negative past the left one, positive past the right one. The
      // product below lets it scroll only in the direction of the pull, so a bar that was taken
      // close to an edge does not run off at once.
      const beyond = x - clamp(x, listWidth + edge, room.width - edge);
      if (!scroller || beyond * (x - pressed) <= 0) return;
      // The scroller stops at its ends, so what it really moved is measured. Adding what was asked
      // for would go on counting days there.
      const before = scroller.scrollLeft;
      scroller.scrollBy(clamp(beyond / 2, -edge, edge), 0);
      scrolled += scroller.scrollLeft - before;
      follow();
    };
    followPull(gantt, press, () => {
      // A pointer that is held still sends no moves, so a timer keeps the scrolling going.
      const scrolling = setInterval(scroll, 16);
      return {
        cursor: grip === 'whole' ? 'grabbing' : 'ew-resize',
        move: (way) => {
          x = pressed + way.x;
          follow();
        },
        end: (isKept) => {
          clearInterval(scrolling);
          // The span has to be worked out while `held` is still set, as `shownSpan` needs it.
          // `held` is cleared before the change, or the pull would be laid over the new dates a
          // second time. The task is selected in any case, even after a cancelled pull.
          const task = isKept && this.held?.days ? gantt.findItem(id)?.item : undefined;
          const span = task && this.shownSpan(task);
          this.held = undefined;
          if (span) gantt.change('updatetask', { taskId: id, task: taskDatesOf(span) });
          gantt.selectTask(id);
        },
      };
    });
  }
}

/** An end stops at the other one. */
function pulled({ start, end }: DaySpan, { grip, days }: Held): DaySpan {
  // With days 10 to 14, pulling the start by 6 gives 14 to 14, and pulling the end by -9 gives 10
  // to 10, so at least one day is left. Moving the whole bar keeps its length.
  if (grip === 'start') return { start: Math.min(start + days, end), end };
  if (grip === 'end') return { start, end: Math.max(start, end + days) };
  return { start: start + days, end: end + days };
}
