import { expect, test } from 'vitest';
import { Refusal } from '../Refusal.ts';
import { inTurns } from './one-at-a-time.ts';

const eve = (name: (number: number) => string) => Array.from({ length: 40 }, (_, number) => name(number));

test.each([
  ['under one name', eve(() => 'eve'), ['ada', 'bert']],
  ['under a new name each time', eve((number) => `eve ${number}`), ['ada', 'bert']],
])('somebody asks for much %s: who comes before or after has a turn soon, and nothing is lost', async (_, much, others) => {
  const [done, taking] = [[] as string[], inTurns(2)];
  let running = 0;
  const ask = (asker: string) =>
    taking(async () => {
      expect(++running).toBeLessThanOrEqual(2);
      await new Promise((resolve) => setTimeout(resolve, 1));
      running--;
      done.push(asker);
      if (asker.startsWith('eve')) throw new Error('A failure stops nobody.');
    }, asker).catch(() => {});
  const asked = ['dan', 'cleo', 'early', ...much, ...others];
  await Promise.all(asked.map(ask));
  expect(done.slice(0, 8)).toEqual(expect.arrayContaining(['early', ...others]));
  expect(done.toSorted()).toEqual(asked.toSorted());
});

test('who is known does not wait for strangers, however many come meanwhile; only one work at a time goes first', async () => {
  const [done, taking] = [[] as string[], inTurns(2)];
  const ask = (asker: string, isKnown: boolean) =>
    taking(
      async () => {
        await new Promise((resolve) => setTimeout(resolve, 1));
        done.push(asker);
      },
      asker,
      isKnown,
    );
  const first = eve((number) => `eve ${number}`).map((name) => ask(name, false));
  const ada = ['ada', 'ada', 'ada'].map((name) => ask(name, true));
  const later = eve((number) => `later ${number}`).map((name) => ask(name, false));
  await Promise.all([...first, ...ada, ...later]);
  expect(done.indexOf('ada')).toBeLessThan(6);
  expect(done.slice(0, 20).filter((name) => name === 'ada')).toHaveLength(1);
});

test('what one asks for is done in its order', async () => {
  const [done, taking] = [[] as number[], inTurns(1)];
  const numbers = Array.from({ length: 9 }, (_, number) => number);
  await Promise.all(numbers.map((number) => taking(async () => done.push(number), 'ada')));
  expect(done).toEqual(numbers);
});

test('of more than may wait those are refused who asked for most; who came first or last has a turn', async () => {
  const [done, taking] = [[] as string[], inTurns(2, 10)];
  const ask = (asker: string) =>
    taking(async () => done.push(asker), asker).catch((error) => {
      expect(error).toBeInstanceOf(Refusal);
    });
  const strangers = Array.from({ length: 30 }, (_, number) => `stranger ${number}`);
  await Promise.all(['ada', ...eve(() => 'eve'), 'bert'].map(ask));
  expect([done.length, done.includes('ada'), done.includes('bert')]).toEqual([12, true, true]);
  done.length = 0;
  await Promise.all(strangers.map(ask));
  expect([done.length, done.includes('stranger 2'), done.includes('stranger 29')]).toEqual([12, true, true]);
});
