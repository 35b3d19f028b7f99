/*
 * Runs encryptFile through its real dialog with a file controller whose save rejects, answers
 * false or answers true. The file may be called encrypted, and the user told so, only in the last
 * case, although protect sets the flag before it saves.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { shell } from '#common/shell.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { protectionOperations } from './protection.ts';

test.each([
  { outcome: 'not saved', save: async () => Promise.reject(new Error('The disk is full.')), isEncrypted: false, told: 0 },
  { outcome: 'given no name', save: async () => false, isEncrypted: false, told: 0 },
  { outcome: 'saved', save: async () => true, isEncrypted: true, told: 1 },
])('a file that is $outcome under a password is called encrypted: $isEncrypted', async ({ save, isEncrypted, told }) => {
  const { editor } = await openTestEditor({ a: '' });
  Object.assign(editor, { keepFileDraft: async () => {} });
  Object.assign(shell, { dropProjectDraft: async () => {} });
  Object.assign(qz_main, {
    FILEMODE: true,
    WIRE_ENCRYPTED: false,
    fileController: { saveProject: vi.fn(save), noteChange() {}, isOurs: async () => true },
  });
  // The global outlives the test, so it is put back even when an expectation fails.
  onTestFinished(() => void Object.assign(qz_main, { FILEMODE: false, WIRE_ENCRYPTED: false, fileController: undefined }));
  // A notice from the case before would be counted with this one's.
  for (const notice of document.querySelectorAll('.qz-notice')) notice.remove();
  const done = protectionOperations.encryptFile.call({ ...protectionOperations, editorController: editor } as never);
  // Without an exact match, "Password" would also find "Password again".
  for (const name of ['Password', 'Password again']) await page.getByLabelText(name, { exact: true }).fill('secret');
  await page.getByRole('button', { name: 'Protect' }).click();
  await done;
  expect([qz_main.WIRE_ENCRYPTED, page.getByText('File is encrypted.').elements().length]).toEqual([isEncrypted, told]);
});
