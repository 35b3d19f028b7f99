/*
 * Sorts edits into two kinds: passing changes are relayed to the others without a number, while
 * the rest are checked and handed to `rooms.edit`. Locks and `savePage` are relayed too.
 */
import { z } from 'zod';
import { type Edit, isTransientChange } from '../../contract/rooms/edits.ts';
import type { RoomMessage } from '../../contract/rooms/room.ts';
import { command, type Manager, relayed } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';
import { checkWriter } from '../rooms/commands.ts';

/** Edits get their number; what shows for a moment only goes on to the others. */
const edit = command('Editor', z.object({}), (rooms, socket, message) => {
  const edit = message as Edit & RoomMessage;
  // Returns before the checks below, so a passing change needs neither a valid writer nor a
  // number.
  if (edit.cmd === 'changesync' && isTransientChange(edit.changeobj?.type)) {
    rooms.relay(socket, Object.assign(message, { seq: undefined }));
    return undefined;
  }
  checkWriter(socket.data.caller, edit.writer);
  // `document` may be empty or up to 64 letters, digits, underscores and hyphens.
  if (!Number.isSafeInteger(edit.number) || !/^[\w-]{0,64}$/.test(edit.document)) throw new Refusal('This edit cannot be understood.');
  return rooms.edit(socket, edit);
});

export default {
  commands: {
    changesync: edit,
    bgsync: edit,
    addPage: edit,
    delPage: edit,
    renamePage: edit,
    masterPage: edit,
    navHide: edit,
    updatePageParent: edit,
    projectSection: edit,
    lockEditing: relayed('Editor', z.object({})),
    unlockEditing: relayed('Editor', z.object({})),
    savePage: relayed('Editor', z.object({})),
  },
} satisfies Manager;
