import type { QZ_AIPromptBox_ID } from '#editor/components/workshop/prompt-box/QZ_AIPromptBox_ID.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/** The records that this window has made, and those that it has taken back. */
export const records = { made: new Set<string>(), gone: new Set<string>() };

/** One thing that this user may do to the history of a prompt box. */
export function usePromptBox(page: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): void {
  const box = page.getComponentByCID('QZ_AIPromptBox_ID') as QZ_AIPromptBox_ID;
  const idsNow = (): string[] => JSON.parse(box.historyJson).map(({ id }: { id: string }) => id);
  const before = idsNow();
  const generate = () => box.addHistoryRecord(`Prompt ${next(1000)}`, 'document', '');
  const reset = () => box.isOwner() && next(3) === 0 && box.saveHistory([]);
  pick<() => unknown>([generate, generate, generate, reset, QZ_ChangeManager.execUndo, QZ_ChangeManager.execRedo])();
  const after = idsNow();
  for (const id of after) if (!before.includes(id)) records.made.add(id);
  for (const id of before) if (!after.includes(id)) records.gone.add(id);
}
