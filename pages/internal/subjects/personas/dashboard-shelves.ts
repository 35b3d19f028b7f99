import { QZ_ConceptBuilderManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { ListedPersona } from '#contract/managers/QZ_ConceptBuilderManager.ts';
import type { PersonaRow, PersonaShelf } from '#contract/personas.ts';
import type { ShelfSource } from './Shelves.ts';

/** The library for a window without a project, and so without a room. */
export const dashboardShelves: ShelfSource = {
  list: ({ shelf, category, limit, offset }) => listPersonas(shelf, category, limit, offset),
  categoryText: (category) => category,
  categoryTitle: (category) => category.replace(/^./, (first) => first.toUpperCase()),
};

/** `category` may be "all". */
export async function listPersonas(shelf: PersonaShelf, category: string, limit: number, offset = 0): Promise<PersonaRow[]> {
  const { username, company } = QZ_UserSession.getUser();
  const rows = await QZ_ConceptBuilderManager.listConceptBuilders(shelf, category, '', limit, offset, username, company);
  return (rows ?? []).map(withQuestions);
}

const withQuestions = ({ starterQuestionsJson, ...row }: ListedPersona): PersonaRow => {
  try {
    return { ...row, starterQuestions: JSON.parse(starterQuestionsJson) };
  } catch {
    return { ...row, starterQuestions: [] };
  }
};
