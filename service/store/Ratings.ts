import { z } from 'zod';
import { text } from '#contract/shapes.ts';
import type { RoomSocket } from '../rooms/Rooms.ts';
import type { Service } from '../Service.ts';
import { type Tables, userColumn } from './Database.ts';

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

  take(socket: RoomSocket, rated: z.output<typeof feedback>): void {
    this.store(socket, 'aiRatings', 'rating', rated.rating, rated);
  }

  /** Something was made, which nobody may ever rate. */
  note(socket: RoomSocket, made: z.output<typeof generation>): void {
    this.store(socket, 'aiGenerations', 'mode', made.mode, made);
  }

  /** The project is the one whose room the window is in, whatever it names. */
  private store(
    { data: { caller, projectId } }: RoomSocket,
    table: 'aiRatings' | 'aiGenerations',
    column: 'rating' | 'mode',
    value: string | number,
    { cid, comptype, surface }: Pick<z.output<typeof feedback>, 'cid' | 'comptype' | 'surface'>,
  ): void {
    caller.project(projectId, 'Editor');
    this.service.database.run(
      `INSERT OR REPLACE INTO ${table} (username, projectId, cid, kind, surface, ${column}, time) VALUES (?, ?, ?, ?, ?, ?, ?)`,
      ...[caller.user.username, projectId, cid, comptype, surface, value, Date.now()],
    );
  }
}
