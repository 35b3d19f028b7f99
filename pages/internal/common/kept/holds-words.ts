/**
 * Whether a text has all these words in their order, whatever has become of what lies between them: texts are stored escaped, as markup
 * or within a larger one.
 */
export function holdsWords(text: string, words: string): boolean {
  let at = 0;
  const runs = words.match(/[\p{L}\p{N}]+/gu) ?? [words.trim()];
  return runs.every((run) => {
    const found = text.indexOf(run, at);
    at = found + run.length;
    return found >= 0;
  });
}
