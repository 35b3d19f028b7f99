/*
 * Connects the playing of a prototype to the editor: a mode with its button, Ctrl+p and Escape, a
 * bar over the canvas and the clicks of viewers. The controller comes by a dynamic import, so what
 * reads qz_main.previewController here has to cope with its absence.
 */
import { nothing } from 'lit';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('previewController', async () => (await import('./PreviewController.ts')).PreviewController);
const follow = controller.run((preview) => preview.toggleLinks());

/** The prototype, as viewers get it and as editors try it out. */
export const preview: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  mode: {
    id: 'qzPreviewBtn',
    title: 'Play',
    icon: 'player-play',
    isOffered: (editor) => editor.EDITOR,
    isOn: (editor) => editor.PLAYMODE,
    enter: (editor) => editor.showPreview(),
    leave: (editor) => editor.showEditor(),
  },
  parts: { overCanvas: () => qz_main.previewController?.bar() ?? nothing },
  commands: [{ label: 'Play', keys: ['Ctrl+p'], isOffered: ({ EDITOR }) => EDITOR, run: (editor) => editor.showPreview() }],
  keys: { viewing: { Escape: (editor) => editor.PLAYMODE && editor.showEditor() } },
  // Outside viewing, this waits until the controller exists.
  viewChanged: (editor) => (editor.isViewing || qz_main.previewController) && follow(),
  viewerClick: controller.run((preview, component, event) => preview.click(event, component)),
};
