/*
 * Builds the popover in which markers are added or one is changed. Choices such as face and colour
 * live in `draft`, and `change` merges them and draws again, while the title and description stay
 * in their inputs until `textOf` reads them. Sending the form leads to `save` for a present marker
 * and otherwise to `add`, which waits for `map.addMarkers` and closes the popover only when no
 * failure comes back. The face picked last for a new marker is kept for the whole module, so it
 * outlasts a single form.
 */
import './marker-form.css';
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { allItems, takeList } from '#common/utils/pasted-items.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { checkBox, toolButton } from '#common/widgets/controls.ts';
import { pickEmoji } from '#common/widgets/emoji/pick-emoji.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { alert } from '#common/widgets/questions.ts';
import { type Marker, markerFace, markerName, plainFace } from '#contract/powerups/marker-map.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { opaqueColor } from '../../base/PowerUpToolbar.ts';
import { findMapPlaces } from '../service.ts';
import type { QZ_Maps_ID } from './QZ_Maps_ID.ts';

/**
 * The field for any other emoji stays empty while the chosen face is one of these, since its
 * button is marked as pressed already.
 */
const faces = ['📍', '⭐', '❤️', '🏠', '🏢', '🏨', '🍽️', '☕', '✈️', '🚉', '🚗', '⚓', '🏖️', '⛰️', '🏛️', '🎉'];

/** What was chosen last in this window. */
let lastFace = plainFace;

