import { cells } from '#contract/ai/board-table.ts';
import { kind } from '../kind.ts';

/** Values for some lines of a table. */
export default kind({ asked: ['gencells'], answers: cells, reply: (answer) => answer });
