/*
 * Shows groups of tasks on a scale of days in a framed page, and links that page to the editor's
 * dialog, colour picker, panels and exports. The page reports what the user has picked through
 * `commands`; changes to a task or a group's colour go back to it as posted commands and are not
 * written to the stored text here. The selected group is kept on the component alone, and the
 * settings and the toolbar both derive their colour from it.
 */
import { encodeDocument, type Handlers } from '../../../../../../contract/powerups/frame.ts';
import {
  type Chart,
  defaultGroupColor,
  type GanttProtocol,
  ganttNames,
  readChart,
  type Task,
  type TaskPlace,
} from '../../../../../../contract/powerups/gantt.ts';
import { cardOrder, findCard } from '../../../../../../contract/powerups/lists.ts';
import { formatTimeAgo, readDay, showDay } from '../../../../common/powerups/days.ts';
import { pickedDayFields, type TaskDate } from '../../../../common/powerups/task-days.ts';
import { colorOr } from '../../../../common/utils/colours.ts';
import { openColorPicker } from '../../../../common/widgets/fields/color-picker.ts';
import { movable } from '../../../model/sharing/moving-items.ts';
import { colorRow, type Property, withProperties } from '../../base/kind.ts';
import { colorTool, PowerUpPanel, PowerUpToolbar, pageColor } from '../base/PowerUpToolbar.ts';
import { projectMembers } from '../base/project.ts';
import { itemLists, Planning } from '../framed/Planning.ts';
import { powerUpFont } from '../framed/PowerUp.ts';
import type { ItemDate, ItemDialog, ItemSource } from '../planning/ItemDialog.ts';
import { generateCSV, generateJSON } from './exports.ts';

const firstGroups = Object.entries({ Planning: defaultGroupColor, Delivery: '#2e9e6b' });
/**
 * What a new chart holds: two groups without tasks, with the ids `group-1` and `group-2`.
 */
const firstChart: Chart = {
  columns: firstGroups.map(([title, color], index) => ({ id: `group-${index + 1}`, title, color, cards: [] })),
  settings: {},
};

const gantt = { ganttData: encodeDocument(firstChart), autoSize: false, esize: { width: 1080, height: 480 } };

/** Groups of tasks, each task a bar on a scale of days. */
export class QZ_GanttChart_ID extends withProperties(Planning<GanttProtocol, Chart, Task>, gantt, powerUpFont()) {
  override readonly kindTitle = 'Gantt chart';
  readonly kindIcon = 'list-details';
  readonly frameNames = ganttNames;
  readonly mergedTexts = ['ganttData'] as const;
  override readonly mergedSets = [movable('cards'), ...itemLists];
  readonly generating = { noun: 'Gantt Chart', subject: 'gantt', aitype: 'gengantt', mainList: 'columns' };
  readonly exports = { CSV: () => this.exportGantt('csv'), JSON: () => this.exportGantt('json') };
  /** The group whose colour the panels offer. */
  selectedGroupId = '';
  private taskDialog: ItemDialog<Task> | undefined;

  /**
   * The base looks here first and turns to its common commands only for names that are not among
   * these.
   */
  protected readonly commands: Handlers<GanttProtocol['up']> = {
    opentaskmodal: ({ taskId }) => this.openTaskEditDialog(taskId),
    opengroupcolorpicker: ({ groupId, currentColor }) => this.openGroupColorPicker(groupId, currentColor),
    groupselected: ({ groupId }) => this.showGroupSettings(groupId),
  };

  protected read(value: unknown): Chart {
    return readChart(value);
  }

  protected initFields() {
    return {};
  }

  protected override ownState() {
    // The base compares these fields as JSON with what the page last had, so the members are
    // posted again only when they differ.
    return { setcollaborators: { collaborators: projectMembers() } };
  }

  protected itemsOf(chart: Chart) {
    // Each task goes with the title of its group, in the order that `cardOrder` gives.
    return cardOrder(chart).map(({ card, column }) => ({ item: card, place: column.title }));
  }

  /** Nothing while no group is selected. It lies in the document, so the page applies it. */
  get groupColor(): Property<string> | undefined {
    // Looked up afresh at each reading, so a group that has since been deleted yields no colour,
    // though its id is still selected.
    const group = this.document?.columns.find(({ id }) => id === this.selectedGroupId);
    return group && pageColor(colorOr(group.color, defaultGroupColor), (color) => this.setGroupColor(group.id, color));
  }

