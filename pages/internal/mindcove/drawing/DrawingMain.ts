/*
 * Defines an editor once, when the module loads, from the board's own controller and window plus
 * the features that drawing uses. Each new DrawingMain hands that same definition to QZ_Main, so
 * it is constructed without arguments and holds no drawing logic itself.
 */
import { fonts } from '#editor/features/fonts/feature.ts';
import { packs } from '#editor/features/packs/feature.ts';
import { defineEditor } from '#editor/main/EditorSetup.ts';
import { QZ_Main } from '#editor/main/QZ_Main.ts';
import { BoardController } from '../canvas/BoardController.ts';
import { appearance } from '../features/appearance/feature.ts';
import { files } from '../features/files/feature.ts';
import { boardLibrary } from '../features/library/feature.ts';
import { tools } from '../features/tools/feature.ts';
import { BoardWindow } from '../window/BoardWindow.ts';

/** A whiteboard with only what drawing needs: nobody works in it. */
const drawer = defineEditor({
  Controller: BoardController,
  Window: BoardWindow,
  features: [tools, appearance, boardLibrary, packs, files, fonts],
});

export class DrawingMain extends QZ_Main {
  readonly IDEAMODE = true;

  constructor() {
    super(drawer);
  }
}
