import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** Whether the user may only look at the board. They can still comment on it: the service puts the pin there. */
export const isReviewing = ({ EDITOR, page, projectObj }: Pick<BoardController, 'EDITOR' | 'page' | 'projectObj'>): boolean =>
  !EDITOR && !qz_main.PUBLIC && qz_main.rtc?.isNumbered === true && page !== null && projectObj?.readonly === false;

/** The storage key for the pins with comments that the user has begun on this machine, and that only this window shows. */
export const begunKey = ({ projectObj }: Pick<BoardController, 'projectObj'>): string =>
  `qzBegunPins ${projectObj?.id} ${QZ_UserSession.getUser().username}`;
