import type { PlannedItem } from '#contract/ai/hands.ts';
import type { Chosen, PersonaTurn } from '#contract/ai/persona.ts';
import type { PersonaMessage } from '#contract/rooms/personas.ts';

/** Something that is to be made, with or without pictures. */
export type Taken = PlannedItem & { readonly withPictures: boolean };

const agrees =
  /^\s*(?:yes|yep|yeah|ok(?:ay)?|sure|go ahead|go|do it|do that|please do|sounds good|create|make|all|both)(?:[\s,]+(?:please|it|them|all|that|these|of|go|ahead|do))*[\s.!]*$/i;

/**
 * What a message takes of a proposal: what was confirmed with a click, what is named, or all after a "yes" right behind it. Nothing where it
 * speaks of something else: then the proposal stays open.
 */
export function takenOf(
  { proposal }: Pick<PersonaMessage, 'proposal'>,
  { words, chosen = [], confirms }: Pick<PersonaTurn, 'chosen' | 'confirms'> & { readonly words: string },
  isLast: boolean,
): readonly Taken[] | undefined {
  const { items = [], canDraw = false } = proposal ?? {};
  const asChosen = (item: PlannedItem): Taken => {
    const { kind = item.kind, withPictures = canDraw } = chosen.find(({ title }) => title === item.title) ?? ({} as Partial<Chosen>);
    return { ...item, kind, withPictures: withPictures && canDraw };
  };
  const isChosen = ({ title }: PlannedItem) => chosen.length === 0 || chosen.some((each) => each.title === title);
  const isAll = confirms || (isLast && agrees.test(words));
  const taken = isAll ? items.filter(isChosen) : items.filter(({ title }) => names(words, title));
  return taken.length > 0 ? taken.map(asChosen) : undefined;
}

/** Whether a name stands whole between the separators of a list. It may hold commas itself. */
function names(words: string, title: string): boolean {
  const name = title.trim().replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  return name !== '' && new RegExp(`(?:^|[,|])\\s*${name}\\s*(?:$|[,|])`, 'i').test(words.trim());
}
