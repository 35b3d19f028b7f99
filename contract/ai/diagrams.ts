import { z } from 'zod';
import { name } from './limits.ts';

// Diagrams as a model writes them. What it names must exist, or the diagram would fall apart.

const id = z.int().min(1).max(99);
const way = z.string().min(1).max(40);

const steps = z
  .array(
    z.object({
      id,
      text: name,
      /** What follows; of a question one for each answer. */
      next: z.array(z.object({ when: way.nullable(), to: id })).max(5),
    }),
  )
  .min(2)
  .max(24);

export const flow = z
  .object({ title: name, steps })
  .refine(({ steps }) => new Set(steps.map(({ id }) => id)).size === steps.length, 'Each step needs an id of its own.');
export type FlowAnswer = z.output<typeof flow>;

export const providers = ['aws', 'azure', 'gcloud', 'kubernetes', 'oracle', 'cisco', 'sap', 'sapbtp', 'cloud'] as const;

export const cloud = z.object({
  title: name,
  provider: z.enum(providers),
  /** Regions, networks and the like. */
  areas: z.array(z.object({ name, inside: name.nullable() })).max(8),
  services: z
    .array(z.object({ name, inside: name.nullable(), sendsTo: z.array(z.object({ service: name, what: way.nullable() })).max(5) }))
    .min(1)
    .max(20),
});
export type CloudAnswer = z.output<typeof cloud>;

const column = z.object({ name, type: name, refersTo: name.optional().describe('the name of the table whose rows it names') });

/** Tables are known by their names, as in a database. */
export const database = z
  .object({ title: z.string(), tables: z.array(z.object({ name, columns: z.array(column) })).min(1) })
  .superRefine(({ tables }, { addIssue }) => {
    const names = tables.map(({ name }) => name);
    const stranger = tables.flatMap(({ columns }) => columns).find(({ refersTo }) => refersTo && !names.includes(refersTo))?.refersTo;
    if (new Set(names).size < names.length) addIssue({ code: 'custom', message: 'Each table needs a name of its own.' });
    if (stranger) addIssue({ code: 'custom', message: `There is no table ${stranger}.` });
  });

export const sequence = z
  .object({
    title: name,
    people: z.array(name).min(2).max(8),
    messages: z
      .array(z.object({ from: name, to: name, text: name, isAnswer: z.boolean() }))
      .min(1)
      .max(16),
  })
  .refine(
    ({ people, messages }) => messages.every(({ from, to }) => people.includes(from) && people.includes(to)),
    'Only those among the people can send and get messages.',
  );
export type SequenceAnswer = z.output<typeof sequence>;
