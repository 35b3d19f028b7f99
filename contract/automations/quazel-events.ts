import type { QuazelEvent } from './catalogue.ts';

/** What can start an automation in Quazel itself. The service tells of it where it is recorded. */
export const quazelEvents = [
  { id: 'comment', label: 'Somebody comments on a board.', isAboutBoard: true },
  { id: 'resolved', label: 'A comment is resolved.', isAboutBoard: true },
  { id: 'board', label: 'Somebody makes a new board in a space.', isAboutBoard: true },
  { id: 'member', label: 'Somebody joins a space.', isAboutBoard: false },
  { id: 'meeting', label: 'A meeting on a board ends.', isAboutBoard: true },
] as const satisfies readonly QuazelEvent[];

export type QuazelEventName = (typeof quazelEvents)[number]['id'];
