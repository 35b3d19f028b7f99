/*
 * Draws the bars of the chart and turns a drag on one of them into new dates. Each drawing gives
 * the tasks their row numbers, keeps the rows near the view and places each bar by its stored days
 * plus the pull in progress, if there is one for it. While the pointer is down only that pull
 * changes; the document is written once, at the release, from the same calculation that drew the
 * bar. Writing, selecting and opening a task go through the board's task manager.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { Task } from '../../../../contract/powerups/gantt.ts';
import { showDay } from '../../../internal/common/powerups/days.ts';
import { joinSpans, type Span, spanFields, spanOf } from '../../../internal/common/powerups/task-days.ts';
import { followPointer } from '../../powerup/follow-pointer.ts';
import type { GanttBoard } from './GanttBoard.ts';
import type { ShownGroup } from './GanttRow.ts';

/** What the pointer holds of a bar, and by how many days it has taken that. */
interface Pull {
  readonly id: string;
  /**
   * 'start' or 'end' for the two ends, 'whole' for the bar itself.
   */
  readonly grip: string;
  /**
   * Whole days since the press, negative towards the past.
   */
  readonly days: number;
}

/** In pixels. */
const edge = 24;

/** The bars on the scale, which are moved and stretched by whole days. */
export class GanttBars {
  /** It is kept apart from the document, which co-editors may replace meanwhile. */
  private pull: Pull | undefined;

  constructor(private readonly board: GanttBoard) {}

  render(groups: readonly ShownGroup[]): unknown {
    const { board } = this;
    // The index is taken before the filter, so leaving out far rows does not shift the others. A
    // group in row 4 has its tasks in rows 5, 6 and on.
    const bars = groups.flatMap(({ tasks, row, color }) =>
      tasks.map((task, index) => ({ task, color, row: row + 1 + index })).filter(({ row }) => board.isNear(row)),
    );
    // Bars are keyed by task, so the one being dragged keeps its element while others come and go
    // around it.
    return [
      groups.map((group) => (board.isNear(group.row) ? this.renderSummary(group) : nothing)),
      repeat(
        bars,
        ({ task }) => task.id,
        ({ task, row, color }) => this.renderBar(task, row, color),
      ),
    ];
  }

  /** A line from the first day of a group to its last, which is all that a folded one shows. */
  private renderSummary({ group, row, color }: ShownGroup): unknown {
    // It takes all cards of the group, so tasks hidden by a fold or a search still count. Those
    // without days drop out, and a bar being dragged pulls the line along.
    const spans = group.cards.flatMap((task) => this.shownSpan(task) ?? []);
    // The length is tested first because reduce without a start value throws on an empty list.
    const line = spans.length > 0 && html`<i style=${this.board.timeline.place(spans.reduce(joinSpans))}></i>`;
    return html`<div class="gantt-summary" style="--at: ${row}; --color: ${color}">${line || nothing}</div>`;
  }

  private renderBar(task: Task, row: number, color: string): unknown {
    const { timeline, taskManager, readonly, host, listWidth } = this.board;
    const { id } = task;
    const span = this.shownSpan(task);
    if (!span) return nothing;
    const title = task.title || 'Untitled';
    const isHeld = id === this.pull?.id;
    // Both ends are days of the task: from day 10 to day 12 is three days wide.
    const width = (span.end - span.start + 1) * timeline.dayWidth;
    // With less than 120 pixels between the last day and the right end of the scale, a title
    // beside the bar would have no room, so it goes inside.
    const isAtEnd = timeline.dateToX(span.end) + 120 > Math.max(timeline.totalWidth, innerWidth - listWidth);
    // A character is taken as half the font size wide: at 14 pixels, 20 characters need 156 with
    // the margin of 16.
    const isTitleInside = isAtEnd || (title.length * host.fontSize) / 2 + 16 < width;
    const days = () => html`<output>${showDay(span.start, 'MMM d')} – ${showDay(span.end, 'MMM d')}</output>`;
    const grips = html`<i data-grip="start"></i><i data-grip="end"></i>`;
    return html`<div class="gantt-bar" data-id=${id} style="${timeline.place(span)}; --at: ${row}; --color: ${color}"
      ?data-selected=${isHeld || id === taskManager.selectedTaskId} @pointerdown=${this.press} @click=${this.click}
      ><span class=${isTitleInside ? 'qz-clip' : 'is-beside'}>${title}</span>${readonly ? nothing : grips}${isHeld ? days() : nothing}</div>`;
  }

