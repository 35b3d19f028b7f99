import { mergePlainWords } from '#common/utils/merge-words.ts';
import { isQuantity } from '#contract/numbers.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { isNumeric } from '#contract/powerups/spreadsheet.ts';

/** The text of a cell in its field: as the user found it, as it was last stored, and as it is now. */
interface Written {
  readonly first: string;
  readonly stored: string;
  readonly value: string;
}

/**
 * What a cell is to hold that its user leaves, and in which somebody else has written meanwhile: `present` stands there. These are the words of
 * both. Of numbers, days and formulas the last one holds. Call it once: the words of both, merged again and again as they are typed, multiply.
 */
export function joinedCell({ first, stored, value }: Written, present: string): string {
  if (present === stored || present === first) return value;
  if (value === first) return present;
  if (![value, present].every(isWords)) return value;
  const [old, others] = [wordsOf(first), wordsOf(present)];
  const isStored = stored !== first && wordsOf(stored).every((word) => others.includes(word));
  // Whoever has put other words in the place of the old ones takes none of them from what somebody else has pasted there.
  if (!isStored && !wordsOf(value).some((word) => old.includes(word))) return mergePlainWords('', value, present);
  // Where one's own words have gone, the others are no continuation of them.
  const hasOwn = wordsOf(stored).every((word) => old.includes(word) || others.includes(word));
  return mergePlainWords(hasOwn ? stored : first, value, present);
}

const isWords = (text: string): boolean => !isFormula(text) && !isNumeric(text) && !isQuantity(text);

const wordsOf = (text: string): readonly string[] => text.trim().split(/\s+/);
