/*
 * Lets the clipboard accept one text and refuse the next, and checks that `copyText` resolves both
 * times and leaves the fitting notice, since a rejection would fail the test at its `await`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { copyText } from './copy-text.ts';
import { shownNotice } from './notice.ts';

afterEach(() => {
  vi.restoreAllMocks();
});

test('whoever copies is told so, and also when the system refuses it', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValueOnce();
  await copyText('#ff0000', '#ff0000 copied');
  expect(shownNotice()).toBe('#ff0000 copied');
  write.mockRejectedValueOnce(new DOMException('Document is not focused.', 'NotAllowedError'));
  await copyText('#ff0000', '#ff0000 copied');
  expect(shownNotice()).toBe('Could not copy to the clipboard');
});
