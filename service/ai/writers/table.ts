import { table } from '#contract/ai/table.ts';
import { cellsOfGrid, linesOfTable, type TextRows, tableOfLines } from '../lines/grid-lines.ts';
import { marked, unmarked } from '../lines/parts.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_AdvancedDataGrid'],
  answers: table,
  reply: ({ columns, rows }) => answer([columns, ...rows]),
  changes: {
    as: 'lines',
    read(present) {
      const [head = [], ...rows] = textsIn(present);
      return { title: '', lines: linesOfTable(head.map(marked), rows), isText: true };
    },
    write({ lines }, present) {
      const [head = [], ...rows] = textsIn(present);
      const grid = tableOfLines(lines, rows);
      const names = grid.heads.map((name, index) => {
        const before = head[grid.columns[index] ?? -1];
        return before !== undefined && marked(before) === name ? before : unmarked(name);
      });
      const cells = cellsOfGrid(grid, (row, column) => rows[row]?.[column] ?? '');
      const from = {
        rows: [0, ...grid.rows.map((row) => (row === undefined ? null : row + 1))],
        columns: grid.columns.map((each) => each ?? null),
      };
      return answer({ rows: [names, ...cells], from });
    },
  },
});

/** The answer of the writer. For a changed table it says which rows and columns the old ones were, so that cells keep their looks. */
const answer = (table: TextRows | { rows: TextRows; from: object }) => ({ generatedtable: JSON.stringify(table) });

const textsIn = (present: unknown): string[][] => (Array.isArray(present) ? present.map((row) => [row].flat().map(String)) : []);
