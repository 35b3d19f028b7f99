import { table } from '#contract/ai/table.ts';
import { cellsOfGrid, gridOfLines, linesOfGrid, type Texts } from '../grid-lines.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_AdvancedDataGrid'],
  answers: table,
  reply: ({ columns, rows }) => answer([columns, ...rows]),
  changes: {
    as: 'lines',
    read: (present) => ({ title: '', lines: linesOfGrid(textsIn(present)) }),
    write({ lines }, present) {
      const before = textsIn(present);
      const grid = gridOfLines(lines, before);
      const [rows, columns] = [grid.rows, grid.columns].map((list) => list.map((from) => from ?? null));
      return answer({ rows: cellsOfGrid(grid, (row, column) => before[row]?.[column] ?? ''), from: { rows, columns } });
    },
  },
});

/** Of a table that was changed it says where the rows and columns have stood: their cells keep their looks. */
const answer = (table: Texts | { rows: Texts; from: object }) => ({ generatedtable: JSON.stringify(table) });

const textsIn = (present: unknown): string[][] => (Array.isArray(present) ? present.map((row) => [row].flat().map(String)) : []);
