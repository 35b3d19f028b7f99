/** What the percent signs of a text stand for. One with a stray sign stays what it is. */
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
