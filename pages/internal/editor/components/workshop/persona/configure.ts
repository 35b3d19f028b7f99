/*
 * Lets the user edit a persona in a dialog whose fields write to a draft, so that the persona
 * itself stays untouched until Save. Each drawing lays the draft over the current persona through
 * shown, and each write changes the draft and asks for a redraw. Saving first uploads a picture
 * picked from this machine, then writes the changed values in one call to set, and notes the
 * resulting instructions as read. The model lists depend on an answer that may come after the
 * dialog has opened.
 */
import '#subjects/skills/skills.css';
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { mayGiveUp } from '#common/widgets/questions.ts';
import { personaAvatar } from '#subjects/personas/persona-avatar.ts';
import { chooseIconFile, uploadSkillIcon } from '#subjects/skills/skill-icon.ts';
import { getModelLabel, type ModelProperty, modelNames, offeredIn } from '../prompt-box/models.ts';
import { longestInstructions } from './instructions.ts';
import type { PersonaValues, QZ_AIConceptBuilder_ID } from './QZ_AIConceptBuilder_ID.ts';
import { instructionsOf, noteRead } from './read-instructions.ts';

/** What the user has changed, until it is saved. */
interface Draft {
  /**
   * Holds changed keys only. A key that is missing here falls back to the persona, and is not
   * written when the draft is saved.
   */
  values: PersonaValues;
  /** A picture of this machine, and its address for the preview. */
  file?: { readonly file: File; readonly address: string } | undefined;
}

/** Shows the settings of a persona. Saved, they are one undo step; what others have changed meanwhile stays. */
export async function configurePersona(persona: QZ_AIConceptBuilder_ID): Promise<void> {
  // Made once for each opening, outside body, because body runs again at every redraw.
  const offered = offeredIn();
  const draft: Draft = { values: {} };
  const save = async (dialog: Dialog<void>) => {
    // Asked at the moment of saving, since the dialog may have been open for long and the right to
    // edit may have gone meanwhile.
    if (!persona.canEdit) return display_ActionIndicator('This can no longer be changed here.');
    if (!shown(persona, draft).characterName.trim()) return display_ActionIndicator('Give it a name first');
    const { file } = draft;
    try {
      const project = persona.editor?.projectObj ?? null;
      // The upload comes before anything is written to the persona. If it fails, the persona is
      // unchanged and the dialog stays open with the draft, ready for another try.
      if (file) draft.values.profileImageUrl = await uploadSkillIcon(file.file, { project, iconMark: 'skillicon' }, 'concept-builder');
    } catch {
      return display_ActionIndicator('The picture could not be stored. Try again');
    }
    // Writes the changed keys alone, so a role that somebody else edited meanwhile survives when
    // only the name was changed here. A persona without a conceptBuilderId gets 'own'; an existing
    // one is kept.
    persona.set({ ...draft.values, ...(!persona.conceptBuilderId && { conceptBuilderId: 'own' }) });
    // Must follow set: the text is put together from the persona as it now stands, with the
    // changes of others in it.
    noteRead(instructionsOf(persona));
    dialog.close();
  };
  // A picked file counts by itself, as its address is not among the values until it has been
  // uploaded.
  const isChanged = () => Object.keys(draft.values).length > 0 || draft.file !== undefined;
  await openDialog<void>({
    mayLeave: () => mayGiveUp(isChanged()),
    loss: () => (isChanged() ? 'The settings of your persona are not saved.' : ''),
    save,
    title: persona.characterName || 'Your own Rozuduv Edidori',
    about: persona.cid,
    width: 560,
    body: (dialog) =>
      html`<div class="skills-form">${[identity(persona, draft, dialog), memory(persona, draft, dialog), models(persona, draft, dialog, offered(dialog))]}</div>`,
    footer: (dialog) => html`<span class="qz-grow"></span>
      <button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-large is-main" @click=${() => save(dialog)}>Save</button>`,
  });
  // The preview address holds on to the file in memory until it is revoked. This runs once the
  // dialog is closed, after a save as well as after a cancel.
  if (draft.file) URL.revokeObjectURL(draft.file.address);
}

/**
 * The draft is spread last and therefore wins, even with an empty string: a cleared role shows as
 * empty and not as the old one.
 */
const shown = (persona: QZ_AIConceptBuilder_ID, { values }: Draft) => {
  const { characterName, characterRole, characterBio, systemPrompt, profileImageUrl, titleIcon } = persona;
  const { memoryEnabled, sharedMemory, showModelSelect } = persona;
  const own = { characterName, characterRole, characterBio, systemPrompt, profileImageUrl, titleIcon };
  return { ...own, memoryEnabled, sharedMemory, showModelSelect, ...values };
};

