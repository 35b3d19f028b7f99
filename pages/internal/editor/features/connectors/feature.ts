import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('connectionController', async () => (await import('./ConnectionController.ts')).ConnectionController);

/** Connectors are drawn from shape to shape, and paths get labels. */
export const connectors: Feature = {
  controller,
  start(editor) {
    const options = { once: true, signal: editor.lifetime };
    if (editor.EDITOR) editor.canvas.holder.addEventListener('pointerover', () => void controller.load(), options);
  },
};
