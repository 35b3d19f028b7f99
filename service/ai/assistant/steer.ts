import { type PilotAction, type PilotView, pilotSteps, type SeenThing } from '#contract/ai/autopilot.ts';
import type { WindowAsking } from '../Requests.ts';
import { modelInstructions } from '../writers.ts';
import { cutTo, tokensIn } from './Memory.ts';

/** The room that is left for the answer, in tokens. */
const answerRoom = 1000;

/** Decides one step towards the goal of the user, who sees what it is for. */
export async function steer({ model, signal }: Pick<WindowAsking, 'model' | 'signal'>, view: PilotView): Promise<PilotAction> {
  const { modeltype, goal, note, files, things } = view;
  const request = { signal, ...(modeltype && { model: modeltype }) };
  const { instructions } = await modelInstructions('steering');
  const words = [`Goal: ${goal}`, note && `The user adds: ${note}`].filter(Boolean).join('\n');
  const told = historyOf(view);
  const room = (await model.context(request)) - tokensIn(instructions + words + told) - answerRoom;
  const refs = (...taking: SeenThing['takes'][]) => things.filter(({ takes }) => taking.includes(takes)).map(({ ref }) => ref);
  const shape = pilotSteps(refs('press', 'text', 'option'), refs('text'), refs('option'), files);
  // The most likely ones come first.
  const content = `${cutTo(room, things.map(lineOf).join('\n'))}\n\n${told}`;
  return model.fill(shape, { ...request, instructions, words, content });
}

/** What is not pressed or open is the usual. */
const lineOf = ({ ref, name, says, region }: SeenThing) =>
  `${ref} ${JSON.stringify(name)} ${says.replace(/ \{\w+=false\}/, '')}${['page', 'On the board'].includes(region) ? '' : ` in ${region}`}`;

/** What has happened so far. It quotes texts of the window, so it is kept apart from the user's wish. */
function historyOf({ focus, done, files, earlier }: PilotView): string {
  const parts = [
    earlier.length > 0 && `Earlier: ${earlier.join(' ')}`,
    focus && `In focus: ${focus}`,
    files.length > 0 && `Files: ${files.join(', ')}`,
    `Done so far:${done.length > 0 ? done.map((line, index) => `\n${index + 1}. ${line}`).join('') : ' nothing'}`,
  ];
  return parts.filter(Boolean).join('\n');
}
