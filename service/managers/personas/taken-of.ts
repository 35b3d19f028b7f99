import type { ProposedItem } from '#contract/ai/hands.ts';
import type { ChosenThing } from '#contract/ai/persona.ts';
import type { PersonaMessage } from '#contract/rooms/personas.ts';

/** Something that is to be made, with or without pictures. */
export type Taken = ProposedItem & { readonly withPictures: boolean };

/** The things of a proposal that the user takes, as they were set: those with these titles, or without titles all that is ticked. */
export function takenOf(
  { proposal }: Pick<PersonaMessage, 'proposal'>,
  chosen: readonly ChosenThing[] = [],
  titles?: readonly string[],
): readonly Taken[] {
  const { items = [], canDraw = false } = proposal ?? {};
  const wanted = titles ?? (chosen.length > 0 ? chosen : items).map(({ title }) => title);
  return items
    .filter(({ title }) => wanted.includes(title))
    .map((item) => {
      const { kind = item.kind, withPictures = canDraw } = chosen.find(({ title }) => title === item.title) ?? ({} as Partial<ChosenThing>);
      return { ...item, kind, withPictures: withPictures && canDraw };
    });
}
