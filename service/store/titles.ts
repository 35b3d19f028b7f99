import { Refusal } from '../Refusal.ts';

/** What dialogs check before they ask holds for every call. */
export function checkTitle(title: string): string {
  const trimmed = title.trim();
  if (!trimmed) throw new Refusal('A title cannot be empty');
  if (trimmed.length > 200) throw new Refusal('A title cannot exceed 200 characters');
  return trimmed;
}
