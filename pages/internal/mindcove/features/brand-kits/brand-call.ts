import { askAsUser } from '#common/remote.ts';
import type { BrandAction, BrandAnswers, BrandFields } from '#contract/brand-kit-calls.ts';
import { brandKitsPath } from '#contract/brand-kits.ts';

/** An error of a failed call, with the reason in words for the user. */
export class BrandProblem extends Error {
  constructor(
    message: string,
    /** What the user can mend: the field of the kit. */
    readonly field: string,
    /** The service has not even said why. Another try may do. */
    readonly isPassing: boolean,
  ) {
    super(message);
  }
}

/** Calls the service of brand kits. Rejects with a `BrandProblem`. */
export async function brandCall<Action extends BrandAction>(action: Action, fields: BrandFields<Action>): Promise<BrandAnswers[Action]> {
  const said = await askAsUser<BrandAnswers[Action], { error: string; field?: string }>(brandKitsPath + action, fields);
  if (said.answer) return said.answer;
  const { refusal, status = 0 } = said;
  throw new BrandProblem(refusal?.error ?? 'Brand kits are unavailable right now.', refusal?.field ?? '', !refusal || status >= 500);
}
