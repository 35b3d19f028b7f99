import { isDeepStrictEqual } from 'node:util';
import type { ContentLines } from '../writer.ts';
import { chartCells, readChartCells } from './cells.ts';
import { cellsOfGrid, linesOfTable, tableOfLines } from './grid-lines.ts';
import { lineOfAll, WrongForm } from './lines.ts';
import { colourOf, marked, unmarked } from './parts.ts';

// The data of a chart as a table. Its stored rows are series; told are the labels, each with one value for each series: "May | 20 | 12".

/** The columns of a pie, which has only labels and values. They are not stored. */
const pieHead = ['Label', 'Value'];

/** `isTurned`: the labels are in the first stored row. */
export function chartLines(isTurned: boolean) {
  const gridOf = (present: unknown) => {
    const data = String(Object(present).data ?? '');
    const texts = readChartCells(data);
    const isPie = isTurned && texts.length === 2 && texts[0]?.[0] !== 'Legends';
    const width = Math.max(0, ...texts.map(({ length }) => length));
    /** Cells as they are stored, in the order in which they are told. */
    const stored = data.split('\n').filter((line) => line.trim() !== '');
    const even = stored.map((line) => Array.from({ length: width }, (_, column) => line.split(',')[column] ?? ''));
    const [head = [], ...rows] = [...(isPie ? [pieHead] : []), ...(isTurned ? turned(even) : even)];
    return { isPie, head, rows, told: rows.map((row) => row.map(readCell)), heads: head.map((cell) => marked(readCell(cell))) };
  };
  return {
    as: 'lines',
    read(present: unknown): ContentLines {
      const { heads, told } = gridOf(present);
      const lines = [...linesOfTable(heads, told), ...colours.tell(coloursIn(present).join(', '))];
      return { title: String(Object(present).title ?? ''), lines };
    },
    write({ title, lines }: ContentLines, present: unknown) {
      const { isPie, head, heads, rows, told } = gridOf(present);
      const { said, others: table } = colours.read(lines);
      const grid = tableOfLines(table, told);
      const fixed = isPie ? pieHead.length : 1;
      if (heads.some((name, at) => at < fixed && (grid.columns[at] !== at || grid.heads[at] !== name)))
        throw new WrongForm(isPie ? 'A pie has only labels and their values.' : `The first column stays “${heads[0]}”.`);
      if (isPie && grid.columns.length > fixed) throw new WrongForm('A pie has only labels and their values.');
      const texts = grid.texts.map((row) => row.map((text, column) => (text === undefined || column === 0 ? text : numberIn(text))));
      const names = grid.heads.map((name, at) => {
        const from = grid.columns[at] ?? -1;
        return heads[from] === name ? (head[from] ?? '') : chartCells([[unmarked(name)]]);
      });
      const encoded = texts.map((row) => row.map((text) => (text === undefined ? text : chartCells([[text]]))));
      const changed = cellsOfGrid({ ...grid, texts: encoded }, (row, column) => rows[row]?.[column] ?? '');
      const written = isPie ? changed : [names, ...changed];
      // What others have beside it keeps its colour, wherever it stands now.
      const coloured = isTurned && !isPie ? grid.columns.slice(1).map((from) => from && from - 1) : grid.rows;
      const kept = coloured.map((from) => (from === undefined ? null : (coloursIn(present)[from] ?? null)));
      const chartColors = coloursSaid(said, present) ?? kept;
      const isSame = isDeepStrictEqual(table, linesOfTable(heads, told));
      const data = isSame ? Object(present).data : (isTurned ? turned(written) : written).map((row) => row.join(',')).join('\n');
      return { generatedcharts: JSON.stringify({ title, data, ...(chartColors.some(Boolean) && { chartColors }) }) };
    },
  } as const;
}

const turned = (rows: readonly (readonly string[])[]): string[][] =>
  (rows[0] ?? []).map((_, column) => rows.map((row) => row[column] ?? ''));

const readCell = (stored: string): string => readChartCells(stored)[0]?.[0] ?? '';

/** A chart reads "1,200" as 1. */
function numberIn(text: string): string {
  if (Number.isNaN(Number(text))) throw new WrongForm(`“${text}” is no number, as in 1200.5.`);
  return text;
}

const colours = lineOfAll('Colours: ');
const coloursIn = (present: unknown): readonly unknown[] => Object(present).colors ?? [];

/** The colours of a line that is new or says something else. */
function coloursSaid(said: string | undefined, present: unknown): readonly unknown[] | undefined {
  if (said === undefined || said === coloursIn(present).join(', ')) return undefined;
  return said.split(/,\s*(?![^(]*\))/).map((text) => (text && coloursIn(present).includes(text) ? text : colourOf(text)));
}
