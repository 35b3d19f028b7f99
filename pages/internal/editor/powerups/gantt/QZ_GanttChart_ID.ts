/*
 * Turns a stored document of task groups into an interactive chart, and turns keys, pastes and
 * panel actions into named changes on that document. Drawing goes from content through drawChart
 * to ChartView.layOut, which sets the scale that measuring and printing read later, and laidOut
 * puts the scroll position back. The selection is two ids kept outside the document, one for a
 * task and one for a group, so the methods that set them also redraw. Copying, pasting and
 * deleting start from these ids.
 */
import './gantt.css';
import { counted } from '#common/utils/amounts.ts';
import { allItems } from '#common/utils/pasted-items.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { clamp } from '#contract/clamp.ts';
import { readDay } from '#contract/powerups/days.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import {
  defaultGroupColor,
  type GanttChart,
  type GanttViewMode,
  ganttChanges,
  readGanttChart,
  type Task,
  type TaskDate,
  type TaskGroup,
} from '#contract/powerups/gantt.ts';
import { cardOrder, deletionQuestion } from '#contract/powerups/lists.ts';
import { adjacent } from '#contract/powerups/planning.ts';
import { longestSide } from '#editor/model/page-size.ts';
import type { ViewDependent } from '#editor/model/QZ_Page.ts';
import { movable } from '#editor/model/sharing/moving-items.ts';
import { withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { hasMembers } from '../base/project.ts';
import { formatTimeAgo, showDay } from '../planning/days.ts';
import type { ItemDate, ItemDialog, ItemSource } from '../planning/ItemDialog.ts';
import { itemLists, Planning } from '../planning/Planning.ts';
import { PlanningSearch } from '../planning/PlanningSearch.ts';
import { Bars } from './Bars.ts';
import { ChartView } from './ChartView.ts';
import { drawChart } from './draw-chart.ts';
import { daysOf } from './draw-task.ts';
import { generateCSV, generateJSON } from './exports.ts';

export { QZ_GanttChart_IDQuickSettings, QZ_GanttChart_IDSettings } from './panels.ts';

const firstGroups = Object.entries({ Planning: defaultGroupColor, Delivery: '#2e9e6b' });
/**
 * The ids become group-1 and group-2. Without tasks there are no spans, so Scale plans from 7 days
 * before today to 30 days after it.
 */
const firstChart: GanttChart = {
  columns: firstGroups.map(([title, color], index) => ({ id: `group-${index + 1}`, title, color, cards: [] })),
  settings: {},
};

const gantt = { ganttData: encodeDocument(firstChart), autoSize: false, esize: { width: 1080, height: 480 } };

/** The pages that are laid out at once. */
const mostPrinted = 20;

/** Groups of tasks, each task a bar on a scale of days. */
export class QZ_GanttChart_ID
  extends withProperties(Planning<GanttChart, typeof ganttChanges, Task>, gantt, powerUpFont())
  implements Pick<ViewDependent, 'followViewport'>
{
  override readonly kindTitle = 'Gantt chart';
  override readonly kindIcon = 'list-details';
  readonly mergedTexts = ['ganttData'] as const;
  override readonly mergedSets = [movable('cards'), ...itemLists];
  readonly changes = ganttChanges;
  readonly generating = { noun: 'Gantt Chart', subject: 'gantt', aitype: 'gengantt', mainList: 'columns' };
  readonly exports = { CSV: () => this.exportGantt('csv'), JSON: () => this.exportGantt('json') };
  protected override readonly opens = '.powerup-title, .gantt-task';
  readonly writing = new FieldWriting(this);
  readonly search = new PlanningSearch(this, 'Search tasks');
  readonly view: ChartView = new ChartView(this);
  readonly bars: Bars = new Bars(this);
  selectedTaskId = '';
  /** The panels then have its colour. */
  selectedGroupId = '';
  /** Lets the picker of members follow its task. */
  redrawPicker = () => {};
  private taskDialog: ItemDialog<Task> | undefined;

  protected read(value: unknown): GanttChart {
    return readGanttChart(value);
  }

  protected content(chart: GanttChart): unknown {
    return drawChart(this, chart);
  }

  protected itemsOf(chart: GanttChart) {
    return cardOrder(chart).map(({ card, column }) => ({ item: card, place: column.title }));
  }

  override get hasOwnColors(): boolean {
    const { theme, backgroundColor, fontColor } = this.document?.settings ?? {};
    return theme === 'dark' || Boolean(backgroundColor || fontColor);
  }

  /**
   * The view works with the scale and row height that layOut has set, so the chart must be drawn
   * before it can be measured.
   */
  protected override measure(): ContentSize {
    return this.document ? this.view.measure(this.document) : {};
  }

  override get isCut(): boolean {
    return this.isFitted && this.view.isCut;
  }

  /**
   * Lays out one batch of pages and returns their size, or undefined once the part lies past the
   * last stretch. It sets the component's own size and does not put it back.
   */
  override layOnPaper(paper: HTMLElement, part: number): Required<ContentSize> | undefined {
    const { view, document: chart, height } = this;
    // A height of 480 gives 679, which is raised to 1600; a height of 1200 gives 1697.
    const width = clamp(Math.round(height * Math.SQRT2), 1600, longestSide);
    this.e2xml.setProperty('autoSize', false);
    this.e2xml.setProperty('esize', { width, height });
    // Part 0 takes stretches 0 to 19, part 1 takes 20 to 39. The width must be the one set above,
    // as it decides how many days a page holds.
    const stretches = chart ? view.stretches(chart, width).slice(part * mostPrinted, (part + 1) * mostPrinted) : [];
    for (const left of stretches) {
      // This comes before the copy is drawn, because layOut draws the header and days only around
      // the view's left position.
      view.goTo(left);
      const page = this.drawnCopy();
      Object.assign(page.style, { width: `${width}px`, height: `${height}px` });
      paper.append(page);
      // An element can scroll only once it is laid out in the document, so this follows the
      // append. Instant overrides any smooth scrolling from the styles.
      page.querySelector('.gantt-scroll')?.scrollTo({ left, behavior: 'instant' });
    }
    return stretches.length > 0 ? { width, height } : undefined;
  }

  override laidOut(): void {
    this.view.settle();
    this.redrawPicker();
  }

  /**
   * The kept position becomes the one that settle scrolls to when the chart is visible again.
   */
  override leaveLayer(): void {
    this.view.keepPlace();
    super.leaveLayer();
  }

  /**
   * A small move costs nothing: drawNear redraws only when what is in sight has moved more than
   * 300 pixels from the last drawing.
   */
  followViewport(): void {
    this.view.drawNear();
  }

  override getPlace(): unknown {
    return this.view.place;
  }

  /**
   * It works fully only before the first drawing: the left position serves just while there is no
   * scale yet. Folded ids are added to those already there.
   */
  override goToPlace(place: ChartView['place']): void {
    this.view.place = place;
  }

  override pressKey(event: KeyboardEvent): void {
    // The search gets the key first, whatever is selected; the rest handles only Delete and
    // Backspace with a task selected.
    this.search.pressKey(event);
    if (!this.selectedTaskId || (event.key !== 'Delete' && event.key !== 'Backspace')) return;
    event.preventDefault();
    this.change('deletetask', { taskId: this.selectedTaskId });
  }

  /** A new task, in the group that was pressed or else in the first one. */
  override beginWriting(): void {
    const id = this.pressed('.gantt-group')?.dataset.id ?? this.document?.columns[0]?.id;
    this.presence.enter();
    // The name must match the one drawGroup asks for, or no field appears. In a chart without
    // groups nothing is started.
    if (id) this.writing.start(`task ${id}`);
    this.redrawNow();
  }

  override escape(): boolean {
    // Read before deselect empties both ids, or Escape would never report a cleared selection.
    const wasSelected = Boolean(this.selectedTaskId || this.selectedGroupId);
    this.deselect();
    // The search stands first so that it ends even when something was selected.
    return this.search.end() || wasSelected;
  }

  override stopInteract(): void {
    this.search.clear();
    this.deselect();
  }

  get selectedGroup(): TaskGroup | undefined {
    return this.document?.columns.find(({ id }) => id === this.selectedGroupId);
  }

  /**
   * A selected task goes before a selected group. With neither, the empty default id gives
   * undefined.
   */
  override get told(): Told | undefined {
    const task = this.findItem(this.selectedTaskId)?.item;
    if (task)
      return { id: task.id, words: `${task.title || 'Untitled'}, ${daysOf(task)}, ${this.groupOfSelected?.title ?? ''}`, kind: 'task' };
    const { id = '', title, cards = [] } = this.selectedGroup ?? {};
    return id ? { id, words: `${title || 'Untitled'}, ${counted(cards.length, 'task')}`, kind: 'group' } : undefined;
  }

  /** An empty id selects none. */
  selectGroup(groupId: string): void {
    // A reader may clear the selection but not make one. The check for the same id matters because
    // nearly every click in the chart ends here with an empty id.
    if (groupId === this.selectedGroupId || (groupId && this.isReadonly)) return;
    this.selectedGroupId = groupId;
    this.redraw();
    this.updatePanels();
  }

  /** An empty id selects none. */
  selectTask(taskId: string): void {
    this.selectedTaskId = taskId;
    this.redraw();
  }

  override copyItems(): readonly CopiedItem[] {
    const task = this.findItem(this.selectedTaskId)?.item;
    if (!task) return [];
    // The id, comments and creation time stay behind; the other fields travel with the copy, and
    // pasteItems turns the text back into the title.
    const { id, title = '', comments, createdAt, ...fields } = task;
    return [{ text: title, fields, items: [] }];
  }

  /** What is pasted next comes to the same place. */
  override deleteItems(): void {
    const { selectedTaskId: taskId, groupOfSelected: group } = this;
    // Looked up before the change, while the task still has a place. With tasks a, b and c,
    // deleting b selects a; deleting a gives index -1, which finds nothing, so the group is
    // selected instead.
    const before = group?.cards[group.cards.findIndex(({ id }) => id === taskId) - 1]?.id ?? '';
    this.change('deletetask', { taskId });
    this.selectTask(before);
    if (!before) this.selectGroup(group?.id ?? '');
  }

  private get groupOfSelected(): TaskGroup | undefined {
    return this.document?.columns.find(({ cards }) => cards.some(({ id }) => id === this.selectedTaskId));
  }

  /** Behind the selected task, or at the end of the selected group or the first one. */
  override pasteItems(items: readonly CopiedItem[]): void {
    const { selectedTaskId: after } = this;
    // The selected task's own group comes first, so that the id in after belongs to the group that
    // receives the tasks.
    const group = this.groupOfSelected ?? this.selectedGroup ?? this.document?.columns[0];
    if (!group) return;
    // The title is set last and so wins over a title among the fields.
    const tasks = allItems(items).map(({ text, fields }) => ({ ...fields, title: text }));
    const last = this.change('addtasks', { groupId: group.id, after, tasks })?.at(-1);
    if (last) this.selectTask(last);
  }

  readonly setViewMode = (viewMode: GanttViewMode): void => {
    // For a reader layOut takes this mode over the stored one; for others the stored setting
    // counts. The redraw below shows it even if the document did not change.
    this.view.ownMode = viewMode;
    this.change('setviewmode', { viewMode });
    this.redraw();
  };

  addGroup(): void {
    const id = this.change('addgroup');
    if (!id) return;
    // The field is started before the redraw so that it is drawn with the new group, and the
    // scrolling comes last so that the height includes that group's rows.
    this.writing.start(`group ${id}`);
    this.redrawNow();
    this.view.scroller?.scrollTo({ top: this.view.scroller.scrollHeight });
  }

  async deleteGroup(groupId: string): Promise<void> {
    const group = this.document?.columns.find(({ id }) => id === groupId);
    if (!group) return;
    const question = deletionQuestion(group.title, group.cards.length, 'task');
    // The group is named by id, since its position may have changed while the question was open.
    if (await confirm(question, { action: 'OK', danger: true })) this.change('deletegroup', { groupId });
  }

  exportGantt(format: string): Promise<void> {
    return this.exportAs(format, { csv: generateCSV, json: generateJSON });
  }

  async showTask(taskId: string): Promise<void> {
    this.selectTask(taskId);
    const { ItemDialog } = await import('../planning/ItemDialog.ts');
    // The source is built once, with the dialog, and serves each later task. That is why its
    // functions take an id and look the task up anew.
    this.taskDialog ??= new ItemDialog(this.tasks);
    await this.taskDialog.show(taskId);
  }

  private deselect(): void {
    this.selectTask('');
    this.selectGroup('');
  }

  private showAdjacent(taskId: string, dir: number): void {
    // The ids come from the whole chart, so a step can lead from one group into the next.
    const ids = this.document ? cardOrder(this.document).map(({ card }) => card.id) : [];
    const next = adjacent(ids, taskId, dir);
    if (next) void this.showTask(next);
  }

  private dateOf(task: Task, name: TaskDate, word: string): ItemDate {
    const write = (day: string) => this.change('settaskday', { taskId: task.id, name, day });
    return { label: `${word} date`, prefix: `${word}: `, day: showDay(readDay(task[name])), none: '-', write };
  }

  private get tasks(): ItemSource<Task> {
    return {
      powerUp: this,
      noun: 'task',
      actions: ['Priority', 'Members', 'Dates'],
      prompts: { title: 'Task name', description: 'Add a description...' },
      comments: hasMembers() && { newId: () => `comment_${Date.now()}`, when: (createdAt) => formatTimeAgo(createdAt, 'MMM d, yy') },
      dates: (task) => [this.dateOf(task, 'startDate', 'Start'), this.dateOf(task, 'endDate', 'End')],
      find: (id) => this.findItem(id),
      update: (taskId, task) => this.change('updatetask', { taskId, task }),
      remove: (taskId) => this.change('deletetask', { taskId }),
      step: (id, dir) => this.showAdjacent(id, dir),
    };
  }
}
