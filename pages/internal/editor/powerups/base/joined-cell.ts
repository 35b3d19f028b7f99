import { mergePlainWords } from '#common/utils/merge-words.ts';

/** The text of a cell in its field: as the user found it, as it was last stored, and as it is now. */
interface Written {
  readonly first: string;
  readonly stored: string;
  readonly value: string;
}

/** What a cell is to hold in which somebody else has written while its user did, and `present` stands now: the words of both. */
export function joinedCell({ first, stored, value }: Written, present: string): string {
  if (present === stored) return value;
  if (value === first) return present;
  const others = present.split(/\s+/);
  const own = stored.trim().split(/\s+/);
  // Where one's own words have gone, the others are no continuation of them.
  const hasOwn = stored !== first && own.every((word) => others.includes(word));
  return mergePlainWords(hasOwn ? stored : first, value, present);
}
