import { z } from 'zod';
import type { FeedbackRecord } from '../records/FeedbackRecord.ts';
import type { PinEntry } from '../records/PinEntry.ts';
import { type Calls, call, comment, company, count, flag, id, longText, projectId, user, words } from '../shapes.ts';

const place = z
  .string()
  .regex(/^-?[\d.]{1,20},-?[\d.]{1,20}$/)
  .meta({ examples: ['10,20'] })
  .nullish();

const stored = z.object({ id, projectid: projectId });
const written = stored.extend({
  message: comment,
  attached: z
    .string()
    .regex(/^\w{0,16}$/)
    .nullish(),
  arrow: place,
});
/** A comment as it is sent. The service adds the author and the time; only a visitor gives a name. */
const newFeedback = written.extend({ pageid: id, pos: place, reply: id.nullish(), creatorName: z.string().max(250).nullish() });
export type NewFeedback = z.output<typeof newFeedback>;

const filter = z.enum(['all', 'resolved', 'unresolved']);
export type FeedbackFilter = z.output<typeof filter>;

/** A list of a pin. */
const pinPlace = z.object({ pageid: id, cid: id, list: z.enum(['comments', 'reactions']) });
export type PinPlace = z.output<typeof pinPlace>;

const newPin = z.object({ pageid: id, cid: id, x: z.number(), y: z.number() });

/** The edit that takes something off its page, which may still be on its way. A copy names it: `window` is the part of its writer that names nobody. */
export const cutEdit = z.object({ document: id, window: id, number: count });
export type CutEdit = z.output<typeof cutEdit>;

const pinContent = z.object({
  id,
  message: words.optional(),
  duration: z.number().optional(),
});

/** The comments on the pages of a project. Lists have the newest thread first, each followed by its replies as they were written. */
export const QZ_FeedbackManager = {
  listByPage: call({ user }, { isPublic: flag }, { company }, { projectId }, { pageid: id }, { flag }).answers<FeedbackRecord[] | null>(),
  listAll: call(
    { user },
    { isPublic: flag },
    { company },
    { projectId },
    { flag },
    { start: count },
    { length: count },
    { filter },
  ).answers<FeedbackRecord[] | null>(),
  /** A suggestion brings the saved form of the page that it suggests. Posting the same id again changes nothing. */
  addFeedback: call({ user }, { feedback: newFeedback }, { design: longText.optional() }).answers(),
  /** Only its author may. */
  updateFeedback: call({ user }, { feedback: written }).answers(),
  /** The whole thread of the comment. */
  resolveFeedback: call({ user }, { feedback: stored.extend({ resolved: flag }) }).answers(),
  /** The author and administrators may; the first comment takes its thread along. */
  deleteFeedback: call({ user }, { feedback: stored }).answers(),
  getSuggestedDesign: call({ user }, { feedback: stored }).answers<string | null>(),

  /** Makes a comment or a reaction for a pin. Who may edit puts it there; for others, who name its place, the service does. */
  addPinEntry: call({ user }, { projectId }, { content: pinContent }, { place: pinPlace.optional() }).answers<PinEntry>(),
  /** Puts a pin with its first comment onto the board, for a user who may not edit that. */
  addPin: call({ user }, { projectId }, { content: pinContent }, { pin: newPin }).answers<PinEntry>(),
  /** Removes an entry of the user's own from a pin, for those who may not edit the board. */
  removePinEntry: call({ user }, { projectId }, { id }, { place: pinPlace }).answers(),
  /** Notes that the user has resolved or reopened a pin, and answers when, in milliseconds. The board changes as with `addPinEntry`. */
  resolvePin: call({ user }, { projectId }, { cid: id }, { resolved: flag }, { place: pinPlace.optional() }).answers<number>(),
  /**
   * Which of these pins stand on one of these pages now. What an edit `cut` from its page has gone from there, also when the service has yet to
   * hear of that.
   */
  findStandingPins: call(
    { user },
    { projectId },
    { pages: z.array(id).max(10_000) },
    { cids: z.array(id).max(10_000) },
    { cut: cutEdit.nullable() },
  ).answers<string[]>(),
  /** The ids of those that `addPinEntry` or `resolvePin` has not made as they are. */
  findForgedEntries: call({ user }, { projectId }, { entries: z.array(z.looseObject({ id: longText })) }).answers<string[]>(),
  /** The pin of a recording was deleted. */
  deleteBoardFeedback: call({ user }, { projectId }, { company }, { pageid: id }, { cid: id }).answers(),
};
export type QZ_FeedbackManager = Calls<typeof QZ_FeedbackManager>;
