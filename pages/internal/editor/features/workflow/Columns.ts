/*
 * Draws the workflow board as columns of page cards and turns drags and menu choices into moves. A
 * drag runs from startDrag() over dragOver(), which works out the place and redraws the marks, to
 * drop(), which asks the board controller for the move. Places are named by the id of the card or
 * column that will follow, with null for the end, so they hold even if the lists change during the
 * drag. The menus use the same two moves of the controller. The column of unassigned pages stays
 * first and can be neither renamed, moved nor deleted.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { rows, startTyping } from '#common/templates.ts';
import { card } from '#common/widgets/card.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { commentBadge, pagePicture } from '../../window/page-picture.ts';
import type { QZ_WorkflowBoardController } from './QZ_WorkflowBoardController.ts';
import type { QZ_WorkflowController } from './QZ_WorkflowController.ts';
import { type QZ_WorkflowBoard, unassigned } from './records.ts';

/** The columns with their cards. Both are dragged, or moved from their menus. A drag moves no element, so co-editors may change anything meanwhile. */
export class Columns {
  /** The id of a page or of a column. */
  private dragged: { readonly kind: 'card' | 'column'; readonly id: string } | undefined;
  /** The column under the pointer, and the card or column that the dragged one would come before; none for the end. */
  private target: { readonly column: string; readonly before: string | null } | undefined;

  constructor(private readonly workflow: QZ_WorkflowController) {}

  private get statuses(): QZ_WorkflowBoardController {
    return this.workflow.boardController;
  }

  content(): TemplateResult {
    const { statuses } = this;
    // One lookup table for all columns, so that the pages need not be searched again for each
    // card.
    const pages = new Map(QZ_PagePool.getPages().data.map((page) => [page.eid, page]));
    statuses.listUnAssignedItems();
    const add = html`<button class="qz-btn is-plain qzInlineNewBoardBtn" @click=${() => statuses.addNewBoard()}>${icon('plus')}New status</button>`;
    // The events bubble, so one pair of listeners serves all cards and columns. dragend also comes
    // when a drag is cancelled, and then clears the marks.
    return html`<div id="qzBoardListItems" @dragend=${() => this.endDrag()} @drop=${() => this.drop()}>
      ${rows(statuses.boardCollection, (column) => this.column(column, pages))}${this.workflow.mayAdd ? add : nothing}
    </div>`;
  }

  private column(column: QZ_WorkflowBoard, pages: Map<string, QZ_Page>): TemplateResult {
    const { dragged, target, statuses } = this;
    const { id, name, color } = column;
    // A page in the trash keeps its status.
    const shown = column.workflowItemList.filter((item) => pages.has(item.id));
    // Decides on the menu, the renaming by double click and the dragging of the header alike.
    const canChange = !this.workflow.viewonly && id !== unassigned;
    const isLast = column === statuses.boardCollection.at(-1);
    // A dragged card highlights the whole column; a dragged column shows its place at an edge. A
    // place at the end has no following column to mark, so the last one is marked behind.
    const marks = {
      'is-target': dragged?.kind === 'card' && target?.column === id,
      'is-before': dragged?.kind === 'column' && target?.before === id,
      'is-after': dragged?.kind === 'column' && target?.before === null && isLast,
    };
    const title = html`<h3 class="qz-clip qzBoardNameViewCls" @dblclick=${() => canChange && this.rename(column)}>${name}</h3>
      <span class="qz-count qz-grow">${shown.length}</span>${canChange ? menuButton(name, () => this.columnMenu(column)) : nothing}`;
    return html`<section
      class="qzBoardItemCls ${classMap(marks)}"
      id="qzBoardItem${id}"
      aria-label=${name}
      @dragover=${(event: DragEvent) => this.dragOver(event, column)}
    >
      <header draggable=${canChange && !statuses.editBoard} @dragstart=${(event: DragEvent) => this.startDrag(event, 'column', id)}>
        <i style="background: ${color}"></i>${column === statuses.editBoard ? this.nameField(column) : title}
      </header>
      <ul class="qz-scroll qzBoardWorkflowItemsCls">${rows(shown, (item) => this.card(pages.get(item.id) as QZ_Page, column))}</ul>
    </section>`;
  }

