import { loadKind } from '../../components/base/kinds.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('connectionController', async () => {
  // The first connector shows its panels too, however quickly it is drawn.
  const [{ ConnectionController }] = await Promise.all([import('./ConnectionController.ts'), loadKind('QZ_ConnectorPath')]);
  return ConnectionController;
});

/** Connectors are drawn from shape to shape, and paths get labels. */
export const connectors: Feature = {
  controller,
  start(editor) {
    const options = { once: true, signal: editor.lifetime };
    if (editor.EDITOR) editor.canvas.holder.addEventListener('pointerover', () => void controller.load(), options);
  },
};
