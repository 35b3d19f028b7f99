import { incompleteReply } from './remote.ts';
import { notice } from './widgets/notice.ts';

/** Why a call to the service has failed, in words for the user. */
export function problemText(error: unknown): string {
  const { message } = error as Error;
  return message === incompleteReply ? 'The service did not answer.' : message;
}

/** Says it to the user; nothing of what the user has ended. */
export function tellProblem(error: unknown): void {
  if (Object(error).name !== 'AbortError') notice(problemText(error), { time: 6000 });
}
