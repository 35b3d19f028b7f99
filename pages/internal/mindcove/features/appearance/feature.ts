/*
 * Ties the background and grid settings of a board to the editor: menu entries open the dialog,
 * and the stored sections go to the same lazily imported controller.
 */
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('gridController', async () => (await import('./BoardGridController.ts')).BoardGridController);
const openDialog = controller.run((grids) => grids.openGridDialog());

/** The settings of the whole board: its title, colour and pattern, and what components snap to. */
export const appearance: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  menus: {
    // In FILEMODE the label leaves out the title, as the dialog has no field for it there.
    project: () => [{ label: qz_main.FILEMODE ? 'Background and snapping…' : 'Title and background…', icon: 'palette', run: openDialog }],
    page: () => [{ label: 'Change Background', run: openDialog }],
  },
  sections: {
    pagecommon: controller.run((grids, xml: string) => grids.takeCommon(xml)),
    grid: controller.run((grids, xml: string) => grids.takeGrid(xml)),
  },
};
