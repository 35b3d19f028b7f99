/*
 * Describes the layers panel to the editor and imports its controller on demand. While qz_main has
 * no such controller, changes of selection and view pass without effect.
 */
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('layersController', async () => (await import('./LayersController.ts')).LayersController);

/** The components and groups of the open page, topmost first. */
export const layersPanel: Feature = {
  controller,
  panel: {
    id: 'qzNavLayersBtn',
    title: 'Layers',
    icon: 'stack-2',
    tools: controller.draw((layers) => layers.panelTools()),
    content: controller.draw((layers) => layers.panelContent()),
  },
  selectionChanged: () => qz_main.layersController?.selectDefaultComp(),
  viewChanged: () => qz_main.layersController?.listLayers(),
};
