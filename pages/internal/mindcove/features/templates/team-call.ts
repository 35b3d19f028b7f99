import { teamTemplatesPath } from '../../../../../contract/store.ts';
import type { TeamAction, TeamAnswers, TeamFields } from '../../../../../contract/team-templates.ts';
import { QZ_Global } from '../../../common/QZ_Global.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import { fetchFromService } from '../../../common/remote.ts';

/** One call of the service of team templates. Rejects with a sentence for the user. */
export async function teamCall<Action extends TeamAction>(action: Action, fields: TeamFields<Action>): Promise<TeamAnswers[Action]> {
  const { username, password, company } = QZ_UserSession.getUser();
  const response = await fetchFromService(new URL(teamTemplatesPath + action, QZ_Global.getNodeServerURL()).href, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json; charset=UTF-8' },
    body: JSON.stringify({ username, password, company, ...fields }),
  }).catch(() => undefined);
  const answer = await response?.json().catch(() => undefined);
  if (response?.ok && answer && !answer.error) return answer;
  throw new Error(typeof answer?.error === 'string' ? answer.error : 'Team templates are unavailable right now.');
}
