import { nothing } from 'lit';
import type { TimerSync } from '#contract/rooms/timer.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('timerController', async () => (await import('./TimerController.ts')).TimerController);

const open = controller.run((timer) => timer.openTimer());
const item = { label: 'Timer', icon: 'alarm', run: open } as const;

/** A countdown that everybody on the board sees. */
export const timer: Feature = {
  controller,
  parts: { overCanvas: () => qz_main.timerController?.element ?? nothing },
  menus: {
    collaboration: ({ EDITOR }) => [EDITOR && item],
    // A file of this machine has no menu of collaboration.
    project: ({ EDITOR }) => [EDITOR && qz_main.FILEMODE && item],
    found: ({ EDITOR }) => [EDITOR && item],
  },
  receivers: { timersync: controller.run((timer, message: TimerSync) => timer.receive(message)) },
  viewChanged: () => qz_main.timerController?.draw(),
  joined: () => qz_main.rtc?.isNumbered && qz_main.rtc.send('timerstate', { isShown: qz_main.timerController?.widgetShow ?? false }),
};
