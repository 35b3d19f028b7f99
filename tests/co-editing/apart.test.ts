import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';
import { Wire } from './Wire.ts';

const stage = await Stage.share();

/** `QZ_ROUNDS=200` is the long form, of an hour; `QZ_SEED` gives other words, outages and deletions. */
const rounds = Number(process.env.QZ_ROUNDS ?? 2);
const firstSeed = Number(process.env.QZ_SEED ?? 1);

const rest = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

async function start() {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const { project } = windows;
  const ada = await windows.open(firstSeed);
  await ada.evaluate(() => hands.apart.noteThrown());
  const member = await windows.addMember('grace@example.com', 'Editor');
  const wire = await Wire.to(windows.url);
  onTestFinished(() => wire.close());
  const grace = await stage.openWindow({
    service: wire.url,
    user: JSON.stringify(member),
    seed: String(firstSeed + 1),
    drawingType: 'mindcove',
  });
  await grace.evaluate(({ id, company }) => hands.open(id, company), project);
  windows.pages.push(grace);
  return { windows, ada, grace, wire };
}

/** A field may close in the middle of a word: its end is a thing of its own in the drawer. */
const isDivided = (word: string, [board = '', ...drawer]: readonly string[]) =>
  [...word].some(
    (_, index) =>
      index > 0 &&
      [board, ...drawer].some((text) => text.includes(word.slice(0, index))) &&
      drawer.some((text) => text.startsWith(word.slice(index))),
  );

/** A number of the test's own, the same for the same seed. */
const numbers = (seed: number) => {
  let state = seed;
  return (below: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
};

test('whatever a colleague deletes, cuts, restores or locks during outages, each word is on the board, in the drawer, or was thrown away by who had read it', async () => {
  const { windows, ada, grace, wire } = await start();
  const next = numbers(firstSeed);
  const written = new Map<string, string>();
  let count = 0;
  for (let round = 0; round < rounds; round++) {
    const log: string[] = [];
    await ada.evaluate(() => hands.apart.beginAnew());
    await windows.quiet();
    let isOver = false;
    const write = async () => {
      while (!isOver) {
        const word = `grace${count++}x`;
        const isTyped = next(3) === 0 && (await grace.evaluate(() => hands.apart.beginNote()));
        if (isTyped) {
          written.set(word, 'typed');
          await grace.keyboard.press('Control+End');
          await grace.keyboard.type(` ${word}`, { delay: 20 });
        } else {
          const kind = await grace.evaluate((word) => hands.apart.writeSomewhere(word), word);
          if (kind) written.set(word, kind);
        }
        log.push(`${word} ${written.get(word) ?? '-'}`);
        await rest(next(120));
      }
    };
    const cut = async () => {
      while (!isOver) {
        await rest(next(1500));
        wire.cut();
        log.push('cut');
        await rest(next(2500));
        // On a slow line much is done between a fetching and its answer.
        wire.lag = next(2) * next(600);
        wire.mend();
        log.push(`mend ${wire.lag}`);
      }
    };
    const disturb = async () => {
      while (!isOver) {
        await rest(next(900));
        if (next(8) > 0) log.push(await ada.evaluate(() => hands.apart.throwAway()));
        else {
          log.push('lock');
          await windows.projects.updateReadonlyProject(windows.user, { id: windows.project.id });
          await rest(next(2000));
          await windows.projects.restoreReadonlyProject(windows.user, { id: windows.project.id });
          log.push('unlock');
        }
      }
    };
    const all = Promise.all([write(), cut(), disturb()]);
    await rest(6000);
    isOver = true;
    await all;
    wire.mend();
    await grace.evaluate(() => hands.main.editorController.endWriting());
    // Who cannot write for a moment still types, and what is lost is told once it is certain.
    await rest(2500);
    await expect.poll(() => windows.differences(() => []), { message: `round ${round}:\n${log.join(' ')}`, timeout: 30_000 }).toEqual([]);
    const [board, drawer, thrown] = await Promise.all([
      ada.evaluate(() => hands.apart.board()),
      grace.evaluate(() => hands.apart.drawer()),
      ada.evaluate(() => hands.apart.thrown()),
    ]);
    const texts = [board, ...drawer];
    const isHeld = (word: string) => texts.some((text) => text.includes(word)) || isDivided(word, texts);
    const missing = [...written].filter(([word]) => !isHeld(word) && !thrown.includes(word));
    expect(missing, `round ${round}:\n${log.join(' ')}`).toEqual([]);
    // Of a divided word the next round throws away the half on the board, which is no word for `thrown`.
    for (const word of [...written.keys()]) if (!texts.some((text) => text.includes(word))) written.delete(word);
  }
}, 10_000_000);
