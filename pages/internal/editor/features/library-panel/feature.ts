import { nothing } from 'lit';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy(
  'framePaletteController',
  async () => (await import('./QZ_FramePaletteController.ts')).QZ_FramePaletteController,
);

/** The library of what can go into a frame: beside it on a board, and otherwise in the place of the panel at the left. */
export const libraryPanel: Feature = {
  controller,
  parts: {
    leftSide: () => (qz_main.IDEAMODE ? nothing : qz_main.framePaletteController?.part()),
    foot: () => (qz_main.IDEAMODE ? qz_main.framePaletteController?.part() : nothing),
  },
  selectionChanged: () => qz_main.framePaletteController?.followSelection(),
  viewChanged: () => qz_main.framePaletteController?.followView(),
};
