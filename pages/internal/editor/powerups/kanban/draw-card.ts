/*
 * Draws one card of a kanban board and handles its pointer, click and keyboard input. `drawCard`
 * decides whether anything must be drawn again, and `cardElement` and `face` build the template.
 * Keys end in opening the card or in a `movecard` change on the board, which then redraws and gets
 * the focus back.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { announce } from '#common/widgets/announce.ts';
import { findCard, type KanbanCard } from '#contract/powerups/kanban.ts';
import { arrowWays } from '#stage/Nudge.ts';
import { dragItem } from '../base/dragging.ts';
import { projectFolders } from '../base/project.ts';
import { parseMarkdown } from '../markdown.ts';
import { itemFooter } from '../planning/item-footer.ts';
import { drawCover, labelMark } from '../planning/item-parts.ts';
import type { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/** Draws a card, and again only when something of it has changed: a board may have hundreds. */
export function drawCard(kanban: QZ_Kanban_ID, card: KanbanCard, list: string): unknown {
  const { id, title, description } = card;
  const state = { isPlaying: id === kanban.playingId, isHeld: id === kanban.heldId, isFound: kanban.search.isFound(title, description) };
  // The card is compared as text, so an equal copy causes no new drawing. Whatever else the
  // template shows must be in this list too, or the card would stay out of date on screen.
  return guard([JSON.stringify(card), list, ...Object.values(state)], () => cardElement(kanban, card, list, state));
}

function cardElement(
  kanban: QZ_Kanban_ID,
  card: KanbanCard,
  list: string,
  { isPlaying, isHeld, isFound }: Record<string, boolean>,
): TemplateResult {
  const { id, title } = card;
  const drag = (press: PointerEvent) => dragItem(kanban, press, kanban.cardDrag);
  // A click on a link in the description follows the link and doesn't open the card.
  const open = ({ target }: Event) => (target as Element).closest('a') || kanban.showCard(id);
  return html`<article class="kanban-card" data-id=${id} tabindex="0" aria-label=${title || 'Untitled'} aria-description=${list} ?data-held=${isHeld} ?hidden=${!isFound}
    @pointerdown=${drag} @click=${open} @keydown=${(event: KeyboardEvent) => press(kanban, event, id)}>${face(kanban, card, isPlaying)}</article>`;
}

function face(kanban: QZ_Kanban_ID, card: KanbanCard, isPlaying = false): TemplateResult {
  const { id, title, description, labels = [] } = card;
  return html`${drawCover(projectFolders(), card, { isPlaying, play: () => kanban.playVideoCover(id) })}
    ${labels.length > 0 ? html`<div class="kanban-labels">${labels.map(labelMark)}</div>` : nothing}
    <h3>${title || 'Untitled'}</h3>
    ${description ? html`<div class="item-text">${unsafeHTML(parseMarkdown(description))}</div>` : nothing}
    ${itemFooter(card)}`;
}

/** Alt with an arrow key moves a card to the list beside it, or up and down in its own. */
function press(kanban: QZ_Kanban_ID, event: KeyboardEvent, id: string): void {
  const step = event.altKey ? arrowWays[event.key] : undefined;
  // Keys pressed on something inside the card, such as a link, are left alone.
  if (event.target !== event.currentTarget || (!step && event.key !== 'Enter' && event.key !== ' ')) return;
  event.preventDefault();
  if (!step) void kanban.showCard(id);
  else if (moveBy(kanban, id, ...step)) kanban.elementOf(id)?.focus();
}

/** False when there is no such place. */
function moveBy(kanban: QZ_Kanban_ID, id: string, right: number, down: number): boolean {
  const { columns = [] } = kanban.document ?? {};
  const found = findCard({ columns }, id);
  // Beyond the first or last list the index finds nothing, and the move is refused.
  const target = found && columns[columns.indexOf(found.column) + right];
  if (!target) return false;
  const others = target.cards.map((card) => card.id).filter((other) => other !== id);
  // `before` holds the cards that will follow the moved one. With A, B, C, moving A down leaves B,
  // C and cuts at 1, so C follows and A is 2 of 3. Without `Math.max`, moving the top card up
  // would cut at -1 and send it towards the end.
  const before = others.slice(Math.max(0, found.column.cards.indexOf(found.card) + down));
  kanban.change('movecard', { id, listId: target.id, before });
  // Drawn at once because `press` looks the card up for the focus right after this returns.
  kanban.redrawNow();
  announce(`Moved to “${target.title || 'Untitled'}”, ${others.length - before.length + 1} of ${others.length + 1}`);
  return true;
}
