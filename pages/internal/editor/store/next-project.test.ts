import { afterEach, expect, test, vi } from 'vitest';
import { encodeValue } from '#contract/remote-call.ts';
import { takeNext } from './next-project.ts';

afterEach(() => vi.useRealTimers());

const give = (id: string) =>
  sessionStorage.setItem('qzNextProject', encodeValue({ project: { id, created: new Date(5) }, hasDrafts: false, asked: Date.now() }));

test.each([
  { way: 'the project that the window goes to', given: 'a', waits: 100, takes: { id: 'a', created: new Date(5) } },
  { way: 'no other project', given: 'b', waits: 100, takes: undefined },
  { way: 'nothing that may be outdated', given: 'a', waits: 60_000, takes: undefined },
])('a page takes over $way, and only once', ({ given, waits, takes }) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  give(given);
  vi.setSystemTime(Date.now() + waits);
  expect([takeNext('a')?.project, takeNext('a'), takeNext(given)]).toEqual([takes, undefined, undefined]);
});
