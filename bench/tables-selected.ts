import { amount, type Benchmark } from './benchmark.ts';
import { plannedBoard } from './support/half-year.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { touchBoards } from './support/touch-boards.ts';

const program = await startSignedIn();
const { page, addBoard } = program;
await addBoard('plans', plannedBoard(amount(2000, 20), amount(9, 1)));

/**
 * The longest time for which the window stands still while all of a board is selected, written in bold, copied and taken away, with large tables
 * and a mind map among its things: to lay out one of those takes the browser a whole frame.
 */
export default {
  limit: 1.5,
  pairs: 3,
  ...(await touchBoards(program, ['plans'], { touch })),
} satisfies Benchmark;

async function touch(): Promise<void> {
  for (const key of ['Control+b', 'Control+d', 'Delete']) {
    for (const each of ['Control+a', key, 'Control+z']) {
      await page.keyboard.press(each);
      await page.waitForTimeout(amount(1500, 100));
    }
  }
}
