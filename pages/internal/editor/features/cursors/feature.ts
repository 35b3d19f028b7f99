/*
 * Registers the cursors as an editor feature whose controller is imported on demand. The menu, the
 * command, the chip and incoming pointer changes lead to that one controller. Whatever reads
 * `qz_main.cursorController` directly copes with it being undefined, since the feature is
 * registered before the controller exists.
 */
import { nothing } from 'lit';
import type { Edit } from '#contract/rooms/edits.ts';
import type { RoomMessage } from '#contract/rooms/room.ts';
import { isPointing } from '#contract/rooms/transient.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('cursorController', async () => (await import('./CursorController.ts')).CursorController);

export type Pointing = Edit<'changesync'> & RoomMessage;

const receive = controller.run((cursors, message: Pointing, connection: string) => cursors.receive(message, connection));

/** Shows where the others point and what they type there, and leads to their viewport. Its code loads when somebody else is there. */
export const cursors: Feature = {
  controller,
  parts: { overCanvas: () => qz_main.cursorController?.chip() ?? nothing },
  menus: {
    collaboration() {
      // Before loading the value is undefined rather than false, so the label matches the default
      // of showing cursors.
      const label = qz_main.cursorController?.displayCursors === false ? 'Show Cursors' : 'Hide Cursors';
      return [{ label, icon: 'pointer', run: controller.run((cursors) => cursors.toggleCursors()) }];
    },
  },
  commands: [
    {
      label: 'Write beside your pointer',
      keys: ['Ctrl+/'],
      works: 'always',
      // Moving over the canvas in a shared room loads the controller, and with it this command
      // becomes available.
      isOffered: () => qz_main.cursorController !== undefined,
      run: () => qz_main.cursorController?.openChat() ?? false,
    },
  ],
  receivers: { changesync: (message: Pointing, connection) => isPointing(message.changeobj?.type) && receive(message, connection) },
  viewChanged: () => qz_main.cursorController?.followPage(),
  start({ canvas, lifetime }) {
    // Once the controller exists, `??` ends the work here, so later moves cost next to nothing.
    canvas.holder.addEventListener('pointermove', () => qz_main.cursorController ?? (qz_main.rtc?.isShared && controller.load()), {
      signal: lifetime,
    });
  },
};
