/*
 * Finds, changes and selects tasks, opens them and renders their rows in the list. Rows, bars,
 * keys and incoming commands all come here with an id, and the task is looked up at that moment,
 * because the document may have been replaced since the row was drawn. Changes are made inside the
 * board's change call, while the selection stays on this page. Opening a task selects it and posts
 * it together with its group and its neighbours.
 */
import { html, nothing, type TemplateResult } from 'lit';
import type { Task } from '../../../../contract/powerups/gantt.ts';
import { cardOrder, findCard } from '../../../../contract/powerups/lists.ts';
import { adjacent, neighbours } from '../../../../contract/powerups/planning.ts';
import { icon } from '../../../internal/common/icons.ts';
import { dayNumber, readDay, showDay } from '../../../internal/common/powerups/days.ts';
import { assigneeAvatar } from '../../../internal/common/powerups/item-parts.ts';
import { openMemberPicker } from '../../../internal/common/powerups/member-picker.ts';
import { pickedDayFields, spanFields, type TaskDate } from '../../../internal/common/powerups/task-days.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { keyName } from '../../../internal/common/utils/key-name.ts';
import { openDatePicker } from '../../../internal/common/widgets/fields/date-picker.ts';
import { type Drop, wasDragged } from '../../powerup/dragging.ts';
import { moveCard, takeCardOut } from '../../powerup/list-changes.ts';
import type { GanttBoard } from './GanttBoard.ts';

/** The tasks of a chart, and their rows in its list. */
export class GanttTask {
  selectedTaskId = '';
  /** Lets the picker of members follow its task. */
  redrawPicker = () => {};

  constructor(private readonly board: GanttBoard) {}

  /**
   * It gives the object in the document itself, which updateTask() writes to. Keep the id rather
   * than this object for later use.
   */
  find(id: string): Task | undefined {
    return findCard(this.board.document, id)?.card;
  }

  addTask(groupId: string, title: string): void {
    // Both ends count as days of the task, so a new one covers eight.
    const today = dayNumber(new Date());
    const task: Task = {
      ...{ id: guidGenerator(), title, description: '', ...spanFields({ start: today, end: today + 7 }) },
      ...{ progress: 0, priority: 'medium', assignees: [], labels: [], comments: [], createdAt: new Date().toISOString() },
    };
    // If the group is gone by now, no task is added.
    this.board.change(({ columns }) => columns.find(({ id }) => id === groupId)?.cards.push(task));
  }

  updateTask(id: string, fields: Partial<Task>): void {
    const task = this.find(id);
    // The id is set last, so the given fields cannot change it. A field given as undefined
    // overwrites the old value.
    if (task) this.board.change(() => Object.assign(task, fields, { id }));
  }

  deleteTask(id: string): void {
    if (this.find(id)) this.board.change((chart) => takeCardOut(chart, id));
  }

  /**
   * Held in a field because dragging() receives it without its object.
   */
  readonly moveTask = (drop: Drop): void => this.board.change((chart) => moveCard(chart, drop));

  /** Empty for none. */
  selectTask(id: string): void {
    // It draws even when the selection stays the same. The bars rely on this at the end of a drag,
    // where a pull that was not kept has to disappear again.
    this.selectedTaskId = id;
    this.board.redraw();
  }

  openTaskModal(taskId: string): void {
    const order = cardOrder(this.board.document);
    const index = order.findIndex(({ card }) => card.id === taskId);
    // An unknown id gives the index -1, which holds nothing, and the method ends at the check
    // below.
    const { card: task, column } = order[index] ?? {};
    if (!task || !column) return;
    const { collaborators, fullname } = this.board.host;
    const place = { taskId, groupId: column.id, groupName: column.title ?? '' };
    this.selectTask(taskId);
    this.board.post('opentaskmodal', {
      ...place,
      task,
      collaborators,
      fullname,
      readonly: this.board.readonly,
      ...neighbours(order, index),
    });
  }

  openAdjacentTask(taskId: string, dir: number): void {
    const ids = cardOrder(this.board.document).map(({ card }) => card.id);
    const next = adjacent(ids, taskId, dir);
    if (next) this.openTaskModal(next);
  }

  /** Far from the view a row has only its title. */
  renderTask(task: Task, isNear: boolean): TemplateResult {
    const { id, title } = task;
    // The row itself is rendered either way, so it keeps its place in the count of rows.
    const cells = isNear ? [this.renderDate(task, 'startDate'), this.renderDate(task, 'endDate'), this.renderAssignees(task)] : nothing;
    return html`<article class="gantt-row gantt-task" data-id=${id} tabindex="0" ?data-selected=${id === this.selectedTaskId}
      ?data-far=${!isNear} @click=${this.click} @keydown=${this.press}><h3 class="qz-clip">${title || 'Untitled'}</h3>${cells}</article>`;
  }

