import type { FieldsOf } from '#contract/powerups/document.ts';
import type { spreadsheetChanges } from '#contract/powerups/spreadsheet.ts';
import { makeInTurns } from '#editor/model/due-edits.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { finish, type InSteps } from '#editor/model/sharing/in-steps.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { longText } from './arranging.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

type Changes = typeof spreadsheetChanges;

/**
 * Does a change that touches very much of a large sheet in tasks of their own, so that the window answers in between: it is worked out first,
 * and made then. `then` runs when it is made.
 */
export function changeSoon<Name extends keyof Changes>(
  spreadsheet: QZ_Spreadsheet_ID,
  name: Name,
  fields: FieldsOf<Changes[Name]>,
  then = () => {},
): void {
  const { data: before, isReadonly } = spreadsheet;
  const make = (after: string) => {
    if (!spreadsheet.onPage) return;
    QZ_ChangeManager.edit([spreadsheet], () => {
      const { data } = spreadsheet;
      // Somebody else may have written in it meanwhile, or moved its lines.
      spreadsheet.spreadsheetData = data === before ? after : mergeProperty(spreadsheet, 'spreadsheetData', before, after, data);
    });
    then();
  };
  const atOnce = () => {
    spreadsheet.change(name, ...fields);
    then();
  };
  if (before.length <= longText || isReadonly || !spreadsheet.document) {
    atOnce();
    return;
  }
  let after: string | undefined;
  const steps = spreadsheet.changingText(name, fields);
  const working = (function* (): InSteps<void> {
    after = yield* steps;
  })();
  void makeInTurns(working, () => {
    // The user goes on, and what is left of it is worked out at once.
    finish(working);
    if (after === undefined) atOnce();
    else make(after);
  });
}
