import { table } from '#contract/ai/table.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_AdvancedDataGrid'],
  answers: table,
  reply: ({ columns, rows }) => ({ generatedtable: JSON.stringify([columns, ...rows]) }),
  changes: {
    as: 'whole',
    /** Names of columns and of rows, which are in their first cells. */
    without({ columns, rows }, names) {
      const stays = (_: unknown, index: number) => !names.has(columns[index] ?? '');
      const left = rows.filter(([first = '']) => !names.has(first));
      return { columns: columns.filter(stays), rows: left.map((row) => row.filter(stays)) };
    },
    read(present) {
      const [columns = [], ...rows] = (Array.isArray(present) ? present : []) as string[][];
      return { columns, rows };
    },
  },
});
