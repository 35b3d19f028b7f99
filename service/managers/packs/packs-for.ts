/*
 * Ranks approved UI packs of the store by the share of sought words found in their name,
 * description or type, and offers at most four.
 */
import type { OfferedPack } from '#contract/ai/assistant.ts';
import type { Caller } from '../../base/Caller.ts';
import { Store } from './Store.ts';

/** The UI packs of the store that fit some words, the best first. */
export function packsFor({ service, user }: Caller, words: string): readonly OfferedPack[] {
  const listing = { category: 'all', order: 'popular', approved: true, start: 0, count: 200, searchText: '', itemType: 'uipack' };
  const sought = words.toLowerCase().match(/\p{L}{2,}/gu) ?? [];
  // With two words sought and one found the score is 0.5. Without any words each pack gets 0.5,
  // and the stable sort keeps the listing's order.
  const scoreOf = (about: string) => (sought.length > 0 ? sought.filter((word) => about.includes(word)).length / sought.length : 0.5);
  return service
    .use(Store)
    .list(user, listing)
    .map(({ packId: id, name, description, type }) => ({ id, name, score: scoreOf(`${name} ${description} ${type}`.toLowerCase()) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, 4);
}
