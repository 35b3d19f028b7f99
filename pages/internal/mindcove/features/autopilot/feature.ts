import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

const controller = new Lazy('autopilotController', async () => (await import('./AutopilotController.ts')).AutopilotController);

/** The assistant works the controls of a board for the user. It loads when it is armed, or offers itself. */
export const autopilot: Feature<BoardController> = {
  controller,
  keys: { always: { 'Ctrl+/': () => qz_main.autopilotController?.openAtPointer() ?? false } },
};
