/*
 * Registers the grid with the editor. Panel, menu items and stored sections all go through one
 * `Lazy` controller, whose code is imported on demand.
 */
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('gridController', async () => (await import('./GridController.ts')).GridController);

/** The grid on the pages, snapping, and the colour of all pages. */
export const grid: Feature = {
  controller,
  isPublic: true,
  parts: { pagePanel: controller.draw((grids) => grids.panel()) },
  menus: {
    page: ({ isEditing }) => [isEditing && !qz_main.SUGGESTMODE && item],
    project: ({ isEditing }) => [isEditing && !qz_main.SUGGESTMODE && item],
  },
  sections: {
    pagecommon: controller.run((grids, xml: string) => grids.takeCommon(xml)),
    grid: controller.run((grids, xml: string) => grids.takeGrid(xml)),
  },
  // Uses only a controller that already exists, so a change of view does not load one.
  viewChanged: () => qz_main.gridController?.apply(),
};

const item = { label: 'Grid and snapping…', icon: 'grid-4x4', run: controller.run((grids) => grids.openGridDialog()) } as const;
