import type { RoomMessage } from '#contract/rooms/room.ts';
import { answerReceivers } from '../generating/asking.ts';
import { draggingReceivers } from './dragging.ts';
import { editReceivers } from './edits.ts';
import { lockReceivers } from './locks.ts';
import type { RoomController } from './RoomController.ts';
import { signalReceivers } from './signals.ts';

/** `name` is that of the sender's connection: `userOf(name)` is who has really sent the message. */
export type Receiver = (room: RoomController, message: never, name: string) => void;

/** The receivers of messages from the room, by their `cmd`. A feature has its own `receivers`. */
export const receivers: Record<string, Receiver | undefined> = {
  ...editReceivers,
  ...lockReceivers,
  ...draggingReceivers,
  ...answerReceivers,
  ...signalReceivers,
};

export type Received<Fields> = RoomMessage & Fields;
