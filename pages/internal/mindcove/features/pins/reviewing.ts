import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** Whether the user may only look at the board. They can still comment on it: the service puts the pin there. */
export const isReviewing = ({ EDITOR, page, projectObj }: Pick<BoardController, 'EDITOR' | 'page' | 'projectObj'>): boolean =>
  !EDITOR && !qz_main.PUBLIC && qz_main.rtc?.isNumbered === true && page !== null && projectObj?.readonly === false;

/** Why nobody writes where the user has just tried to; empty when that is plain. */
export function whyReadonly(editor: BoardController): string {
  const { EDITOR, PLAYMODE, projectObj } = editor;
  if (EDITOR || PLAYMODE || qz_main.PUBLIC || qz_main.VIEWER) return '';
  if (qz_main.rtc?.refusal) return qz_main.rtc.refusal;
  if (projectObj?.isdeleted) return 'This board is in the trash.';
  if (projectObj?.readonly) return 'This board is locked. Whoever manages it can unlock it.';
  return isReviewing(editor) ? 'You are a Reviewer here: press C to comment. Editors can change the board.' : '';
}

/** The storage key for the pins with comments that the user has begun on this machine, and that only this window shows. */
export const begunKey = ({ projectObj }: Pick<BoardController, 'projectObj'>): string =>
  QZ_UserSession.ownKey('qzBegunPins', projectObj?.id);
