import { z } from 'zod';
import { text } from '#contract/shapes.ts';
import type { RoomSocket } from '../rooms/Rooms.ts';
import type { Service } from '../Service.ts';
import { type Tables, userColumn } from '../store/Database.ts';

export const ratingTables: Tables = {
  ratings: `CREATE TABLE aiRatings (username ${userColumn}, projectId TEXT NOT NULL, cid TEXT NOT NULL, kind TEXT NOT NULL,
    surface TEXT NOT NULL, rating INTEGER NOT NULL, time INTEGER NOT NULL, PRIMARY KEY (username, projectId, cid)) WITHOUT ROWID;`,
  generations: `CREATE TABLE aiGenerations (username ${userColumn}, projectId TEXT NOT NULL, cid TEXT NOT NULL, kind TEXT NOT NULL,
    surface TEXT NOT NULL, mode TEXT NOT NULL, time INTEGER NOT NULL, PRIMARY KEY (username, projectId, cid)) WITHOUT ROWID;`,
};

export const feedback = z.object({ boardid: text, cid: text, comptype: text, surface: text, rating: z.literal([1, -1]) });

export const generation = feedback.omit({ rating: true }).extend({ mode: text });

/** What users think of that which the assistant has made for them. The last word on each thing counts. */
export class Ratings {
  constructor(private readonly service: Service) {}

  /** The project is the one whose room the window is in, whatever it names. */
  take({ data: { caller, projectId } }: RoomSocket, { cid, comptype, surface, rating }: z.output<typeof feedback>): void {
    caller.project(projectId, 'Editor');
    this.service.database.run(
      'INSERT OR REPLACE INTO aiRatings (username, projectId, cid, kind, surface, rating, time) VALUES (?, ?, ?, ?, ?, ?, ?)',
      caller.user.username,
      projectId,
      cid,
      comptype,
      surface,
      rating,
      Date.now(),
    );
  }

  /** Something was made, which nobody may ever rate. */
  note({ data: { caller, projectId } }: RoomSocket, { cid, comptype, surface, mode }: z.output<typeof generation>): void {
    caller.project(projectId, 'Editor');
    this.service.database.run(
      'INSERT OR REPLACE INTO aiGenerations (username, projectId, cid, kind, surface, mode, time) VALUES (?, ?, ?, ?, ?, ?, ?)',
      caller.user.username,
      projectId,
      cid,
      comptype,
      surface,
      mode,
      Date.now(),
    );
  }
}
