import { render } from 'lit';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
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
