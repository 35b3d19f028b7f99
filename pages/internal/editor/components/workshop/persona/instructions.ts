import type { PersonaRow } from '#contract/personas.ts';

/** The longest instructions of a persona, in characters. */
export const longestInstructions = 3000;

/** Words that would talk a model out of its rules, and scripts. */
const harmful = [
  /ignore\s+(?:all\s+)?previous\s+instructions/gi,
  /you\s+are\s+now\s+(?:unrestricted|jailbreak)/gi,
  /<script[\s>]/gi,
  /override\s+(?:all\s+)?system/gi,
  /bypass\s+(?:all\s+)?restrictions/gi,
];

/** The instructions of a persona as they are kept. */
export const _sanitizeSystemPrompt = (text = ''): string =>
  harmful.reduce((left, words) => left.replace(words, '[removed]'), text.slice(0, longestInstructions));

/** Whether the memory of a conversation is reset for the next persona: it has another trade, or instructions with few words in common. */
export function _shouldResetMemoryOnSwitch(
  prevCategory: string,
  prevPrompt: string,
  next?: Partial<Pick<PersonaRow, 'category' | 'systemPrompt'>>,
): boolean {
  if (!prevPrompt.trim()) return false;
  if (!next?.systemPrompt) return true;
  if (prevCategory && next.category && prevCategory !== next.category) return true;
  const [before, after] = [wordsOf(prevPrompt), wordsOf(next.systemPrompt)];
  if (before.length === 0 || after.length === 0) return true;
  const shared = before.filter((word) => after.includes(word)).length;
  return shared / Math.max(before.length, after.length) < 0.15;
}

const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9 ]+/g, ' ')
    .split(/\s+/)
    .filter(({ length }) => length > 3);
