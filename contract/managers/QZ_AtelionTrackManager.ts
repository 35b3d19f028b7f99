import { z } from 'zod';
import { type Calls, call, company, spaceId, user } from '../shapes.ts';

/** Figures of workspaces. */
export const QZ_AtelionTrackManager = {
  /** How many entries the feed got from each of these moments until the next. */
  countActivity: call({ user }, { spaceId }, { company }, { starts: z.array(z.date()).max(366) }).answers<number[]>(),
};
export type QZ_AtelionTrackManager = Calls<typeof QZ_AtelionTrackManager>;
