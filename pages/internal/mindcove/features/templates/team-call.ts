import { postAsUser } from '#common/remote.ts';
import { teamTemplatesPath } from '#contract/store.ts';
import type { TeamAction, TeamAnswers, TeamFields } from '#contract/team-templates.ts';

/** One call of the service of team templates. Rejects with a sentence for the user. */
export async function teamCall<Action extends TeamAction>(action: Action, fields: TeamFields<Action>): Promise<TeamAnswers[Action]> {
  const response = await postAsUser(teamTemplatesPath + action, fields).catch(() => undefined);
  const answer = await response?.json().catch(() => undefined);
  if (response?.ok && answer && !answer.error) return answer;
  throw new Error(typeof answer?.error === 'string' ? answer.error : 'Team templates are unavailable right now.');
}
