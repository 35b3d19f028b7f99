import type { PersonaRow } from '#contract/personas.ts';

/** Words that say nothing of what an idea is about. */
const stopWords = new Set(
  `a an the i my we our me im its for to of in on at with and or into that this it is am are be will would want wanna like need help
  about some have has build building builder create creating make making design designing develop developing idea concept new`.split(/\s+/),
);

/** The words of an idea that can find a persona. */
export function tokenizeIdea(text: string): string[] {
  const pieces = text.toLowerCase().split(/[^a-z0-9]+/);
  const words = pieces.filter((piece) => piece.length >= 2 && !stopWords.has(piece));
  return [...new Set(words.map((word) => (word.length > 3 ? word.replace(/s$/, '') : word)))];
}

/** Scores how well a persona fits the words of an idea. The caller says what its category counts as. */
export function scoreIdea(persona: PersonaRow, tokens: readonly string[], categoryText: string): number {
  const weighted: readonly (readonly [number, string])[] = [
    [5, persona.name],
    [4, persona.builderRole],
    [3, categoryText],
    [3, persona.matchKeywords],
    [2, persona.description],
    [1, persona.starterQuestions.join()],
  ];
  const texts = weighted.map(([weight, text]) => [weight, text.toLowerCase()] as const);
  return tokens.reduce((sum, token) => texts.reduce((sum, [weight, text]) => sum + (text.includes(token) ? weight : 0), sum), 0);
}

/** The score from which on the first of those that fit is the best match. */
const good = 5;

export interface PersonaMatches {
  readonly personas: readonly PersonaRow[];
  readonly best: PersonaRow | undefined;
}

/** Finds the personas that fit an idea, the best first; of equals, those that are used more. */
export function rankIdea(pool: readonly PersonaRow[], idea: string, categoryText: (category: string) => string): PersonaMatches {
  const tokens = tokenizeIdea(idea);
  const scored = pool
    .map((persona) => ({ persona, score: scoreIdea(persona, tokens, categoryText(persona.category)) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || other.persona.usageCount - one.persona.usageCount);
  const [first] = scored;
  return { personas: scored.map(({ persona }) => persona), best: first && first.score >= good ? first.persona : undefined };
}
