import type { BoardController } from '../../canvas/BoardController.ts';

/** Who may only look at the board still comments on it, where the service puts the pin there. */
export const isReviewing = ({ EDITOR, page, projectObj }: Pick<BoardController, 'EDITOR' | 'page' | 'projectObj'>): boolean =>
  !EDITOR && !qz_main.PUBLIC && qz_main.rtc?.isNumbered === true && page !== null && projectObj?.readonly === false;
