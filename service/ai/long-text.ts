import { longestText } from '#contract/ai/writing.ts';
import { Refusal } from '../Refusal.ts';

/** A small model that copies a text of several lines may write signs for its line breaks. */
export const withLineBreaks = (text: string, present: unknown): string =>
  !text.includes('\n') && String(present ?? '').includes('\n') ? text.replaceAll('\\n', '\n') : text;

/** A text that a model is to write anew with a change. Of a longer one it would lose the end. */
export function changeable(present: unknown): string {
  const text = String(present ?? '');
  if (text.length > longestText)
    throw new Refusal('This text is too long for the AI to change. Copy a part of it into a component of its own.');
  return text;
}
