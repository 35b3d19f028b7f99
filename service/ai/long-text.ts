import { longestText } from '../../contract/ai/writing.ts';
import { Refusal } from '../Refusal.ts';

/** A text that a model is to write anew with a change. Of a longer one it would lose the end. */
export function changeable(present: unknown): string {
  const text = String(present ?? '');
  if (text.length > longestText)
    throw new Refusal('This text is too long for the AI to change. Copy a part of it into a component of its own.');
  return text;
}