  private card(page: QZ_Page, column: QZ_WorkflowBoard): TemplateResult {
    const { eid, pageName, navHide } = page;
    const { viewonly, host } = this.workflow;
    // The comments belong to the item in the column, not to the page.
    const comments = this.statuses.getItemByBoard(column.id, eid)?.comments;
    const tools = [commentBadge(comments), viewonly ? nothing : menuButton(pageName, () => this.cardMenu(eid, column))];
    // The card counts as dragged once a place is known, not from the first moment of the drag.
    const marks = { 'is-dragged': this.dragged?.id === eid && Boolean(this.target), 'is-before': this.target?.before === eid };
    return html`<li
      class="qzWorkflowItemItem ${classMap(marks)}"
      data-id=${eid}
      draggable=${!viewonly}
      @dragstart=${(event: DragEvent) => this.startDrag(event, 'card', eid)}
    >
      ${card({ name: pageName, picture: html`${pagePicture(page)}`, icon: navHide ? 'eye-off' : undefined, tools }, () => host?.open(page))}
    </li>`;
  }

  /** Enter and leaving keep what was typed, Escape the name that it has. */
  private nameField({ name }: QZ_WorkflowBoard): TemplateResult {
    const save = ({ target }: Event) => this.statuses.saveBoardTitle((target as HTMLInputElement).value);
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return;
      event.preventDefault();
      // The empty name tells saveBoardTitle() to keep the present one.
      void (event.key === 'Enter' ? save(event) : this.statuses.saveBoardTitle(''));
    };
    return html`<span class="qz-field qz-grow">
      <input class="qzBoardNameEditCls" aria-label="Name of the status" maxlength="100" value=${name} ${ref(startTyping)} @keydown=${press} @blur=${save} />
    </span>`;
  }

  /**
   * Only marks the column; the redraw then puts the name field in place of its title.
   */
  private rename(column: QZ_WorkflowBoard): void {
    this.statuses.editBoard = column;
    this.workflow.redraw();
  }

  private columnMenu(column: QZ_WorkflowBoard): MenuItem[] {
    const { statuses } = this;
    const all = statuses.boardCollection;
    const index = all.indexOf(column);
    return [
      { label: 'Rename', icon: 'pencil', run: () => this.rename(column) },
      { label: 'Move left', icon: 'chevron-left', disabled: index <= 1, run: () => void statuses.moveColumn(column, all[index - 1]) },
      {
        label: 'Move right',
        icon: 'chevron-right',
        disabled: !all[index + 1],
        // moveColumn() takes the column to come before, hence the step of two. With unassigned, A,
        // B and C, moving A right puts it before C, giving unassigned, B, A, C. For B there is no
        // such column, which means the end.
        run: () => void statuses.moveColumn(column, all[index + 2]),
      },
      'line',
      { label: 'Delete', icon: 'trash', danger: true, run: () => void statuses.deleteBoard(column) },
    ];
  }

  private cardMenu(eid: string, column: QZ_WorkflowBoard): MenuItem[] {
    const { statuses } = this;
    // Leaves out pages that are not in the pool, as the column does when drawn. Otherwise a move
    // could pass a hidden item and seem to do nothing.
    const order = column.workflowItemList.map(({ id }) => id).filter((id) => QZ_PagePool.getPage(id));
    const index = order.indexOf(eid);
    // Makes the action for a menu entry; without a following card the page goes to the end of the
    // column.
    const moveTo = (to: QZ_WorkflowBoard, before?: string) => () => void statuses.moveItem(eid, to, before ?? null);
    return [
      ...statuses.boardCollection.map((to) => ({ label: to.name, checked: to === column, run: moveTo(to) })),
      'line',
      column.id !== unassigned && { label: 'Move up', disabled: index === 0, run: moveTo(column, order[index - 1]) },
      column.id !== unassigned && { label: 'Move down', disabled: !order[index + 1], run: moveTo(column, order[index + 2]) },
    ];
  }

  private startDrag({ dataTransfer }: DragEvent, kind: 'card' | 'column', id: string): void {
    if (this.workflow.viewonly || this.statuses.editBoard) return;
    // The type is our own, so dragOver() can tell this drag from files or text. The data itself
    // cannot be read until the drop, which is why the id is also kept in a field.
    dataTransfer?.setData('application/x-workflow', id);
    this.dragged = { kind, id };
  }

  private dragOver(event: DragEvent, column: QZ_WorkflowBoard): void {
    if (!this.dragged || !event.dataTransfer?.types.includes('application/x-workflow')) return;
    // Without this the browser allows no drop here, and drop() would not be called.
    event.preventDefault();
    const before = this.dragged.kind === 'card' ? cardAfter(event, column) : this.columnAfter(event, column);
    // dragover fires again and again even when the pointer rests, so a redraw follows only when
    // the place has changed.
    if (this.target?.column === column.id && this.target.before === before) return;
    this.target = { column: column.id, before };
    this.workflow.redraw();
  }

  /**
   * The left half of a column means before it, the right half before the next one. For a column
   * from 200 to 500 the middle is 350: at 340 the answer is its own id, at 360 that of its
   * neighbour, or null if it is the last.
   */
  private columnAfter({ currentTarget, clientX }: DragEvent, column: QZ_WorkflowBoard): string | null {
    const all = this.statuses.boardCollection;
    const { left, width } = (currentTarget as Element).getBoundingClientRect();
    // Over the unassigned column the place is behind it even on the left half, so that it keeps
    // the first position.
    const isBehind = clientX > left + width / 2 || column.id === unassigned;
    return all[all.indexOf(column) + Number(isBehind)]?.id ?? null;
  }

  private drop(): void {
    const { dragged, target, statuses } = this;
    // Clears the fields, so both are read out before. Nothing is left marked, even if the drop
    // turns out to have no valid place.
    this.endDrag();
    // For a card this is the column it goes to, for a column the one that moves. Either may have
    // been deleted by a co-editor meanwhile, and then nothing happens.
    const column = statuses.getBoardById(dragged?.kind === 'card' ? target?.column : dragged?.id);
    if (!dragged || !target || !column) return;
    if (dragged.kind === 'card') void statuses.moveItem(dragged.id, column, target.before);
    else void statuses.moveColumn(column, statuses.getBoardById(target.before ?? undefined));
  }

  /**
   * Runs twice after a drop, once from drop() and once from dragend; the second time there is
   * nothing left to clear.
   */
  private endDrag(): void {
    this.dragged = this.target = undefined;
    this.workflow.redraw();
  }
}

/** The unassigned pages have no order of their own. */
function cardAfter({ currentTarget, clientY }: DragEvent, column: QZ_WorkflowBoard): string | null {
  // The place is before the first card whose middle lies below the pointer. With cards 60 high at
  // 100 and 170 the middles are 130 and 200: at 150 the answer is the second card, at 210 null for
  // the end. Without cards it is null as well.
  const cards = column.id === unassigned ? [] : [...(currentTarget as Element).querySelectorAll<HTMLElement>('.qzWorkflowItemItem')];
  const next = cards.find((each) => {
    const { top, height } = each.getBoundingClientRect();
    return clientY < top + height / 2;
  });
  return next?.dataset.id ?? null;
}

function menuButton(name: string, items: () => MenuItem[]): TemplateResult {
  // The entries are made at the click, so they fit the order of the columns and cards at that
  // moment.
  const open = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items());
  return html`<button class="qz-tool is-small" aria-label="More for ${name}" aria-haspopup="menu" @click=${open}>${icon('dots')}</button>`;
}
