import { countValues, mostValues } from '#contract/plain-data.ts';
import { Refusal } from '../Refusal.ts';

/** `JSON.parse` for what people send. */
export function parseJSON(text: string): unknown {
  if (countValues(text) > mostValues) throw new Refusal('This request holds too many values.', 413);
  return JSON.parse(text);
}
