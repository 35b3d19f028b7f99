import fuzzysort from 'fuzzysort';
import { joinSizes } from '#contract/powerups/design/presets.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';

/**
 * The best match first. One that has the very word comes before those that are only like it: "table" is no tablet. A kind names first what
 * it is most of all, and what only holds something else stands back.
 */
export function searchItems(text: string, items: readonly QZ_ComponentItem[]): QZ_ComponentItem[] {
  const wanted = joinSizes(text.trim().toLowerCase());
  // A search for "slides" also finds "slide".
  const forms = [wanted, ...(/[^s]s$/.test(wanted) ? [wanted.slice(0, -1)] : [])];
  const placeOf = ({ l, words = '', isHolder }: QZ_ComponentItem) => {
    const placeIn = (form: string) => {
      const [before = '', after] = ` ${l} ${words} `.toLowerCase().split(` ${form} `, 2);
      return after === undefined ? nowhere : before.split(' ').length;
    };
    // A search for "phone screen" finds what has both words, though no kind has that name.
    const apart = (form: string) => form.split(/\s+/).reduce((sum, word) => sum + placeIn(word), 0);
    const place = Math.min(nowhere, ...forms.flatMap((form) => [placeIn(form), apart(form)]));
    // A grid is first of all a table, and a board table is one of a sort.
    const rank = place > 1 && place <= l.split(' ').length ? place + 0.5 : place;
    return isHolder ? rank + 2 : rank;
  };
  const found = forms.flatMap((form) => {
    // A kind with many words has a low score for each of them.
    const like = fuzzysort.go(form, items, { keys: ['l', 'words'], threshold: 0.1 }).map(({ obj }) => obj);
    return like.filter(isLike(form));
  });
  return [...new Set(found)].sort((one, other) => placeOf(one) - placeOf(other));
}

const nowhere = 10_000;

/**
 * Makes the test of a search. Any letters can be found somewhere in a long list of words: they have to lie in the name or in one word.
 * "Flowchart" is a flow chart.
 */
function isLike(wanted: string): (item: QZ_ComponentItem) => boolean {
  const parts = wanted.split(/\s+/);
  return ({ l, words = '' }) => {
    const joined = words.toLowerCase().replaceAll(' ', '');
    return parts.every((part) => joined.includes(part) || [l, ...words.split(' ')].some((word) => fuzzysort.single(part, word)));
  };
}
