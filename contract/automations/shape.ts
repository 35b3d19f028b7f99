import { z } from 'zod';
import { flag, id, longText, text } from '../shapes.ts';
import { highestMonthlyCap, longest } from './limits.ts';

// What is saved of an automation, and how its parts go together. The service takes nothing else. What the menus lead to is tested against it.

const setting = z.union([longText, flag, z.array(longText)]);
const settings = z.record(text, setting);
const named = z.object({ id: text.min(1), name: text });
/** 0 is Monday. */
const weekday = z.int().min(0).max(6);

export const trigger = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('schedule'),
    every: z.enum(['hour', 'day', 'weekday', 'days', 'week', 'month']),
    /** A time like 09:00, in the zone of the automation. Only the minute counts for an hourly one. */
    time: z
      .string()
      .regex(/^([01]\d|2[0-3]):[0-5]\d$/)
      .optional(),
    /** The weekday of "week"; the first day where it is missing. */
    weekday: weekday.optional(),
    /** The day of "month"; the first where it is missing. */
    monthday: z.union([z.int().min(1).max(28), z.literal('last')]).optional(),
    /** The weekdays of "days". */
    days: z.array(weekday).max(7).optional(),
  }),
  z.object({
    kind: z.literal('app'),
    app: id,
    event: id,
    /** The event's settings, and what it needs of the thing that it watches. */
    config: settings.optional(),
    /** A channel, a database, a folder. */
    watch: named.nullish(),
    /** Runs the automation only when this column of the watched thing changes to the value. */
    only: z.object({ propertyId: text, propertyName: text, value: text }).optional(),
  }),
  z.object({ kind: z.literal('quazel'), event: id }),
  z.object({ kind: z.literal('manual') }),
]);

export const read = z.union([
  /** What the event of the app passes on. */
  z.object({ fromEvent: z.literal(true) }),
  z.object({
    /** One of the app's queries. */
    query: id,
    /** The words that it asks for. */
    text: text.optional(),
    /** The item that was picked for it; "current" is the current one. */
    value: named.extend({ fields: settings.optional() }).optional(),
    /** The item one level above. */
    parent: named.optional(),
    /** How many of the latest items. */
    count: z.int().positive().optional(),
  }),
]);

export const makingShape = z.object({
  /** An id of the type catalogue. */
  type: id,
  title: text,
  /** What the user tells the AI. */
  prompt: z.string().max(longest.prompt),
  /** What to read in the user's own words, where it was not picked. */
  source: z.string().max(longest.source),
  /** Only what is about this topic goes on the board. */
  filter: z.string().max(longest.filter),
  /** The service's wording for what is made, with its article. */
  noun: text.optional(),
  read: read.nullable(),
  readBy: z.enum(['list', 'ai']).optional(),
  /** The app's items are placed as they are. */
  build: z.literal('place').optional(),
  /** What goes into each part, or column: the path of a field, "=" and a fixed value, or "*" for what AI fills. */
  place: z
    .object({
      fields: z.record(text, text),
      /** The columns as they stand, where the fields do not say it. */
      order: z.array(text).optional(),
    })
    .optional(),
  /** The user's own agent makes it. */
  agent: z.literal('local').optional(),
  /** The model that was chosen for it. */
  modeltype: text.optional(),
  /** False when its owner wants no notifications. */
  notify: flag.optional(),
});

export const followUp = z.object({
  app: id,
  action: id,
  config: settings,
  /** What everybody can see is sent without the owner's tap. */
  auto: flag,
});

export const placeMode = z.enum(['new', 'board', 'item', 'eventboard', 'eventspace']);

const parts = z.object({
  id: id.nullable(),
  templateId: id.nullable(),
  name: z.string().max(longest.name),
  when: trigger,
  sourceApp: id.nullable(),
  make: makingShape,
  in: z.object({ mode: placeMode, spaceid: text, boardId: text, itemId: text, how: text }),
  then: followUp.nullable(),
  monthlyCap: z.int().min(1).max(highestMonthlyCap),
  timezone: text.refine(isTimeZone),
});

export const exampleAutomation: z.output<typeof parts> = {
  id: null,
  templateId: null,
  name: '',
  when: { kind: 'manual' },
  sourceApp: null,
  then: null,
  monthlyCap: 30,
  timezone: 'UTC',
  make: { type: 'checklist', title: '', prompt: 'My week', source: '', filter: '', read: null },
  in: { mode: 'new', spaceid: '', boardId: '', itemId: '', how: '' },
};

export const savedAutomation = parts
  .superRefine((automation, context) => {
    for (const [part, isRight] of Object.entries(agreement(automation))) if (!isRight) context.addIssue({ code: 'custom', path: [part] });
  })
  .meta({ examples: [exampleAutomation] });

/** Whether each part goes with the others. */
function agreement({ when, sourceApp, make, in: { mode, boardId, itemId } }: z.output<typeof parts>) {
  const { read, build, place, agent } = make;
  const isReadable = !read || (sourceApp !== null && ('query' in read || when.kind === 'app'));
  const isPlaceable = !build || (sourceApp !== null && place !== undefined && !agent);
  const isOnBoard = mode === 'board' || mode === 'item';
  return {
    when: when.kind !== 'schedule' || when.every !== 'days' || Boolean(when.days?.length),
    sourceApp: when.kind === 'quazel' ? sourceApp === null : when.kind !== 'app' || when.app === sourceApp,
    make: isReadable && isPlaceable,
    in: (!isOnBoard || boardId !== '') && (mode !== 'item' || itemId !== '') && (when.kind === 'quazel' || !mode.startsWith('event')),
  };
}

function isTimeZone(name: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }));
  } catch {
    return false;
  }
}
