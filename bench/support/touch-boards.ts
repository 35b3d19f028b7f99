import type { Benchmark } from '../benchmark.ts';
import { forgetTasks, longestTask, noteLongTasks, noticed } from './long-tasks.ts';
import { openBoard } from './open-board.ts';
import type { startSignedIn } from './start-signed-in.ts';
import { letGo, seeWhole } from './whole-board.ts';

interface Touches {
  /** Begins where the board then is: without it, seen as a whole. */
  goThere?(board: string): Promise<unknown>;
  /** What people do there, which alone is measured. */
  touch(board: string): Promise<unknown>;
  leave?(board: string): Promise<unknown>;
}

/** The longest time for which the window stands still at any touch of these boards, against what people notice. */
export async function touchBoards(
  { page, addressOf, end }: Pick<Awaited<ReturnType<typeof startSignedIn>>, 'page' | 'addressOf' | 'end'>,
  boards: readonly string[],
  { goThere = () => seeWhole(page), touch, leave }: Touches,
): Promise<Pick<Benchmark, 'ours' | 'bare' | 'tearDown'>> {
  await noteLongTasks(page);
  return {
    async ours() {
      const times: number[] = [];
      for (const board of boards) {
        await openBoard(page, await addressOf('mindcove-editorview', board));
        await goThere(board);
        await forgetTasks(page);
        await touch(board);
        times.push(await longestTask(page));
        await leave?.(board);
        await letGo(page);
      }
      return Math.max(...times);
    },
    bare: noticed,
    tearDown: end,
  };
}
