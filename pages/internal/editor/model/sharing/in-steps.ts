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

/** What somebody may need before it was found in turns is found at once then. */
export function onceInSteps<Answer>(find: () => InSteps<Answer>) {
  let found: { readonly answer: Answer } | undefined;
  let finding: Promise<void> | undefined;
  const inTurns = async () => {
    const answer = await finishInTurns(find());
    found ??= { answer };
  };
  return {
    find(): Answer {
      found ??= { answer: finish(find()) };
      return found.answer;
    },
    findInTurns: async (): Promise<void> => {
      if (!found) finding ??= inTurns();
      await finding;
    },
  };
}