  private renderDate(task: Task, name: TaskDate): TemplateResult {
    const day = readDay(task[name]);
    // A task without this date shows a dash.
    const text = showDay(day, 'MMM d') || '-';
    if (this.board.readonly) return html`<span class="gantt-cell">${text}</span>`;
    // The picker may be open for a while, so the other date is taken from the task as it is at the
    // time of picking. The drawn one serves only if it can no longer be found, and then the update
    // does nothing.
    const write = (picked: string) => this.updateTask(task.id, pickedDayFields(this.find(task.id) ?? task, name, picked));
    const pick = ({ currentTarget }: Event) => openDatePicker(currentTarget as HTMLElement, { value: showDay(day), write });
    return html`<button class="gantt-cell" aria-label="${name === 'startDate' ? 'Start' : 'End'}: ${text}" aria-haspopup="dialog" @click=${pick}>${text}</button>`;
  }

  private renderAssignees({ id, assignees = [] }: Task): TemplateResult {
    const { collaborators: members, FILEMODE } = this.board.host;
    // Up to three are shown in full. Of five, two are shown and then +3; of four, two and +2, so a
    // +1 does not occur.
    const shown = assignees.length > 3 ? assignees.slice(0, 2) : assignees;
    const more = assignees.length - shown.length;
    const avatars = [...shown.map((each) => assigneeAvatar(each, members)), more > 0 ? `+${more}` : nothing];
    if (this.board.readonly || FILEMODE) return html`<span class="gantt-cell gantt-people">${avatars}</span>`;
    const pick = ({ currentTarget }: Event) => {
      this.redrawPicker = openMemberPicker(currentTarget as HTMLElement, {
        members,
        // Undefined when the task is gone, an empty list when it has nobody, so the two can be
        // told apart. It is asked by id to see the current state.
        assignees: () => this.find(id) && (this.find(id)?.assignees ?? []),
        write: (assignees) => this.updateTask(id, { assignees }),
      });
    };
    return html`<button class="gantt-cell gantt-people" aria-label="Assign" aria-haspopup="dialog" @click=${pick}>${shown.length > 0 ? avatars : icon('user-plus')}</button>`;
  }

  private readonly click = ({ currentTarget, target, detail }: MouseEvent): void => {
    const id = (currentTarget as HTMLElement).dataset.id ?? '';
    if (wasDragged()) return;
    // The detail of a click is its count: the first selects, the second opens. A quick double
    // click on a date or on the assignees stays with that button.
    if (detail > 1 && !(target as Element).closest('button')) this.openTaskModal(id);
    else this.selectTask(id);
  };

  private readonly press = (event: KeyboardEvent): void => {
    // On a button inside the row the target is that button, which has no id here. Enter and space
    // then keep their usual meaning.
    const { id } = (event.target as HTMLElement).dataset;
    const name = keyName(event);
    if (!id) return;
    if (name === 'Enter') this.openTaskModal(id);
    else if (event.key === ' ') this.selectTask(id);
    else if (name === 'Alt+ArrowUp' || name === 'Alt+ArrowDown') this.stepTask(id, name === 'Alt+ArrowUp' ? -1 : 1);
    else return;
    // Reached only by the keys handled above; without it a space would scroll the list as well.
    event.preventDefault();
  };

  /** Beyond the end of its group it goes into the next. */
  private stepTask(id: string, dir: -1 | 1): void {
    const { columns } = this.board.document;
    const { card, column } = findCard(this.board.document, id) ?? {};
    if (!card || !column) return;
    const index = column.cards.indexOf(card) + dir;
    // Past either end there is no card at the index, so the neighbouring group is taken. At the
    // first or last group there is none either, and the task stays.
    const target = column.cards[index] ? column : columns[columns.indexOf(column) + dir];
    if (!target) return;
    const others = target.cards.map((task) => task.id).filter((other) => other !== id);
    // Moving B down in A, B, C gives index 2; the others are A and C, none follows, and B goes
    // last. Moving up into the group before puts it at the end there, moving down into the next
    // puts it first.
    this.moveTask({ id, listId: target.id, before: others.slice(target === column ? index : dir < 0 ? others.length : 0) });
    // A folded group draws no tasks, so it is unfolded first. The drawing has to happen at once,
    // as the next line gives the focus to the row in its new place.
    this.board.rowManager.collapsedColumns.delete(target.id);
    this.board.drawNow();
    document.querySelector<HTMLElement>(`.gantt-task[data-id="${CSS.escape(id)}"]`)?.focus();
  }
}
