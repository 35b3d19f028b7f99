/*
 * Draws a list of tasks that can be ticked, reworded, sorted, added and deleted, and stores them
 * as JSON text in one property. A change made in a row runs through `setTask` or `addTodoItem` to
 * `changeTask`, which sends it as a `task` act and registers its opposite for undo. `afterChange`
 * holds the rules for both that path and `textAfter`, so a change has the same effect whichever
 * text it is applied to. Generated answers go another way and replace the whole text.
 */
import type { Answered } from '#contract/ai/answers.ts';
import './lists.css';
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { lightenColor } from '#common/utils/colours.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import type { Act } from '#contract/rooms/acts.ts';
import { readObject } from '#contract/rooms/tally.ts';
import { convertPrompt, modifyPrompt } from '../../base/GeneratingToolbar.ts';
import { toggleButton, withProperties } from '../../base/kind.ts';
import { takeListAnswer } from '../base/generating.ts';
import { ItemNumbers } from '../base/ItemNumbers.ts';
import { action, addingField, byGrip, dragLabel, Rewriting, rowGrip } from '../base/parts.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';

interface Task {
  readonly item: string;
  readonly checked: boolean;
}

/**
 * Without `from` the change adds a task, without `to` it deletes one, and with both it alters or
 * moves one. Fields left out of `to` keep their old value.
 */
type TaskChange = Omit<Act<'task'>, 'type'>;

const checklist = {
  text: 'Checklist',
  checklistObjJson: '{"items":[]}',
  checkboxType: 'circle',
  autoHeight: true,
  esize: { width: 340, height: 140 },
};

/** Tasks to tick. Several people can tick, add and sort at once. */
export class QZ_CheckList_ID extends withProperties(Widget, checklist) {
  override readonly kindTitle = 'Checklist';
  /**
   * Names the property that `changeTask` sends acts for; `textAfter` tests for the same name, so
   * the two must stay alike.
   */
  override readonly mergedTexts = ['checklistObjJson'];
  readonly generating = { noun: 'Checklist' };
  private readonly rewriting = new Rewriting<number>(this);
  private readonly numbers = new ItemNumbers<string>();

  get tasks(): Task[] {
    return readTasks(this.checklistObjJson);
  }

  addTodoItem({ item, checked }: Task): void {
    this.edit(() => this.changeTask({ to: { item, checked } }));
    // The new row pushes the adding field down, so the scroll waits for the next frame.
    // `container: 'nearest'` limits it to the closest scrolling box, and the board around the list
    // does not move.
    requestAnimationFrame(() =>
      this.element.querySelector('.widget-adding')?.scrollIntoView({ block: 'nearest', container: 'nearest' } as ScrollIntoViewOptions),
    );
  }

  /** Ticks, rewrites or moves the task at a position; without `to` it is deleted. */
  setTask(index: number, to?: TaskChange['to']): void {
    // A position with no task, such as the -1 of a row that has gone, is ignored. The text goes
    // along with the index so that `afterChange` can still find the task after others have moved
    // it.
    const task = this.tasks[index];
    if (task) this.edit(() => this.changeTask({ from: { index, item: task.item }, to }));
  }

  /**
   * Works on the text that is passed in, not on the widget's own property. For other properties
   * and other acts it gives undefined.
   */
  override textAfter(name: string, text: string, act: Act): string | undefined {
    return name === 'checklistObjJson' && act.type === 'task'
      ? JSON.stringify({ items: afterChange(readTasks(text), act).items })
      : undefined;
  }

  override startFocusMode(): void {
    this.render();
  }

  override stopFocusMode(): void {
    this.refresh();
  }

