import { tellProblem } from '#common/problems.ts';
import { followModel } from '#common/utils/ai.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import { startTooltips } from '#common/widgets/tooltip.ts';
import { withOperations } from '#common/with-operations.ts';
import { RoomController } from '../room/RoomController.ts';
import type { ProjectStore } from '../store/ProjectStore.ts';
import { endPicture } from '../window/opening-picture.ts';
import { closingOperations } from './closing.ts';
import { MainState } from './MainState.ts';
import { miniModeOperations } from './mini-mode.ts';
import { protectionOperations } from './protection.ts';
import { editorWindowOperations } from './window.ts';

/** How long a window stays covered that lacks nothing but its project, in milliseconds. */
const longestMark = 4000;

/** The main object of an editor window. The boot sets its fields, then `onLoadInterface` starts the editor. */
export class QZ_Main extends withOperations(
  MainState,
  closingOperations,
  miniModeOperations,
  protectionOperations,
  editorWindowOperations,
) {
  async onLoadInterface(store: ProjectStore): Promise<void> {
    const editor = this.editorController;
    const prepared = Promise.all(editor.features.map(({ prepare }) => prepare?.(editor)));
    // A user who waits for a slow service can go to another board meanwhile.
    void prepared.then(() => setTimeout(endPicture, longestMark));
    new this.setup.Window(editor, document.body);
    startTooltips(editor.lifetime);
    this.guardPasting();
    this.startGuard();
    this.followNetwork();
    this.restoreMiniMode();
    this.editorController.setQuickSettings();
    addEventListener('resize', () => this.interfaceResize(), { signal: editor.lifetime });
    if (!this.FILEMODE && !this.RENDER && !this.PUBLIC) this.rtc = new RoomController(editor);
    this.rtc?.connect();
    if (this.rtc) void afterPaint().then(() => followModel(() => editor.redraw(), editor.lifetime));
    editor.canvas.holder.addEventListener('glimpse', () => void prepared.then(endPicture), { signal: editor.lifetime });
    try {
      await editor.openProject(store);
      this.rtc?.handleProjectLoaded();
      editor.start();
      requestIdleCallback(() => void import('#common/kept/offer.ts').then(({ offerKept }) => offerKept()), { timeout: 2000 });
      if (this.IMPORTTEMPLATE && editor.EDITOR) void editor.loadDBComponent(this.IMPORTTEMPLATE).catch(tellProblem);
    } catch (error) {
      editor.loadingProblem = error as Error;
      editor.redraw();
    }
    // The next frame draws the whole window.
    void prepared.then(() => {
      endPicture();
      document.documentElement.classList.add('is-painted');
    });
  }
}
