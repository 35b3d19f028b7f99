/** The data of a chart as its component stores it: a line for each row, commas between the cells. */
export const cells = (rows: readonly (readonly (string | number | null)[])[]): string =>
  rows.map((row) => row.map((cell) => written(String(cell ?? ''))).join(',')).join('\n');

export const readCells = (text: string): string[][] =>
  text
    .split('\n')
    .filter((line) => line.trim() !== '')
    .map((line) => line.split(',').map((cell) => readable(cell.trim())));

/** The text knows no quoting, and is read as markup. */
const references = { '&': '&amp;', '<': '&lt;', '>': '&gt;', ',': '&#44;' } as const;

const written = (cell: string) =>
  cell.replaceAll(/\s+/g, ' ').replaceAll(/[&<>,]/g, (character) => references[character as keyof typeof references]);

const readable = (cell: string) =>
  Object.entries(references).reduceRight((text, [character, reference]) => text.replaceAll(reference, character), cell);