  /**
   * The days as they show now: the stored ones, shifted if this is the task being pulled. The
   * release reads its result here too, so what is stored is what was seen.
   */
  private shownSpan(task: Task): Span | undefined {
    const span = spanOf(task);
    return span && this.pull?.id === task.id ? pulled(span, this.pull) : span;
  }

  private readonly click = ({ target, currentTarget }: Event): void => {
    if (!(target as HTMLElement).dataset.grip) this.board.taskManager.openTaskModal((currentTarget as HTMLElement).dataset.id ?? '');
  };

  private readonly press = (press: PointerEvent): void => {
    const { board } = this;
    // The browser clears currentTarget once the event is handled, so the id is read now for the
    // later callbacks.
    const id = (press.currentTarget as HTMLElement).dataset.id ?? '';
    const grip = (press.target as HTMLElement).dataset.grip ?? 'whole';
    const scaleLeft = () => document.querySelector('.gantt-bars')?.getBoundingClientRect().left ?? 0;
    // The scale may scroll or change under the pointer.
    const dayAt = (x: number) => board.timeline.startDate + (x - scaleLeft()) / board.timeline.dayWidth;
    // The drag is measured in days and not in pixels, so it stays right when the scale scrolls.
    // From day 100.4 to day 102.1 is 1.7, which rounds to 2.
    const first = dayAt(press.clientX);
    let x = press.clientX;
    let frame = 0;
    const follow = () => {
      const days = Math.round(dayAt(x) - first);
      // Moves within the same day cause no drawing. The first move does even at 0 days, as there
      // was no pull before it, and so the bar shows as held.
      if (days !== this.pull?.days) board.redraw();
      this.pull = { id, grip, days };
    };
    // Held at an edge of the scale, it scrolls that.
    const scroll = () => {
      // Negative left of the free band, positive right of it, 0 within. With a list of 400 pixels
      // the band begins at 424, so a pointer at 410 gives -14 and scrolls by -8 a frame.
      const beyond = x - Math.max(board.listWidth + edge, Math.min(x, innerWidth - edge));
      // The next frame is asked for before the return below, so the loop goes on while the pointer
      // rests inside the band; the release ends it.
      frame = requestAnimationFrame(scroll);
      // It scrolls only towards the side the pointer has moved to since the press. A bar taken
      // close to an edge does not run off at once.
      if (beyond * (x - press.clientX) <= 0) return;
      board.scroller?.scrollBy(Math.sign(beyond) * Math.min(Math.abs(beyond) / 2 + 1, edge), 0);
      follow();
    };
    if (board.readonly) return;
    followPointer(press, {
      move: (dx) => {
        x = press.clientX + dx;
        follow();
        // Only the first move starts the loop; a second one could not be cancelled by the single
        // frame number.
        frame ||= requestAnimationFrame(scroll);
      },
      // The order matters. The span is read while the pull still exists, and the pull is dropped
      // before the update, or the next drawing would add the days twice. The task is looked up
      // again because its object may have been replaced during the drag. A pull of 0 days stores
      // nothing.
      end: (isKept) => {
        cancelAnimationFrame(frame);
        const task = board.taskManager.find(id);
        const span = isKept && this.pull?.days && task && this.shownSpan(task);
        this.pull = undefined;
        if (span) board.taskManager.updateTask(id, spanFields(span));
        board.taskManager.selectTask(id);
      },
    });
  };
}

/** An end stops at the other one. */
function pulled({ start, end }: Span, { grip, days }: Pull): Span {
  // From day 10 to 12, pulling the start by 5 gives 12 to 12, so a task keeps at least one day.
  if (grip === 'start') return { start: Math.min(start + days, end), end };
  if (grip === 'end') return { start, end: Math.max(start, end + days) };
  return { start: start + days, end: end + days };
}
