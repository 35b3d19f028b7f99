import { z } from 'zod';
import { day, name } from '#contract/ai/limits.ts';

// The planning boards as a model writes them. Ids, and moments in time, are given to them afterwards. What an answer leaves out is not there.

const colour = z
  .string()
  .regex(/^#[0-9A-Fa-f]{6}$/)
  .describe('"#e5484d"');
const people = z.array(name).describe('names');

export const priorities = ['urgent', 'high', 'medium', 'low'] as const;

const item = {
  title: name,
  /** Markdown. */
  description: z.string(),
  priority: z.enum(priorities),
  people,
  labels: z.array(z.object({ text: z.string(), colour })),
};

const card = z
  .object({ ...item, due: day })
  .partial()
  .required({ title: true });

export const kanban = z.object({
  title: z.string(),
  columns: z.array(z.object({ title: name, colour: colour.optional(), cards: z.array(card) })).min(1),
  look: z.object({ background: colour, text: colour, lists: colour, listText: colour }).partial().optional(),
});

const task = z
  .object({ ...item, start: day, end: day, progress: z.number().min(0).max(100).describe('in per cent') })
  .partial()
  .required({ title: true, start: true, end: true });

export const gantt = z.object({
  title: z.string(),
  groups: z.array(z.object({ title: name, colour: colour.optional(), tasks: z.array(task) })).min(1),
  look: z
    .object({ scale: z.enum(['day', 'week', 'month']), theme: z.enum(['light', 'dark']) })
    .partial()
    .optional(),
});

/** When an event begins and ends; without a time it goes on for whole days. */
const span = /^([0-9]{4}-[0-9]{2}-[0-9]{2})( ([0-9]{2}:[0-9]{2}))?( to (([0-9]{4}-[0-9]{2}-[0-9]{2}) ?)?([0-9]{2}:[0-9]{2})?)?$/;

export interface EventSpan {
  readonly day: string;
  /** None for whole days. */
  readonly time: string | undefined;
  readonly lastDay: string;
  readonly endTime: string | undefined;
}

/** Reads when an event begins and ends. Undefined for a text that names no time, or one that ends before it begins. */
export function readSpan(text: string): EventSpan | undefined {
  const [, day = '', , time, , , lastDay = day, endTime] = span.exec(text) ?? [];
  const isMoment = (day: string, time = '00:00') => !Number.isNaN(Date.parse(`${day}T${time}`));
  const isOrdered = `${lastDay} ${endTime ?? '24:00'}` > `${day} ${time ?? ''}`;
  const isWhole = (time === undefined) === (endTime === undefined) || (time !== undefined && lastDay === day);
  return isMoment(day, time) && isMoment(lastDay, endTime) && isOrdered && isWhole ? { day, time, lastDay, endTime } : undefined;
}

export const spanInWords =
  '"2027-03-14 09:30 to 11:00", "2027-03-14 20:00 to 2027-03-15 02:00", or of whole days "2027-03-14 to 2027-03-16"';

/** The most times that an event may be repeated. */
const mostTimes = 1000;

const event = z
  .object({
    title: name,
    when: z
      .string()
      .regex(span)
      .refine((text) => readSpan(text), `Say when it is like ${spanInWords}.`)
      .describe(spanInWords),
    description: z.string(),
    place: z.string(),
    people,
    colour,
    /** Repeats the event every so many days, until a last day. */
    repeat: z
      .object({ days: z.int().min(1).describe('7 for every week'), until: day })
      .refine(
        ({ days, until }) => Date.parse(until) - Date.now() < days * mostTimes * 86_400_000,
        `An event comes again ${mostTimes} times at most.`,
      ),
  })
  .partial()
  .required({ title: true, when: true });

export const calendar = z.object({
  events: z.array(event).min(1),
  look: z
    .object({ theme: z.enum(['default', 'dark', 'blue', 'green', 'purple']) })
    .partial()
    .optional(),
});

export const timeline = z.object({
  title: z.string(),
  events: z
    .array(
      z
        .object({
          title: name,
          date: z
            .string()
            .regex(/^[0-9]{4}(-(0[1-9]|1[0-2])(-(0[1-9]|[12][0-9]|3[01]))?)?$/)
            .describe('"2027", "2027-03" or "2027-03-14"'),
          label: z.string().describe('shows in place of the date, as "44 BC"'),
          description: z.string(),
        })
        .partial()
        .required({ title: true }),
    )
    .min(1),
  look: z
    .object({
      layout: z.enum(['horizontal', 'vertical']),
      theme: z.enum(['light', 'dark', 'transparent']),
      accent: colour,
      shows: z.enum(['date', 'label']),
    })
    .partial()
    .optional(),
});

export const swimlane = z.object({
  lanes: z.array(z.object({ title: name, colour: colour.optional() })).min(1),
  look: z.object({ lines: colour, text: colour }).partial().optional(),
});
