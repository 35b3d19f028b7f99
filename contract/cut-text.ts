const segmenter = new Intl.Segmenter();
/** In characters: an emoji of several people and colours has fewer. */
const longestLetter = 64;

/** The beginning of a text, of at most this length: it ends between two letters as people see them, and never inside an emoji. */
export function cutText(text: string, most: number): string {
  if (text.length <= most) return text;
  const end = segmenter.segment(text.slice(0, most + longestLetter)).containing(most)?.index;
  // One letter under hundreds of accents, or an emoji that has no room: what is left has whole characters.
  return end ? text.slice(0, end) : text.slice(0, most).replace(/[\uD800-\uDBFF]$/, '');
}
