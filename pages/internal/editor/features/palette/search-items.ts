import fuzzysort from 'fuzzysort';
import type { QZ_ComponentItem } from '../../components/base/family.ts';

/** The best match first. One that has the very word comes before those that are only like it: "table" is no tablet. */
export function searchItems(text: string, items: readonly QZ_ComponentItem[]): QZ_ComponentItem[] {
  const wanted = text.trim().toLowerCase();
  const hasWord = ({ l, words = '' }: QZ_ComponentItem) => Number(` ${l} ${words} `.toLowerCase().includes(` ${wanted} `));
  const found = fuzzysort.go(wanted, items, { keys: ['l', 'words'], threshold: 0.2 }).map(({ obj }) => obj);
  return found.filter(isLike(wanted)).sort((one, other) => hasWord(other) - hasWord(one));
}

/** In a long list of words any letters can be found somewhere: they have to lie in the name or in one word. "Flowchart" is a flow chart. */
function isLike(wanted: string): (item: QZ_ComponentItem) => boolean {
  const parts = wanted.split(/\s+/);
  return ({ l, words = '' }) => {
    const joined = words.toLowerCase().replaceAll(' ', '');
    return parts.every((part) => joined.includes(part) || [l, ...words.split(' ')].some((word) => fuzzysort.single(part, word)));
  };
}