/** Adds a marker for a place, or changes one. */
export function openMarkerForm(map: QZ_Maps_ID, anchor: HTMLElement, marker?: Marker): void {
  // The panel and the toolbar call this without a check of their own.
  if (map.isReadonly) return;
  const element = popoverElement(marker ? 'Edit marker' : 'Add marker', 'marker-form');
  // For a new marker the face last added to this map goes before the one last picked in the
  // window. `||` is needed because `lastMarkerEmoji` starts as an empty string.
  const draft = {
    emoji: marker ? markerFace(marker) : map.lastMarkerEmoji || lastFace,
    color: marker?.color ?? '',
    applyToAll: false,
    isBusy: false,
    found: [] as string[],
  };
  const change = (fields: Partial<typeof draft>) => {
    Object.assign(draft, fields);
    draw();
  };
  const takeFace = (emoji: string) => {
    // Giving an old marker another face does not alter what is proposed for the next new one.
    if (!marker) lastFace = emoji;
    change({ emoji });
  };
  const typeFace = ({ currentTarget }: Event) => {
    const emoji = (currentTarget as HTMLInputElement).value.trim();
    // Emptying the field is ignored, so the earlier emoji stays chosen.
    if (emoji) takeFace(emoji);
  };
  const textOf = (name: string) => element.querySelector<HTMLInputElement>(`[name=${name}]`)?.value ?? '';

  const add = async (locations: readonly string[]) => {
    // The first problem stops the whole list before any lookup: with "Porto" and "X", neither is
    // added, because "X" is shorter than two characters.
    const problem = locations.map(problemOf).find(Boolean);
    if (problem) return alert(problem);
    // The disabled button does not hold back a pasted list, so a second run is refused here while
    // the first still waits.
    if (draft.isBusy) return;
    change({ isBusy: true });
    // All places share these fields. Spreading an empty string adds no keys, so without a chosen
    // colour the markers get no `color` at all.
    const failure = await map.addMarkers(
      locations,
      { description: textOf('description').trim(), emoji: draft.emoji, ...(draft.color && { color: draft.color }) },
      draft.applyToAll,
    );
    change({ isBusy: false });
    // After a failure the form stays open with its text, so the place can be corrected and sent
    // again.
    if (failure) await alert(failure);
    else closePopover(anchor);
  };
  const save = (old: Marker) => {
    // An emptied title counts as "Untitled", and is written unless the marker goes by that name
    // already.
    const [title, description] = [textOf('location').trim() || 'Untitled', textOf('description').trim()];
    // Only what was changed here: somebody else may have changed the rest meanwhile.
    const fields = {
      ...(title !== markerName(old) && { title }),
      ...(description !== (old.description ?? '') && { description }),
      ...(draft.color !== (old.color ?? '') && { color: draft.color }),
      ...(draft.emoji !== markerFace(old) && !draft.applyToAll && { emoji: draft.emoji }),
    };
    closePopover(anchor);
    // Both changes make one step. With a new description and the box ticked, the first carries
    // only the description and the second the emoji for all markers, which is why `fields` leaves
    // the emoji out in that case.
    QZ_ChangeManager.edit([map], () => {
      if (Object.keys(fields).length > 0) map.change('editmarker', { id: old.id, marker: fields });
      if (draft.applyToAll) map.change('editmarker', { id: old.id, marker: { emoji: draft.emoji }, applyToAll: true });
    });
  };
  const remove = ({ id }: Marker) => {
    // Closed first, because the anchor may be the button on the marker's card, and `delMarker`
    // takes that card away.
    closePopover(anchor);
    map.delMarker(id);
  };
  const send = (event: Event) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    if (marker) save(marker);
    else void add([textOf('location').trim()]);
  };
  /** A list adds a marker for each place. */
  const paste = (event: ClipboardEvent) => takeList(event, (items) => void add(allItems(items).map(({ text }) => text)));

  // Counts the inputs, so that only the answer to the latest one is shown. If "Por" is turn 1 and
  // "Port" turn 2, an answer to turn 1 that arrives last is dropped.
  let asked = 0;
  const suggest = async ({ currentTarget }: Event) => {
    const query = (currentTarget as HTMLInputElement).value.trim();
    const turn = ++asked;
    // The turn is counted before this line, so shortening the text or picking a suggestion also
    // outdates a lookup that is still running.
    if (query.length < 3 || draft.found.includes(query)) return;
    const places = await findMapPlaces(query).catch(() => []);
    // "Porto" within "Portugal" becomes "Porto, Portugal". `filter` avoids a stray comma when
    // there is nothing around.
    if (turn === asked) change({ found: places.map(({ name, around }) => [name, around].filter(Boolean).join(', ')) });
  };

  const pickColor = ({ currentTarget }: Event) => {
    // The fallback only gives the picker a colour to start from. `draft.color` stays empty until
    // the picker writes one.
    const property = { value: draft.color || '#3b82f6', write: (color: string) => change({ color }) };
    openColorPicker(currentTarget as HTMLElement, 'Colour', opaqueColor(property));
  };
  // lit renders into the same element each time and touches only bindings whose values changed.
  // The bound title and description stay the same, so what was typed survives the redraws that
  // `change` causes.
  const draw = () =>
    render(
      html`<form @submit=${send} @focusin=${restShortcuts} @focusout=${wakeShortcuts}>
        <label class="qz-label"
          >${marker ? 'Title' : 'Place'}<span class="qz-field"
            ><input
              name="location"
              autocomplete="off"
              list=${marker ? nothing : 'marker-places'}
              placeholder=${marker ? '' : 'Town, state or country'}
              value=${marker ? markerName(marker) : ''}
              ?autofocus=${!marker}
              @input=${marker ? nothing : suggest}
              @paste=${marker ? nothing : paste} /></span
        ></label>
        <datalist id="marker-places">${draft.found.map((place) => html`<option value=${place}></option>`)}</datalist>
        <label class="qz-label"
          >Description<textarea class="qz-field qz-scroll" name="description" rows="2" ?autofocus=${Boolean(marker)} .value=${marker?.description ?? ''}></textarea>
        </label>
        <div class="marker-faces" role="group" aria-label="Emoji">
          ${faces.map(
            (face) =>
              html`<button type="button" aria-label=${face} aria-pressed=${face === draft.emoji} @click=${() => takeFace(face)}>${face}</button>`,
          )}
        </div>
        <div class="qz-line">
          <output class="marker-face">${draft.emoji}</output>
          <span class="qz-field qz-grow"><input aria-label="Any other emoji" placeholder="Any other emoji" .value=${faces.includes(draft.emoji) ? '' : draft.emoji} @input=${typeFace} /></span>
          <button
            type="button"
            class="qz-tool editor-color-tool"
            aria-label="Colour"
            aria-haspopup="dialog"
            style="--color: ${draft.color || 'transparent'}"
            @click=${pickColor}
          >
            ${icon('circle')}<i></i>
          </button>
          ${toolButton('All emoji', 'mood-smile', ({ currentTarget }) => void pickEmoji(currentTarget as HTMLElement, takeFace))}
        </div>
        ${checkBox('Use this emoji for all markers', { value: draft.applyToAll, write: (applyToAll) => change({ applyToAll }) })}
        <footer class="qz-line">
          ${marker ? toolButton('Delete', 'trash', () => remove(marker)) : nothing}
          <button type="button" class="qz-btn is-plain" @click=${() => closePopover(anchor)}>Cancel</button>
          <button class="qz-btn is-main" ?disabled=${draft.isBusy}>${marker ? 'Save' : draft.isBusy ? 'Searching…' : 'Add'}</button>
        </footer>
      </form>`,
      element,
    );
  draw();
  openPopover(anchor, element, { outlastsQuestions: true });
}

/**
 * Accepts 2 to 99 characters. An empty answer means no problem, which `find(Boolean)` in `add`
 * passes over.
 */
function problemOf(location: string): string {
  if (!location) return 'Please enter a location name.';
  if (location.length < 2) return 'Location name must be at least 2 characters.';
  return location.length >= 100 ? 'Location name must be less than 100 characters.' : '';
}
