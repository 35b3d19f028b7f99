import { type Edit, type EditCommand, isTransientChange } from '../../contract/rooms/edits.ts';
import type { RoomMessage } from '../../contract/rooms/room.ts';
import type { Caller } from '../managers/Caller.ts';
import { Refusal } from '../Refusal.ts';
import type { RoomCommand } from './commands.ts';

/** Edits get their number; what shows for a moment only goes on to the others. */
const edit: RoomCommand = {
  role: 'Editor',
  take(rooms, socket, message) {
    const edit = message as Edit & RoomMessage;
    if (edit.cmd === 'changesync' && isTransientChange(edit.changeobj?.type)) {
      rooms.relay(socket, Object.assign(message, { seq: undefined }));
      return undefined;
    }
    checkWriter(socket.data.caller, edit.writer);
    if (!Number.isSafeInteger(edit.number) || !/^[\w-]{0,64}$/.test(edit.document)) throw new Refusal('This edit cannot be understood.');
    return rooms.edit(socket, edit);
  },
};

export const editCommands = {
  changesync: edit,
  bgsync: edit,
  addPage: edit,
  delPage: edit,
  renamePage: edit,
  masterPage: edit,
  navHide: edit,
  updatePageParent: edit,
  projectSection: edit,
} satisfies Partial<Record<EditCommand, RoomCommand>>;

/** A window signs its edits with the user's name and an id of its own. */
export function checkWriter({ user }: Caller, writer: unknown): void {
  if (!String(writer).startsWith(`${user.username}/`)) throw new Refusal('You can only write as yourself.');
}
