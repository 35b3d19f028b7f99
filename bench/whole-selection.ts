import { amount, type Benchmark } from './benchmark.ts';
import { halfYearBoard } from './support/half-year.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { touchBoards } from './support/touch-boards.ts';

const program = await startSignedIn();
const { page, addBoard } = program;
await addBoard('wall', halfYearBoard(amount(3000, 60)));

/** What people do with all that they have selected; each is taken back by as many undos. */
const edits: readonly (readonly [keys: readonly string[], undos: number])[] = [
  [['ArrowRight'], 1],
  [['Control+b'], 1],
  [['Control+d'], 1],
  [['Control+c', 'Control+v'], 1],
  [['Control+x'], 1],
  [['Delete'], 1],
  [['Control+g', 'Control+Shift+g'], 2],
  [['Control+l'], 1],
];

/**
 * The longest time for which the window stands still while all 3,000 things of a team's board are selected, dragged, changed, copied, taken away
 * and written in another font. It takes 70 to 140 ms.
 */
export default {
  limit: 1.6,
  pairs: 3,
  ...(await touchBoards(program, ['wall'], { touch })),
} satisfies Benchmark;

/** The window hears of that font only now. */
async function chooseWebFont(): Promise<void> {
  const { editorController: editor } = globalThis.qz_main;
  const written = editor?.getSelectedComponents().filter((component) => 'fontType' in component) ?? [];
  (await editor?.use('fontController'))?.applyFont({ fontType: 'Oswald', isGoogleFontUsed: true }, written);
}

async function touch(): Promise<void> {
  const { keyboard, mouse } = page;
  const press = async (key: string) => {
    await keyboard.press(key);
    await page.waitForTimeout(amount(1000, 100));
  };
  for (const [keys, undos] of edits) {
    await press('Control+a');
    for (const key of keys) await press(key);
    for (let undo = 0; undo < undos; undo++) await press('Control+z');
  }
  await press('Control+a');
  await page.evaluate(chooseWebFont);
  await page.waitForTimeout(amount(3000, 100));
  await press('Control+z');
  await press('Control+a');
  const { x, y, width, height } = (await page.locator('.qzWFCompCls').first().boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  await mouse.move(x + width / 2, y + height / 2);
  await mouse.down();
  await mouse.move(x + 60, y + 40, { steps: 20 });
  await mouse.up();
  await press('Control+z');
}
