/*
 * Checks the alerts together with what the user sees of them: the bell, the open panel and the
 * dialog of a seat offer. Each test subclasses SharingAlerts with the hooks stubbed that would
 * open an alert or raise a toast, so only the list, the unread count and the calls to the service
 * are left to look at.
 */
import { render } from 'lit';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_TeamManager } from '#common/managers.ts';
import { QZ_LogShared } from '#common/records/logs.ts';
import { Refused, Unanswered } from '#common/remote.ts';
import { seatOffer } from '#contract/records/LogRecord.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { alertButton } from './alert-panel.ts';
import { SharingAlerts } from './SharingAlerts.ts';

test('what comes while somebody looks at the notifications is new there, and leaves no number at the bell', async () => {
  const root = document.createElement('div');
  class TestAlerts extends SharingAlerts {
    async openAlert() {}
    protected notifyAlert() {}
    /**
     * Drawing the bell draws an open panel too, so this one render keeps both up to date.
     */
    redraw() {
      render(alertButton(this), root);
    }
  }
  document.body.replaceChildren(root);
  const alerts = new TestAlerts();
  alerts.redraw();
  const bell = page.getByRole('button', { name: 'Notifications' });
  await bell.click();
  alerts.applyAlertTemplate([]);
  alerts.receive({
    cmd: 'notice',
    sessionID: '',
    sender: 'grace@example.com',
    senderName: 'Grace',
    message: 'has added a page',
    logcmd: 'ADD-PAGE',
  });
  await expect.element(page.getByRole('img', { name: 'New' })).toBeInTheDocument();
  // The bubble with the number is the bell's only text and is left out at 0 unread.
  await expect.element(bell).toHaveTextContent(/^$/);
});

test('whoever follows the toast of an alert finds no number for it at the bell, and one for the others', async () => {
  const read = vi.fn();
  fakeService({ read });
  class TestAlerts extends SharingAlerts {
    readonly toasts: QZ_LogShared[] = [];
    async openAlert() {}
    protected notifyAlert(alert: QZ_LogShared) {
      this.toasts.push(alert);
    }
    redraw() {}
  }
  const alerts = new TestAlerts();
  // Same sender, different messages: the call to the service below can then be told apart by its
  // message.
  for (const message of ['Shared “Plan” with you', 'has added a page'])
    alerts.receive({ cmd: 'notice', sessionID: '', sender: 'grace@example.com', senderName: 'Grace', message, logcmd: 'ADD-MEMBER' });
  await alerts.open(alerts.toasts[0] as QZ_LogShared);
  // Two came in and one was opened, which leaves 1.
  expect(alerts.unreadItems).toBe(1);
  // The exact list also shows that the second alert was not reported as read.
  await expect.poll(() => read.mock.calls).toEqual([['grace@example.com', 'Shared “Plan” with you']]);
});

test('the offer of a seat that the team has withdrawn goes once the user has read so, and stays while the service does not answer', async () => {
  class TestAlerts extends SharingAlerts {
    async openAlert() {}
    protected notifyAlert() {}
    redraw() {}
  }
  const alerts = new TestAlerts();
  const offer = Object.assign(new QZ_LogShared(), { logtype: seatOffer, logdata: '{"company":"c"}' });
  alerts.logSharedCollection = [offer];
  // The order matters, as both rounds use the same offer: the unanswered one must leave it in the
  // list for the refusal to remove.
  for (const [problem, left] of [
    [new Unanswered(), 1],
    [new Refused('This team has no seat for you any more.'), 0],
  ] as const) {
    Object.assign(QZ_TeamManager, { answerSeat: () => Promise.reject(problem) });
    // Not awaited yet, because it settles only after the click in the dialog.
    const opened = alerts.open(offer);
    await page.getByRole('button', { name: 'Join the team' }).click();
    await opened;
    expect(alerts.logSharedCollection).toHaveLength(left);
  }
});
