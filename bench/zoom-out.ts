import { amount, type Benchmark } from './benchmark.ts';
import { halfYearBoard, toolBoard } from './support/half-year.ts';
import { openBoard } from './support/open-board.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { touchBoards } from './support/touch-boards.ts';
import { letGo, seeWhole } from './support/whole-board.ts';

const program = await startSignedIn();
const { page, addBoard, addressOf } = program;
const boards = { wall: halfYearBoard(amount(3000, 60)), tools: toolBoard(amount(300, 15)) };
for (const [id, form] of Object.entries(boards)) {
  await addBoard(id, form);
  await openBoard(page, await addressOf('mindcove-editorview', id));
  await goNear();
  await page.waitForTimeout(amount(1000, 100));
  await letGo(page);
}

/**
 * The longest time for which the window stands still while a board is first seen as a whole: one of 3,000 things, and one of 300 Kanbans,
 * tables, drawings and the like. Below 50 ms it counts as none.
 */
export default {
  limit: 0.9,
  pairs: 5,
  ...(await touchBoards(program, Object.keys(boards), { goThere: async () => {}, touch: () => seeWhole(page), leave: goNear })),
} satisfies Benchmark;

/** The board opens there the next time: then nothing but what lies near the view has been drawn. */
async function goNear(): Promise<void> {
  await page.evaluate(() => globalThis.qz_main.editorController?.zoomTo(1));
}
