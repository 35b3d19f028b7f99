/*
 * Adds, changes, moves, deletes and draws the cards of a kanban board, and opens the dialog of a
 * card. Edits go through the board's change method, and the dialog is asked for by a posted
 * message that holds the card and its neighbours. A click or key on a drawn card leads to that
 * dialog or, with Alt and an arrow, to the same moveCard that a drop uses. The only state kept
 * here besides the board is which video cover plays.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type Card, cardOrder, findCard } from '../../../../contract/powerups/kanban.ts';
import { adjacent, neighbours } from '../../../../contract/powerups/planning.ts';
import { icon } from '../../../internal/common/icons.ts';
import { assigneeAvatar, cover, dueTag, labelMark, priorityTag } from '../../../internal/common/powerups/item-parts.ts';
import { autoLinkUrls } from '../../../internal/common/powerups/links.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { type Drop, wasDragged } from '../../powerup/dragging.ts';
import { moveCard, takeCardOut } from '../../powerup/list-changes.ts';
import type { KanbanBoard } from './KanbanBoard.ts';

/** By so many lists to the right and places down Alt with an arrow key moves a card. */
const steps: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** The cards of a board. */
export class KanbanCard {
  /** The card whose video cover plays. */
  private playing = '';

  constructor(private readonly board: KanbanBoard) {}

  addCard(columnId: string, title: string): void {
    const empty = { description: '', dueDate: null, labels: [], assignees: [], comments: [] };
    const card = { id: guidGenerator(), title, ...empty, createdAt: new Date().toISOString() };
    this.board.change(({ columns }) => columns.find(({ id }) => id === columnId)?.cards.push(card));
    // Drawn at once, because the new element is looked up right below to scroll its list to the
    // end. With an unknown list id no card is stored and nothing scrolls.
    this.board.drawNow();
    const list = this.elementOf(card.id)?.parentElement;
    list?.scrollTo({ top: list.scrollHeight });
  }

  updateCard(id: string, fields: Partial<Card>): void {
    const found = findCard(this.board.document, id);
    // The id comes last, so that fields with an id of their own cannot rename the card.
    if (found) this.board.change(() => Object.assign(found.card, fields, { id }));
  }

  deleteCard(id: string): void {
    this.board.change((board) => takeCardOut(board, id));
  }

  /**
   * An arrow function in a field, so that the drag handling can call it without its object.
   */
  readonly moveCard = (drop: Drop): void => this.board.change((board) => moveCard(board, drop));

  openCardModal(cardId: string): void {
    const order = cardOrder(this.board.document);
    const index = order.findIndex(({ card }) => card.id === cardId);
    const { card, column } = order[index] ?? {};
    // An unknown id gives index -1, which has no entry, so no dialog opens.
    if (!card || !column) return;
    const { collaborators, fullname } = this.board.host;
    this.board.post('opencardmodal', {
      ...{ ...neighbours(order, index), cardId, columnId: column.id, columnName: column.title ?? '' },
      ...{ card, collaborators, fullname, readonly: this.board.readonly },
    });
  }

  openAdjacentCard(cardId: string, dir: number): void {
    const ids = cardOrder(this.board.document).map(({ card }) => card.id);
    const next = adjacent(ids, cardId, dir);
    if (next) this.openCardModal(next);
  }

  renderCard(card: Card): TemplateResult {
    const { id, title, description } = card;
    const isFound = this.board.isFound(title, description);
    const isPlaying = id === this.playing;
    // Cards are changed in place, so the guard compares their JSON text: the object itself would
    // look the same after an edit. The search result stays outside the guard, since it only hides
    // the article and the face need not be built again.
    return html`<article class="kanban-card" data-id=${id} tabindex="0" aria-label=${title || 'Untitled'} ?hidden=${!isFound}
      @click=${this.click} @keydown=${this.press}>${guard([JSON.stringify(card), isPlaying], () => this.face(card, isPlaying))}</article>`;
  }

  private face(card: Card, isPlaying: boolean): TemplateResult {
    const { id, title, description, labels = [], assignees = [], comments = [] } = card;
    const { host } = this.board;
    const talk = html`<span class="kanban-talk" role="img" aria-label="Comments: ${comments.length}">${icon('message-circle')}${comments.length}</span>`;
    const people = html`<span class="qz-avatars">${assignees.map((each) => assigneeAvatar(each, host.collaborators))}</span>`;
    return html`${cover(host, card, { isPlaying, play: () => this.playVideoCover(id) })}
      ${labels.length > 0 ? html`<div class="kanban-labels">${labels.map(labelMark)}</div>` : nothing}
      <h3>${title || 'Untitled'}</h3>
      ${description ? html`<p>${unsafeHTML(autoLinkUrls(description))}</p>` : nothing}
      <footer>${dueTag(card.dueDate)}${priorityTag(card.priority)}${comments.length > 0 ? talk : nothing}${assignees.length > 0 ? people : nothing}</footer>`;
  }

  private playVideoCover(id: string): void {
    this.playing = id;
    this.board.redraw();
  }

  private readonly click = ({ target, currentTarget }: Event): void => {
    // The click that ends a drag opens nothing, and a link in the description keeps its own
    // effect.
    if (!wasDragged() && !(target as Element).closest('a')) this.openCardModal((currentTarget as HTMLElement).dataset.id ?? '');
  };

  private readonly press = (event: KeyboardEvent): void => {
    const id = (event.target as HTMLElement).dataset.id;
    const step = event.altKey ? steps[event.key] : undefined;
    // A key pressed on a part of the card without a data-id, such as a link, is left alone.
    if (!id || (!step && event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    if (step) this.stepCard(id, ...step);
    else this.openCardModal(id);
  };

  private stepCard(id: string, right: number, down: number): void {
    const { columns } = this.board.document;
    const found = findCard(this.board.document, id);
    const target = found && columns[columns.indexOf(found.column) + right];
    if (!target) return;
    const others = target.cards.map((card) => card.id).filter((other) => other !== id);
    // The ids passed are those that follow the new place. In a, b, c, d, moving b down leaves the
    // others a, c, d, and slice(2) gives d, so b lands between c and d. Without the bound of 0,
    // moving the first card up would slice from -1 and take the last id. Sideways the card keeps
    // its index.
    this.moveCard({ id, listId: target.id, before: others.slice(Math.max(0, found.column.cards.indexOf(found.card) + down)) });
    this.board.drawNow();
    this.elementOf(id)?.focus();
  }

  private elementOf(id: string): HTMLElement | null {
    // Escaped, since a quote in an id would end the attribute value early.
    return document.querySelector(`.kanban-card[data-id="${CSS.escape(id)}"]`);
  }
}
