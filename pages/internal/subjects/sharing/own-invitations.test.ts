/*
 * Checks how invitations are offered to the user: as a question in a dialog, as an alert once put
 * off, and as neither when they have ended. `invite` fakes the service and the mail lookup over
 * one shared state, and `openWindow` starts the offer as one window would and hands back the means
 * to steer and observe it. A test changes what the service holds, then signals it or presses a
 * button. Results are polled, since dialogs and alerts come asynchronously.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { offerInvitations } from './own-invitations.ts';

/**
 * Empty when no dialog is open, so comparing with an empty string asserts that nothing is asked.
 */
const shown = () => document.querySelector('dialog[open]')?.textContent ?? '';
const asks = (words: string) => expect.poll(shown).toContain(words);
/**
 * A missing button is passed over in silence; the failure then shows in the expectation that
 * follows.
 */
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('dialog[open] button')].find(({ textContent }) => textContent?.trim() === name)?.click();
/** Long enough for a question that would come. */
const wait = () => new Promise((resolve) => setTimeout(resolve, 300));

beforeEach(() => {
  // Session storage outlives a test, so without this one test could see what an earlier one left
  // there.
  sessionStorage.clear();
  QZ_UserSession.setUser({ username: 'grace@x.org' } as never);
});

/** The service invites to so much as holds; `mails` lie on this computer, the newest first. */
function invite(...mails: string[]) {
  // The count is kept apart from the mails, so that a test can have invitations waiting without
  // any mail on this computer.
  const state = { mails, count: mails.length, role: 'Editor' };
  const findOwnMail = async (_to: string, _subject: string, before?: string) => {
    // Steps from one mail to the next older. Without `before` the index is -1, which leads to
    // entry 0, the newest; with Screens and Plan in the list, Screens leads to Plan, and Plan to
    // undefined.
    const path = state.mails[state.mails.indexOf(before ?? '') + 1];
    return path ? { path, text: `https://x.org/join?key=${path}` } : undefined;
  };
  Object.assign(shell, { findOwnMail });
  const holding: Record<string, string> = {};
  const hold = (...titles: string[]) => {
    // The object is emptied in place because the fake service was given this same one. The mails
    // stay, so a mail can outlast its invitation.
    for (const title of Object.keys(holding)) delete holding[title];
    for (const title of titles)
      holding[`key=${title}`] = JSON.stringify({ title, sender: 'Ada', kind: 'board', role: state.role, userid: 'grace@x.org' });
    state.count = titles.length;
  };
  hold(...mails);
  const accept = (_user: unknown, key: string) => {
    if (!(`key=${key}` in holding)) throw new Error('This invitation has ended');
    // Accepting leaves nothing held and sets the count to 0, as for an invitation that is used up.
    hold();
    return null;
  };
  const calls = fakeService({ countInvitations: () => state.count, acceptInvitation: accept, listMailFates: () => [] }, holding);
  const accepted = () => calls.filter(([method]) => method === 'acceptInvitation').map((call) => call.at(-1));
  return { state, hold, accepted };
}

function openWindow() {
  const lifetime = new AbortController();
  // Ends the window even when its test fails halfway, so its listeners cannot disturb the next
  // test.
  onTestFinished(() => lifetime.abort());
  let tell = () => {};
  const follow = ({ invited }: { invited(): void }) => {
    tell = invited;
  };
  const leaveQuestion = vi.fn();
  const open = vi.fn(async () => {});
  offerInvitations({ follow, onJoin() {} } as never, { leaveQuestion }, open, lifetime.signal);
  // Undefined both before the first call and after a call that clears the alert.
  const waiting = () => leaveQuestion.mock.lastCall?.[0]?.logMessage;
  // `tell` is wrapped because `follow` replaces the variable; handing out its value directly could
  // leave a test with the empty function.
  return { tell: () => tell(), waiting, open, leave: () => lifetime.abort() };
}

test('what is left for later waits among the alerts, with the next board too, and a new one comes', async () => {
  const { state, hold } = invite('Plan');
  const first = openWindow();
  await asks('Ada invites you to “Plan”');
  press('Not now');
  await expect.poll(first.waiting).toContain('“Plan”');
  first.leave();
  // A second window in the same session: what was put off in the first must return as an alert,
  // without a dialog.
  const next = openWindow();
  await expect.poll(next.waiting).toContain('“Plan”');
  expect(shown()).toBe('');
  state.mails.unshift('Screens');
  hold('Screens', 'Plan');
  // It takes the keys from nobody who is writing.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  dispatchEvent(new Event('focus'));
  // The key press came just before the focus, so the question must still be held back after 300
  // ms. The poll below then expects it to come by itself.
  await wait();
  expect(shown()).toBe('');
  await asks('“Screens”');
  press('Not now');
  await expect.poll(next.waiting).toContain('“Screens”');
  // Screens has ended and Plan was put off earlier, so Plan goes back among the alerts and is not
  // asked about again.
  hold('Plan');
  next.tell();
  await expect.poll(next.waiting).toContain('“Plan”');
  expect(shown()).toBe('');
});

test('the question is about what holds now, and ends with the answer that is given elsewhere', async () => {
  const { state, hold, accepted } = invite('Plan');
  const { tell, open, waiting } = openWindow();
  await asks('“Plan”');
  state.mails.unshift('Plan2');
  hold('Plan2');
  tell();
  await asks('“Plan2”');
  // The key stays the same and only the role changes, yet the open question has to follow.
  state.role = 'Reviewer';
  hold('Plan2');
  tell();
  await asks('as Reviewer');
  press('Join');
  await expect.poll(() => open.mock.calls).toMatchObject([[{ title: 'Plan2' }]]);
  expect(accepted()).toEqual(['Plan2']);
  tell();
  state.mails.unshift('Offers');
  hold('Offers');
  tell();
  await asks('“Offers”');
  hold();
  tell();
  await expect.poll(shown).toBe('');
  expect(waiting()).toBeUndefined();
  // Nobody tells when an invitation ends with the right of whoever has sent it.
  state.mails.unshift('Prices');
  hold('Prices');
  tell();
  await asks('“Prices”');
  // No signal is given here, so the question is still open when Join is pressed and the service
  // refuses. The dialog must close without leaving an alert, and `open` keeps its single call from
  // Plan2.
  hold();
  press('Join');
  await wait();
  expect([shown(), waiting(), open.mock.calls.length]).toEqual(['', undefined, 1]);
});

test('whoever reads their mails elsewhere is led there, as long as something waits, and once for all that does', async () => {
  const { state } = invite();
  state.count = 2;
  const { tell, waiting } = openWindow();
  await asks('Something was shared with you');
  press('OK');
  await expect.poll(waiting).toBe('Something was shared with you');
  // A count that falls from 2 to 1 brings nothing new, so no question comes; the rise to 3 further
  // down asks again.
  state.count = 1;
  tell();
  await wait();
  expect(shown()).toBe('');
  state.count = 3;
  tell();
  await asks('Something was shared with you');
  state.count = 0;
  tell();
  await expect.poll(shown).toBe('');
  await expect.poll(waiting).toBeUndefined();
});
