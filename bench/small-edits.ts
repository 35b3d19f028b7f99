import { amount, type Benchmark } from './benchmark.ts';
import { collectGarbage } from './support/collect-garbage.ts';
import { startHalfYear } from './support/half-year-account.ts';
import { openBoard } from './support/open-board.ts';
import { letGo } from './support/whole-board.ts';

const { page, addressOf, end } = await startHalfYear();
const tools = await page.context().newCDPSession(page);
let edits = 0;
/** What the window needs once all steps that can be taken back are there. */
let first = 0;

/** The window's memory after a thousand small edits on the board of a team after half a year, against that after the first 200. */
export default {
  limit: 1.1,
  pairs: 5,
  async ours() {
    if (edits === 0) {
      await openBoard(page, await addressOf('mindcove-editorview', 'wall'));
      await page.evaluate(() => globalThis.qz_main.editorController?.zoomTo(1));
    }
    for (let count = 0; count < amount(200, 10); count++) await edit(edits++);
    // Until all of it is saved, and kept as a revision, the window has the text of the page twice.
    await page.evaluate(async () => {
      const { editorController: editor } = globalThis.qz_main;
      await editor?.saveNow();
      await (await editor?.use('revisionController'))?.saveRevision(true);
    });
    const size = await memory();
    first ||= size;
    return size;
  },
  bare: async () => first,
  async tearDown() {
    await letGo(page);
    await end();
  },
} satisfies Benchmark;

/** Moves one of the things in view, writes in it, copies it and deletes the copy, or takes the last step back. */
async function edit(index: number): Promise<void> {
  await page.evaluate((index) => {
    const { editorController: editor } = globalThis.qz_main;
    const drawn = editor?.page?.childComponents.data.filter(({ isDrawn }) => isDrawn) ?? [];
    editor?.selectItems(drawn.slice(index % drawn.length).slice(0, 1));
  }, index * 7);
  const { keyboard } = page;
  if (index % 10 === 9) {
    await keyboard.press('Control+d');
    await keyboard.press('Delete');
  } else if (index % 5 === 0) {
    await keyboard.type('Ship it');
    await keyboard.press('Escape');
  } else if (index % 7 === 0) await keyboard.press('Control+z');
  else await keyboard.press(index % 2 ? 'ArrowRight' : 'ArrowLeft');
}

async function memory(): Promise<number> {
  await collectGarbage(tools);
  return (await tools.send('Runtime.getHeapUsage')).usedSize;
}
