/*
 * Checks what happens to unfinished work on the way out of a project: what is stored first, which
 * question comes up and what its answer returns. Each test opens an editor on one empty page and
 * drives `mayLeave`, `isUnsaved`, Ctrl+S or `putAside`. Where a test sets a member of the global
 * `qz_main`, it clears it again when it finishes, since that object outlives the editor of one
 * test.
 */
import { html } from 'lit';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { joinUnfinished, mustArrive } from '#common/unfinished.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { closingOperations } from '../../main/closing.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

test('whoever leaves has what they write stored, and hears what would still be lost', async () => {
  const { editor } = await openTestEditor({ a: '<component type="Page"><children></children></component>' });
  const end = new AbortController();
  const stored: string[] = [];
  // The loss ends with the second store. The first `mayLeave` stores once, finds a length of 1 and
  // asks; the next stores again, finds 2 and returns true without a dialog.
  joinUnfinished(
    { store: async () => stored.push('words'), loss: () => (stored.length > 1 ? '' : 'Your comment is not posted.') },
    end.signal,
  );
  const staying = editor.mayLeave(true);
  await expect.element(page.getByRole('alertdialog', { name: 'Your comment is not posted. Do you want to close window?' })).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect([await staying, stored]).toEqual([false, ['words']]);
  // What is stored by now needs no question.
  expect([await editor.mayLeave(), stored.length]).toEqual([true, 2]);
  // Aborting takes the entry off the list, so the third `mayLeave` stores nothing and the length
  // stays 2.
  end.abort();
  expect([await editor.mayLeave(), stored.length]).toEqual([true, 2]);
});

test('whoever leaves for another place hears of pictures on their way first, and with them of what is unsaved', async () => {
  const { editor } = await openTestEditor({ a: '<component type="Page"><children></children></component>' });
  // A real save could clear the mark of change, and then the dialog would have only one of its two
  // reasons to tell.
  Object.assign(editor, { saveWork: async () => {}, keepDrafts: async () => {} });
  qz_main.imageController = { fileUploadInProgress: true } as never;
  onTestFinished(() => {
    qz_main.imageController = undefined;
  });
  QZ_ChangeManager.CHANGED(true);
  // Pictures on their way take over the question only when the window stays open. On closing, the
  // unsaved project is the question and the pictures move to the detail.
  for (const [isClosing, question, detail] of [
    [false, 'Image uploading in progress. Exit project?', 'The project has unsaved changes.'],
    [true, 'Project is not saved. Do you want to close window?', 'Image uploading in progress.'],
  ] as const) {
    // Not awaited here, because it resolves only once the dialog is answered.
    const leaving = editor.mayLeave(isClosing);
    const dialog = page.getByRole('alertdialog', { name: question });
    await expect.element(dialog.getByText(detail)).toBeVisible();
    await dialog.getByRole('button', { name: 'Cancel' }).click();
    expect(await leaving).toBe(false);
  }
});

test('a page whose save hangs is not saved yet, unless the service has each edit', async () => {
  const { editor } = await openTestEditor({ a: '<component type="Page"><children></children></component>' });
  const drawn = editor.page as QZ_Page;
  const lacking = new Set([drawn.eid]);
  // Only the page is lacking at first. The list of pages, which `isUnsaved` asks for under an
  // empty name, counts as kept.
  qz_main.rtc = { settled: async () => true, isKept: (document: string) => !lacking.has(document) } as never;
  onTestFinished(() => {
    qz_main.rtc = undefined;
  });
  // The save never settles, so nothing after it can help `isUnsaved` to its answer.
  Object.assign(editor.store ?? {}, { savePage: () => new Promise(() => {}) });
  drawn.changed = true;
  QZ_ChangeManager.CHANGED(true);
  void editor.savePage(drawn);
  // The page loses its mark once it is being sent. From here on the answer rests on
  // `QZ_ChangeManager` and `isKept`.
  await expect.poll(() => drawn.changed).toBe(false);
  expect(editor.isUnsaved).toBe(true);
  lacking.clear();
  expect(editor.isUnsaved).toBe(false);
});

test('Ctrl+S stores what somebody writes, in a dialog too, and names what only they can finish', async () => {
  const { editor } = await openTestEditor({ a: '<component type="Page"><children></children></component>' });
  editor.followKeys();
  let stored = 0;
  joinUnfinished({ store: () => stored++, loss: () => 'Your comment is not posted.' }, editor.lifetime);
  const shown = openDialog({ title: 'Name', body: () => html`<input aria-label="Name" />`, closesOutside: true });
  await page.getByLabelText('Name').last().click();
  await userEvent.keyboard('{Control>}s{/Control}');
  await expect.element(page.getByText('Your comment is not posted.')).toBeVisible();
  expect(stored).toBe(1);
  await userEvent.keyboard('{Escape}');
  await shown;
});

test('an application that ends keeps what is drawn before it waits for a slow line', async () => {
  const { editor } = await openTestEditor({ a: '<component type="Page"><children></children></component>' });
  const kept = new Promise<void>((resolve) => Object.assign(editor, { projectObj: {}, EDITOR: true, keepDrafts: async () => resolve() }));
  let answer = () => {};
  void mustArrive(new Promise<void>((resolve) => (answer = resolve)));
  // No `setTimeout` runs out while this holds. If `putAside` waited for the open answer or for a
  // pause before `keepDrafts`, `kept` would never resolve and the test would time out.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const aside = closingOperations.putAside.call({ editorController: editor } as never);
  await kept;
  vi.useRealTimers();
  answer();
  await aside;
});
