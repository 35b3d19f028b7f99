import { nothing } from 'lit';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const stopEditor = () => qz_main.byocController?.contentEditor.stopEditor();

/** Lets viewers use the players on a page; an editor moves them instead. */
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
