import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { shared, shell } from '#common/shell.ts';
import { closeDialogs, isDialogOpen } from '#common/widgets/dialog.ts';
import type { UpdateState } from '#contract/main/updates.ts';
import { QZ_Main } from '../QZ_Main.ts';

const ready = { status: 'downloaded', version: '2.1', currentVersion: '' } as UpdateState;
const opened = vi.fn();
const listWindows = vi.fn();
let main: QZ_Main;

beforeEach(() => {
  main = new QZ_Main();
  globalThis.qz_main = {} as never;
  // The mock is shared by the platform runs, and each compares the whole list of its calls.
  opened.mockClear();
  listWindows.mockResolvedValue([]);
  Object.assign(shell, {
    listWindows,
    openInSystemBrowser: opened,
    'qz-autoupdate-install': async () => ({ started: false, error: 'blocked' }),
  });
  Object.assign(shared.release, {
    version: '2.0',
    arch: 'arm64',
    feeds: ['https://get.example/feed'],
    downloadHost: 'https://get.example',
  });
});
afterEach(async () => {
  vi.restoreAllMocks();
  closeDialogs();
  // Closing may take a moment, and a dialog left over would be found by the next test.
  await expect.poll(isDialogOpen).toBe(false);
});

test.each([
  ['darwin', 'https://get.example/mac/Quazel-Desktop.dmg'],
  ['win32', 'https://get.example/windows/Quazel-Desktop.exe'],
  ['linux', 'https://get.example/'],
])('on %s the question comes once, and an installation that fails leads to %s', async (platform, address) => {
  shared.release.platform = platform;
  // Two equal states at once must lead to one question; a second dialog would still be open at the
  // last line.
  await Promise.all([main.applyAutoUpdateState(ready), main.applyAutoUpdateState(ready)]);
  await expect.element(page.getByText('Version 2.1 has been downloaded (you have 2.0)')).toBeVisible();
  // The stubbed installer answers that it did not start, which brings up the Download button
  // pressed next.
  await page.getByRole('button', { name: 'Restart now' }).click();
  await page.getByRole('button', { name: 'Download' }).click();
  expect(opened.mock.calls).toEqual([[address]]);
  await expect.poll(isDialogOpen).toBe(false);
});

test('nothing is said offline or without a feed', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('no network'));
  main.OFFLINE = true;
  await main.checkVersion();
  // A running download asks the network nothing, while the error state below makes one request
  // even with `OFFLINE` set.
  await main.applyAutoUpdateState({ ...ready, status: 'downloading' });
  expect(fetched).not.toHaveBeenCalled();
  await main.applyAutoUpdateState({ ...ready, status: 'error' });
  expect(fetched).toHaveBeenCalledOnce();
  expect(isDialogOpen()).toBe(false);
});

test('the workspace window asks in the place of the dashboard', async () => {
  listWindows.mockResolvedValue([{ id: '2', title: 'Plan', page: 'editor.html?id=4&workspace=true' }]);
  // The key is made to match the platform set below and the `arm64` from the setup.
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ 'linux-arm64-prod': { version: '2.1' } }));
  shared.release.platform = 'linux';
  await main.applyAutoUpdateState(ready);
  await main.applyAutoUpdateState({ ...ready, status: 'error' });
  // The version is noted as warned of although no dialog opened here.
  expect([isDialogOpen(), main.updates.warnedOf]).toEqual([false, '2.1']);
});
