/** The words that a search looks for, wherever they stand in a name: a user who types "buttons" also means "Button". */
export const sought = (text: string): string =>
  text
    .trim()
    .toLowerCase()
    .replace(/(?<=\w{3})s$/, '');
