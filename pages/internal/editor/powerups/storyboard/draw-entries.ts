/*
 * Draws one list of entries, characters or scenes, as cards, with a button for adding another
 * unless the storyboard is read-only. A click or key on a card opens its dialog, the empty picture
 * opens the picker, and dragging and the keyboard both end in the same `moveentry` change. Nothing
 * is kept here: each drawing takes the entries, the search and the held card from its arguments.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { type EntryList, entryNouns, type Storyboard, type StoryboardEntry, storyboardEntries } from '#contract/powerups/storyboard.ts';
import { dragItem } from '../base/dragging.ts';
import { parseMarkdown } from '../markdown.ts';
import { itemFooter } from '../planning/item-footer.ts';
import { pressCard } from './card-keys.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/** The characters, or the scenes that the user has named. */
export function drawEntries(storyboard: QZ_StoryBoard_ID, board: Storyboard, list: EntryList): TemplateResult {
  const add = html`<button class="storyboard-add" @click=${() => storyboard.addEntry(list)}>${icon('plus', 'large')}Add ${entryNouns[list]}</button>`;
  // The id as key ties a card's element to its entry, so a reorder moves elements instead of
  // filling them with another entry's content.
  return html`<div class="storyboard-cards" data-id=${list}>
    ${repeat(
      storyboardEntries(board, list),
      ({ id }) => id,
      (entry) => drawEntry(storyboard, list, entry),
    )}
    ${storyboard.isReadonly ? nothing : add}
  </div>`;
}

function drawEntry(storyboard: QZ_StoryBoard_ID, list: EntryList, entry: StoryboardEntry): TemplateResult {
  const { id, name, description, image, comments } = entry;
  const { isReadonly, dialogs } = storyboard;
  const open = () => void dialogs.showEntry(list, id);
  // A description may contain links. A click on one is left to the browser and does not open the
  // dialog as well.
  const click = ({ target }: Event) => (target as Element).closest('a') || open();
  const pick = (event: Event) => {
    // The button lies inside the card, whose own click handler would otherwise open the entry's
    // dialog too.
    event.stopPropagation();
    void dialogs.pickEntryPicture(list, id);
  };
  const drag = (press: PointerEvent) =>
    dragItem(storyboard, press, { change: 'moveentry', items: '.storyboard-card', lists: '.storyboard-cards' });
  const press = (event: KeyboardEvent) =>
    pressCard(storyboard, event, { id, open, move: (before) => storyboard.change('moveentry', { id, listId: list, before }) });
  const sign = icon(list === 'characters' ? 'user' : 'photo', 'large');
  // Readers get the bare icon, since a button would offer a choice that they cannot make.
  const placeholder = isReadonly
    ? sign
    : html`<button class="storyboard-pick" aria-label="Choose a picture for ${name}" @click=${pick}>${sign}</button>`;
  // A card that the search does not find is hidden but stays in the list. An entry without a name
  // is announced and titled alike, for example `Unnamed Scene`.
  return html`<article class="storyboard-card" data-id=${id} tabindex="0" aria-label=${name || nounOf(list)} ?data-held=${id === storyboard.heldId}
    ?hidden=${!storyboard.search.isFound(name, description)} @pointerdown=${drag} @click=${click} @keydown=${press}>
    <div class="storyboard-picture">${image ? html`<img src=${shownAddress(image)} alt="" draggable="false" />` : placeholder}</div>
    <h3>${name || nounOf(list)}</h3>
    ${description ? html`<div class="item-text">${unsafeHTML(parseMarkdown(description))}</div>` : nothing}
    ${itemFooter({ id, comments })}
  </article>`;
}

const nounOf = (list: EntryList) => `Unnamed ${list === 'characters' ? 'Character' : 'Scene'}`;
