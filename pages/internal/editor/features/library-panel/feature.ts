import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy(
  'framePaletteController',
  async () => (await import('./QZ_FramePaletteController.ts')).QZ_FramePaletteController,
);

/** What can go into a frame, beside it. */
export const libraryPanel: Feature = {
  controller,
  parts: { foot: () => qz_main.framePaletteController?.part() },
  selectionChanged: () => qz_main.framePaletteController?.followSelection(),
  viewChanged: () => qz_main.framePaletteController?.followView(),
};
