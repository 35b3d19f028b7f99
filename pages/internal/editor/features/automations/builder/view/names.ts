import { sentence } from '#contract/automations/sentence.ts';
import { withCapitalFirst, withSmallFirst } from '#contract/automations/words.ts';
import type { Builder } from '../Builder.ts';

/** What it is called while the user gives it no name. */
export function proposedName({ copy, around }: Builder): string {
  const { make, place, when } = sentence(copy, around.catalogue);
  return copy.make.type && copy.when ? withCapitalFirst(`${make || place}, ${withSmallFirst(when)}`) : 'New automation';
}
