/*
 * Draws one group of the list: a header row, a row for each shown task and, while it is open, a
 * last row for adding a task. This order must match the row numbers from ChartView.layOut, which
 * decide which tasks count as near. Names are edited through the chart's shared writing state,
 * where a text such as "group" with the id says which field is open, and the buttons, menu and
 * dragging send named changes.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { nameField } from '../base/copied-items.ts';
import { dragItem } from '../base/dragging.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';
import type { ShownGroup } from './ChartView.ts';
import { drawTask } from './draw-task.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';

/** The rows of a group: its name, its tasks, and the one that adds a task. */
export function drawGroup(gantt: QZ_GanttChart_ID, shown: ShownGroup): TemplateResult {
  const { view, writing, isReadonly } = gantt;
  const { id, title } = shown.group;
  const newTask = {
    label: 'Task name',
    text: '',
    repeats: true,
    write: (title: string) => gantt.change('addtask', { groupId: id, title }),
  };
  const add = html`<button class="gantt-add" @click=${() => writing.start(`task ${id}`)}>${icon('plus')}Add task</button>`;
  // While no task is being written here, field gives nothing and the button shows. A reader still
  // gets the empty row, because layOut counts it for each open group.
  const footer = html`<footer class="gantt-row">${isReadonly ? nothing : (writing.field(`task ${id}`, newTask) ?? add)}</footer>`;
  // The header has the group's own row, so the first task is one below: in a group at row 4 the
  // tasks lie at 5, 6 and so on. With two tasks and the footer, the next group starts at row 8.
  return html`<section class="gantt-group" data-id=${id} aria-label=${title || 'Untitled'} ?data-held=${id === gantt.heldId} style="--color: ${shown.color}">
    ${drawHead(gantt, shown)}
    <div class="gantt-tasks" data-id=${id}>
      ${repeat(
        shown.tasks,
        (task) => task.id,
        (task, index) => drawTask(gantt, task, view.isNear(shown.row + 1 + index)),
      )}
    </div>
    ${shown.isOpen ? footer : nothing}
  </section>`;
}

function drawHead(gantt: QZ_GanttChart_ID, { group: { id, title, cards }, color, isOpen }: ShownGroup): TemplateResult {
  const { view, writing, isReadonly } = gantt;
  const shown = title || 'Untitled';
  // The field gets the real title, empty if there is none, so that "Untitled" is never offered as
  // text to edit.
  const name = nameField(id, 'Group name', title ?? '', {
    name: (groupId, title) => gantt.change('setgrouptitle', { groupId, title }),
    add: () => gantt.change('addgroup'),
    fill: (groupId, title) => gantt.change('addtask', { groupId, title }),
  });
  const paint = opaqueColor({ value: color, write: (color) => gantt.change('setgroupcolor', { groupId: id, color }) });
  const swatch = html`<button class="qz-swatch" aria-label="Colour of ${shown}" aria-haspopup="dialog"
    @click=${({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, 'Group colour', paint)}></button>`;
  const more = html`<button class="qz-tool is-small" aria-label="More for ${shown}" aria-haspopup="menu"
    @click=${({ currentTarget }: Event) => showMenu(gantt, currentTarget as HTMLElement, id)}>${icon('dots')}</button>`;
  const drag = (press: PointerEvent) =>
    dragItem(gantt, press, { change: 'movegroup', items: '.gantt-group', lists: '.gantt-groups', scrolls: 'y' });
  // A press on a button in the header does its own work without selecting the group.
  const select = ({ target }: Event) => (target as Element).closest('button') || gantt.selectGroup(id);
  // The count is of all the group's tasks, so it stays the same when folding or a search hides
  // some.
  return html`<header class="gantt-row" ?data-selected=${id === gantt.selectedGroupId} @pointerdown=${drag} @click=${select}>
    <button class="qz-tool is-small" aria-label="Tasks of ${shown}" aria-expanded=${isOpen} @click=${() => view.toggle(id)}>${icon(isOpen ? 'chevron-down' : 'chevron-right')}</button>
    ${isReadonly ? html`<i class="qz-swatch"></i>` : swatch}${writing.title(`group ${id}`, name, shown, 2)}
    <span class="gantt-count">${cards.length}</span>${isReadonly ? nothing : more}
  </header>`;
}

function showMenu(gantt: QZ_GanttChart_ID, anchor: HTMLElement, id: string): void {
  const ids = gantt.document?.columns.map((group) => group.id) ?? [];
  const at = ids.indexOf(id);
  // The change receives the groups from the given index on, as those to stand before. In a, b, c,
  // d, moving b down passes only d: one step further than its neighbour c, which it has to pass.
  // Moving c down passes an empty list, which means the end.
  const moveBefore = (index: number) => () => gantt.change('movegroup', { id, before: ids.slice(index) });
  openMenu(anchor, [
    { label: 'Rename', run: () => gantt.writing.start(`group ${id}`) },
    { label: 'Move up', disabled: at === 0, run: moveBefore(at - 1) },
    { label: 'Move down', disabled: at === ids.length - 1, run: moveBefore(at + 2) },
    'line',
    { label: 'Delete group', danger: true, run: () => gantt.deleteGroup(id) },
  ]);
}
