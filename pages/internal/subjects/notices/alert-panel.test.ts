import { render } from 'lit';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { QZ_LogShared } from '#common/records/logs.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { alertButton } from './alert-panel.ts';
import { SharingAlerts } from './SharingAlerts.ts';

test('what comes while somebody looks at the notifications is new there, and leaves no number at the bell', async () => {
  const root = document.createElement('div');
  class TestAlerts extends SharingAlerts {
    async openAlert() {}
    protected notifyAlert() {}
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
  for (const message of ['Shared “Plan” with you', 'has added a page'])
    alerts.receive({ cmd: 'notice', sessionID: '', sender: 'grace@example.com', senderName: 'Grace', message, logcmd: 'ADD-MEMBER' });
  await alerts.open(alerts.toasts[0] as QZ_LogShared);
  expect(alerts.unreadItems).toBe(1);
  await expect.poll(() => read.mock.calls).toEqual([['grace@example.com', 'Shared “Plan” with you']]);
});
