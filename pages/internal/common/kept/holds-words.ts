/**
 * Whether a text has all these words in their order, whatever has become of what lies between them: texts are stored escaped, as markup
 * or within a larger one.
 */
export const holdsWords = (text: string, words: string): boolean => timesHeld(text, words, 1) === 1;

/**
 * Whether a text has these words once more than before. They may stand there already, as "Yes" in the cells of a table, or be a part of an
 * id.
 */
export function hasGained(now: string, before: string, words: string): boolean {
  if (!holdsWords(now, words)) return false;
  if (timesHeld(now, words) > timesHeld(before, words)) return true;
  // The last word, of which only a half was stored before, may stand somewhere behind.
  const shorter = Math.min(now.length, before.length);
  let same = 0;
  while (same < shorter && now.at(-1 - same) === before.at(-1 - same)) same++;
  return timesHeld(now.slice(0, now.length - same), words) > timesHeld(before.slice(0, before.length - same), words);
}

/** How often it has them, one after the other. Looks for no more than `most`. */
function timesHeld(text: string, words: string, most = Number.POSITIVE_INFINITY): number {
  if (words.trim() === '') return 1;
  const runs = words.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [words.trim()];
  // Letters with signs, and those of most languages, are escaped themselves.
  const forms = runs.map((run) => [...new Set([run, encodeURIComponent(run.toWellFormed())])].filter((form) => text.includes(form)));
  if (forms.some(({ length }) => length === 0)) return 0;
  let at = 0;
  for (let times = 0; times < most; times++) {
    for (const run of forms) {
      const ends = run.flatMap((form) => {
        const start = text.indexOf(form, at);
        return start < 0 ? [] : start + form.length;
      });
      if (ends.length === 0) return times;
      at = Math.min(...ends);
    }
  }
  return most;
}
