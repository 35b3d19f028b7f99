import { cells } from '#contract/ai/board-table.ts';
import { toolKind } from '../kind.ts';

/** Values for some lines of a table. */
export default toolKind({ asked: ['gencells'], answers: cells, reply: (answer) => answer });
