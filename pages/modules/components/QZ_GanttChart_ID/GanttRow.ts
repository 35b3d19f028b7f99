/*
 * Keeps the groups of the chart and renders their side of the list. The layout walks the groups
 * once and numbers the rows; the list, the bars and the test for nearness all use these numbers,
 * so they line up only if each counts rows the same way. Which groups are folded or selected is
 * state of this page, while titles, colours and order are changed in the document through the
 * board. Groups are addressed by id and looked up when needed.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { defaultGroupColor, type Group, type Task } from '../../../../contract/powerups/gantt.ts';
import { icon } from '../../../internal/common/icons.ts';
import { colorOr } from '../../../internal/common/utils/colours.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { openMenu } from '../../../internal/common/widgets/menu.ts';
import { type Drop, dragging, wasDragged } from '../../powerup/dragging.ts';
import { deletionQuestion, moveWithin, takeOut } from '../../powerup/list-changes.ts';
import type { GanttBoard } from './GanttBoard.ts';

/** A group as it shows: the number of its own row, and the tasks in the rows below it. */
export interface ShownGroup {
  readonly group: Group;
  /**
   * Already replaced by the default where the stored one cannot be used.
   */
  readonly color: string;
  /**
   * Counted from 0 at the top, over all groups.
   */
  readonly row: number;
  /**
   * Only those that the search finds, and none when folded; group.cards still has them all.
   */
  readonly tasks: readonly Task[];
}

/**
 * New groups take them in this order, beginning with the default.
 */
const colors = [defaultGroupColor, '#2e9e6b', '#e08a1e', '#8b5cd6', '#d9507a', '#1a9bb0', '#c9553d', '#6b7f2a'];

/** The groups of a chart. */
export class GanttRow {
  /**
   * The ids of folded groups. They are not part of the document, so folding is not stored with the
   * chart.
   */
  readonly collapsedColumns = new Set<string>();
  selectedGroupId = '';

  constructor(private readonly board: GanttBoard) {}

  /** It takes a colour that no other has, while there is one. */
  addGroup(): void {
    const { columns } = this.board.document;
    // Once all eight are taken they go round again by the number of groups: with 10 groups the
    // next gets the third colour.
    const color = colors.find((each) => !columns.some(({ color }) => color === each)) ?? colors[columns.length % colors.length];
    const group = { id: guidGenerator(), title: 'New Group', color, cards: [] };
    this.board.change(() => columns.push(group));
    // This key has to match the one that renderHead() gives to the title, or the new group would
    // not open for writing.
    this.board.startWriting(`group ${group.id}`);
    // Drawn at once, because the next line scrolls to the button below the new group and needs it
    // in its new place. Only the nearest scrolling element moves, not what lies around it.
    this.board.drawNow();
    document.querySelector('.gantt-list > .gantt-add')?.scrollIntoView({ block: 'nearest', container: 'nearest' } as ScrollIntoViewOptions);
  }

  async deleteGroup(id: string): Promise<void> {
    const group = this.find(id);
    // The question can stay open for a while. What follows therefore goes by the id and takes the
    // group out of the columns as they are then.
    if (!group || !(await this.board.confirm(deletionQuestion(group.title, group.cards.length, 'task'), { danger: true }))) return;
    this.collapsedColumns.delete(id);
    this.selectGroup('');
    this.board.change(({ columns }) => takeOut(columns, id));
  }

  updateGroup(id: string, fields: Partial<Group>): void {
    const group = this.find(id);
    if (group) this.board.change(() => Object.assign(group, fields));
  }

  /**
   * A function held in a field, because it is handed to dragging() on its own and would lose its
   * object as a plain method. There is one list of groups, so a drop needs no list id.
   */
  readonly moveGroup = (drop: Omit<Drop, 'listId'>): void => this.board.change(({ columns }) => moveWithin(columns, drop));

  /** Empty for none. */
  selectGroup(groupId: string): void {
    // Nothing is posted when the selection stays the same. A reader can clear a selection but not
    // make one.
    if (groupId === this.selectedGroupId || (groupId && this.board.readonly)) return;
    this.selectedGroupId = groupId;
    this.board.post('groupselected', { groupId });
    this.board.redraw();
  }

  /** An open group ends with a row for adding a task. */
  layOut(): ShownGroup[] {
    let next = 0;
    return this.board.document.columns.map((group) => {
      const isOpen = !this.collapsedColumns.has(group.id);
      const tasks = isOpen ? group.cards.filter(({ title }) => this.board.isFound(title)) : [];
      const row = next;
      // An open group with 3 tasks found takes rows 0 to 4: its own, three tasks and the one for
      // adding. The next group then starts at row 5.
      next += isOpen ? tasks.length + 2 : 1;
      return { group, color: colorOr(group.color, defaultGroupColor), row, tasks };
    });
  }

