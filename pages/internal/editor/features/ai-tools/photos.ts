import { dataAddress } from '#common/media/data-file.ts';
import { localAIConnected } from '#common/utils/ai.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { uploadPromptPicture } from '#subjects/assistant/upload-prompt-picture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { ToolState } from './AITool.ts';

export async function pickScreen(): Promise<File | undefined> {
  const [file] = await pickFiles({ accept: 'image/*' });
  if (!file || file.type.startsWith('image/')) return file;
  void alert('Please select a valid image file.');
  return undefined;
}

/** A photo of a real board takes some care. */
export async function pickPhoto(): Promise<File | undefined> {
  const question =
    'Upload a real photo of your Whiteboard or Pinboard. Works great with sticky notes. Our AI will convert it into editable Mindcove.';
  const detail = 'Do you want to proceed?\n\nTips: Make sure the image quality is good.';
  return (await confirm(question, { detail, action: 'Choose a photo' })) ? pickScreen() : undefined;
}

/** The service keeps it until the model has seen it. */
export async function sendPicture(_state: ToolState, { projectObj }: EditorController, file: unknown): Promise<object> {
  // The user's own agent gets it without a detour, and a local file has no other.
  if (localAIConnected()) return { imageurl: await dataAddress(file as File), prompt: '' };
  const { imageUrl } = await uploadPromptPicture(file as File, projectObj?.id ?? '', projectObj?.company ?? '');
  return { imageurl: imageUrl, prompt: '' };
}
