import type { MenuItem } from '#common/widgets/menu.ts';
import { loadKind } from '../../components/base/kinds.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('connectionController', async () => {
  // The first connector shows its panels too, however quickly it is drawn.
  const [{ ConnectionController }] = await Promise.all([import('./ConnectionController.ts'), loadKind('QZ_ConnectorPath')]);
  return ConnectionController;
});

const connect = (label: string, from?: Owner): MenuItem => ({
  label,
  icon: 'route',
  run: async () => (await controller.load())?.connectByPicking(from),
});

/** Connectors are drawn from shape to shape, and paths get labels. */
export const connectors: Feature = {
  controller,
  // A board has it among its shapes, and in its search.
  menus: {
    found: () => [connect('Connect two shapes')],
    page: () => (qz_main.IDEAMODE ? [] : [connect('Connect two shapes')]),
    selection({ selectedItems: [item, other] }) {
      return qz_main.IDEAMODE || !item || other || (!isGroup(item) && item.TRANSFORM) ? [] : [connect('Connect to another shape', item)];
    },
  },
  start(editor) {
    const options = { once: true, signal: editor.lifetime };
    if (editor.EDITOR) editor.canvas.holder.addEventListener('pointerover', () => void controller.load(), options);
  },
};
