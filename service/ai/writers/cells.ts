import { cells } from '../forms/board-table.ts';
import { toolWriter } from '../writer.ts';

/** Values for some lines of a table. */
export default toolWriter({ asked: ['gencells'], answers: cells, reply: (answer) => answer });
