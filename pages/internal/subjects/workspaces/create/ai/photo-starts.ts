/*
 * Asks for a photo in two steps, a dialog with tips and then the file picker, and puts the checked
 * file into the wish of a blank start. The two exported functions only choose the start, the kind
 * of check and the paragraphs, and startFromPhoto does the rest. No project is made here; the
 * caller gets a Start to go on with.
 */
import { html } from 'lit';
import { pickFiles } from '#common/utils/pick-files.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { blankBoard, blankWireframe, type Start } from '../starts.ts';
import { experienceConvertKinds, validateExperienceFile } from './convert-kinds.ts';

/** A wireframe from a photo of a sketch, or from a screenshot. Nothing when the user gives up. */
export const generateUIScreen = (): Promise<Start | undefined> =>
  startFromPhoto({ ...blankWireframe, wish: { words: 'Convert to wireframe' } }, 'image', [
    'Upload any note scribblings of UI or photos of Whiteboard sketches or real screenshots of interface. Our AI will convert it into editable wireframes.',
    'Do you want to proceed?',
    'Tips: Make sure the image quality is good, and must be UI related. Avoid multiple screens in single image.',
  ]);

export const generateWhiteboardScreen = (): Promise<Start | undefined> =>
  startFromPhoto({ ...blankBoard, wish: { words: experienceConvertKinds.whiteboard.prompt } }, 'whiteboard', [
    'Upload a real photo of your Whiteboard or Pinboard. Works great with sticky notes. Our AI will convert it into editable Mindcove.',
    'Do you want to proceed?',
    'Tips: Make sure the image quality is good.',
  ]);

async function startFromPhoto(start: Start, kind: 'image' | 'whiteboard', paragraphs: readonly string[]): Promise<Start | undefined> {
  const proceeds = await openDialog<boolean>({
    title: `${start.name} from a photo`,
    isQuestion: true,
    width: 440,
    body: () => html`<div class="create-tips">${paragraphs.map((text) => html`<p>${text}</p>`)}</div>`,
    // Cancel closes without a value, so the picker below is not opened.
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close(true)}>Choose a photo</button>`,
  });
  const [photo] = proceeds ? await pickFiles({ accept: 'image/*' }) : [];
  const file = photo && (await validateExperienceFile(kind, photo));
  // Giving up in the dialog, picking nothing and a refused file all end here as undefined.
  // Otherwise the start is copied, so the one passed in keeps its wish without a file.
  return file ? { ...start, wish: { words: start.wish?.words ?? '', file } } : undefined;
}
