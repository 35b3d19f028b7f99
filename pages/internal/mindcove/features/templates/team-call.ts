import { askAsUser } from '#common/remote.ts';
import { teamTemplatesPath } from '#contract/store.ts';
import type { TeamAction, TeamAnswers, TeamFields } from '#contract/team-templates.ts';

/** Calls the service of team templates. Rejects with a sentence for the user. */
export async function teamCall<Action extends TeamAction>(action: Action, fields: TeamFields<Action>): Promise<TeamAnswers[Action]> {
  const said = await askAsUser<TeamAnswers[Action]>(teamTemplatesPath + action, fields);
  if (said.answer) return said.answer;
  throw new Error(said.refusal?.error ?? 'Team templates are unavailable right now.');
}
