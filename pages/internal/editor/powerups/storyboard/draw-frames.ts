/*
 * Draws the default scene as a grid of frame cards, with a button for adding one unless the
 * storyboard is read-only. `drawFrames` puts the frames in order, `drawFrame` gathers all that a
 * card shows beyond the frame itself and decides whether it must be built again, and
 * `frameElement` builds it. What a card lets the user do goes back to the storyboard, as a call or
 * as a `moveframe` change.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type IconName, icon } from '#common/icons.ts';
import { findEntry, frameOrder, getDefaultScene, type PlacedFrame, type Storyboard } from '#contract/powerups/storyboard.ts';
import { dragItem } from '../base/dragging.ts';
import { projectFolders } from '../base/project.ts';
import { parseMarkdown } from '../markdown.ts';
import { hasCover } from '../planning/covers.ts';
import { itemFooter } from '../planning/item-footer.ts';
import { drawCover, labelMark } from '../planning/item-parts.ts';
import { pressCard } from './card-keys.ts';
import { type FieldTag, fieldMark, fieldTags } from './field-tags.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/** The frames of the default scene; those of others stay in the document. */
export function drawFrames(storyboard: QZ_StoryBoard_ID, board: Storyboard): TemplateResult {
  const scene = getDefaultScene(board);
  // Frames get their numbers in `frameOrder`, before the others are filtered out, so they are not
  // counted anew here. The scenes are compared by identity, so both calls must work on the same
  // board.
  const frames = frameOrder(board).filter((placed) => placed.scene === scene);
  const add = html`<button class="storyboard-add" @click=${() => storyboard.addFrame()}>${icon('plus', 'large')}Add frame</button>`;
  return html`<div class="storyboard-cards" data-id=${scene.id} data-size=${board.settings.frameSize ?? 'medium'}>
    ${repeat(
      frames,
      ({ frame }) => frame.id,
      (placed) => drawFrame(storyboard, board, placed),
    )}
    ${storyboard.isReadonly ? nothing : add}
  </div>`;
}

/** Drawn again only when something of it has changed: a storyboard may have hundreds. */
function drawFrame(storyboard: QZ_StoryBoard_ID, board: Storyboard, placed: PlacedFrame): unknown {
  const { frame, number } = placed;
  const { features, customFields } = board.settings.storyboardSettings;
  // Names are looked up here because they live in the settings: renaming a character leaves the
  // frame as it was, yet must redraw its card. Fields are hidden only by an explicit `false`; a
  // board without that setting shows them.
  const details: Details = {
    character: features.enableCharacters ? findEntry(board, 'characters', frame.characterId)?.name : undefined,
    place: features.enableScenes ? findEntry(board, 'customScenes', frame.customSceneId)?.name : undefined,
    fields: board.settings.showMetadata === false ? [] : fieldTags(customFields, frame),
  };
  // Whatever the card displays as text can be searched, including its number and the values of its
  // fields.
  const texts = [frame.title, frame.description, number, details.character, details.place, ...details.fields.map(({ text }) => text)];
  const state = {
    isPlaying: frame.id === storyboard.playingId,
    isHeld: frame.id === storyboard.heldId,
    isSelected: storyboard.selectedIds.includes(frame.id),
    isFound: storyboard.search.isFound(...texts),
  };
  // `guard` compares this list item by item with `===`. Frames and details go in as JSON, so a new
  // object with equal content does not cause a redraw. When one frame is selected, only its own
  // `isSelected` differs and only that card is built. Whatever `frameElement` comes to read from
  // its arguments has to be part of this list, or cards go stale.
  const known = [JSON.stringify(frame), number, JSON.stringify(details), ...Object.values(state)];
  return guard(known, () => frameElement(storyboard, placed, details, state));
}

/**
 * Holds resolved names instead of ids. `undefined` means that the feature is off or that nothing
 * was found, and the card then shows no mark.
 */
interface Details {
  readonly character: string | undefined;
  readonly place: string | undefined;
  readonly fields: readonly FieldTag[];
}

type State = Readonly<Record<'isPlaying' | 'isHeld' | 'isSelected' | 'isFound', boolean>>;

function frameElement(storyboard: QZ_StoryBoard_ID, { frame, number }: PlacedFrame, details: Details, state: State): TemplateResult {
  const { id, title = '', description, labels = [] } = frame;
  const { isHeld, isSelected, isFound, isPlaying } = state;
  const drag = (press: PointerEvent) => dragItem(storyboard, press, storyboard.cardDrag);
  // Links in the description keep their own behaviour. With Ctrl, Cmd or Shift a click adds the
  // frame to the selection or takes it out; a plain click opens it.
  const open = (event: MouseEvent) => {
    if ((event.target as Element).closest('a')) return;
    if (event.ctrlKey || event.metaKey || event.shiftKey) storyboard.toggleFrame(id);
    else void storyboard.openFrame(id);
  };
  // The keyboard's way to what clicking and dragging do; a move ends in the same change, with
  // `before` as its target.
  const press = (event: KeyboardEvent) =>
    pressCard(storyboard, event, {
      id,
      open: () => storyboard.openFrame(id),
      move: (before) => storyboard.change('moveframe', { id, before }),
    });
  const picture = drawCover(projectFolders(), frame, { isPlaying, play: () => storyboard.playCover(id) });
  // A missing or empty text leaves out the whole mark, so no icon stands alone.
  const mark = (name: IconName, text: string | undefined) => (text ? html`<span class="qz-tag">${icon(name)}${text}</span>` : nothing);
  // The label starts with the number, which tells untitled frames apart: `3: Untitled Frame`.
  // Frames that the search misses are hidden, not removed.
  return html`<article class="storyboard-card" data-id=${id} tabindex="0" aria-label="${number}: ${title || 'Untitled Frame'}"
    ?data-held=${isHeld} ?data-selected=${isSelected} ?hidden=${!isFound} @pointerdown=${drag} @click=${open} @keydown=${press}>
    <div class="storyboard-picture">${hasCover(frame) ? picture : icon('photo', 'large')}<b class="storyboard-number">${number}</b></div>
    ${labels.length > 0 ? html`<div class="storyboard-marks">${labels.map(labelMark)}</div>` : nothing}
    <h3>${title || 'Untitled Frame'}</h3>
    ${description ? html`<div class="item-text">${unsafeHTML(parseMarkdown(description))}</div>` : nothing}
    <div class="storyboard-marks">${mark('user', details.character)}${mark('map-pin', details.place)}${details.fields.map(fieldMark)}</div>
    ${itemFooter(frame)}
  </article>`;
}
