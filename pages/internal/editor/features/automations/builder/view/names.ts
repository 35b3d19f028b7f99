import { sentence } from '#contract/automations/sentence.ts';
import { withCapitalFirst, withSmallFirst } from '#contract/automations/words.ts';
import type { AutomationBuilder } from '../AutomationBuilder.ts';

/** The name of an automation while the user gives it none. */
export function proposedName({ copy, around }: AutomationBuilder): string {
  const { make, place, when } = sentence(copy, around.catalogue);
  return copy.make.type && copy.when ? withCapitalFirst(`${make || place}, ${withSmallFirst(when)}`) : 'New automation';
}
