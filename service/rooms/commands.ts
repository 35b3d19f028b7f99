import type { Role } from '../../contract/records/ProjectRecord.ts';
import type { MessageReply, RoomMessage } from '../../contract/rooms/room.ts';
import { editCommands } from './edit-commands.ts';
import type { RoomSocket, Rooms } from './Rooms.ts';

export interface RoomCommand {
  /** What the sender may at least do in the project. */
  role: Role;
  /** The message names the session and the user that the service knows. */
  take(rooms: Rooms, socket: RoomSocket, message: RoomMessage): MessageReply | undefined;
}

/** Goes to the others in the room as it is. */
export const relayed = (role: Role): RoomCommand => ({
  role,
  take(rooms, socket, message) {
    rooms.relay(socket, message);
    return undefined;
  },
});

/** Everything that windows may send, by its `cmd`. A feature adds its commands in a file of its own. */
export const commands: Record<string, RoomCommand> = {
  ...editCommands,
  lockEditing: relayed('Editor'),
  unlockEditing: relayed('Editor'),
  savePage: relayed('Editor'),
};
