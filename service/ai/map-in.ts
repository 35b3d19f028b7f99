import type { ElementOf } from '#contract/powerups/design.ts';
import { countriesIn } from './countries.ts';

type Shown = Pick<ElementOf<'map'>, 'focus' | 'regions'>;

const wanted = /\b(?:map|(?:land|welt)?karte|carte|mapa|mappa|kaart)\b/i;
const world = /\b(?:world map|map of the (?:whole )?world|weltkarte|carte du monde|mapamundi|mapa (?:del mundo|do mundo))\b/i;

/** What a map shows that the user has asked for: the countries that they name, or the world. Undefined where they want none. */
export function mapIn(words: string): Shown | undefined {
  if (!wanted.test(words)) return undefined;
  const named = countriesIn(words);
  if (named.length === 0) return world.test(words) ? {} : undefined;
  // One number among several countries counts something else.
  const regions = named.every(({ value }) => value !== undefined) ? named : named.map(({ id }) => ({ id }));
  return { regions, ...(!world.test(words) && { focus: named.map(({ id }) => id) }) };
}
