import { expect, test } from 'vitest';
import { oneAtATime } from './one-at-a-time.ts';

test('one after another; whoever asks for much takes turns with the others, and a failure stops nobody', async () => {
  const [done, inOrder] = [[] as string[], oneAtATime()];
  let running = 0;
  const ask = (name: string, asker: string) =>
    inOrder(async () => {
      expect(++running).toBe(1);
      await new Promise((resolve) => setTimeout(resolve, 1));
      running--;
      done.push(name);
      if (name === 'eve 2') throw new Error(name);
    }, asker).catch(() => {});
  const eve = [1, 2, 3, 4].map((number) => ask(`eve ${number}`, 'eve'));
  await Promise.all([...eve, ask('ada', 'ada'), ask('bert', 'bert')]);
  await ask('late', 'ada');
  expect(done).toEqual(['eve 1', 'eve 2', 'ada', 'bert', 'eve 3', 'eve 4', 'late']);
});
