import { firstLook, type Journey, readJourney } from '#contract/powerups/journey.ts';

/** A map that the AI or an agent has written; a first one has the look of a new one where it has none. Nothing for what is no map. */
export function readJourneyAnswer(given: unknown, before?: Journey): Journey | undefined {
  try {
    const look = before && before.stages.length > 0 ? {} : firstLook;
    const journey = readJourney({ ...look, ...Object(typeof given === 'string' ? JSON.parse(given) : given) });
    for (const { id, items } of journey.sections)
      for (const cell of Object.values(items)) Object.assign(cell, { section: id, content: cell.content ?? textIn(cell) });
    return journey.stages.length > 0 ? journey : undefined;
  } catch (error) {
    console.warn('The generated customer journey cannot be read:', error);
    return undefined;
  }
}

/** Some write the text of a cell under another name. */
function textIn(cell: object): string | undefined {
  const { text, copy, value } = cell as Record<string, unknown>;
  const first = text ?? copy ?? value;
  return typeof first === 'string' ? first : undefined;
}
