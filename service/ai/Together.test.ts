import { expect, test } from 'vitest';
import { Together } from './Together.ts';

/** Somebody who wants the same as all others here. Each has it made in their own way. */
function person(together: Together) {
  const cancel = new AbortController();
  let end = (_result: string | Error) => {};
  const told = { isMaking: false, hasFound: false };
  const make = () =>
    new Promise<string>((resolve, reject) => {
      told.isMaking = true;
      end = (result) => (typeof result === 'string' ? resolve(result) : reject(result));
    });
  const found = () => {
    told.hasFound = true;
  };
  const answer = together.make('line', make, cancel.signal, found).catch((error: Error) => error.name);
  return { told, answer, cancel: () => cancel.abort(), end: (result: string | Error) => end(result) };
}

test('who wants what is being made waits for it', async () => {
  const together = new Together();
  const [first, second] = [person(together), person(together)];
  first.end('a voice');
  expect([await first.answer, await second.answer]).toEqual(['a voice', 'a voice']);
  expect([first.told, second.told]).toEqual([
    { isMaking: true, hasFound: false },
    { isMaking: false, hasFound: true },
  ]);
  const later = person(together);
  later.end('another');
  expect(await later.answer).toBe('another');
});

test('where the first fails, one of those that wait has it made for the rest', async () => {
  const together = new Together();
  const [first, second, third] = [person(together), person(together), person(together)];
  first.end(new TypeError('No answer'));
  expect(await first.answer).toBe('TypeError');
  await expect.poll(() => second.told.isMaking).toBe(true);
  second.end('a voice');
  expect([await second.answer, await third.answer]).toEqual(['a voice', 'a voice']);
  expect(third.told).toEqual({ isMaking: false, hasFound: true });
});

test('who gives up waits no longer, and leaves the others what they wait for', async () => {
  const together = new Together();
  const [first, second, third] = [person(together), person(together), person(together)];
  second.cancel();
  expect(await second.answer).toBe('AbortError');
  first.end('a voice');
  expect(await third.answer).toBe('a voice');
});
