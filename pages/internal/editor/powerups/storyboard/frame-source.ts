/*
 * Ties the general dialog for an item to the frames of a storyboard. Changes go through
 * storyboard.change, by the name of the change and its data, while picking files, stepping and
 * drawing are left to the opened dialogs. For characters and scenes of the user one table of looks
 * drives both the tags, shown to those who may only read, and the buttons that choose an entry.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { type EntryList, findEntry, findFrame, type StoryboardFrame, storyboardEntries } from '#contract/powerups/storyboard.ts';
import { signedInMember } from '../base/project.ts';
import type { ItemSource } from '../planning/ItemDialog.ts';
import type { Talk } from '../planning/item-comments.ts';
import { drawFields } from './draw-fields.ts';
import type { OpenedDialogs } from './OpenedDialogs.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/** What the dialog on a frame shows and does. */
export const frameSource = (storyboard: QZ_StoryBoard_ID, dialogs: OpenedDialogs): ItemSource<StoryboardFrame> => ({
  powerUp: storyboard,
  noun: 'frame',
  actions: ['Members', 'Dates', 'Labels', 'Cover'],
  covers: ['image', 'video', 'audio'],
  prompts: { title: 'Frame Title', description: 'Add a more detailed description...', untitled: 'Untitled Frame' },
  find: (id) => storyboard.findItem(id),
  update(frameId, frame) {
    // Any title given ends the unnamed state, even an empty one, since only undefined means that
    // the title is not part of this update.
    if (frame.title !== undefined) dialogs.unnamedFrame = '';
    storyboard.change('updateframe', { frameId, frame });
  },
  // A getter, because the state changes after this object has been made; a plain value would stay
  // as it was at the start.
  get isUnnamed() {
    return dialogs.unnamedFrame !== '';
  },
  remove: (frameId) => storyboard.change('deleteframe', { frameId }),
  step: (id, dir) => dialogs.step(id, dir),
  pickCover: (id, type) => dialogs.pickFrameCover(type, id),
  removeCover: (frameId) => storyboard.change('removeframecover', { frameId }),
  talk: (id) => talkOf(storyboard, 'frames', id),
  marks: (frame) => marks(storyboard, frame),
  fields: (frame) => drawFields(storyboard, frame, (fieldId, kind) => void dialogs.pickFile(frame.id, fieldId, kind)),
  side: (frame) =>
    html`${chooser(storyboard, frame, 'characters', dialogs)}${chooser(storyboard, frame, 'customScenes', dialogs)}${dialogs.drawingButton('frame', frame.id)}`,
  panel: ({ id }) => dialogs.drawing.panel('frame', id),
});

/** Adds and deletes the comments of an entry. Only its author takes a comment back, whatever the button says. */
export const talkOf = (storyboard: QZ_StoryBoard_ID, list: EntryList | 'frames', id: string): Talk => ({
  add: (comment) => void storyboard.change('addcomment', { list, id, comment }),
  // The address of whoever is signed in goes along as "by", so that the change can be held against
  // the author of the comment.
  remove: ({ id: commentId = '' }) => void storyboard.change('deletecomment', { list, id, commentId, by: signedInMember().email }),
});

/**
 * For each list, "field" is the property of the frame that holds the chosen id, and "feature" the
 * setting that turns the list on. Both are used as keys below, so they must match the names in the
 * document.
 */
const entryLooks = {
  characters: { noun: 'Character', icon: 'user', none: 'user-off', field: 'characterId', feature: 'enableCharacters' },
  customScenes: { noun: 'Scene', icon: 'movie', none: 'photo-off', field: 'customSceneId', feature: 'enableScenes' },
} as const;

/** The number, and what the side bar would say to whoever may change it. */
function marks(storyboard: QZ_StoryBoard_ID, { id, aiGenerated, characterId, customSceneId }: StoryboardFrame): unknown {
  const { document: board } = storyboard;
  const number = board && findFrame(board, id)?.number;
  const named = { characters: characterId, customScenes: customSceneId };
  const entry = (list: EntryList) => {
    // Shown only when the feature is on and the board is read-only.
    const isShown = board?.settings.storyboardSettings.features[entryLooks[list].feature] && storyboard.isReadonly;
    // An id whose entry is not found gives no name, and then no tag is drawn.
    const name = isShown && findEntry(board, list, named[list])?.name;
    return name ? html`<span class="qz-tag">${icon(entryLooks[list].icon)}${name}</span>` : nothing;
  };
  const mark = html`<span class="qz-tag">${icon('sparkles')}Made with AI</span>`;
  return html`<div class="qz-line frame-marks"><b class="qz-tag">#${number}</b>${aiGenerated ? mark : nothing}${entry('characters')}${entry('customScenes')}</div>`;
}

/** Says who or what the frame shows. */
function chooser(storyboard: QZ_StoryBoard_ID, frame: StoryboardFrame, list: EntryList, dialogs: OpenedDialogs): unknown {
  const { document: board } = storyboard;
  const { noun, field, feature, ...looks } = entryLooks[list];
  // With the feature off there is no button, but an id chosen earlier stays on the frame
  // untouched.
  if (!board?.settings.storyboardSettings.features[feature]) return nothing;
  const chosen = frame[field] ?? '';
  // Returns the function to run later and does not change anything itself. The property is named
  // by the list, so a character sets characterId; an empty id takes the choice back.
  const choose = (id: string) => () => void storyboard.change('updateframe', { frameId: frame.id, frame: { [field]: id } });
  // The menu is put together at the click, so it lists the entries as they are then. It hangs on
  // currentTarget, the button, as the target could be the icon inside it.
  const open = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      { label: `No ${noun}`, icon: looks.none, checked: !chosen, run: choose('') },
      ...storyboardEntries(board, list).map(({ id, name }) => ({
        label: name || `Unnamed ${noun}`,
        icon: looks.icon,
        checked: id === chosen,
        run: choose(id),
      })),
      'line',
      { label: `Add ${noun}`, icon: 'circle-plus', run: () => dialogs.addEntry(list) },
    ]);
  // Without a choice, or with an entry that has no name, the button shows the noun.
  const name = findEntry(board, list, chosen)?.name || noun;
  return html`<button class="qz-btn" aria-label="${noun}: ${name}" aria-haspopup="menu" @click=${open}>${icon(looks.icon)}<span class="qz-clip">${name}</span></button>`;
}
