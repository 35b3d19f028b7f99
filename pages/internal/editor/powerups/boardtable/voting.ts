/*
 * Reads the voters of a cell and toggles the user's own vote there. A vote is not written into the
 * table directly but performed as an act, which `keepActs` is then asked to keep.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { isAtLimit, voteKey } from '#contract/powerups/boardtable/votes.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { keepActs, performAct } from '../../components/base/taking-part.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

export const votersOf = (table: QZ_BoardTable_ID, cell: OfCell): readonly string[] => (table.valueAt(cell) ?? []) as string[];

/** Gives the user's vote to a cell, or takes it back. Reviewers vote too. */
export function toggleVote(table: QZ_BoardTable_ID, cell: OfCell): void {
  const { document: read } = table;
  // On public pages there is no user to ask for, so `by` stays undefined and the click ends in the
  // notice to log in.
  const [field, by] = [table.fieldOf(cell), qz_main.PUBLIC ? undefined : QZ_UserSession.getUser().username];
  if (!read || field?.type !== 'votes' || table.isPicture) return;
  // Withdrawing skips the limit below: with a limit of 3 and all 3 used, a vote can still be taken
  // back.
  const isWithdrawn = by !== undefined && votersOf(table, cell).includes(by);
  if (!by) display_ActionIndicator('Please login to vote');
  else if (!isWithdrawn && isAtLimit(read, field, by))
    display_ActionIndicator(`You have used all ${field.limit} of your votes in this column`);
  else {
    performAct(table, 'tableData', { type: 'vote', by, key: voteKey(cell.rowId, cell.fieldId), ...(isWithdrawn && { isWithdrawn }) });
    keepActs(table.editor);
  }
}
