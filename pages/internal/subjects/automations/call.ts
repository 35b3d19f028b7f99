import { askAsUser, Refused } from '#common/remote.ts';
import { automationsPath } from '#contract/automations/address.ts';
import type { AutomationAnswers, AutomationCall, AutomationFields, AutomationRefusal } from '#contract/automations/calls.ts';

/** In milliseconds. */
const patience = 120_000;

/** An error of a failed call, in the service's words where it had some. */
export class AutomationProblem extends Refused {
  constructor(
    readonly refusal: AutomationRefusal,
    readonly isAnswer = true,
  ) {
    super(refusal.error);
  }
}

/** Calls the service of automations. Rejects with an `AutomationProblem`. */
export async function automationCall<Name extends AutomationCall>(
  name: Name,
  fields: AutomationFields<Name>,
): Promise<AutomationAnswers[Name]> {
  const said = await askAsUser<AutomationAnswers[Name], AutomationRefusal>(automationsPath + name, fields, AbortSignal.timeout(patience));
  if (said.answer) return said.answer;
  if (said.refusal) throw new AutomationProblem(said.refusal);
  throw new AutomationProblem({ error: 'The service did not answer. Try again in a moment.' }, false);
}
