/*
 * Lays out the chart's page and keeps what its parts share: the last timeline, the scroll
 * position, the band in sight and the width of the list. The managers of groups and tasks and the
 * bars hold a reference to the board and read these back, so a drawing sets the timeline and the
 * band before it lays out rows. Scrolling is recorded in coarse steps, each smaller than the
 * margin drawn beyond the view. Incoming commands and the page's own controls end in the same
 * manager methods.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { CommonDown, Handlers } from '../../../../contract/powerups/frame.ts';
import {
  type Chart,
  type ChartSettings,
  type GanttProtocol,
  ganttNames,
  readChart,
  type ViewMode,
} from '../../../../contract/powerups/gantt.ts';
import { icon } from '../../../internal/common/icons.ts';
import { spanOf } from '../../../internal/common/powerups/task-days.ts';
import { colorOr } from '../../../internal/common/utils/colours.ts';
import { choice } from '../../../internal/common/widgets/fields/choices.ts';
import { dragging } from '../../powerup/dragging.ts';
import { followPointer } from '../../powerup/follow-pointer.ts';
import { isCursorInTextInput } from '../../powerup/forward-keys.ts';
import { type Band, bandInSight, followSight } from '../../powerup/in-sight.ts';
import { PlanningPage } from '../../powerup/PlanningPage.ts';
import { GanttBars } from './GanttBars.ts';
import { GanttRow } from './GanttRow.ts';
import { GanttTask } from './GanttTask.ts';
import { GanttTimeline } from './GanttTimeline.ts';

const viewNames = { day: 'Day', week: 'Week', month: 'Month' } as const;
/**
 * In pixels, and used only by measure().
 */
const headerHeight = 80;
/** So many pixels beyond the view are drawn in full. */
const reach = 600;

/** The page of a Gantt chart. The list of tasks and the scale scroll as one, under a header that stays. */
export class GanttBoard extends PlanningPage<GanttProtocol, Chart> {
  /**
   * The three helpers receive the board while it is still being built. That works because their
   * constructors only store it; reading the document or the timeline there would be too early.
   */
  readonly rowManager = new GanttRow(this);
  readonly taskManager = new GanttTask(this);
  private readonly bars = new GanttBars(this);
  /** As it was drawn last. */
  timeline = new GanttTimeline('week', []);
  /** Who may not store a view still chooses their own. */
  private ownView: ViewMode | undefined;
  /**
   * Set only while the edge of the list is dragged, when it goes before the stored width.
   */
  private draggedWidth: number | undefined;
  /** Where the view lay at the last drawing. */
  private scrolled = { left: 0, top: 0 };
  /**
   * In pixels, as of the last drawing. Together with the scroll position it decides which rows
   * isNear() accepts.
   */
  private inSight: Band = { top: 0, bottom: 0 };

  constructor() {
    super(ganttNames);
  }

  /**
   * Setting a group's colour and updating or deleting a task look the id up first, so a command
   * for something already gone changes nothing. Collaborators go onto the host, not into the
   * document.
   */
  protected readonly commands: Handlers<GanttProtocol['down']> & Partial<Handlers<CommonDown>> = {
    setgroupcolor: ({ groupId, color }) => this.rowManager.updateGroup(groupId, { color }),
    updatetask: ({ taskId, task }) => this.taskManager.updateTask(taskId, task),
    deletetask: ({ taskId }) => this.taskManager.deleteTask(taskId),
    adjacenttask: ({ taskId, dir }) => this.taskManager.openAdjacentTask(taskId, dir),
    setcollaborators: ({ collaborators }) => Object.assign(this.host, { collaborators }),
    clearedit: () => this.deselectAll(),
  };

  /**
   * 36 pixels at a font size of 14, growing with it: 54 at 21. At 10 it would be 26, so the lower
   * limit of 28 applies. The rows, the bars and isNear() share this number and have to agree on
   * it.
   */
  get rowHeight(): number {
    return Math.max(28, Math.round((36 * this.host.fontSize) / 14));
  }

  /**
   * Without a signal it takes one that nothing aborts, so the listeners stay as long as the page.
   */
  override connect(signal: AbortSignal = new AbortController().signal): void {
    super.connect(signal);
    const remove = ({ key, target }: KeyboardEvent) => {
      // While someone types or is inside a popover, these keys belong to that and must not delete
      // the selected task.
      const isElsewhere = isCursorInTextInput() || (target instanceof Element && target.closest('[popover]'));
      if ((key === 'Delete' || key === 'Backspace') && !isElsewhere) this.taskManager.deleteTask(this.taskManager.selectedTaskId);
    };
    addEventListener('keydown', remove, { signal });
    followSight(reach / 2, () => this.followSight(), signal);
  }

