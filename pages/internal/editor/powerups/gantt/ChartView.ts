import { colorOr } from '#common/utils/colours.ts';
import {
  defaultGroupColor,
  type GanttChart,
  type GanttViewMode,
  listWidthOf,
  type Task,
  type TaskGroup,
  taskSpan,
} from '#contract/powerups/gantt.ts';
import { longestSide } from '#editor/model/page-size.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';
import { Scale } from './Scale.ts';

/** A group as it shows: the number of its own row, and the tasks in the rows below it. */
export interface ShownGroup {
  readonly group: TaskGroup;
  readonly color: string;
  readonly isOpen: boolean;
  readonly row: number;
  readonly tasks: readonly Task[];
}

const headerHeight = 80;
/** How far beyond the view the chart is drawn in full, in pixels. */
const reach = 600;

/** What this window shows of a chart. None of it is stored. */
export class ChartView {
  readonly foldedIds = new Set<string>();
  /** The scale of a user who may not store one. */
  ownMode: GanttViewMode | undefined;
  scale!: Scale;
  listWidth = 0;
  rowHeight = 0;
  /** How far the user has scrolled. */
  private left = 0;
  private top = 0;
  /** The scroll position of the first drawing, if that is not today. */
  private firstLeft: number | undefined;
  /** What was in sight at the last drawing. */
  private drawn = { left: 0, top: 0, bottom: 0 };
  /** The position to scroll to after the drawing. */
  private next: { readonly left: number; readonly top: number } | undefined;

  constructor(private readonly gantt: QZ_GanttChart_ID) {}

  /** What this window shows, for one that draws a picture of it; nothing before it has drawn the chart. */
  get place() {
    const { scale, foldedIds, left, top } = this;
    return scale && { viewMode: scale.viewMode, foldedIds: [...foldedIds], left, top };
  }

  set place({ viewMode, foldedIds, left, top }) {
    for (const id of foldedIds) this.foldedIds.add(id);
    this.ownMode = viewMode;
    this.firstLeft = left;
    this.top = top;
  }

  /** Works out what the next drawing shows. An open group ends with a row for adding a task. */
  layOut({ columns, settings }: GanttChart): ShownGroup[] {
    const { gantt } = this;
    this.listWidth = listWidthOf(settings);
    this.rowHeight = Math.max(28, Math.round((36 * gantt.fontSize) / 14));
    const spans = columns.flatMap(({ cards }) => cards.flatMap((task) => taskSpan(task) ?? []));
    this.takeScale(new Scale((gantt.isReadonly && this.ownMode) || settings.viewMode, spans));
    this.drawn = this.inSight;
    let next = 0;
    return columns.map((group) => {
      const isOpen = !this.foldedIds.has(group.id);
      // What is dragged shows in a folded group too, or it could not be dragged on.
      const tasks = group.cards.filter(({ id, title }) => id === gantt.heldId || (isOpen && gantt.search.isFound(title)));
      const row = next;
      next += 1 + tasks.length + Number(isOpen);
      return { group, color: colorOr(group.color, defaultGroupColor), isOpen, row, tasks };
    });
  }

  /** The part of the scale to draw. */
  get days(): readonly [left: number, right: number] {
    return [this.drawn.left - reach, this.drawn.left + this.room.width + reach];
  }

  /** Whether the row with this number may come into view before the next drawing. */
  isNear(row: number): boolean {
    const top = row * this.rowHeight;
    return top > this.drawn.top - reach && top < this.drawn.bottom + reach;
  }

  get scroller(): HTMLElement | null {
    return this.gantt.ground.querySelector('.gantt-scroll');
  }

  /** The size of the chart in the component's own pixels. */
  get room(): Required<ContentSize> {
    const { presence, width, height } = this.gantt;
    return presence.isFocused ? { width: innerWidth, height: innerHeight } : { width, height };
  }

  measure({ columns }: GanttChart): ContentSize {
    const rows = columns.reduce((sum, { id, cards }) => sum + (this.foldedIds.has(id) ? 1 : cards.length + 2), 1);
    return {
      // One mistyped year makes a million days: of such a chart a part shows, and the rest scrolls.
      width: Math.min(longestSide, Math.max(900, this.listWidth + this.scale.totalWidth + 20)),
      height: Math.max(300, headerHeight + rows * this.rowHeight),
    };
  }

  /** Whether the scale is longer than the largest chart. */
  get isCut(): boolean {
    return this.listWidth + this.scale.totalWidth > longestSide;
  }

  /** The scroll positions at which the next drawings show each start and each end of a task, without the years in between. */
  stretches({ columns }: GanttChart, width: number): number[] {
    const days = columns.flatMap(({ cards }) => cards.flatMap((task) => Object.values(taskSpan(task) ?? {})));
    const { scale, listWidth } = this;
    const step = width - listWidth;
    const starts = days.map((day) => Math.min(Math.floor(scale.dateToX(day) / step) * step, scale.totalWidth - step));
    return [...new Set(starts)].sort((one, other) => one - other);
  }

  /** The next drawing shows the scale from there. */
  goTo(left: number): void {
    Object.assign(this, { left, top: 0 });
  }

  scrollToDay(day: number): void {
    this.scroller?.scrollTo({ left: this.placeFor(day) });
  }

  /** Call it when the chart goes: what is not in the window forgets how far it was scrolled. */
  keepPlace(): void {
    this.next ??= { left: this.left, top: this.top };
  }

  /** Keeps the scroll position after a drawing, or when the page comes or goes. */
  settle(): void {
    const { scroller } = this;
    if (!scroller?.clientWidth) {
      this.keepPlace();
      return;
    }
    if (this.next) scroller.scrollTo(this.next);
    this.next = undefined;
    this.follow();
  }

  /** The user has scrolled here. */
  readonly follow = (): void => {
    const { scroller } = this;
    if (!scroller) return;
    this.left = scroller.scrollLeft;
    this.top = scroller.scrollTop;
    this.drawNear();
  };

  /** Draws what has come near: by scrolling here, or with the whole canvas. */
  drawNear(): void {
    const { drawn, inSight } = this;
    const way = Math.max(Math.abs(inSight.left - drawn.left), drawn.top - inSight.top, inSight.bottom - drawn.bottom);
    if (way > reach / 2) this.gantt.redraw();
  }

  toggle(groupId: string): void {
    if (!this.foldedIds.delete(groupId)) this.foldedIds.add(groupId);
    this.gantt.redraw();
  }

  /** The days in view stay there when the scale grows to the left or is another one. */
  private takeScale(scale: Scale): void {
    const { scale: before, top } = this;
    this.scale = scale;
    if (before?.dateToX(0) === scale.dateToX(0)) return;
    const first = Math.max(scale.planned.start, scale.today > scale.planned.end ? -Infinity : scale.today);
    this.left = before
      ? Math.max(0, scale.dateToX(before.startDate + this.left / before.dayWidth))
      : (this.firstLeft ?? this.placeFor(first));
    this.next = { left: this.left, top };
  }

  /** A day then lies at a third of the scale's width. */
  private placeFor(day: number): number {
    return Math.max(0, this.scale.dateToX(day) - (this.room.width - this.listWidth) / 3);
  }

  private get inSight() {
    const { gantt, left, top } = this;
    const { height } = this.room;
    const drawnArea = gantt.angle || gantt.presence.isFocused ? null : gantt.onPage?.drawnArea;
    const first = drawnArea ? Math.max(0, drawnArea.y - gantt.y) : 0;
    return { left, top: top + first, bottom: top + (drawnArea ? Math.min(height, drawnArea.y + drawnArea.height - gantt.y) : height) };
  }
}
