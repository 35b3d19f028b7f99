/*
 * Turns what the user typed into a message for the assistant, or into a dialog of example prompts.
 */
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

export const promptHint = 'Quick Gen wireframes, diagrams, images';
export const helpHint = "Type only 'help' for prompt examples";

const examples = `- Generate wireframe for landing page
- Generate wireframe for mobile contact listing with images
- Generate flowchart for form submission
- Generate AWS architecture for web app
- Generate image of software office`;

/** Hands a wish to the assistant. Answers false when there is none yet, and shows examples. */
export async function generateQuickLaunchAI(editor: EditorController, words: string): Promise<boolean> {
  const prompt = words.trim();
  // Only the whole text counts: " HELP " shows the examples, while "help me draw" is sent as a
  // prompt.
  if (!prompt || prompt.toLowerCase() === 'help') {
    // Not awaited, so the caller has its answer while the dialog is still open.
    void alert('Example Prompts:', { detail: examples });
    return false;
  }
  (await editor.use('hvoController'))?.openAndSendMessage(`Generate new: ${prompt}`);
  return true;
}
