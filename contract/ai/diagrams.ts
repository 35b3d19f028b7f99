import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { figures } from '#contract/diagram.ts';

// Diagrams as a model writes them. Things are called by their ids, as several may have one name.

const id = z.int().min(1);
const text = z.string().optional();

/** All have ids of their own, and only these are named. The model hears of any other. */
const sound =
  <Answer>(read: (answer: Answer) => { readonly ids: readonly number[]; readonly named: readonly (number | null | undefined)[] }) =>
  (answer: Answer, { addIssue }: z.RefinementCtx) => {
    const { ids, named } = read(answer);
    const stranger = named.find((each) => each && !ids.includes(each));
    if (new Set(ids).size < ids.length) addIssue({ code: 'custom', message: 'Each needs an id of its own.' });
    if (stranger) addIssue({ code: 'custom', message: `Nothing has the id ${stranger}.` });
  };

const step = z.object({
  id,
  text: name,
  /** The figure, where the links do not tell it. By them a step with several ways on is a question, and the first and the last are ends. */
  kind: z.enum(figures).optional(),
  colour: hex.optional(),
  next: z.array(z.object({ to: id, when: z.string().nullish() })),
});

export const flow = z
  .object({ title: z.string(), steps: z.array(step).min(1) })
  .superRefine(sound(({ steps }) => ({ ids: steps.map(({ id }) => id), named: steps.flatMap(({ next }) => next.map(({ to }) => to)) })));

export const providers = ['aws', 'azure', 'gcloud', 'kubernetes', 'oracle', 'cisco', 'sap', 'sapbtp', 'cloud'] as const;

const placed = z.array(z.object({ id, name, inside: id.nullable().describe('The id of an area, or null') }));
const links = z.array(z.object({ from: id, to: id, text }));

export const cloud = z
  .object({
    title: z.string(),
    provider: z.enum(providers),
    /** Regions, networks and the like. */
    areas: placed,
    services: placed.min(1),
    links,
  })
  .superRefine(
    sound(({ areas, services, links }) => ({
      ids: [...areas, ...services].map(({ id }) => id),
      named: [...links.flatMap(({ from, to }) => [from, to]), ...[...areas, ...services].map(({ inside }) => inside)],
    })),
  );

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
    title: z.string(),
    people: z.array(z.object({ id, name })).min(1),
    messages: z.array(z.object({ from: id, to: id, text: z.string(), isAnswer: z.boolean().optional() })),
  })
  .superRefine(
    sound(({ people, messages }) => ({ ids: people.map(({ id }) => id), named: messages.flatMap(({ from, to }) => [from, to]) })),
  );
