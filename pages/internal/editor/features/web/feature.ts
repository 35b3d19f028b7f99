import { nothing } from 'lit';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const stopEditor = () => qz_main.byocController?.contentEditor.stopEditor();

/** Who looks at a page uses its players; who edits it moves them. */
const followView = (editor: EditorController) => editor.canvas.holder.classList.toggle('plays-embeds', editor.VIEWER || editor.PLAYMODE);

/** The editors of custom HTML blocks, and the players of embeds. */
export const web: Feature = {
  controller: new Lazy('byocController', async () => (await import('./BlockController.ts')).BlockController),
  isPublic: true,
  parts: { overCanvas: () => qz_main.byocController?.contentEditor.toolbar() ?? nothing },
  start: followView,
  viewChanged: followView,
  selectionChanged: stopEditor,
};