  override stopInteract(): void {
    super.stopInteract();
    // The selection ends with the visit, so the panels stop offering the colour of a group.
    this.showGroupSettings('');
  }

  setGroupColor(groupId: string, color: string): void {
    this.post('setgroupcolor', { groupId, color });
  }

  exportGantt(format: string): Promise<void> {
    return this.exportAs(format, { csv: generateCSV, json: generateJSON });
  }

  private showGroupSettings(groupId: string): void {
    // This must be set before the panels are updated, since `groupColor` reads it.
    this.selectedGroupId = groupId;
    this.updatePanels();
  }

  private openGroupColorPicker(groupId: string, currentColor: string): void {
    // Takes the colour that the page sent along, not the stored one, and falls back to the default
    // group colour when it is not usable.
    const color = pageColor(colorOr(currentColor, defaultGroupColor), (color) => this.setGroupColor(groupId, color));
    if (!this.isReadonly) openColorPicker(this.frame.anchorAtFocus(), 'Group colour', color);
  }

  private async openTaskEditDialog(taskId: string): Promise<void> {
    const { ItemDialog } = await import('../planning/ItemDialog.ts');
    // One dialog serves the component for good. That works because its source holds no task, only
    // functions that look one up by id.
    this.taskDialog ??= new ItemDialog(this.tasks);
    await this.taskDialog.show(taskId);
  }

  private placeOf(taskId: string): TaskPlace {
    // The group is found at the moment of posting, as the task may have been moved since the
    // dialog opened. Without a readable document or such a task, the group id is empty.
    return { taskId, groupId: (this.document && findCard(this.document, taskId)?.column.id) ?? '' };
  }

  private updateTask(id: string, task: Partial<Task>): void {
    // A cleared priority is sent as null: `{ priority: '' }` becomes `{ priority: null }`, and
    // other fields pass as they are. Null survives the JSON of the message, where undefined would
    // be dropped.
    this.post('updatetask', { ...this.placeOf(id), task: task.priority === '' ? { ...task, priority: null } : task });
  }

  private dateOf(task: Task, name: TaskDate, word: string): ItemDate {
    // Finds the task again when a day is picked, so that the new day is weighed against its
    // present dates. The task given at first serves only if it is no longer found.
    const write = (day: string) => this.updateTask(task.id, pickedDayFields(this.findItem(task.id)?.item ?? task, name, day));
    return { label: `${word} date`, prefix: `${word}: `, day: showDay(readDay(task[name])), none: '-', write };
  }

  private get tasks(): ItemSource<Task> {
    return {
      powerUp: this,
      noun: 'task',
      actions: ['Priority', 'Members', 'Dates'],
      prompts: { title: 'Task name', description: 'Add a description...' },
      comments: !qz_main.FILEMODE && { newId: () => `comment_${Date.now()}`, when: (createdAt) => formatTimeAgo(createdAt, 'MMM d, yy') },
      dates: (task) => [this.dateOf(task, 'startDate', 'Start'), this.dateOf(task, 'endDate', 'End')],
      find: (id) => this.findItem(id),
      update: (id, task) => this.updateTask(id, task),
      // Place and command travel together, so the page gets the group id along with the task id.
      remove: (id) => this.post('deletetask', this.placeOf(id)),
      step: (id, dir) => this.post('adjacenttask', { ...this.placeOf(id), dir }),
    };
  }
}

export class QZ_GanttChart_IDSettings extends PowerUpPanel<QZ_GanttChart_ID> {
  override controls() {
    // With several charts selected, the first one alone decides whether there is a colour and
    // which.
    const color = this.components[0]?.groupColor;
    return color ? [colorRow('Group colour', color)] : [];
  }
}

export class QZ_GanttChart_IDQuickSettings extends PowerUpToolbar<QZ_GanttChart_ID> {
  protected override get takeover(): unknown {
    const color = this.components[0]?.groupColor;
    // While a group is selected its colour tool is the takeover; otherwise the base decides.
    return color ? colorTool('Group colour', 'paint', color) : super.takeover;
  }
}
