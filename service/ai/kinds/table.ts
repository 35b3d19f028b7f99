/*
 * Stores a table as one JSON array with the columns first and the rows after them; `read` splits
 * it again and takes anything but an array as empty.
 */
import { table } from '../../../contract/ai/table.ts';
import { kind } from '../kind.ts';

export default kind({
  asked: ['QZ_AdvancedDataGrid'],
  answers: table,
  reply: ({ columns, rows }) => ({ generatedtable: JSON.stringify([columns, ...rows]) }),
  changes: {
    as: 'whole',
    read(present) {
      const [columns = [], ...rows] = (Array.isArray(present) ? present : []) as string[][];
      return { columns, rows };
    },
  },
});
