/*
 * Words an automation as an English sentence, first part by part and then as one line. An empty
 * string marks a part with nothing to say, and joining the parts relies on that to skip it.
 */
import type { Catalogue } from './catalogue.ts';
import type { Automation } from './record.ts';
import { fromName } from './source.ts';
import { componentPhrase, makeNoun, placePhrase, readSay, thenPhrase, whenPhrase } from './wordings.ts';
import { withArticle, withCapitalFirst, withSmallFirst } from './words.ts';

/** What an automation does, part by part. */
export interface Sentence {
  readonly from: string;
  readonly when: string;
  /**
   * Empty until a trigger is picked, even where the source is already known.
   */
  readonly read: string;
  /** Empty where the result goes into a component. */
  readonly make: string;
  readonly place: string;
  readonly then: string;
}

export function sentence(automation: Automation, catalogue: Catalogue): Sentence {
  const { when, make, in: place } = automation;
  const from = fromName(automation, catalogue);
  // Starts small after a source, since it then follows "From …, ".
  const start = whenPhrase(when, catalogue);
  // The phrase for a component brings its own verb, "add what is new to" or "rewrite", so `make`
  // stays empty.
  const isComponent = place?.mode === 'item';
  return {
    from,
    when: from ? withSmallFirst(start) : start,
    read: when ? readSay(automation, catalogue) : '',
    make: isComponent ? '' : make.noun || (make.type ? withArticle(makeNoun(automation, catalogue)) : ''),
    place: isComponent ? componentPhrase(place) : placePhrase(place),
    then: thenPhrase(automation, catalogue),
  };
}

/** The whole sentence of an automation in one line. */
export function sentenceText(automation: Automation, catalogue: Catalogue): string {
  const { from, when, read, make, place, then } = sentence(automation, catalogue);
  // `make` and `place` share one step without a comma: "make a checklist as a new Quazel board in
  // Private boards".
  const parts = [from && `From ${from}`, when, read && `read ${read}`, make ? `make ${make} ${place}` : place, then && `then ${then}`];
  return `${withCapitalFirst(parts.filter(Boolean).join(', '))}.`;
}
