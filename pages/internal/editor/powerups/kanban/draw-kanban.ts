/*
 * Turns a board's document into a lit template: the frame with theme colours, title and search,
 * then one section for each list, whose cards go to drawCard. Nothing is stored here. What is
 * selected, held, being written or read-only is read from the kanban element on each draw, and
 * user actions go back to it as named changes or method calls. The keys `list ${id}` and `card
 * ${id}` tie the buttons and menu entries that start writing to the fields that then appear.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { colorOr } from '#common/utils/colours.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { defaultKanbanAccent, firstFontColor, type KanbanBoard, type KanbanColumn, themeColors } from '#contract/powerups/kanban.ts';
import { nameField } from '../base/copied-items.ts';
import { dragItem } from '../base/dragging.ts';
import { drawCard } from './draw-card.ts';
import type { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/** A title and a search over the lists. */
export function drawKanban(kanban: QZ_Kanban_ID, { columns, settings }: KanbanBoard): TemplateResult {
  const { writing, isReadonly } = kanban;
  // Any value other than 'dark' counts as light, so the lookup in themeColors finds a set of
  // colours even for an unknown theme.
  const theme = kanban.kanbanTheme === 'dark' ? 'dark' : 'light';
  // Each theme colour becomes a custom property on the root. The board's own setting of the same
  // name is tried first, with the theme's colour as the fallback.
  const colors = Object.entries(themeColors[theme]).map(([name, color]) => `--${name}: ${colorOr(Reflect.get(settings, name), color)}`);
  const write = (boardTitle: string) => kanban.change('setboardtitle', { boardTitle });
  const title = { label: 'Board title', text: settings.boardTitle ?? '', write };
  const add = html`<button class="qz-tool" aria-label="Add list" title="Add list" @click=${() => kanban.addColumn()}>${icon('plus')}</button>`;
  // closest gives null when the click hit neither a list nor a button, and just then does ?? go on
  // to clear the selection.
  const deselect = ({ target }: Event) => (target as Element).closest('.kanban-list, button') ?? kanban.selectColumn('');
  return html`<div class="kanban ${kanban.isFitted ? 'is-fitted' : ''}" data-theme=${theme} style=${colors.join('; ')} @click=${deselect}>
    <header class="powerup-head">${writing.title('board', title, settings.boardTitle || 'Kanban board')}${kanban.search.field()}</header>
    <div class="kanban-scroll qz-scroll">
      <div class="kanban-lists">
        ${repeat(
          columns,
          ({ id }) => id,
          (column) => drawColumn(kanban, column),
        )}
      </div>
      ${isReadonly ? nothing : add}
    </div>
  </div>`;
}

function drawColumn(kanban: QZ_Kanban_ID, { id, title, color, fontColor, cards }: KanbanColumn): TemplateResult {
  const { writing, isReadonly } = kanban;
  // firstFontColor counts as no choice: such a list passes '' and so follows the board's
  // --listFontColor.
  const headColor = colorOr(fontColor === firstFontColor ? '' : fontColor, 'var(--listFontColor)');
  const name = nameField(id, 'List name', title ?? '', {
    name: (columnId, title) => kanban.change('setcolumntitle', { columnId, title }),
    add: () => kanban.change('addcolumn'),
    fill: (columnId, title) => kanban.change('addcard', { columnId, title }),
  });
  const more = html`<button class="qz-tool is-small" aria-label="More for ${title}" aria-haspopup="menu"
    @click=${({ currentTarget }: Event) => showMenu(kanban, currentTarget as HTMLElement, id)}>${icon('dots')}</button>`;
  // With repeats the field stays open after Enter, so several cards can be typed in a row.
  const newCard = { label: 'Card title', text: '', repeats: true, write: (title: string) => kanban.addCard(id, title) };
  const start = () => {
    kanban.presence.stay();
    // This must be the key that the footer asks writing.field for; while it yields a field, that
    // field replaces the add button.
    writing.start(`card ${id}`);
  };
  const add = html`<button class="kanban-add" @click=${start}>${icon('plus')}Add card</button>`;
  const drag = (press: PointerEvent) => dragItem(kanban, press, { change: 'movecolumn', items: '.kanban-list', lists: '.kanban-lists' });
  return html`<section class="kanban-list" data-id=${id} aria-label=${title || 'Untitled'} ?data-selected=${id === kanban.selectedColumnId}
    ?data-held=${id === kanban.heldId} style="--accent: ${colorOr(color, defaultKanbanAccent)}; --head: ${headColor}">
    <header @pointerdown=${drag} @click=${() => kanban.selectColumn(id)}>
      <i></i>${writing.title(`list ${id}`, name, title || 'Untitled')}<span class="kanban-count">${cards.length}</span>
      ${isReadonly ? nothing : more}
    </header>
    <div class="kanban-cards qz-scroll" data-id=${id}>
      ${repeat(
        cards,
        (card) => card.id,
        (card) => drawCard(kanban, card, title || 'Untitled'),
      )}
    </div>
    ${isReadonly ? nothing : html`<footer>${writing.field(`card ${id}`, newCard) ?? add}</footer>`}
  </section>`;
}

function showMenu(kanban: QZ_Kanban_ID, anchor: HTMLElement, id: string): void {
  // The order is read when the menu opens, not when the list was drawn, so the neighbours are
  // those of the current document.
  const ids = kanban.document?.columns.map((column) => column.id) ?? [];
  const at = ids.indexOf(id);
  // A move names the ids that are to follow the list. With a, b, c, moving a right (at 0) slices
  // from 2 and gives [c], so a lands between b and c; moving b right slices from 3, and the empty
  // rest means the end. For the first list at - 1 would make slice count from the end, which the
  // disabled entry prevents.
  const moveBefore = (index: number) => () => kanban.change('movecolumn', { id, before: ids.slice(index) });
  openMenu(anchor, [
    { label: 'Rename', run: () => kanban.writing.start(`list ${id}`) },
    { label: 'Move left', disabled: at === 0, run: moveBefore(at - 1) },
    { label: 'Move right', disabled: at === ids.length - 1, run: moveBefore(at + 2) },
    'line',
    { label: 'Delete list', danger: true, run: () => kanban.deleteColumn(id) },
  ]);
}
