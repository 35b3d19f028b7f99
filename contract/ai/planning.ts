import { z } from 'zod';
import { day, name, sentence, time } from './limits.ts';

/** The planning boards as a model writes them. Ids, colours and moments in time are given to them afterwards. */
export const kanban = z.object({
  title: name,
  columns: z
    .array(z.object({ name, cards: z.array(z.object({ title: name, due: day.nullable() })).max(10) }))
    .min(2)
    .max(6),
});

export const gantt = z.object({
  title: name,
  groups: z
    .array(
      z.object({
        name,
        tasks: z
          .array(z.object({ title: name, start: day, end: day }))
          .min(1)
          .max(10),
      }),
    )
    .min(1)
    .max(6),
});

export const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const;

export const calendar = z.object({
  events: z
    .array(
      z.object({
        title: name,
        date: day,
        /** None for an event of a whole day. */
        start: time.nullable(),
        end: time.nullable(),
        /** For an event that comes every week, from `date` on. */
        weekly: z.object({ on: z.array(z.enum(weekdays)).min(1).max(7), until: day }).nullable(),
      }),
    )
    .min(1)
    .max(30),
});

export const timeline = z.object({
  title: name,
  events: z
    .array(
      z.object({ date: z.string().regex(/^[0-9]{4}(-(0[1-9]|1[0-2])(-(0[1-9]|[12][0-9]|3[01]))?)?$/), title: name, description: sentence }),
    )
    .min(2)
    .max(16),
});

export const swimlane = z.object({ lanes: z.array(name).min(2).max(8) });
