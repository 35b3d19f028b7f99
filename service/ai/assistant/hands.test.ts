import { expect, test } from 'vitest';
import type { z } from 'zod';
import { Refusal } from '../../Refusal.ts';
import { Hands, type Window } from './Hands.ts';

const items = ['Release plan', 'Risks', 'Budget'].map((title) => ({ kind: 'tree', title, brief: title }));

/** Makes something of each heading for as long as it may. */
const model = {
  async fill(shape: z.ZodType) {
    const answers = [{ wish: 'create' }, { items }, { items: items.slice(0, 1) }];
    return { answer: answers.find((answer) => shape.safeParse(answer).success) };
  },
};

test.each([
  ['Mind map of this document', 1],
  ['Notes with what was said, by topic', 1],
  ['Notes with everything on this whiteboard, by topic', 1],
  ['A mind map of this document, and a table of its costs', 3],
  ['The plan, the risks and the budget as diagrams', 3],
])('“%s” makes %i of a document with three headings', async (words, count) => {
  const asked = { model, signal: AbortSignal.timeout(60_000) } as never;
  const hands = new Hands(
    asked,
    { reqid: 'r', sessionid: 's', question: words, can: ['create'] },
    { tell() {} } as unknown as Window,
    1000,
  );
  const done = await hands.work(words, 'The whole document');
  expect(Object(done?.functions?.[0]?.result).items).toHaveLength(count);
});

test.each([
  ['Create image of a bee', 'You can only look here, so I cannot make anything for you.'],
  ['Video about our school fair', 'You can only look here, so I cannot make anything for you.'],
  ['Make me a video', 'You can only look here, so I cannot make anything for you.'],
  ['I want a 10-second video about bees', 'You can only look here, so I cannot make anything for you.'],
  // Words alone say that, too.
  ['Make a video script about bees', undefined],
  ['A checklist for our school fair', undefined],
])('for who may only look: “%s”', async (words, answer) => {
  const asked = { model, signal: AbortSignal.timeout(5000) } as never;
  const query = { reqid: 'r', sessionid: 's', question: words, can: ['answer' as const, 'find' as const] };
  expect((await new Hands(asked, query, { tell() {} } as unknown as Window, 1000).work(words, ''))?.answer).toBe(answer);
});

test.each([
  ['Make the buttons green', 'change'],
  ['mach die Knöpfe grün', 'change'],
  ['Turn the red notes into a chart', 'create'],
])('of what is selected, “%s” is to %s', async (words, does) => {
  const asked = { model, signal: AbortSignal.timeout(5000) } as never;
  const query = { reqid: 'r', sessionid: 's', question: words, reference: 'Sign in', can: ['create' as const, 'change' as const] };
  const done = await new Hands(asked, query as never, { tell() {} } as unknown as Window, 1000).work(words, 'Sign in');
  expect(done?.functions?.map(({ name }) => name)).toEqual([does]);
});

test('questions that cannot be had keep nobody from a plan, and none come where there is nothing to ask', async () => {
  const steps: string[] = [];
  const planner = {
    async fill(shape: z.ZodType) {
      const answer = [{ wish: 'plan' }, { title: 'Trip', items }].find((each) => shape.safeParse(each).success);
      if (!answer) throw new Refusal('The answer of the model could not be used.');
      return { answer };
    },
  };
  const plan = (own: Partial<Window>) => {
    const window = { tell: ({ label = '' }) => steps.push(label), ...own } as unknown as Window;
    const query = { reqid: 'r', sessionid: 's', question: '', can: ['plan' as const] };
    return new Hands({ model: planner, signal: AbortSignal.timeout(60_000) } as never, query, window, 1000).work('Plan a trip', '');
  };
  expect((await plan({}))?.functions?.[0]).toMatchObject({ name: 'plan', result: { title: 'Trip' } });
  expect(steps.splice(0)).toEqual(['Preparing', 'Preparing']);
  expect((await plan({ asksNothing: true }))?.functions?.[0]).toMatchObject({ name: 'plan' });
  expect(steps).toEqual([]);
});
