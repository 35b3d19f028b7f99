/*
 * Lets three people write at once into components that start empty, and checks that no word is
 * lost. The owner creates one component of each kind and saves before the others open the board;
 * each round then adds words to `written`, which is compared with the texts once the windows
 * agree.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

/** `QZ_ROUNDS=20` is the long form; `QZ_SEED` writes in another order. */
const rounds = Number(process.env.QZ_ROUNDS ?? 2);
const firstSeed = Number(process.env.QZ_SEED ?? 1);
const people = ['ada', 'grace', 'lin'];

test('three people begin empty components of every kind at once, through outages, and every word of theirs is there at the end', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.open(firstSeed);
  const kinds = await owner.evaluate(async () => {
    const { editorController: editor } = hands.main;
    // The kind also serves as the id, so a word can be looked up later by its kind.
    for (const cid of hands.writableKinds) await editor.invokeComponent(cid, 'new_noundo', 0, 0, { values: { cid }, noselectcomp: true });
    await editor.saveProject();
    return hands.writableKinds;
  });
  await windows.openForEditors(people.slice(1), firstSeed);
  const written = new Set<string>();
  for (let round = 0; round < rounds; round++) {
    // Nobody hears of the others before all have begun; later one is away at a time.
    const away = round === 0 ? windows.pages : [windows.pages[round % 3]];
    for (const page of away) await page?.evaluate(() => hands.loseConnection(3000));
    const words = await Promise.all(
      windows.pages.map((page, index) => page.evaluate((name) => hands.writeWords(name, 3), `${people[index]}${round}n`)),
    );
    for (const [kind, word] of words.flat()) written.add(`${kind} ${word}`);
    await expect.poll(() => windows.differences(() => []), { message: `round ${round}` }).toEqual([]);
    const texts = new Map(await owner.evaluate(() => hands.textsOfAll()));
    // An entry such as `kind word` is split at its space. A kind without any text counts as
    // missing too.
    const missing = [...written].filter((each) => !texts.get(each.split(' ')[0] as string)?.includes(each.split(' ')[1] as string));
    expect(missing, `round ${round}`).toEqual([]);
  }
  // With two rounds, three people and three words each, this is 18 for every kind; the set would
  // fall short if words were repeated.
  expect(written.size).toBe(rounds * people.length * 3 * kinds.length);
});
