import { startOfMonth, startOfWeek, startOfYear } from 'date-fns';
import { html, type TemplateResult } from 'lit';
import { firstWeekday } from '#contract/locale.ts';
import { dayNumber, midnightOf } from '#contract/powerups/days.ts';
import type { DaySpan, GanttViewMode } from '#contract/powerups/gantt.ts';
import { showDay } from '../planning/days.ts';

/** A stretch of time that the header is divided by. */
interface Unit {
  /** The first day of the one that a day lies in. */
  first(day: number): number;
  /** No one of them has more days. */
  readonly longest: number;
}

const unit = (start: (date: Date) => Date, longest: number): Unit => ({ first: (day) => dayNumber(start(midnightOf(day))), longest });
const day = unit((date) => date, 1);
const week = unit((date) => startOfWeek(date, { weekStartsOn: firstWeekday() }), 7);
const month = unit(startOfMonth, 31);
const year = unit(startOfYear, 366);

/** Each view has two lines in its header: a unit with the pattern of its name. */
const views = {
  day: { dayWidth: 32, upper: [month, 'MMMM yyyy'], lower: [day, 'd'] },
  week: { dayWidth: 14, upper: [month, 'MMMM yyyy'], lower: [week, 'MMM d'] },
  month: { dayWidth: 4, upper: [year, 'yyyy'], lower: [month, 'MMM'] },
} as const;

const padding = 3;

/** The width of a letter in the header, and the space around a name, in pixels. */
const [letterWidth, edges] = [7.5, 12];

export const joinSpans = (one: DaySpan, other: DaySpan): DaySpan => ({
  start: Math.min(one.start, other.start),
  end: Math.max(one.end, other.end),
});

/** The days that a chart shows, and where. */
export class Scale {
  readonly viewMode: GanttViewMode;
  readonly dayWidth: number;
  /** The first and the last day shown. */
  readonly startDate: number;
  readonly endDate: number;
  /** The days from the earliest task to the latest. */
  readonly planned: DaySpan;

  constructor(
    viewMode: unknown,
    spans: readonly DaySpan[],
    readonly today = dayNumber(new Date()),
  ) {
    this.viewMode = viewMode === 'day' || viewMode === 'month' ? viewMode : 'week';
    this.planned = spans.reduce(joinSpans, spans[0] ?? { start: today - 7, end: today + 30 });
    const { dayWidth, lower } = views[this.viewMode];
    this.dayWidth = dayWidth;
    this.startDate = lower[0].first(Math.min(this.planned.start, today) - padding);
    this.endDate = Math.max(this.planned.end, today) + padding;
  }

  get totalWidth(): number {
    return this.dateToX(this.endDate + 1);
  }

  dateToX(day: number): number {
    return (day - this.startDate) * this.dayWidth;
  }

  /** Only what lies between two places is drawn: one mistyped year would else make a million days. */
  drawHeader(left: number, right: number): TemplateResult[] {
    return (['upper', 'lower'] as const).map((line) => {
      const [unit, pattern] = views[this.viewMode][line];
      const cell = (span: DaySpan) =>
        html`<span style=${this.place(span)} ?data-today=${span.start <= this.today && this.today <= span.end}><b>${this.nameOf(span, pattern)}</b></span>`;
      return html`<div class="gantt-${line}">${this.divide(unit, left, right).map(cell)}</div>`;
    });
  }

  /** The first one may have only its last days on the scale: what has no room for its whole name has a short one, or none. */
  private nameOf({ start, end }: DaySpan, pattern: string): string {
    const room = (end - start + 1) * this.dayWidth;
    const names = pattern.includes('MMMM') ? [pattern, 'MMM yyyy', 'MMM'] : [pattern];
    return names.map((each) => showDay(start, each)).find((name) => name.length * letterWidth + edges <= room) ?? '';
  }

  /** The day view has a line for each day, and shades its weekends. */
  drawDays(left: number, right: number): TemplateResult[] {
    const isWeekend = ({ start }: DaySpan) => midnightOf(start).getDay() % 6 === 0;
    const days = this.viewMode === 'day' ? this.divide(day, left, right) : [];
    return days.map((span) => html`<i class="gantt-day" style=${this.place(span)} ?data-weekend=${isWeekend(span)}></i>`);
  }

  /** The style of what covers these days. */
  place({ start, end }: DaySpan): string {
    return `left: ${this.dateToX(start)}px; width: ${(end - start + 1) * this.dayWidth}px`;
  }

  private divide({ first, longest }: Unit, left: number, right: number): DaySpan[] {
    const dayAt = (x: number) => this.startDate + Math.floor(Math.max(0, x) / this.dayWidth);
    const spans: DaySpan[] = [];
    for (let start = first(dayAt(left)); start <= dayAt(right); ) {
      const next = Math.max(start + 1, first(start + longest));
      spans.push({ start: Math.max(start, this.startDate), end: next - 1 });
      start = next;
    }
    return spans;
  }
}
