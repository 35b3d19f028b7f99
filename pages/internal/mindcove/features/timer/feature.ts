/*
 * Hooks the countdown into the board: its menus, the layer over the canvas and the messages of
 * other members. The controller's module is imported only when something runs it, so menus and
 * drawing must cope with there being none yet.
 */
import { nothing } from 'lit';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { TimerSync } from '#contract/rooms/timer.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { usualTimes } from './usual-times.ts';

const controller = new Lazy('timerController', async () => (await import('./TimerController.ts')).TimerController);

const open = controller.run((timer) => timer.openTimer());
const item = { label: 'Timer', icon: 'alarm', run: open } as const;
const quick: MenuItem = {
  label: 'Quick timer',
  icon: 'clock',
  items: usualTimes.map((minutes) => ({ label: `${minutes} min`, run: controller.run((timer) => timer.quickStart(minutes)) })),
};

/** A countdown that every member on the board sees and can set, reviewers too. */
export const timer: Feature = {
  controller,
  parts: { overCanvas: () => qz_main.timerController?.element ?? nothing },
  menus: {
    collaboration: () => [item, quick],
    // A file of this machine has no menu of collaboration.
    project: () => (qz_main.FILEMODE ? [item, quick] : []),
    // Without a connection or a local file the entry is `false` instead of an item.
    found: () => [(qz_main.rtc || qz_main.FILEMODE) && item],
  },
  receivers: { timersync: controller.run((timer, message: TimerSync) => timer.receive(message)) },
  viewChanged: () => qz_main.timerController?.draw(),
  // Tells the service whether this window already shows a timer. A controller that isn't loaded
  // counts as showing none.
  joined: () => qz_main.rtc?.isNumbered && qz_main.rtc.send('timerstate', { isShown: qz_main.timerController?.widgetShow ?? false }),
};
