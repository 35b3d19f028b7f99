import { expect, onTestFinished, test } from 'vitest';
import { Windows } from './startWindows.ts';

/** `QZ_ROUNDS=500` runs the long form. */
const rounds = Number(process.env.QZ_ROUNDS ?? 20);

test('two windows', { timeout: 600_000 }, async () => {
  const windows = await Windows.start();
  onTestFinished(() => windows.end());
  const [one, two] = [await windows.open(1), await windows.open(2)];
  await windows.quiet();
  await one.evaluate(() => {
    const m = hands.main.editorController;
    const c = m.page?.childComponents.data[0];
    c?.e2xml.addPropSingle('text', 'hello');
  });
  await windows.quiet();
  const [a, b] = await windows.states();
  expect(a?.[0]).toContain('hello');
  expect(b).toEqual(a);
});
