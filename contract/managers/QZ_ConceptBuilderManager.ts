import { z } from 'zod';
import { mostPersonas, type PersonaRow, personaShelves } from '../personas.ts';
import { type Calls, call, company, count, text, unread } from '../shapes.ts';

/** A persona as it is listed, with the starter questions as JSON. */
export type ListedPersona = Omit<PersonaRow, 'starterQuestions'> & { readonly starterQuestionsJson: string };

/** The library of personas. */
export const QZ_ConceptBuilderManager = {
  /** `category` may be "all". The transport says who asks. */
  listConceptBuilders: call(
    { shelf: z.enum(personaShelves) },
    { category: text },
    { search: text },
    { limit: count.max(mostPersonas) },
    { offset: count },
    { userName: unread<string>() },
    { company },
  ).answers<ListedPersona[]>(),
};
export type QZ_ConceptBuilderManager = Calls<typeof QZ_ConceptBuilderManager>;
