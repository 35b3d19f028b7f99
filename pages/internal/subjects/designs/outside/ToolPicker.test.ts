/*
 * Checks that a very large import leads to a single announcement that stays below the length limit
 * and still names the last item.
 */
import { expect, test } from 'vitest';
import { fakeService } from '#editor/testing/fake-service.ts';
import { ToolPicker } from './ToolPicker.ts';
import { type PickableTool, thirdpartyApps } from './tools.ts';

/** In bytes: the service ends the line of a window that tells more at once. */
const longestNotice = 4 * 2 ** 20;

test('others hear of as many items as one can import', async () => {
  // The options alone come to 1000 × 8000 = 8,000,000 characters against a limit of 4 × 1,048,576
  // = 4,194,304, so a notice that carried them whole would fail.
  fakeService({ importItems: () => Array.from({ length: 1000 }, (_, index) => ({ id: `p${index}`, options: 'x'.repeat(8000) })) });
  const told: string[] = [];
  const announceSpace = (...notice: unknown[]) => told.push(JSON.stringify(notice));
  Object.assign(globalThis, { qz_main: { logController: { announceSpace, getSpaceAudience: async () => ({ ids: [] }) } } });
  const picker = new ToolPicker(thirdpartyApps[0] as PickableTool, { id: 's' } as never, () => {});
  // Ticked by hand, since an import with nothing ticked returns early.
  picker.ticked.set('one', { id: 'one', name: 'One', options: '{}' });
  await picker.importSelectedProject();
  expect(told).toHaveLength(1);
  expect(told[0]?.length).toBeLessThan(longestNotice);
  expect(told[0]).toContain('"p999"');
});
