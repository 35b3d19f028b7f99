import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** Who may only look at the board still comments on it, where the service puts the pin there. */
export const isReviewing = ({ EDITOR, page, projectObj }: Pick<BoardController, 'EDITOR' | 'page' | 'projectObj'>): boolean =>
  !EDITOR && !qz_main.PUBLIC && qz_main.rtc?.isNumbered === true && page !== null && projectObj?.readonly === false;

/** Where this machine keeps the pins with comments that the user has begun here, and that only this window shows. */
export const begunKey = ({ projectObj }: Pick<BoardController, 'projectObj'>): string =>
  `qzBegunPins ${projectObj?.id} ${QZ_UserSession.getUser().username}`;
