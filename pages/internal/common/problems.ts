import { noModel } from '#contract/ai/missing-models.ts';
import { isShutOut, Refused, Unanswered } from './remote.ts';
import { notice } from './widgets/notice.ts';

/** The reason why a call to the service has failed, in words for the user. */
export function problemText(error: unknown): string {
  return error instanceof Unanswered ? 'The service did not answer.' : (error as Error).message;
}

/**
 * For a window that nobody sees. It is no fault that the service refuses its work, as once the user has signed out or lost the project, or has
 * gone meanwhile, and nobody need know.
 */
export function reportFault(error: unknown): void {
  if (!(error instanceof Refused || error instanceof Unanswered)) reportError(error);
}

/**
 * Tells the user why a call has failed, unless they ended it themselves. A user who lacks a language model is led to where they get one, and a
 * visitor to where the service asks for the key of a link.
 */
export function tellProblem(error: unknown): void {
  if (Object(error).name === 'AbortError') return;
  const text = problemText(error);
  const toSettings = text === noModel && qz_main.openAISettings && { action: 'Set one up', run: () => void qz_main.openAISettings?.() };
  const toDoor = globalThis.qz_main?.PUBLIC && isShutOut(error as Error) && { action: 'Load again', run: () => location.reload() };
  notice(text, { time: 6000, ...toSettings, ...toDoor });
}