  readonly renderGroup = (shown: ShownGroup): TemplateResult => {
    const { board } = this;
    const { taskManager } = board;
    const { id, title } = shown.group;
    const newTask = { label: 'Task name', text: '', write: (title: string) => taskManager.addTask(id, title) };
    const add = html`<button class="gantt-add" @click=${() => board.startWriting(`task ${id}`)}>${icon('plus')}Add task</button>`;
    // The footer is there for readers too, only empty, since layOut() counts a row for it. While a
    // new task is being named the field stands in place of the button.
    const footer = html`<footer class="gantt-row">${board.readonly ? nothing : (board.field(`task ${id}`, newTask) ?? add)}</footer>`;
    // The same numbering as for the bars, so a row and its bar become near together.
    const task = (task: Task, index: number) => taskManager.renderTask(task, board.isNear(shown.row + 1 + index));
    return html`<section class="gantt-group" data-id=${id} aria-label=${title || 'Untitled'} style="--color: ${shown.color}; --row: ${board.rowHeight}px">
      ${this.renderHead(shown)}
      <div data-id=${id} ${dragging({ page: board, group: 'tasks', draggable: '.gantt-task', drop: taskManager.moveTask })}>
        ${repeat(shown.tasks, (task) => task.id, task)}
      </div>
      ${this.collapsedColumns.has(id) ? nothing : footer}
    </section>`;
  };

  /**
   * The count takes in all cards, also those that a search hides.
   */
  private renderHead({ group: { id, title, cards }, color }: ShownGroup): TemplateResult {
    const { board } = this;
    const shown = title || 'Untitled';
    const isOpen = !this.collapsedColumns.has(id);
    const name = { label: 'Group name', text: title ?? '', write: (title: string) => this.updateGroup(id, { title }) };
    const swatch = html`<button class="qz-swatch" aria-label="Colour of ${shown}" aria-haspopup="dialog"
      @click=${() => board.post('opengroupcolorpicker', { groupId: id, currentColor: color })}></button>`;
    const more = html`<button class="qz-tool is-small" aria-label="More for ${shown}" aria-haspopup="menu"
      @click=${({ currentTarget }: Event) => this.showMenu(currentTarget as HTMLElement, id)}>${icon('dots')}</button>`;
    // The click that ends a drag, or one on a button in the header, selects nothing.
    const select = ({ target }: Event) => wasDragged() || (target as Element).closest('button') || this.selectGroup(id);
    return html`<header class="gantt-row" ?data-selected=${id === this.selectedGroupId} @click=${select}>
      <button class="qz-tool is-small" aria-label="Tasks of ${shown}" aria-expanded=${isOpen} @click=${() => this.toggle(id)}>${icon(isOpen ? 'chevron-down' : 'chevron-right')}</button>
      ${board.readonly ? html`<i class="qz-swatch"></i>` : swatch}${board.title(`group ${id}`, name, shown, 2)}
      <span class="gantt-count">${cards.length}</span>${board.readonly ? nothing : more}
    </header>`;
  }

  private toggle(id: string): void {
    // Deleting from a set tells whether the id was there, so one call both tests and unfolds.
    if (!this.collapsedColumns.delete(id)) this.collapsedColumns.add(id);
    this.board.redraw();
  }

  private showMenu(anchor: HTMLElement, id: string): void {
    const ids = this.board.document.columns.map((group) => group.id);
    const at = ids.indexOf(id);
    // A place is given by the ids that are to follow it. For A, B, C, D, moving B down passes only
    // D; moving C down passes none, which means the end. The first group cannot move up, where -1
    // would count from the end of the list.
    const moveBefore = (index: number) => () => this.moveGroup({ id, before: ids.slice(index) });
    openMenu(anchor, [
      { label: 'Rename', run: () => this.board.startWriting(`group ${id}`) },
      { label: 'Move up', disabled: at === 0, run: moveBefore(at - 1) },
      { label: 'Move down', disabled: at === ids.length - 1, run: moveBefore(at + 2) },
      'line',
      { label: 'Delete group', danger: true, run: () => this.deleteGroup(id) },
    ]);
  }

  /**
   * Searched anew on each call, as the document and its groups may be replaced in between.
   */
  private find(id: string): Group | undefined {
    return this.board.document.columns.find((group) => group.id === id);
  }
}
