/*
 * Runs steer against a scripted model, so that the outcome hangs on the view alone and no real
 * model is asked. The small makers below build the things of a window, and decide puts them into a
 * view with a goal and the steps done so far.
 */
import { expect, test } from 'vitest';
import type { SeenThing } from '#contract/ai/autopilot.ts';
import { steer } from './steer.ts';

const note = (ref: string, text: string): SeenThing => ({
  ref,
  takes: 'press',
  region: 'On the board',
  name: `Note "${text}"`,
  says: 'at 0,0, 100 by 100',
});
/**
 * Things made with the same region differ in their ref alone, which the second test relies on.
 */
const add = (ref: string, region: string): SeenThing => ({ ref, takes: 'press', region, name: 'Add card (C)', says: 'button' });

/** Steers with a model that takes each goal for reached, and otherwise presses what is called so. */
async function decide(goal: string, done: string[], things: SeenThing[], ref: string) {
  // The shape is ignored here, so a ref may be a spoken name such as "Note Milk" that no thing has
  // as its ref.
  const fill = async (_shape: unknown, { instructions }: { instructions: string }) => ({
    answer: /isReached/.test(instructions) ? { changed: 'All', isReached: true } : { next: 'Go on', do: 'click', ref },
  });
  const model = { fill, context: async () => 4096 } as unknown as Parameters<typeof steer>[0]['model'];
  const view = { op: 'next' as const, runId: 'r', goal, done, things, focus: '', note: '', files: [], earlier: [] };
  return steer({ model, signal: new AbortController().signal }, view);
}

const gone = 'Press Delete: the board recorded 1 edit to Note "Tea", Note "Tea" is gone';

// The record tells of Tea only, and the model's replies are the same in both cases. Just the goal
// differs, so the first expects a click on c2 and the second expects done.
test('a goal that names two notes is not reached with one of them', async () => {
  const [milk, sugar] = [note('c2', 'Milk'), note('c3', 'Sugar')];
  expect(await decide('delete the notes Tea and Milk', [gone], [milk, sugar], 'Note Milk')).toMatchObject({ do: 'click', ref: 'c2' });
  expect(await decide('delete the note Tea', [gone], [milk, sugar], 'Note Milk')).toMatchObject({ do: 'done' });
});

test('controls of one name are told apart by where they are', async () => {
  const things = [add('e1', 'Doing'), add('e2', 'Done'), add('e3', 'Done')];
  expect(await decide('add a card', ['Looked'], things, 'Add card in Done')).toMatchObject({ ref: 'e2' });
  expect(await decide('add a card', ['Looked'], things, 'Add card in Done, 2')).toMatchObject({ ref: 'e3' });
});
