import { takeTurns } from '#common/utils/next-frame.ts';

/** Long work that may rest at each `yield`. What it reads may be another by then. */
export type InSteps<Answer> = Generator<undefined, Answer>;

/** How long the work goes on before others have a turn, in milliseconds. */
const atOnce = 8;

/** Does all of it at once. */
export function finish<Answer>(steps: InSteps<Answer>): Answer {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/** Does it while the window answers. */
export async function finishInTurns<Answer>(steps: InSteps<Answer>): Promise<Answer> {
  let start = performance.now();
  let step = steps.next();
  while (!step.done) {
    if (performance.now() - start > atOnce) {
      await takeTurns();
      start = performance.now();
    }
    step = steps.next();
  }
  return step.value;
}
