/**
 * Whether a text has all these words in their order, whatever has become of what lies between them: texts are stored escaped, as markup
 * or within a larger one.
 */
export const holdsWords = (text: string, words: string): boolean => timesHeld(text, words, 1) === 1;

/** How often it has them, one after the other. Looks for no more than `most`. */
export function timesHeld(text: string, words: string, most = Number.POSITIVE_INFINITY): number {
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
