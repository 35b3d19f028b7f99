import type { AutomationAnswers } from '#contract/automations/calls.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import { hasEnded } from '#contract/automations/runs.ts';
import { AutomationProblem, automationCall } from '#subjects/automations/call.ts';

/** In milliseconds. */
const pause = 1500;

/** Follows one run until it has ended. The service tells of a run only when it is asked. */
export class RunWatch {
  /** Grows with each watch, and when one is stopped: an answer to an older question is dropped. */
  number = 0;

  constructor(private readonly ask = (id: string): Promise<AutomationAnswers['runs']> => automationCall('runs', { id })) {}

  stop(): void {
    this.number++;
  }

  /** `moved` hears of each new state, `ended` of the last. Nothing ends where the automation is gone. */
  async watchRun(
    automation: string,
    run: string,
    ended: (run?: AutomationRun) => void,
    moved: (run: AutomationRun) => void,
  ): Promise<void> {
    this.stop();
    const { number } = this;
    while (number === this.number) {
      await new Promise((resolve) => setTimeout(resolve, pause));
      if (number !== this.number) return;
      const answer = await this.ask(automation).catch((error) => error);
      if (number !== this.number) return;
      if (answer instanceof AutomationProblem && answer.refusal.isGone) return ended();
      const found = (answer as Partial<AutomationAnswers['runs']>).runs?.find(({ id }) => id === run);
      if (found && hasEnded(found)) return ended(found);
      if (found) moved(found);
    }
  }
}
