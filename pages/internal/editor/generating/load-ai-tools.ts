import type { EditorController } from '../canvas/EditorController.ts';
import type { AIToolsController } from './AIToolsController.ts';

/** The AI tools of this editor, whose code loads when it is first needed. */
export async function loadAITools(editor: EditorController): Promise<AIToolsController> {
  const { AIToolsController } = await import('./AIToolsController.ts');
  editor.aiToolsController ??= new AIToolsController(editor);
  return editor.aiToolsController;
}
