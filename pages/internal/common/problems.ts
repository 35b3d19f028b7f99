import { incompleteReply } from './remote.ts';
import { notice } from './widgets/notice.ts';

/** Why a call to the service has failed, in words for the user. */
export function problemText(error: unknown): string {
  const { message } = error as Error;
  return message === incompleteReply ? 'The service did not answer.' : message;
}

export const tellProblem = (error: unknown): void => notice(problemText(error));
