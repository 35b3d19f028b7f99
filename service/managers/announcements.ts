/*
 * Builds the room commands that pass a window's message on to other windows, without storing
 * anything: two tables of shapes become plain relays for their role, while the artifact signal has
 * a handler of its own, as it may name a single receiver.
 */
import type { z } from 'zod';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { artifactSignal, editorAnnouncements, reviewerAnnouncements } from '#contract/rooms/announcements.ts';
import { command, type Manager, relayed } from '../base/manager.ts';

const relayAll = (role: Role, shapes: Record<string, z.ZodType>) =>
  Object.fromEntries(Object.entries(shapes).map(([cmd, shape]) => [cmd, relayed(role, shape)]));

/** What windows tell each other about things that are stored elsewhere, or not at all. */
export default {
  commands: {
    ...relayAll('Reviewer', reviewerAnnouncements),
    ...relayAll('Editor', editorAnnouncements),
    artifactsignal: command('Reviewer', artifactSignal, (rooms, socket, message) => {
      // Set after the spread, so a `senderCanEdit` in the message itself is overwritten by the
      // role the socket really has.
      const signal = { ...message, senderCanEdit: socket.data.right.role !== 'Reviewer' };
      rooms.relay(socket, signal, message.to === '*' ? undefined : message.to);
      return undefined;
    }),
  },
} satisfies Manager;
