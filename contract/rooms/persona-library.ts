import { z } from 'zod';
import { longestPersonaPrompt, mostPersonas, mostStarters, type PersonaRow, personaShelves } from '../personas.ts';
import { count, flag, id, text } from '../shapes.ts';

const draft = z.object({
  name: z.string().trim().min(1).max(80),
  description: z.string().max(500),
  category: z.string().max(40),
  builderRole: z.string().max(120),
  systemPrompt: z.string().max(longestPersonaPrompt),
  iconUrl: text,
  iconStyleGuide: text,
  starterQuestions: z.array(z.string().max(200)).max(mostStarters),
});

const conceptBuilderId = id;
const reqid = text.optional();

/** What a window sends as `conceptbuilderlibrary`. */
export const libraryCall = z.discriminatedUnion('calltype', [
  z.looseObject({
    calltype: z.literal('list'),
    data: z.object({
      reqid,
      tab: z.enum(personaShelves),
      category: text,
      search: text,
      limit: count.max(mostPersonas),
      offset: count,
      /** Comes back with the answer: the window ranks these itself. */
      matchFetch: flag.optional(),
    }),
  }),
  /** All of one that is about to be used. */
  z.looseObject({ calltype: z.literal('get'), data: z.object({ reqid, conceptBuilderId }) }),
  z.looseObject({ calltype: z.literal('delete'), data: z.object({ reqid, conceptBuilderId }) }),
  /** Saves a persona; without an id as a new one for the team of the board. */
  z.looseObject({
    calltype: z.literal('save'),
    data: z.object({ reqid, conceptBuilderId: conceptBuilderId.optional(), conceptBuilder: draft }),
  }),
  /** Has an icon drawn. The id is missing or "new" while a new persona is being written. */
  z.looseObject({
    calltype: z.literal('generateIcon'),
    data: z.object({ reqid, conceptBuilderId: conceptBuilderId.optional(), styleGuide: text.min(1) }),
  }),
]);

export interface LibraryAnswer {
  readonly cmd: 'conceptbuilderlibrary';
  readonly calltype: string;
  readonly reqid?: string | undefined;
  readonly matchFetch?: boolean | undefined;
  readonly conceptBuilders?: readonly PersonaRow[];
  readonly conceptBuilder?: PersonaRow;
  /** The address of one that was drawn. */
  readonly iconUrl?: string;
  readonly error?: string;
}
