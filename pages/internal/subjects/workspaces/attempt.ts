import { problemText } from '#common/problems.ts';
import { alert } from '#common/widgets/questions.ts';
import type { LogController } from '../notices/LogController.ts';

/** Makes a call and tells whether the service did it. Otherwise the user reads `failure`, with the reason if there is one. */
export async function attempt<Answer>(
  failure: string,
  call: Promise<Answer>,
  isDone: (answer: Answer) => boolean = (answer) => answer !== false && answer !== 'fail',
): Promise<boolean> {
  try {
    if (isDone(await call)) return true;
    void alert(failure);
  } catch (error) {
    void alert(failure, { detail: problemText(error) });
  }
  return false;
}

/** The log controller, which every window that works on workspaces has. */
export const logs = (): LogController => qz_main.logController as LogController;
