import { z } from 'zod';
import { count, flag, longText, text } from '../shapes.ts';
import { question } from './assistant.ts';
import { thingNames } from './things.ts';

// A persona is a colleague made of AI, who is a component of a board. What was said with it is kept by the service, by the `cid` of that.

/** A component that the persona has made, and that is still there for it to change. */
const placement = z.looseObject({ componentId: text, componentType: text, componentLabel: text });

/** One thing of a proposal, as the user has set it. */
const chosen = z.object({ title: text, kind: z.enum(thingNames), withPictures: flag });
export type ChosenThing = z.output<typeof chosen>;

/** The ids under which a question and its answer are kept. */
const ids = z.tuple([text, text]);

/** A window of another version names neither the turn nor what is said in it. */
const turn = question.partial({ reqid: true, sessionid: true }).extend({
  cid: text,
  conceptBuilderId: text.optional(),
  /** Whether earlier turns count, and whether they are everybody's or those of the user alone. */
  memoryConfig: z.object({ memoryEnabled: flag.optional(), sharedMemory: flag.optional() }),
  recentPlacements: z.record(text, placement).optional(),
  /** What is still ticked of the last proposal. `confirms` has it made. */
  chosen: z.array(chosen).max(200).optional(),
  confirms: flag.optional(),
  ids: ids.optional(),
});
export type PersonaTurn = z.output<typeof turn> & { reqid: string; sessionid: string; ids: z.output<typeof ids> };

/** A component that an answer leads to. */
const placed = z.object({ cid: text, label: text, type: text });
export type PlacedComponent = z.output<typeof placed>;

/** What a window sends as `aiconceptbuilder`. */
export const personaCall = z.discriminatedUnion('calltype', [
  /** What was said last, or before a turn that the window has. */
  z.looseObject({ calltype: z.literal('history'), data: z.object({ cid: text, sharedMemory: flag, before: count.optional() }) }),
  z.looseObject({ calltype: z.literal('chat'), data: turn }),
  z.looseObject({ calltype: z.literal('cancelrequest'), data: z.object({ cid: text }) }),
  z.looseObject({ calltype: z.literal('resetmemory'), data: z.object({ cid: text, sharedMemory: flag }) }),
  /** What came of the answer to a question in the window that has carried it out. */
  z.looseObject({
    calltype: z.literal('placed'),
    data: z.object({ cid: text, sharedMemory: flag, id: text, content: longText, placed: z.array(placed).max(200) }),
  }),
  /** What a model of the user's own has answered. */
  z.looseObject({
    calltype: z.literal('formatlocal'),
    data: z.looseObject({
      reqid: text,
      cid: text,
      sharedMemory: flag,
      ids,
      question: longText,
      content: longText,
      isProblem: flag,
      placed: z.array(placed).max(200),
    }),
  }),
  /** What a model of the user's own has to know of a persona before it answers for it. */
  z.looseObject({
    calltype: z.literal('localmemory'),
    data: z.looseObject({
      reqid: text,
      cid: text,
      question: longText,
      sharedMemory: flag,
      memoryEnabled: flag,
      conceptBuilderId: text,
      recentPlacements: z.record(text, placement).nullish(),
    }),
  }),
]);