  override escape(): boolean {
    // Read before the selection is cleared, or the answer would be false each time. The base class
    // gets its turn in either case, as it stands first in the return.
    const wasSelected = Boolean(this.taskManager.selectedTaskId || this.rowManager.selectedGroupId);
    this.deselectAll();
    return super.escape() || wasSelected;
  }

  /** Whether the row with this number may come into view before the next drawing. */
  isNear(row: number): boolean {
    // With rows of 36 pixels and the view scrolled by 900, row 50 lies at 900. For a band from 0
    // to 800 that is near, as the limit is 1400.
    const below = row * this.rowHeight - this.scrolled.top;
    return below > this.inSight.top - reach && below < this.inSight.bottom + reach;
  }

  /** The days in view stay there when the scale grows to the left or is another one. */
  override drawNow(): void {
    // Both are taken before the drawing, which puts a new timeline in place. On the first drawing
    // there is no scroller yet, and that is how the first one is told apart below.
    const { timeline: before, scroller: drawn } = this;
    const firstDay = before.startDate + (drawn?.scrollLeft ?? 0) / before.dayWidth;
    super.drawNow();
    const { timeline, scroller } = this;
    // The first drawing shows today, or the start of the plan if today lies outside it. For a plan
    // from day 100 to 150, today 120 gives 120, while 90 and 200 both give 100.
    if (!drawn) this.scrollToDay(Math.max(timeline.planned.start, timeline.today > timeline.planned.end ? -Infinity : timeline.today));
    else if (scroller && before.dateToX(0) !== timeline.dateToX(0)) scroller.scrollLeft = timeline.dateToX(firstDay);
    this.taskManager.redrawPicker();
  }

  protected read(value: unknown): Chart {
    return readChart(value);
  }

  protected draw(): unknown {
    const { columns, settings } = this.document;
    const { rowManager, readonly } = this;
    // Folded groups and tasks that a search hides count too, so folding or searching does not
    // change the scale. Tasks without days give nothing.
    const spans = columns.flatMap(({ cards }) => cards.flatMap((task) => spanOf(task) ?? []));
    // Their own view counts only for readers; an editor sees the stored one.
    const timeline = new GanttTimeline((readonly && this.ownView) || settings.viewMode, spans);
    // This has to come before the bars are rendered, which place themselves by board.timeline.
    this.timeline = timeline;
    this.inSight = this.host.renderMode ? { top: 0, bottom: innerHeight } : bandInSight();
    this.paint(settings);
    const groups = rowManager.layOut();
    // The stretch of the scale to draw, in its own pixels: scrolled to 1000 in a window of 1200,
    // it runs from 400 to 2800.
    const [left, right] = [this.scrolled.left - reach, this.scrolled.left + innerWidth + reach];
    const sizes = `--list: ${this.listWidth}px; --scale: ${timeline.totalWidth}px; --row: ${this.rowHeight}px`;
    const add = html`<button class="gantt-row gantt-add" @click=${() => rowManager.addGroup()}>${icon('plus')}Add group</button>`;
    const order = dragging({ page: this, group: 'groups', draggable: '.gantt-group', handle: 'header', drop: rowManager.moveGroup });
    return html`<main class="gantt ${readonly ? 'readonly' : ''} ${this.host.autoSize ? 'is-fitted' : ''}" style=${sizes} @click=${this.click}>
      ${this.renderHead()}
      <div class="gantt-scroll qz-scroll" @scroll=${this.follow}>
        <div class="gantt-corner"><span>Task</span><span>Start</span><span>End</span><span>Assignee</span>${this.renderResizeHandle()}</div>
        <div class="gantt-dates" data-view=${timeline.viewMode} aria-hidden="true">${timeline.renderHeader(left, right)}</div>
        <div class="gantt-list">
          <div ${order}>${repeat(groups, ({ group }) => group.id, rowManager.renderGroup)}</div>
          ${readonly ? nothing : add}${this.renderResizeHandle()}
        </div>
        <div class="gantt-bars">
          ${timeline.renderGridLines(left, right)}
          <i class="gantt-today" style="left: ${timeline.dateToX(timeline.today + 0.5)}px"></i>
          ${this.bars.render(groups)}
        </div>
      </div>
    </main>`;
  }

  protected override measure(): { width: number; height: number } {
    const { collapsedColumns } = this.rowManager;
    // The sum starts at 1 for the row that adds a group. A folded group takes one row, an open one
    // its cards plus its own row and the one for adding. One folded group and one with 3 cards
    // make 7 rows, at 36 pixels a height of 332.
    const rows = this.document.columns.reduce((sum, { id, cards }) => sum + (collapsedColumns.has(id) ? 1 : cards.length + 2), 1);
    return {
      width: Math.max(900, this.listWidth + this.timeline.totalWidth + 20),
      height: Math.max(300, headerHeight + rows * this.rowHeight),
    };
  }

