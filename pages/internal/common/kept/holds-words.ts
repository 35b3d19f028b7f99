/**
 * Whether a text has all these words in their order, whatever has become of what lies between them: texts are stored escaped, as markup
 * or within a larger one.
 */
export function holdsWords(text: string, words: string): boolean {
  let at = 0;
  const runs = words.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [words.trim()];
  return runs.every((run) => {
    // Letters with signs, and those of most languages, are escaped themselves.
    const form = [run, encodeURIComponent(run.toWellFormed())].find((each) => text.includes(each, at));
    at = form === undefined ? at : text.indexOf(form, at) + form.length;
    return form !== undefined;
  });
}
