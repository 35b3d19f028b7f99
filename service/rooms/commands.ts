import type { z } from 'zod';
import type { Role } from '#contract/records/ProjectRecord.ts';
import type { EditorPermission } from '#contract/records/SharingRecord.ts';
import type { MessageReply, RoomMessage } from '#contract/rooms/room.ts';
import type { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';
import type { RoomSocket, Rooms } from './Rooms.ts';

export interface RoomCommand<Fields = unknown> {
  /** What the sender may at least do in the project. */
  role: Role;
  needs?: EditorPermission;
  /** Fields that it does not name travel on: another version may know them. */
  shape: z.ZodType<Fields>;
  /** The message names the session and the user that the service knows. */
  take(rooms: Rooms, socket: RoomSocket, message: Fields & RoomMessage): MessageReply | undefined;
  /** Tells a window why no answer will come, if the answer has another form than the message. */
  refuse?(socket: RoomSocket, given: RoomMessage, reason: string): void;
}

export const command = <Fields>(role: Role, shape: z.ZodType<Fields>, take: RoomCommand<Fields>['take']): RoomCommand => ({
  role,
  shape,
  take,
});

/** A command of a room that goes to the others as it is. */
export const relayed = (role: Role, shape: z.ZodType): RoomCommand =>
  command(role, shape, (rooms, socket, message) => void rooms.relay(socket, message));

/** A window signs its edits with the user's name and an id of its own. */
export function checkWriter(caller: Caller, writer: unknown): void {
  const [, name = ''] = /^(.*)\/[\w-]{1,64}$/.exec(typeof writer === 'string' ? writer : '') ?? [];
  if (!caller.isCalled(name)) throw new Refusal('You can only write as yourself.');
}
