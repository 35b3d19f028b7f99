import type { Lines } from '../writer.ts';
import { cells, readCells } from './cells.ts';
import { cellsOfGrid, gridOfLines, linesOfGrid, type Texts } from './grid-lines.ts';

// The data of a chart as lines. Its stored rows are series; told are the labels, each with one value for each series: "May | 20 | 12".

interface Grid {
  readonly title: string;
  /** What each cell says, and as it is stored. */
  readonly texts: Texts;
  readonly stored: Texts;
  /** Of a pie there are only labels and their values. */
  readonly hasHead: boolean;
}

function gridOf(present: unknown, isTurned: boolean): Grid {
  const { title = '', data = '' } = Object(present);
  const texts = readCells(String(data));
  const stored = String(data)
    .split('\n')
    .filter((line) => line.trim() !== '')
    .map((line) => line.split(','));
  const hasHead = texts[0]?.[0] === 'Legends' || texts.length > 2;
  const turn = isTurned ? turned : (rows: Texts) => rows;
  return { title: String(title), hasHead, texts: turn(texts), stored: turn(stored) };
}

const turned = (rows: Texts): string[][] => (rows[0] ?? []).map((_, column) => rows.map((row) => row[column] ?? ''));

const colours = 'Colours: ';
const ofColours = 'colours';

/** `isTurned`: the labels are in the first stored row. */
export function chartLines(isTurned: boolean) {
  const rowsOf = ({ texts, hasHead }: Grid) => (hasHead ? texts : [[], ...texts]);
  const linesOf = (grid: Grid) => linesOfGrid(rowsOf(grid)).slice(grid.hasHead ? 0 : 1);
  const colorsIn = (present: unknown): readonly unknown[] => Object(present).colors ?? [];
  const colourLine = (present: unknown) => colours + colorsIn(present).join(', ');
  return {
    as: 'lines',
    read(present: unknown): Lines {
      const grid = gridOf(present, isTurned);
      const look = colorsIn(present).length > 0 ? [{ text: colourLine(present), of: ofColours }] : [];
      return { title: grid.title, lines: [...linesOf(grid), ...look] };
    },
    write({ title, lines: all }: Lines, present: unknown) {
      const lines = all.filter(({ of, text }) => of !== ofColours && !text.startsWith(colours));
      const said = all.find((line) => !lines.includes(line))?.text ?? '';
      const wanted = said === colourLine(present) ? [] : (said.match(/#[0-9a-f]{6}\b/gi) ?? []);
      const grid = gridOf(present, isTurned);
      const answer = (data: string, kept: readonly unknown[] = []) => {
        const chartColors = wanted.length > 0 ? wanted : kept;
        return { generatedcharts: JSON.stringify({ title, data, ...(chartColors.length > 0 && { chartColors }) }) };
      };
      if (linesOf(grid).every(({ text }, index) => lines[index]?.text === text) && lines.length === linesOf(grid).length)
        return answer(String(Object(present).data ?? ''));
      const stored = grid.hasHead ? grid.stored : [[], ...grid.stored];
      const after = gridOfLines(lines, rowsOf(grid));
      const changed = cellsOfGrid(after, (row, column) => [stored[row]?.[column] ?? ''] as const);
      const written = changed.map((row) => row.map((cell) => (typeof cell === 'string' ? cells([[numberIn(cell)]]) : cell[0])));
      // What others have beside it keeps its colour, wherever it stands now.
      const coloured = isTurned && grid.hasHead ? after.columns.slice(1) : after.rows.slice(grid.hasHead ? 1 : 0);
      const kept = coloured.map((from) => (from === undefined ? null : (colorsIn(present)[from - 1] ?? null)));
      return answer((isTurned ? turned(written) : written).map((row) => row.join(',')).join('\n'), kept.some(Boolean) ? kept : []);
    },
  } as const;
}

/** "1,200" is a number, and "Berlin, Mitte" is none. */
const numberIn = (text: string) => (/^-?\d{1,3}(?:,\d{3})+(?:\.\d+)?$/.test(text) ? text.replaceAll(',', '') : text);
