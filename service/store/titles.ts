import { inOneLine } from '#contract/one-line.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../Refusal.ts';

/** What dialogs check before they ask holds for every call. */
export function checkTitle(title: string): string {
  const trimmed = inOneLine(title);
  if (!trimmed) throw new Refusal('A title cannot be empty');
  if (trimmed.length > longestTitle) throw new Refusal(`A title cannot exceed ${longestTitle} characters`);
  return trimmed;
}
