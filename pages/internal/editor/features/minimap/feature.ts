import { until } from 'lit/directives/until.js';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('minimapController', async () => (await import('./MinimapController.ts')).MinimapController);
const plot = controller.run((minimap) => minimap.plotMap());

/** A small picture of the open page in the zoom menu. */
export const minimap: Feature = { controller, isPublic: true, parts: { zoomMenu: () => until(plot()) } };
