import { z } from 'zod';
import { count, flag, longText, text } from '../shapes.ts';

/** A user's id, or the record of a spin. */
const voter = z.union([text, z.object({ userId: text, userName: text, timestamp: z.number() })]);
export type Voter = z.output<typeof voter>;

/** Votes, each with the key that it stands under. */
const votes = z.array(z.tuple([text, voter]).readonly()).readonly();
export type Votes = z.output<typeof votes>;

/** The text of the options that its positions are meant for. The service refuses it when they are others by now. */
const among = longText.optional();

/**
 * What somebody has done to the JSON text of a board widget. It travels beside the whole text, and is done again in every window in
 * the service's order, so that none overwrites another. Whoever is named in `by` has done it: the service checks that.
 */
export const act = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('vote'),
    by: text,
    key: text,
    among,
    isWithdrawn: flag.optional(),
    spin: z.object({ userName: text, timestamp: z.number() }).optional(),
  }),
  z.object({ type: z.literal('propose'), by: text, name: text, id: text, text: z.string().max(2000), createdAt: z.number() }),
  /** Votes go, lists move to other keys or go with their option, and votes come back, in this order. */
  z.object({
    type: z.literal('recount'),
    removed: z.union([z.literal('all'), votes]).optional(),
    moved: z
      .array(z.tuple([text, text.nullable()]).readonly())
      .readonly()
      .optional(),
    restored: votes.optional(),
    among,
  }),
  /** Other options, after the recount that goes with them. */
  z.object({ type: z.literal('list'), text: longText, among }),
  /** Tasks have no ids: `from` is the one with that text, and nearest to that place. Without `from` one comes, without `to` it goes. */
  z.object({
    type: z.literal('task'),
    from: z.object({ index: count, item: longText }).optional(),
    to: z.object({ index: count.optional(), item: longText.optional(), checked: flag.optional() }).optional(),
  }),
]);

type AnyAct = z.output<typeof act>;
export type Act<Type extends AnyAct['type'] = AnyAct['type']> = Extract<AnyAct, { type: Type }>;

/** The properties that those who may not edit take part in. */
export const openProperties: readonly string[] = ['votesJson', 'spinsJson', 'handsJson', 'ideasJson', 'tableData'];
