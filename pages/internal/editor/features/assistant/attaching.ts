/*
 * Offers the things a user can attach to a message: selected components, a screenshot, the style
 * in use, pictures and documents. Each attachment carries a function that yields its request
 * fields when the message goes out. Reference and style are worked out at the click and only
 * handed over later, while files are read or uploaded inside that function. The menu's entry for
 * including images attaches nothing and adds a token to the message instead.
 */
import { dataAddress } from '#common/media/data-file.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { alert } from '#common/widgets/questions.ts';
import { picturesToken } from '#contract/ai/pictures-token.ts';
import type { AIStart } from '#contract/ai/start.ts';
import { type Attachment, shortName } from '#subjects/assistant/Attachment.ts';
import { readDocument } from '#subjects/assistant/read-document.ts';
import { passingAddress, pictureTooLarge, uploadPromptPicture } from '#subjects/assistant/upload-prompt-picture.ts';
import { componentsIn, referenceOf, usedStyle } from '../../generating/about.ts';
import type { AssistantController } from './AssistantController.ts';

/** The entries of the menu that attaches things to a message in the wireframing editor. */
export function attachItems(assistant: AssistantController): MenuItem[] {
  return [
    {
      label: 'Refer existing wireframe',
      hint: 'Use selected components as reference',
      icon: 'layout',
      run: () => attachReference(assistant),
    },
    {
      label: 'Reference screenshot',
      hint: 'Upload a screenshot as reference',
      icon: 'photo',
      // Only the first picked file counts. Without one, undefined goes on to the type check in
      // attachScreenshot, which refuses it.
      run: async () => attachScreenshot(assistant, (await pickFiles({ accept: 'image/*' }))[0]),
    },
    { label: 'Current style', hint: 'Extract colors and fonts from page', icon: 'palette', run: () => attachStyle(assistant) },
    'line',
    {
      label: 'Include images in gen',
      hint: 'Preserve images during generation',
      icon: 'library-photo',
      run: () => assistant.view.append(picturesToken),
    },
  ];
}

/** Attaches the components as they are now: one may change or delete them before asking. */
function attachReference(assistant: AssistantController): void {
  const components = componentsIn(assistant.editor.selectedItems);
  const reference = referenceOf(components);
  if (!reference) {
    display_ActionIndicator('Select components to use them as reference.');
    return;
  }
  const name = components.length === 1 ? '1 component as reference' : `${components.length} components as reference`;
  assistant.attach({ icon: 'layout', name, fields: () => ({ reference }) });
}

function attachStyle(assistant: AssistantController): void {
  const { editor } = assistant;
  // Frames are left out of the selection here, so selecting nothing but frames counts as no
  // selection. The style then comes from the whole page, or from an empty list if no page is open.
  const selected = componentsIn(editor.selectedItems, { withFrames: false });
  const style = usedStyle(selected.length > 0 ? selected : (editor.page?.childComponents.data ?? []));
  assistant.attach({ icon: 'palette', name: 'Current style', fields: () => ({ style }) });
}

/**
 * The space at the end matters, as this goes right before what is written: “with a dark header”
 * becomes “Convert to wireframe with a dark header”. A second screenshot finds the text starting
 * this way and leaves it alone.
 */
const conversion = 'Convert to wireframe ';

export function attachScreenshot(assistant: AssistantController, file: File | undefined): void {
  // A missing file fails this test too, because the optional chain gives undefined. Size is looked
  // at only once the type is right, and either refusal leaves the message box untouched.
  if (!file?.type.startsWith('image/')) return void alert('Please select a valid image file.');
  const refusal = pictureTooLarge(file);
  if (refusal) return void alert(refusal);
  const { box } = assistant.view;
  // What one has written already says more of it.
  if (!box.text.startsWith(conversion)) box.text = conversion + box.text;
  assistant.attach({ icon: 'photo', name: 'Screenshot attached', wish: conversion, fields: pictureFields(assistant, file) });
}

/** Sends the picture when the message goes out. The user's own agent gets it without a detour. */
export function pictureFields(assistant: AssistantController, file: File): Attachment['fields'] {
  const { editor } = assistant;
  return async (_words, conversation) => {
    // Which way the picture goes is decided at sending, so a change of agent after attaching still
    // counts. Both ways fill the same field: here with the file's content as a data address, below
    // with the address that the upload gives.
    if (assistant._useLocalAgent()) return { attachedImageUrl: await conversation.step('Sending', file.name, () => readAttached(file)) };
    const { id = '', company = '' } = editor.projectObj ?? {};
    return { attachedImageUrl: (await uploadPromptPicture(file, id, company, conversation.signal)).imageUrl };
  };
}

async function readAttached(file: File): Promise<string> {
  try {
    return await dataAddress(file);
  } catch {
    const problem = 'Failed to read the attached file.';
    display_ActionIndicator(problem);
    // It must throw, or the message would go out without its picture. The user has been told by
    // now, and the name AbortError lets callers that check names treat this as a stop and not as a
    // second problem to report.
    throw new DOMException(problem, 'AbortError');
  }
}

/** Reads the document when the message goes out, and shows that. */
export const documentFields =
  (file: File): Attachment['fields'] =>
  async (userPrompt, conversation) => {
    // The question holds the user's words, an empty line and the document's text. The words alone
    // travel beside it as userPrompt, so the two can still be told apart.
    const text = await conversation.step('Reading', file.name, () => readDocument(file));
    return { question: `${userPrompt}\n\n${text}`, userPrompt };
  };

/** An attached picture that the service has already. */
export const sentPicture = (uid: string): Attachment => ({
  icon: 'photo',
  name: 'Picture attached',
  fields: () => ({ attachedImageUrl: passingAddress(uid) }),
});

/** A document that was read already. */
export const readText = ({ name, text }: NonNullable<AIStart['document']>): Attachment => ({
  icon: 'file-text',
  name: shortName(name),
  fields: (userPrompt) => ({ question: `${userPrompt}\n\n${text}`, userPrompt }),
});

export const nameOfFile = ({ name }: File): string => shortName(name);
