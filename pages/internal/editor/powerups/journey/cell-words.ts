import { plainWords } from '#common/utils/plain-words.ts';
import { decoded } from '#contract/decoded.ts';
import type { JourneyCell, JourneySection } from '#contract/powerups/journey.ts';

/** What a cell says, whatever it shows: its text, and the names of its icons or of its level. */
export function cellWords({ graphs, items }: JourneySection, stageId: string): string {
  const cell: Partial<JourneyCell> = items[stageId] ?? {};
  const text = plainWords(decoded(cell.content ?? ''));
  return [text, cell.label, ...(cell.icons ?? []).map(({ label }) => label), graphs?.[cell.num ?? -1]?.label].filter(Boolean).join(', ');
}
