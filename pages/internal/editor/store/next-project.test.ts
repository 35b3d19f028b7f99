/*
 * Checks how an answer about a project passes from one page to the next through session storage,
 * and when it no longer counts. The module keeps what was asked for in one variable, so
 * `askForNext` comes first in the tests that look at it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { Unanswered } from '#common/remote.ts';
import { encodeValue } from '#contract/remote-call.ts';
import { askForNext, isAnswered, isAskedFor, takeNext, whenAnswered } from './next-project.ts';

afterEach(() => vi.useRealTimers());

test.each([
  { way: 'the project that the window goes to', given: 'a', waits: 100, takes: { id: 'a', created: new Date(5) } },
  { way: 'no other project', given: 'b', waits: 100, takes: undefined },
  { way: 'nothing that may be outdated', given: 'a', waits: 60_000, takes: undefined },
  { way: 'nothing that somebody else was given', given: 'a', username: 'grace', waits: 100, takes: undefined },
])('a page takes over $way, and only once', ({ given, username = 'ada', waits, takes }) => {
  // Only the date is faked; timers run on, which `whenAnswered` and `expect.poll` need.
  vi.useFakeTimers({ toFake: ['Date'] });
  QZ_UserSession.setUser({ username: 'ada' } as never);
  const next = { username, project: { id: given, created: new Date(5) }, hasDrafts: false, asked: Date.now() };
  sessionStorage.setItem('qzNextProject', encodeValue(next));
  vi.setSystemTime(Date.now() + waits);
  // The first call removes the stored text even when it refuses it. So with `b` given, asking for
  // `a` yields nothing, and asking for `b` afterwards does too.
  expect([takeNext('a')?.project, takeNext('a'), takeNext(given)]).toEqual([takes, undefined, undefined]);
});

test.each([
  { fails: new Error('You have no access to this project.'), says: 'You have no access to this project.', asksAgain: true },
  { fails: new Unanswered(), says: '', asksAgain: false },
])('of a project that fails with "$fails.message" the window hears "$says" before it leaves', async ({ fails, says, asksAgain }) => {
  QZ_UserSession.setUser({ username: 'ada' } as never);
  Object.assign(QZ_ProjectManager, { getProjectInfoData: () => Promise.reject(fails) });
  askForNext('', 'gone', '');
  // Asking about another project leaves the pending one alone. A refusal with a reason forgets it,
  // whereas `Unanswered` gives an empty reason and keeps it.
  expect([await whenAnswered('other'), await whenAnswered('gone'), isAskedFor('gone')]).toEqual(['', says, !asksAgain]);
});

test('an answer that has waited for the user, who was asked whether to leave, is none for the next page', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  QZ_UserSession.setUser({ username: 'ada' } as never);
  // The empty `unsaved` list is still truthy. Without it the answer would become an empty text,
  // and `isAnswered` would stay false.
  Object.assign(QZ_ProjectManager, { getProjectInfoData: async () => ({ id: 'a', unsaved: [] }) });
  askForNext('', 'a', '');
  await expect.poll(() => isAnswered('a')).toBe(true);
  // An answer counts for less than 10,000 ms after the asking, so 60,000 is too late.
  vi.setSystemTime(Date.now() + 60_000);
  expect(isAnswered('a')).toBe(false);
});
