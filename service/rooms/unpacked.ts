import { gunzipSync } from 'node:zlib';
import type { PackedChange } from '#contract/rooms/changes.ts';
import { largestMessage, type RoomMessage } from '#contract/rooms/room.ts';

/** A message as it would have come whole. What cannot be unpacked stays, and has not the shape of an edit. */
export function unpacked(message: RoomMessage): RoomMessage {
  const { packed, ...change } = Object('changeobj' in message && message.changeobj) as Partial<PackedChange>;
  if (message.cmd !== 'changesync' || change.type !== 'undoChange' || typeof packed !== 'string') return message;
  try {
    const components = gunzipSync(Buffer.from(packed, 'base64'), { maxOutputLength: largestMessage }).toString();
    return { ...message, changeobj: { ...change, components } } as RoomMessage;
  } catch {
    return message;
  }
}
