import { z } from 'zod';
import { type PilotAction, type PilotView, type SeenThing, steps } from '#contract/ai/autopilot.ts';
import { sentence } from '#contract/ai/limits.ts';
import type { FillRequest, Model } from '../Model.ts';
import { instructionsOf } from '../writers.ts';
import { tokensIn } from './Memory.ts';

/** A small model loses itself in more of a window, in tokens. */
const mostOfWindow = 3000;
/** For the answer. */
const answerRoom = 300;

interface Steering {
  readonly model: Pick<Model, 'fill' | 'context'>;
  readonly signal: AbortSignal;
}

/** Decides one step towards the goal of the user. Two tiny requests come first: whether it is one for the controls at all, and whether it is reached. */
export async function steer({ model, signal }: Steering, view: PilotView): Promise<PilotAction> {
  const { modeltype, goal, note, files, done } = view;
  const words = [`Goal: ${goal}`, note && `The user adds: ${note}`].filter(Boolean).join('\n');
  const fill = async <Answer>(shape: z.ZodType<Answer>, name: string, content = ''): Promise<Answer> =>
    (await model.fill(shape, await requestOf(name, content))).answer;
  const requestOf = async (name: string, content: string): Promise<FillRequest> => {
    const { instructions, examples } = await instructionsOf(name);
    return { instructions, examples, words, content, signal, ...(modeltype && { model: modeltype }) };
  };
  if (done.length === 0 && !note && (await fill(ways, 'way')).way === 'make')
    return { next: goal.slice(0, 300), do: 'generate', prompt: goal.slice(0, 300) };
  const components = view.things.filter(({ region }) => region === 'On the board').map(({ name }) => name);
  const untouched = components.filter((name) => isNamed(name, words) && !done.some((line) => line.includes(name)));
  // With one of two things done, a small model takes the goal for reached.
  if (untouched.length === 0 && hasChanged.test(done.at(-1) ?? '')) {
    const board = `On the board now: ${components.slice(0, 8).join(', ') || 'nothing'}`;
    const { isReached, changed } = await fill(reached, 'reached', [...done.slice(-6), board].join('\n'));
    if (isReached) return { next: changed, do: 'done' };
  }
  const told = [historyOf(view), done.length > 0 && untouched.length > 0 && `Not touched yet: ${untouched.join(', ')}`]
    .filter(Boolean)
    .join('\n');
  const { instructions, examples } = await requestOf('steering', '');
  const own = tokensIn(instructions) + tokensIn(examples) + tokensIn(words + told) + answerRoom;
  const room = (await model.context({ signal, ...(modeltype && { model: modeltype }) })) - own;
  const things = fitting(named(view.things), Math.min(mostOfWindow, room));
  const names = (...taking: SeenThing['takes'][]) => things.filter(({ takes }) => taking.includes(takes)).map(({ name }) => name);
  const shape = steps(names('press', 'text', 'option'), names('text'), names('option'), files);
  const action = await fill(shape, 'steering', `${things.map(lineOf).join('\n')}\n\n${told}`);
  const refOf = new Map(things.map(({ name, ref }) => [name, ref]));
  const known = <Place>(place: Place) => (typeof place === 'string' ? refOf.get(place) : place) as Place;
  if (action.do === 'drag') return { ...action, from: known(action.from), to: known(action.to) };
  return 'ref' in action ? { ...action, ref: known(action.ref) } : action;
}

/**
 * A small model that says rightly what it wants takes the wrong number for it: it calls things by their names, which tell them apart here.
 * Keys, as in "Templates (Ctrl + 3)", are no part of them.
 */
function named(things: readonly SeenThing[]): readonly SeenThing[] {
  const plain = things.map((thing) => ({ ...thing, name: thing.name.replaceAll('"', '').replace(/ \((?:[^()]* \+ )?[^()]\)/, '') }));
  const count = new Map<string, number>();
  const times = (name: string) => count.set(name, (count.get(name) ?? 0) + 1).get(name) as number;
  for (const { name } of plain) times(name);
  const doubled = new Set([...count].flatMap(([name, times]) => (times > 1 ? [name] : [])));
  count.clear();
  return plain.map((thing) => {
    const name = doubled.has(thing.name) ? `${thing.name} in ${thing.region}` : thing.name;
    const time = times(name);
    return { ...thing, name: time > 1 ? `${name}, ${time}` : name };
  });
}

/** Whether something new is wanted, which is not clicked together. */
const ways = z.object({ way: z.enum(['make', 'work']) });

/** Whether the user speaks of a component by what it says. */
function isNamed(name: string, words: string): boolean {
  const [, text = ''] = /"(.+)"/.exec(name) ?? [];
  return text !== '' && words.toLowerCase().includes(text.toLowerCase());
}

/** A field that has opened with the change still waits for its text. */
const hasChanged = /the board recorded(?!.*has the focus)/;
const reached = z.object({ changed: sentence, isReached: z.boolean() });

/** As many as there is room for. */
function fitting(things: readonly SeenThing[], room: number): readonly SeenThing[] {
  let left = room;
  const end = things.findIndex((thing) => {
    left -= tokensIn(`${lineOf(thing)}\n`);
    return left < 0;
  });
  return end < 0 ? things : things.slice(0, end);
}

/** What is not pressed or open is the usual. */
const lineOf = ({ name, says, region }: SeenThing) =>
  `"${name}" ${says.replace(/ \{\w+=false\}/, '')}${['page', 'On the board'].includes(region) ? '' : ` in ${region}`}`;

/** It quotes what stands in the window, and so it is no wish of the user. */
function historyOf({ focus, done, files, earlier }: PilotView): string {
  const parts = [
    earlier.length > 0 && `Earlier: ${earlier.join(' ')}`,
    focus && `In focus: ${focus}`,
    files.length > 0 && `Files: ${files.join(', ')}`,
    `Done so far:${done.length > 0 ? done.map((line, index) => `\n${index + 1}. ${line}`).join('') : ' nothing'}`,
  ];
  return parts.filter(Boolean).join('\n');
}
