import type { FieldsOf } from '#contract/powerups/document.ts';
import type { spreadsheetChanges } from '#contract/powerups/spreadsheet.ts';
import { makeSoon } from '#editor/model/due-edits.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { longText } from './arranging.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

type Changes = typeof spreadsheetChanges;

/**
 * Does a change that touches very much of a large sheet in two tasks, so that the window answers in between: it is worked out now, and made then
 * (`makeSoon`). `then` runs when it is made.
 */
export function changeSoon<Name extends keyof Changes>(
  spreadsheet: QZ_Spreadsheet_ID,
  name: Name,
  fields: FieldsOf<Changes[Name]>,
  then = () => {},
): void {
  const { data: before } = spreadsheet;
  const after = before.length > longText && !spreadsheet.isReadonly ? spreadsheet.changedText(name, fields) : undefined;
  if (after === undefined) {
    spreadsheet.change(name, ...fields);
    then();
    return;
  }
  makeSoon(() => {
    if (!spreadsheet.onPage) return;
    QZ_ChangeManager.edit([spreadsheet], () => {
      const { data } = spreadsheet;
      // Somebody else may have written in it meanwhile, or moved its lines.
      spreadsheet.spreadsheetData = data === before ? after : mergeProperty(spreadsheet, 'spreadsheetData', before, after, data);
    });
    then();
  });
}
