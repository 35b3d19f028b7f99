import { gunzipSync } from 'node:zlib';
import type { PackedChange } from '#contract/rooms/changes.ts';
import { largestMessage, type RoomMessage } from '#contract/rooms/room.ts';

/**
 * A message as it would have come whole. `admit` is told the size that it will have, and throws where it may not come: a few kilobytes can
 * hold the largest message. What cannot be unpacked stays, and has not the shape of an edit.
 */
export function unpacked(message: RoomMessage, admit: (size: number) => void): RoomMessage {
  const { packed, ...change } = Object('changeobj' in message && message.changeobj) as Partial<PackedChange>;
  if (message.cmd !== 'changesync' || change.type !== 'undoChange' || typeof packed !== 'string') return message;
  const bytes = Buffer.from(packed, 'base64');
  // Its last bytes tell its size, which holds: what turns out to be longer is not read to its end.
  const size = bytes.length > 4 ? bytes.readUInt32LE(bytes.length - 4) : 0;
  if (size === 0 || size > largestMessage) return message;
  admit(size);
  try {
    const components = gunzipSync(bytes, { maxOutputLength: size }).toString();
    return { ...message, changeobj: { ...change, components } } as RoomMessage;
  } catch {
    return message;
  }
}
