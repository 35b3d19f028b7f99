/*
 * Checks when the news card shows by itself, against the day on which the user joined. `openBoard`
 * sets up an editor, a user and a stubbed service with one entry, lets the delay of `schedule`
 * pass, and returns `shown`, which renders the card anew at each call and reads its heading.
 */
import { render } from 'lit';
import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { WhatsNew } from './WhatsNew.ts';

const entry = { day: '2026-03-05', title: 'Kanban boards', text: 'Plan the work beside your ideas.' };

/** What the card says, once its time has come on a board of somebody who joined then. */
async function openBoard(createDate: string) {
  // `fetchWhatsNew` prefers the copy in the session's storage, so one left by an earlier test
  // would keep the stub from being called.
  sessionStorage.clear();
  const { editor } = await openTestEditor({ first: '<component type="Page"><children></children></component>' });
  QZ_UserSession.setUser({ username: 'ada@example.com', createDate } as never);
  const getWhatsNew = vi.fn(async () => ({ v: '1', since: '', entries: [entry] }));
  Object.assign(QZ_DerezManager, { getWhatsNew });
  Object.assign(qz_main, { WORKSPACE_WINDOW: true, IDEAMODE: true });
  const [news, ground] = [new WhatsNew(editor), document.createElement('div')];
  document.body.append(ground);
  const shown = () => {
    render(news.draw(), ground);
    return ground.querySelector('h2')?.textContent;
  };
  // Only `setTimeout` is faked, to skip the two seconds of `schedule`. The real one must be back
  // before `expect.poll`, which waits with timers.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  news.schedule();
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  await expect.poll(() => getWhatsNew.mock.calls.length).toBe(1);
  return { news, shown, ground };
}

test('the news comes to who was here before it, and makes way while another presents', async () => {
  const { shown } = await openBoard('2026-03-04T12:00:00Z');
  await expect.poll(shown).toBe(entry.title);
  Object.assign(qz_main, { PRESENTER_MODE: true, PRESENTER_OWNER: false });
  expect(shown()).toBe(undefined);
  Object.assign(qz_main, { PRESENTER_MODE: false });
  expect(shown()).toBe(entry.title);
});

test('who has come since is not greeted with it, and finds it in the menu as nothing new', async () => {
  const { news, shown, ground } = await openBoard('2026-03-05T12:00:00Z');
  const show = vi.spyOn(news as unknown as { show(): Promise<void> }, 'show');
  // Time for a wrong `show` to happen. Joined on 2026-03-05, the day of the entry, the user gets
  // no card, as `isNew` asks for a later day.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([show.mock.calls.length, shown()]).toEqual([0, undefined]);
  await news.openWhatsNew();
  expect([shown(), ground.querySelector('.qz-tag')]).toEqual([entry.title, null]);
});
