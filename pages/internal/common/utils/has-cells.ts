/** Whether a copied text is more than one cell of a spreadsheet. A line break at its very end does not count. */
export const hasCells = (text: string): boolean => /[\t\r\n]/.test(text.replace(/(?:\r\n?|\n)$/, ''));