/** A field that changes the draft alone. */
const fieldOf = <Name extends keyof ReturnType<typeof shown>>(
  persona: QZ_AIConceptBuilder_ID,
  draft: Draft,
  dialog: Dialog<void>,
  name: Name,
) => ({
  value: shown(persona, draft)[name],
  // Replaces values by a copy with one key more or changed. The redraw is needed because value was
  // read when the field was made.
  write: (value: ReturnType<typeof shown>[Name]) => {
    draft.values = { ...draft.values, [name]: value };
    dialog.redraw();
  },
});

function identity(persona: QZ_AIConceptBuilder_ID, draft: Draft, dialog: Dialog<void>): TemplateResult {
  // Takes over either kind of picture. A file leaves profileImageUrl empty until it is uploaded; a
  // library picture comes without a file, which also drops a file picked earlier. The old preview
  // address is revoked first, while the draft still knows it.
  const take = (profileImageUrl: string, file?: File) => {
    if (draft.file) URL.revokeObjectURL(draft.file.address);
    draft.file = file && { file, address: URL.createObjectURL(file) };
    draft.values = { ...draft.values, profileImageUrl };
    dialog.redraw();
  };
  const upload = async () => {
    const file = await chooseIconFile();
    if (file) take('', file);
  };
  const choose = async () => {
    // Without an editor, a controller or a picked image this ends in undefined, and the draft
    // stays as it was.
    const image = await (await persona.editor?.use('imageController'))?.pick('Choose a picture');
    if (image?.id) take(pictureAddress(image.id));
  };
  const face = shown(persona, draft);
  const field = <Name extends 'characterName' | 'characterRole' | 'characterBio' | 'systemPrompt'>(name: Name) =>
    fieldOf(persona, draft, dialog, name);
  return html`<div class="qz-line persona-face">
      ${personaAvatar({ ...face, profileImageUrl: draft.file?.address ?? face.profileImageUrl }, 56)}
      <button class="qz-btn" @click=${upload}>${icon('upload')}Upload a picture</button>
      <button class="qz-btn" @click=${choose}>${icon('photo')}From the library</button>
    </div>
    <div class="qz-line">
      ${textField('Name', field('characterName'), { maxLength: 80 })}
      ${textField('Role', field('characterRole'), { maxLength: 120, placeholder: 'Such as “Product manager”' })}
    </div>
    ${textArea('About', field('characterBio'), { rows: 2, maxLength: 500 })}
    ${textArea('Instructions', field('systemPrompt'), { rows: 6, maxLength: longestInstructions, placeholder: 'How it works and speaks, and what it minds' })}`;
}

function memory(persona: QZ_AIConceptBuilder_ID, draft: Draft, dialog: Dialog<void>): TemplateResult {
  return html`${switchBox('Remember what was said', fieldOf(persona, draft, dialog, 'memoryEnabled'))}
    ${switchBox('One memory for everybody on the board', fieldOf(persona, draft, dialog, 'sharedMemory'))}
    ${switchBox('Offer the choice of models in the chat', fieldOf(persona, draft, dialog, 'showModelSelect'))}`;
}

/** Only those of which there are any. */
function models(
  persona: QZ_AIConceptBuilder_ID,
  draft: Draft,
  dialog: Dialog<void>,
  offered: Readonly<Partial<Record<ModelProperty, readonly string[]>>>,
): TemplateResult {
  const lists = (Object.keys(modelNames) as ModelProperty[])
    .filter((name) => offered[name]?.length)
    .map((name) => {
      const options = { auto: getModelLabel(''), ...Object.fromEntries((offered[name] ?? []).map((model) => [model, model])) };
      // Uses ?? so that an empty string in the draft, which means auto, is not overruled by the
      // model stored in the persona.
      const chosen = draft.values[name] ?? persona[name];
      const write = (id: string) => {
        draft.values = { ...draft.values, [name]: id === 'auto' ? '' : id };
        dialog.redraw();
      };
      // A stored model that is no longer offered shows as auto, but remains stored until the user
      // picks something.
      return html`<div class="qz-label">${modelNames[name]}${dropDown<string>(modelNames[name], { value: chosen in options ? chosen : 'auto', write }, options)}</div>`;
    });
  return html`<div class="qz-line" ?hidden=${lists.length === 0}>${lists}</div>`;
}
