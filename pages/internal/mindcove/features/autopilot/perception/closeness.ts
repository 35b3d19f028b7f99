/** Counts how many of the words in a goal a text has. */
export function closenessTo(goal: string): (text: string) => number {
  const sought = new Set(wordsIn(goal));
  return (text) => new Set(wordsIn(text).filter((word) => sought.has(word))).size;
}

/** "Cards" and "card" are one word. */
const wordsIn = (text: string): readonly string[] =>
  Array.from(text.toLowerCase().matchAll(/\p{L}{3,}/gu), ([word]) => word.replace(/s$/, '')).filter((word) => !common.has(word));

const common = new Set([
  'and',
  'board',
  'button',
  'can',
  'for',
  'from',
  'how',
  'input',
  'into',
  'make',
  'note',
  'the',
  'this',
  'with',
  'you',
]);
