import { expect, test, vi } from 'vitest';
import { classesOf, madeNames, thingOf } from '#contract/ai/things.ts';
import type { FillRequest } from '../../ai/Model.ts';
import { askedForThing } from '../skills/output-types.ts';
import { illustrators } from './illustrating.ts';
import { fills, tools } from './writing.ts';

test('somebody makes each thing, in all its forms, and draws the pictures that are offered with it', () => {
  expect(madeNames.flatMap((name): string[] => [...classesOf(name)]).filter((comp) => !fills(comp))).toEqual([]);
  for (const { aitype, frame } of madeNames.map(thingOf)) for (const asked of [aitype, frame?.aitype]) if (asked) tools(asked);
  const illustrated = madeNames.filter((name) => thingOf(name).hasPictures && name !== 'prototype').map(askedForThing);
  expect(illustrated.filter((asked) => !Object.hasOwn(illustrators, asked ?? ''))).toEqual([]);
});

test('a conversion hands the model the words of a component, without ids and colours', async () => {
  const root = { name: 'Move', detail: '', below: [] };
  const fill = vi.fn(async (_shape: unknown, _request: FillRequest) => ({ answer: { title: 'Move', kind: 'work', root }, tokens: 1 }));
  const columns = [{ id: 'a', title: 'To do', color: '#607d8b', cards: [{ id: 'b', title: 'Order desks' }] }];
  const data = { fromcomptype: 'QZ_Kanban_ID', tocomptype: 'QZ_TreeDiagram_ID', tocomp: 'Tree diagram', userPrompt: '' };
  const present = { columns, settings: { boardTitle: 'Office' } };
  const answer = await tools('genmindcove')({ model: { fill }, data: { ...data, present }, signal: new AbortController().signal } as never);
  expect(answer).toMatchObject({ aitype: 'gencomp', comp: 'QZ_TreeDiagram_ID' });
  const [, { words, content } = {}] = fill.mock.calls[0] ?? [];
  expect([words, content]).toEqual(['All of this as a Tree diagram', 'Title: Office\n# To do\nOrder desks']);
});

test('a conversion can also be drawn', async () => {
  const steps = [{ id: 'a', text: 'Pack', kind: 'step', next: [] }];
  const fill = vi.fn(async (_shape: unknown, _request: FillRequest) => ({ answer: { title: 'Trip', steps }, tokens: 1 }));
  const present = { title: 'Trip', data: [{ item: 'Pack', checked: false }] };
  const data = {
    fromcomptype: 'QZ_CheckList_ID',
    tocomptype: 'Flowchart / Diagram',
    tocomp: 'Flowchart / Diagram',
    userPrompt: '',
    present,
  };
  const answer = await tools('genmindcove')({ model: { fill }, data, signal: new AbortController().signal } as never);
  expect([answer.aitype, JSON.parse(String(answer.data?.generateddiagram)).title]).toEqual(['genflow', 'Trip']);
  expect(fill.mock.calls[0]?.[1].content).toContain('Pack');
});
