import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { keyName } from '#common/utils/key-name.ts';
import { announce } from '#common/widgets/announce.ts';
import { openDatePicker } from '#common/widgets/fields/date-picker.ts';
import { readDay } from '#contract/powerups/days.ts';
import type { Task, TaskDate } from '#contract/powerups/gantt.ts';
import { findCard } from '#contract/powerups/lists.ts';
import { dragItem } from '../base/dragging.ts';
import { hasMembers, projectMembers } from '../base/project.ts';
import { showDay } from '../planning/days.ts';
import { assigneeAvatar } from '../planning/item-parts.ts';
import { openMemberPicker } from '../planning/member-picker.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';

/** Draws the row of a task in the list. Far from the viewport that has only the title. */
export function drawTask(gantt: QZ_GanttChart_ID, task: Task, isNear: boolean): TemplateResult {
  const { id, title } = task;
  const cells = isNear ? [dateCell(gantt, task, 'startDate'), dateCell(gantt, task, 'endDate'), peopleCell(gantt, task)] : nothing;
  const drag = (press: PointerEvent) =>
    dragItem(gantt, press, { change: 'movetask', items: '.gantt-task', lists: '.gantt-tasks', scrolls: 'y' });
  const click = ({ target, detail }: MouseEvent) =>
    detail > 1 && !(target as Element).closest('button') ? gantt.showTask(id) : gantt.selectTask(id);
  return html`<article class="gantt-row gantt-task" data-id=${id} tabindex="0" aria-label=${title || 'Untitled'} aria-description=${daysOf(task)} ?data-selected=${id === gantt.selectedTaskId} ?data-far=${!isNear}
    ?data-held=${id === gantt.heldId} @pointerdown=${drag} @click=${click} @keydown=${(event: KeyboardEvent) => press(gantt, event, id)}
    ><h3 class="qz-clip">${title || 'Untitled'}</h3>${cells}</article>`;
}

/** "Mar 3 to Mar 9" */
export function daysOf(task: Task): string {
  const [start, end] = [task.startDate, task.endDate].map((day) => showDay(readDay(day), 'MMM d'));
  return start || end ? `${start || 'no start'} to ${end || 'no end'}` : 'no dates';
}

function dateCell(gantt: QZ_GanttChart_ID, task: Task, name: TaskDate): TemplateResult {
  const day = readDay(task[name]);
  const text = showDay(day, 'MMM d') || '-';
  if (gantt.isReadonly) return html`<span class="gantt-cell">${text}</span>`;
  const write = (day: string) => gantt.change('settaskday', { taskId: task.id, name, day });
  const pick = ({ currentTarget }: Event) => openDatePicker(currentTarget as HTMLElement, { value: showDay(day), write });
  return html`<button class="gantt-cell" aria-label="${name === 'startDate' ? 'Start' : 'End'}: ${text}" aria-haspopup="dialog" @click=${pick}>${text}</button>`;
}

function peopleCell(gantt: QZ_GanttChart_ID, { id, assignees = [] }: Task): TemplateResult {
  const members = projectMembers();
  const shown = assignees.length > 3 ? assignees.slice(0, 2) : assignees;
  const more = assignees.length - shown.length;
  const avatars = [...shown.map((each) => assigneeAvatar(each, members)), more > 0 ? `+${more}` : nothing];
  if (gantt.isReadonly || !hasMembers()) return html`<span class="gantt-cell gantt-people">${avatars}</span>`;
  const pick = ({ currentTarget }: Event) => {
    gantt.redrawPicker = openMemberPicker(currentTarget as HTMLElement, {
      members,
      assignees: () => {
        const task = gantt.findItem(id)?.item;
        return task && (task.assignees ?? []);
      },
      write: (assignees) => gantt.change('updatetask', { taskId: id, task: { assignees } }),
    });
  };
  return html`<button class="gantt-cell gantt-people" aria-label="Assign" aria-haspopup="dialog" @click=${pick}>${shown.length > 0 ? avatars : icon('user-plus')}</button>`;
}

function press(gantt: QZ_GanttChart_ID, event: KeyboardEvent, id: string): void {
  const name = keyName(event);
  if (event.target !== event.currentTarget) return;
  if (name === 'Enter') void gantt.showTask(id);
  else if (event.key === ' ') gantt.selectTask(id);
  else if (name === 'Alt+ArrowUp' || name === 'Alt+ArrowDown') stepTask(gantt, id, name === 'Alt+ArrowUp' ? -1 : 1);
  else return;
  event.preventDefault();
}

/** Beyond the end of its group it goes into the next. */
function stepTask(gantt: QZ_GanttChart_ID, id: string, dir: -1 | 1): void {
  const { columns = [] } = gantt.document ?? {};
  const { card, column } = findCard({ columns }, id) ?? {};
  if (!card || !column) return;
  const index = column.cards.indexOf(card) + dir;
  const target = column.cards[index] ? column : columns[columns.indexOf(column) + dir];
  if (!target) return;
  const others = target.cards.map((task) => task.id).filter((other) => other !== id);
  gantt.view.foldedIds.delete(target.id);
  const at = target === column ? index : dir < 0 ? others.length : 0;
  gantt.change('movetask', { id, listId: target.id, before: others.slice(at) });
  gantt.redrawNow();
  announce(`Moved to “${target.title || 'Untitled'}”, ${at + 1} of ${others.length + 1}`);
  gantt.ground.querySelector<HTMLElement>(`.gantt-task[data-id="${CSS.escape(id)}"]`)?.focus();
}
