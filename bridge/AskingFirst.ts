import type { Question } from '#contract/ai/assistant.ts';
import { asking } from '#contract/ai/hands.ts';
import { type Done, type Hands, isQuestion, showStep, type Window } from '#service/ai/assistant/Hands.ts';
import type { Asking } from '#service/ai/Requests.ts';
import { instructionsOf } from '#service/ai/writers.ts';

/** So long the questions may take, in milliseconds. */
const patience = 60_000;
/** Of a wish that is asked about, in characters. */
const longest = 1000;

/** An agent may need none. */
const questions = asking.extend({ questions: asking.shape.questions.element.array().max(6) });

/** Before an agent makes something, it may have a few quick questions. All else it does by its tools. */
export class AskingFirst implements Pick<Hands, 'work'> {
  constructor(
    private readonly asked: Pick<Asking, 'model' | 'signal'>,
    private readonly query: Question,
    private readonly window: Pick<Window, 'tell'>,
  ) {}

  async work(words: string): Promise<Done | undefined> {
    if (!this.mayAsk(words)) return undefined;
    const { model, signal } = this.asked;
    const { instructions, examples } = await instructionsOf('asking');
    const request = {
      instructions: `${instructions}\n\nWhere the wish is small or clear, ask nothing: the list is empty then.`,
      examples,
      words,
      signal: AbortSignal.any([signal, AbortSignal.timeout(patience)]),
    };
    try {
      const { answer } = await showStep(this.window, 'Preparing', 'quick questions', () => model.fill(questions, request));
      return answer.questions.length > 0 ? { functions: [{ name: 'ask', result: { ...answer, words } }] } : undefined;
    } catch {
      // Nobody is kept from an answer by the questions before it.
      signal.throwIfAborted();
      return undefined;
    }
  }

  /** Whoever has chosen something already, or brings something along, has said what there is to say. */
  private mayAsk(words: string): boolean {
    const { can = [], skipIntake, imageChoice, attachedImageUrl, instructions, makes, reference } = this.query;
    const isSettled = skipIntake || imageChoice !== undefined || attachedImageUrl || instructions || makes || reference;
    return can.includes('plan') && !isSettled && words !== '' && words.length <= longest && !isQuestion.test(words);
  }
}
