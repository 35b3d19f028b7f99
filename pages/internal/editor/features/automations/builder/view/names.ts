import { sentence } from '#contract/automations/sentence.ts';
import { withCapitalFirst, withSmallFirst } from '#contract/automations/words.ts';
import type { Builder } from '../Builder.ts';

/** The name of an automation while the user gives it none. */
export function proposedName({ copy, around }: Builder): string {
  const { make, place, when } = sentence(copy, around.catalogue);
  return copy.make.type && copy.when ? withCapitalFirst(`${make || place}, ${withSmallFirst(when)}`) : 'New automation';
}
