/*
 * Runs the dialog for Flash projects in a real browser page, with the service and the shell
 * replaced by mocks. Each test opens the dialog, clicks one of its two buttons and checks what the
 * user gets or what the shell is asked to open.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_Authentication, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { openFlashDialog } from './flash-projects.ts';

QZ_UserSession.setUser({ username: 'ada@example.com' } as never);
afterEach(() => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
});

async function choose(name: string, permissionType = 'Editor'): Promise<void> {
  void openFlashDialog(new QZ_Project().cast({ id: 'old', title: 'Old', flash: true, permissionType } as never));
  await page.getByRole('button', { name }).click();
}

test('a converted project is offered under the key that the service was given', async () => {
  // The typed rest parameter lets the test read the key from the recorded call, where it is the
  // second argument.
  const convert = vi.fn(async (..._given: string[]) => 'done');
  Object.assign(QZ_ProjectManager, { exportFlashAsHTML5: convert });
  await choose('Convert to HTML5');
  await expect.element(page.getByRole('link')).toHaveAttribute('href', `http://localhost:8700/files/${convert.mock.calls[0]?.[1]}`);
});

// The service can fail in two ways, by answering "fail" or by rejecting, and both have to end in
// the same message without a link.
test.each([async () => 'fail', () => Promise.reject(new Error('No answer'))])(
  'a failed conversion offers nothing (%#)',
  async (convert) => {
    Object.assign(QZ_ProjectManager, { exportFlashAsHTML5: convert });
    await choose('Convert to HTML5');
    await expect.element(page.getByText('Unable to convert project to HTML5!')).toBeVisible();
    expect(page.getByRole('link').query()).toBeNull();
  },
);

// The role may come as the text "null", which has to open the editor as the owner.
test.each([
  ['Editor', 'Editor'],
  ['null', 'Owner'],
])('with the role %s the former editor opens as %s, by a registered key', async (role, perm) => {
  const [register, open] = [vi.fn(async (..._given: string[]) => {}), vi.fn()];
  Object.assign(QZ_Authentication, { addSecureKeyHash: register });
  Object.assign(shell, { openInSystemBrowser: open });
  await choose('Open in the Flash editor', role);
  // Compared as text, so the parameters must stand in the order in which the code under test
  // appends them.
  const query = `editor=on&publicid=${register.mock.calls[0]?.[1]}&projectid=old&perm=${perm}&template=`;
  await vi.waitFor(() => expect(open).toHaveBeenCalledWith(`http://localhost:8700/index.jsp?${query}`), 30_000);
});