  /**
   * Null until the first drawing, which drawNow() relies on.
   */
  get scroller(): HTMLElement | null {
    return document.querySelector('.gantt-scroll');
  }

  /**
   * A stored width that is missing, 0 or no number becomes 400; others are brought within the
   * limits.
   */
  get listWidth(): number {
    return this.draggedWidth ?? withinLimits(Number(this.document.settings.leftPanelWidth) || 400);
  }

  private renderHead(): TemplateResult {
    // It shows the view last drawn and not the stored one, so that a reader's own choice appears
    // as chosen.
    const view = { value: this.timeline.viewMode, write: (viewMode: ViewMode) => this.setViewMode(viewMode) };
    const add = html`<button class="qz-btn" @click=${() => this.rowManager.addGroup()}>${icon('plus')}Group</button>`;
    const controls = html`<button class="qz-btn is-plain" @click=${() => this.scrollToDay(this.timeline.today)}>Today</button>
      ${choice('Scale', view, viewNames)}${this.search('Search tasks')}${this.readonly ? nothing : add}`;
    return html`<header class="powerup-head">${this.boardTitle('Chart title', 'Gantt Chart')}${this.host.renderMode ? nothing : controls}</header>`;
  }

  private renderResizeHandle(): unknown {
    return this.readonly ? nothing : html`<i class="gantt-resize" @pointerdown=${this.resize}></i>`;
  }

  /**
   * The view is kept here as well as stored, and a drawing is asked for in any case, so the choice
   * also takes effect for a reader.
   */
  private setViewMode(viewMode: ViewMode): void {
    this.ownView = viewMode;
    this.set({ viewMode });
    this.redraw();
  }

  /** To a third of the scale's width. */
  private scrollToDay(day: number): void {
    // In a window of 1300 with a list of 400, the day lands 300 pixels from the left of the scale.
    // The browser stops at the ends by itself.
    this.scroller?.scrollTo({ left: this.timeline.dateToX(day) - (innerWidth - this.listWidth) / 3 });
  }

  private deselectAll(): void {
    this.taskManager.selectTask('');
    this.rowManager.selectGroup('');
  }

  /** On the body, where a dragged row has them too. */
  private paint({ theme, backgroundColor, fontColor }: ChartSettings): void {
    const { body } = document;
    // A chosen theme goes before the chart's own colours: these are passed on only when no theme
    // is set. The empty fallback takes the text colour off the body again.
    this.setTheme(theme === 'dark' ? 'dark' : 'light');
    body.style.setProperty('--paper', colorOr(!theme && backgroundColor, 'var(--qz-sheet)'));
    body.style.color = colorOr(!theme && fontColor, '');
  }

  /**
   * This runs after the handlers of the rows and bars, as the click bubbles up to the page. A
   * click on a task keeps the selected task but clears the group, since it is not in a group's
   * header.
   */
  private readonly click = ({ target }: Event): void => {
    const isOn = (selector: string) => (target as Element).closest(selector) !== null;
    if (!isOn('.gantt-task, .gantt-bar')) this.taskManager.selectTask('');
    if (!isOn('.gantt-group > header')) this.rowManager.selectGroup('');
  };

  private readonly follow = ({ currentTarget }: Event): void => {
    const { scrollLeft: left, scrollTop: top } = currentTarget as Element;
    // Small scrolls leave the recorded position alone, so they add up until 300 pixels are
    // reached. As 600 are drawn beyond the view, the redraw comes before that margin is used up.
    if (Math.hypot(left - this.scrolled.left, top - this.scrolled.top) < reach / 2) return;
    this.scrolled = { left, top };
    this.redraw();
  };

  private followSight(): void {
    const { top, bottom } = bandInSight();
    // Only a band that reaches more than 150 pixels past the drawn one, above or below, needs a
    // drawing; a shrinking one does not.
    if (Math.max(this.inSight.top - top, bottom - this.inSight.bottom) > reach / 4) this.redraw();
  }

  private readonly resize = (press: PointerEvent): void => {
    // The movement counts from the press, so it is added to the width at that moment and not to
    // the current one.
    const first = this.listWidth;
    followPointer(press, {
      move: (dx) => {
        this.draggedWidth = withinLimits(Math.round(first + dx));
        this.redraw();
      },
      // The width is stored before the dragged one is cleared, because listWidth reads it from
      // there. A drag that is not kept falls back to the stored width.
      end: (isKept) => {
        if (isKept) this.set({ leftPanelWidth: this.listWidth });
        this.draggedWidth = undefined;
        this.redraw();
      },
    });
  };
}

/**
 * In pixels: 150 becomes 200 and 700 becomes 600. NaN would pass through, which is why listWidth
 * puts 400 in its place first.
 */
const withinLimits = (listWidth: number) => Math.max(200, Math.min(600, listWidth));