  get generatedContent() {
    return { title: this.text, data: this.tasks };
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'checklist', `${this.text} : ${this.checklistObjJson}`);
  }

  getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'checklist data', `${this.text} : ${this.checklistObjJson}`);
  }

  sendGenText(reply: Answered, replace = false): boolean {
    return takeListAnswer(this, [reply, replace], ['generatedtodo', 'data'], (items) => {
      this.checklistObjJson = JSON.stringify({ items });
    });
  }

  protected content(): unknown {
    const { tasks } = this;
    const numbers = this.numbersNow();
    const canEdit = this.canEdit || !this.onPage;
    const row = ({ item, checked }: Task, index: number) => {
      // Identifies the row for `repeat` and for rewriting. The text cannot do this, as two tasks
      // may read alike, and the index shifts when somebody sorts.
      const number = numbers[index] as number;
      // Looks up the position when the text is written, not when the row was drawn, so the words
      // reach the right task even if it has moved meanwhile.
      const write = (text: string) => this.setTask(this.numbersNow().indexOf(number), { item: text });
      return html`<li class="widget-row task ${checked ? 'is-done' : ''}">
        <button
          class="widget-mark ${checked ? 'is-on' : ''} ${this.checkboxType === 'square' ? 'is-square' : ''}"
          role="checkbox"
          aria-checked=${checked}
          aria-label=${item}
          ?disabled=${!canEdit}
          @click=${() => this.setTask(index, { checked: !checked })}
        >${icon('check')}</button>
        ${this.rewriting.text(number, item, 'Task', canEdit && write)}
        ${
          canEdit
            ? html`<span class="widget-actions">${rowGrip('Sort task')}${action('Edit task', 'pencil', () => this.rewriting.open(number))}${action('Delete task', 'trash', () => this.setTask(index))}</span>`
            : nothing
        }
      </li>`;
    };
    const done =
      tasks.length > 0
        ? html`<span class="widget-quiet">${tasks.filter(({ checked }) => checked).length} of ${tasks.length}</span>`
        : nothing;
    return html`${this.heading(done)}
      <ul class="widget-list is-close" ${sortable((from, index) => this.setTask(from, { index }), byGrip)} @dragstart=${dragLabel(this, 'Sort task')}>${repeat(tasks, (_, index) => numbers[index], row)}</ul>
      ${canEdit ? addingField('Add a task', (item) => this.addTodoItem({ item, checked: false })) : nothing}`;
  }

  private numbersNow(): readonly number[] {
    return this.numbers.follow(this.tasks.map(({ item }) => item));
  }

  private changeTask(change: TaskChange): void {
    // Worked out before the act is performed, as it needs the old values. Undoing calls this
    // method again, so the undo registers an opposite of its own.
    const { inverse } = afterChange(this.tasks, change);
    if (!inverse) return;
    this.perform('checklistObjJson', { type: 'task', ...change });
    this.undoBy((widget) => widget.changeTask(inverse));
  }
}

/**
 * Tolerates foreign data: `{ item: 5, checked: 'yes' }` becomes the text '5', not ticked, since
 * only a literal `true` counts. Without an array of items the list is empty.
 */
function readTasks(text: string): Task[] {
  const { items } = readObject(text);
  return Array.isArray(items) ? items.map((task) => ({ item: String(task?.item ?? ''), checked: task?.checked === true })) : [];
}

/** The tasks afterwards, and what takes back only this change; nothing of that where the task is gone. */
function afterChange(tasks: readonly Task[], { from, to }: TaskChange): { items: readonly Task[]; inverse?: TaskChange } {
  // Among tasks with the same text the one closest to the stated position is meant. With Milk,
  // Eggs, Milk and a `from` of index 2 and Milk, the distances are 2 and 0, so the last one is
  // taken. On a tie the earlier one wins, as the sort is stable.
  const distance = (index: number) => Math.abs(index - (from?.index ?? 0));
  const [found] = [...tasks.keys()]
    .filter((index) => tasks[index]?.item === from?.item)
    .sort((one, other) => distance(one) - distance(other));
  // Somebody else may have deleted or reworded the task. The list then stays as it is, and the
  // missing inverse tells `changeTask` to send nothing.
  if (from && found === undefined) return { items: tasks };
  const old = found === undefined ? undefined : { index: found, ...(tasks[found] as Task) };
  const others = tasks.filter((_, index) => index !== found);
  if (!to) return { items: others, inverse: { to: old } };
  const task = { item: to.item ?? old?.item ?? '', checked: to.checked ?? old?.checked ?? false };
  // Counts in the list without the task itself. Moving A in A, B, C to index 2 leaves B, C and
  // inserts behind them, giving B, C, A.
  const index = to.index ?? found ?? others.length;
  // Keeps just the fields that this change has set, so undoing a tick does not also take back a
  // rewording by somebody else. For an added task there is nothing old, and the inverse becomes a
  // deletion.
  const back = old && Object.fromEntries(Object.entries(old).filter(([name]) => name in to));
  return { items: others.toSpliced(index, 0, task), inverse: { from: { index, item: task.item }, to: back } };
}

export class QZ_CheckList_IDQuickSettings extends WidgetToolbar<QZ_CheckList_ID> {
  override controls() {
    // The button shows the state of the first selected list, while the new shape is written
    // through the toolbar's `edit`.
    const write = (isSquare: boolean) => this.edit((list) => Object.assign(list, { checkboxType: isSquare ? 'square' : 'circle' }));
    return [
      this.accent((list, color) => Object.assign(list, { fillColors: [lightenColor(color, 90), lightenColor(color, 90)] })),
      toggleButton('Square marks', { value: this.components[0]?.checkboxType === 'square', write }, 'square-check'),
      this.autoSize(),
    ];
  }
}

export const QZ_CheckList_IDSettings = panelWith(QZ_CheckList_IDQuickSettings);
