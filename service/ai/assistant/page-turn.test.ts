import { expect, onTestFinished, test } from 'vitest';
import type { Question } from '#contract/ai/assistant.ts';
import { type WindowCalls, wishes } from '#contract/ai/hands.ts';
import { Model } from '../model/Model.ts';
import { type Scripted, startTestModel, type TestRequest } from '../model/startTestModel.ts';
import { lastTurns, type Past, type Turn } from './Memory.ts';
import { answerOnPage, type TurnPlace } from './page-turn.ts';

const thing = (cid: string, text: string, more: object = {}) => ({
  cid,
  type: 'QZ_Note2',
  label: 'Note',
  text,
  x: 0,
  y: 0,
  width: 180,
  height: 130,
  ...more,
});
const prices = {
  fields: [{ name: 'What' }, { name: 'Price', type: 'number' }],
  rows: [
    ['Roll', 0.6],
    ['Cake', 28],
  ],
};
const board = [thing('a', 'Idea'), thing('b', 'Test'), thing('t', '', { type: 'QZ_BoardTable_ID', label: 'Board table', content: prices })];

async function open(
  answer: (request: TestRequest) => Scripted,
  components: readonly object[] = board,
  around: object = {},
  place: Partial<TurnPlace> = {},
) {
  const server = await startTestModel(answer);
  onTestFinished(server.close);
  const [model, turns] = [new Model({ QZ_AI: server.url }), [] as Turn[]];
  const past: Past = {
    numbers: new Map(),
    recall: (tokens) => lastTurns(turns.toReversed(), tokens),
    add: (turn) => void turns.push(turn),
  };
  const window = { ask: async () => ({ ok: true, components, ...around }), tell: () => {} };
  const ask = async (question: string, more: Partial<Question> = {}) => {
    const talker = { model, past, signal: AbortSignal.timeout(60_000), tell: () => {} };
    const query: Question = { reqid: '1', sessionid: 's', question, can: [...wishes], ...more };
    const { answer, functions = [] } = await answerOnPage(talker, query, { window, isBoard: true, role: 'assistant', ...place });
    const steps = functions.flatMap(({ name, result }) => (name === 'work' ? (result as WindowCalls['work']).steps : []));
    return { answer, steps, functions };
  };
  return { ask, server };
}

const call = (name: string, input: object) => ({ id: 'c', type: 'function', function: { name, arguments: JSON.stringify(input) } });
const lastOf = ({ messages }: TestRequest) => String(messages.at(-1)?.content);

test('a wish is answered in one request, which has the words, the board and what was said before', async () => {
  const { ask, server } = await open((request) =>
    lastOf(request).endsWith('Connect Idea with Test') ? { calls: [call('edit', { connect: [{ from: 1, to: 2 }] })] } : 'Roll: 0.60',
  );
  await ask('What does a roll cost?');
  const { steps } = await ask('Connect Idea with Test');
  expect(steps).toEqual([expect.objectContaining({ do: 'edit', c: [{ t: 'QZ_ConnectorPath', from: { id: 'a' }, to: { id: 'b' } }] })]);
  expect(server.asked).toHaveLength(2);
  const said = JSON.stringify(server.asked[1]?.messages);
  for (const part of ['What does a roll cost?', 'Roll: 0.60', '2 Note', '4 Cake | 28']) expect(said).toContain(part);
});

test.each([
  [
    'QZ_Kanban_ID',
    {
      columns: [
        { id: 'o', title: 'Open', cards: [] },
        { id: 'd', title: 'Doing', cards: [{ id: 'a', title: 'Bake' }] },
      ],
    },
    'Sell',
  ],
  ['QZ_TreeDiagram_ID', { type: 'org', tree: { name: 'Ada', children: [{ name: 'Doing', children: [{ name: 'Tom' }] }] } }, '> > Lin'],
])('the window hears under what a line of a %s comes, as that may be gone by then', async (type, content, text) => {
  const { ask } = await open(
    () => ({ calls: [call('write', { id: 1, lines: [{ do: 'add', after: 3, text }] })] }),
    [thing('k', '', { type, content })],
  );
  expect((await ask('One more')).steps).toEqual([expect.objectContaining({ do: 'fill', holders: ['Doing'] })]);
});

test('something new has the place that was wished', async () => {
  const { ask } = await open(() => ({
    calls: [
      call('make', { kind: 'poll', title: 'Drinks', content: { title: 'Drinks', items: ['Tea'] }, at: 'below 3' }),
      call('edit', { add: [{ kind: 'note', text: 'Ask Lin', x: 0, y: 0, width: 180, height: 130 }], at: 'right of 1' }),
    ],
  }));
  const { steps } = await ask('A poll below the table');
  expect(steps).toEqual([
    expect.objectContaining({ do: 'show', place: { side: 'below', cid: 't' } }),
    expect.objectContaining({ do: 'edit', place: { side: 'right of', cid: 'a' } }),
  ]);
});

test('of things by one name the model hears which was made last, also where it remembers nothing', async () => {
  const { ask, server } = await open(() => 'Yes.', [thing('a', 'Idea'), thing('b', 'Idea'), thing('c', 'Idea')]);
  await ask('Make it blue', { made: ['b', 'gone', 'a'] });
  expect(server.asked[0]?.messages[0]?.content).toContain('made last in this conversation, the newest first: 2, 1.');
});

test('what a model writes in a table is taken as it is, and a number that is none is told to it', async () => {
  const { ask, server } = await open(({ messages }) => {
    const id = messages.at(-1)?.role === 'tool' ? 3 : 9;
    return { calls: [call('write', { id, lines: [{ do: 'write', line: 4, text: 'Cake | 33.6' }] })] };
  });
  const { steps } = await ask('Add VAT of 20 % to the cake');
  expect(JSON.stringify(steps)).toContain('33.6');
  expect(lastOf(server.asked[1] as TestRequest)).toBe('There is no thing 9 here.');
});

test('of a project with several pages the model hears which there are, and what the lines of its documents can say', async () => {
  const tree = { type: 'pages', title: 'Site', tree: { id: '1', name: 'Home', children: [] } };
  const map = thing('m', '', { type: 'QZ_TreeDiagram_ID', label: 'Tree', content: tree });
  const { ask, server } = await open(() => 'Yes.', [map], { page: 'Home', pages: ['Home', 'Cart'] });
  await ask('Is anything missing?');
  expect(lastOf(server.asked[0] as TestRequest)).toMatch(
    /The page "Home"\. The project has these pages: "Home", "Cart"\.[\s\S]*- Tree: .*status: /,
  );
});

test('a screen is made for the page that was chosen for it', async () => {
  const content = {
    title: 'Login',
    device: 'mobile',
    menu: [],
    sections: [{ rows: [[{ widget: 'button', text: 'Sign in', items: [] }]] }],
  };
  const size = { width: 360, height: 640, device: 'Small phone' };
  const { ask, server } = await open(
    () => ({ calls: [call('make', { kind: 'screen', title: 'Login', content })] }),
    [],
    { page: 'First', pages: ['First'], size },
    { isBoard: false },
  );
  const { steps } = await ask('Design a login screen');
  expect(lastOf(server.asked[0] as TestRequest)).toContain('It is 360 × 640 (Small phone).');
  const data = expect.objectContaining({ viewportWidth: 360, html: expect.stringContaining('min-height: 640px') });
  expect(steps).toEqual([expect.objectContaining({ answer: expect.objectContaining({ data }) })]);
});

test('what no server here can make is not offered, and a model that wants it hears why', async () => {
  const { ask, server } = await open(({ messages }) =>
    messages.at(-1)?.role === 'tool'
      ? 'I cannot draw one here.'
      : { calls: [call('make', { kind: 'image', title: 'A cat', content: { brief: 'A cat' } })] },
  );
  expect(await ask('Draw a cat')).toEqual({ answer: 'I cannot draw one here.', steps: [], functions: [] });
  expect(String(server.asked[0]?.messages[0]?.content)).not.toContain('- image (');
  expect(lastOf(server.asked[1] as TestRequest)).toBe('No model for pictures is set up.');
});

test('pictures are drawn into what is made where the model says so', async () => {
  const content = { markdown: '# Tea' };
  const window = { ask: async () => ({ ok: true, components: [] }), tell: () => {}, canDraw: true };
  const illustrate = async (asked: string, written: object) => ({ ...written, drawn: asked });
  const make = (pictures?: boolean) => call('make', { kind: 'document', title: 'Tea', content, pictures });
  const { ask } = await open(() => ({ calls: [make(), make(true)] }), [], {}, { window, illustrate });
  const { steps } = await ask('Two pages on tea, the second with pictures');
  expect(steps.map((step) => JSON.stringify(step).includes('drawn'))).toEqual([false, true]);
});

test('of what was made without a word about pictures the window asks, and they then come into that very thing', async () => {
  const timeline = { events: [{ id: 'e', title: 'Landing, as Ida calls it' }], settings: { boardTitle: 'Moon' } };
  const things = [
    thing('t', '', { type: 'QZ_Timeline_ID', label: 'Timeline', content: timeline }),
    thing('m', 'Calm', { type: 'QZ_MoodFrame_ID', label: 'Mood board' }),
    thing('p', 'A lake & fog', { type: 'QZ_ImageComp', label: 'Image', section: 'm' }),
    thing('q', '', { type: 'QZ_ImageComp', label: 'Image', section: 'm', shows: 'lake.png' }),
  ];
  const window = { ask: async () => ({ ok: true, components: things }), tell: () => {}, canDraw: true };
  const illustrate = async (_: string, { generatedtext, generatedui, ...written }: Record<string, unknown>) => {
    const drawn = (items: object[], more: object) => items.map((item) => ({ ...item, ...more }));
    if (generatedui)
      return { generatedui: JSON.stringify({ c: drawn(JSON.parse(String(generatedui)).c, { iid: 'new', oes: { width: 9, height: 6 } }) }) };
    if (!generatedtext) return { ...written, drawn: true };
    const { events, ...rest } = JSON.parse(String(generatedtext));
    return { generatedtext: JSON.stringify({ ...rest, events: drawn(events, { coverFileID: 'new' }) }) };
  };
  const make = call('make', { kind: 'document', title: 'Tea', content: { markdown: '# Tea' } });
  const { ask, server } = await open(
    (request) => ({ calls: lastOf(request).endsWith('images') ? [1, 2].map((id) => call('illustrate', { id })) : [make] }),
    [],
    {},
    { window, illustrate },
  );
  expect((await ask('A page on tea')).steps).toEqual([expect.objectContaining({ mayHavePictures: true })]);
  const { steps } = await ask('Go ahead and create it with images', { imageChoice: true });
  expect(steps).toEqual([
    expect.objectContaining({
      do: 'fill',
      cid: 't',
      data: { generatedtext: expect.stringMatching(/as Ida calls it.*"coverFileID":"new"/) },
    }),
    expect.objectContaining({ do: 'edit', c: [{ id: 'p', iid: 'new', oes: { width: 9, height: 6 }, showAltText: false }] }),
  ]);
  expect(server.asked).toHaveLength(2);
  // A user who has chosen is not asked again.
  const [step] = (await ask('A page on tea', { imageChoice: false })).steps;
  expect(step).not.toHaveProperty('mayHavePictures');
  expect(JSON.stringify((await ask('A page on tea', { imageChoice: true })).steps)).toContain('drawn');
});

test.each([
  ['This was not done.', []],
  ['Not all of this was done.', [call('edit', { change: [{ id: 1, colour: '#DEF7C4' }] })]],
])('words before a refused call do not stand as true where the model says nothing more: %s', async (told, others) => {
  const wrong = call('write', { id: 99, lines: [{ do: 'remove', line: 1 }] });
  const { ask } = await open(({ messages }) =>
    messages.at(-1)?.role === 'tool'
      ? ''
      : { says: 'Cake is gone.', calls: [...others, wrong].map((each, index) => ({ ...each, id: `c${index}` })) },
  );
  expect((await ask('Remove cake')).answer).toMatch(new RegExp(`^Cake is gone\\.\n\n\\*\\*${told}`));
});

test('a board that a server refuses as too long is told in fewer words', async () => {
  const notes = Array.from({ length: 400 }, (_, index) => thing(`n${index}`, `Note ${index}: ${'words '.repeat(60)}`));
  const { ask, server } = await open(
    (request) =>
      JSON.stringify(request.messages).length > 45_000
        ? { status: 400, error: "This model's maximum context length is 16384 tokens." }
        : 'There are 400 notes.',
    notes,
  );
  expect((await ask('How many notes are here?')).answer).toBe('There are 400 notes.');
  expect(lastOf(server.asked.at(-1) as TestRequest)).toContain('Note 399');
});

test('what a server has cut off is asked for once: what came by then is done, and the user hears why the rest did not', async () => {
  const half = { ...call('edit', {}), id: 'half', function: { name: 'edit', arguments: '{"connect":[{"fr' } };
  const { ask, server } = await open(() => ({
    cut: 'I connect them.',
    tokens: 4096,
    calls: [call('edit', { connect: [{ from: 1, to: 2 }] }), half],
  }));
  const { answer, steps } = await ask('Connect all');
  expect(answer).toMatch(/^I connect them\.\n\n.*4,096 tokens/);
  expect(steps).toEqual([expect.objectContaining({ do: 'edit' })]);
  expect(server.asked).toHaveLength(1);
  await ask('And the rest?');
  expect(JSON.stringify(server.asked.at(-1)?.messages)).toContain('4,096 tokens');
});

test('where a model holds less than its instructions, that is said, and not that few words are too long', async () => {
  let isLarger = false;
  const { ask, server } = await open(() =>
    isLarger ? 'They stand in a row.' : { status: 400, error: "This model's maximum context length is 8192 tokens." },
  );
  await expect(ask('Put them in a row')).rejects.toThrow(/^The model holds 8,200 tokens at a time, and Veka takes 16,000\./);
  expect(server.asked).toHaveLength(1);
  await expect(ask('Put them in a row')).rejects.toThrow('The model holds 8,200 tokens');
  isLarger = true;
  expect((await ask('Put them in a row')).answer).toBe('They stand in a row.');
});

test('a picture stays in a conversation, until a model is asked that sees none', async () => {
  // A file has many more bytes than a model counts.
  const picture = new Uint8Array(600_000);
  picture.set(Buffer.from('iVBORw0KGgo=', 'base64'));
  const pictures = [picture];
  const window = { ask: async () => ({ ok: true, components: board }), tell: () => {}, picture: async () => pictures.shift() };
  let isBlind = false;
  const { ask, server } = await open(
    ({ messages }) =>
      isBlind && JSON.stringify(messages).includes('image_url') ? { status: 400, error: 'image input is not supported' } : 'A cat.',
    [],
    {},
    { window },
  );
  await ask('What is this?');
  await ask('And its colour?');
  const told = JSON.stringify(server.asked[1]?.messages);
  for (const part of ['iVBORw0KGg', '4 Cake | 28']) expect(told).toContain(part);
  isBlind = true;
  expect((await ask('And its name?')).answer).toBe('A cat.');
});

test('on screens it names pages, links to them, has applications changed, and takes its last answer back', async () => {
  const window = {
    ask: async () => ({
      ok: true,
      page: 'Home',
      pages: ['Home', 'Cart'],
      components: [thing('pay', 'Pay'), thing('app', '', { type: 'QZ_PrototypeLite_ID', label: 'Prototype' })],
    }),
    tell: () => {},
  };
  const answers: Scripted[] = [
    { calls: [call('edit', { change: [{ id: 1, opens: 'Checkout' }] })] },
    {
      calls: [
        { ...call('edit', { change: [{ id: 1, opens: 'Cart', bold: true }] }), id: 'link' },
        { ...call('rename', { name: 'Cart', to: 'Basket' }), id: 'rename' },
        { ...call('rebuild', { id: 2, wish: 'Darker' }), id: 'rebuild' },
      ],
    },
    {
      calls: [
        { ...call('edit', { change: [{ id: 1, bold: true }] }), id: 'bold' },
        { ...call('undo', {}), id: 'undo' },
      ],
    },
  ];
  const { ask, server } = await open(() => answers.shift() ?? 'Once more', [], {}, { window, isBoard: false });
  const { functions } = await ask('Pay opens the cart');
  expect(functions).toEqual([
    {
      name: 'work',
      result: {
        steps: [expect.objectContaining({ c: [{ id: 'pay', opens: 'Cart', fw: 'bold' }] }), { do: 'rename', name: 'Cart', to: 'Basket' }],
      },
    },
    { name: 'change', result: { words: 'Darker', cids: ['app'] } },
  ]);
  expect(JSON.stringify(server.asked[1]?.messages)).toContain('no page “Checkout”');
  // What is taken back is the answer before, not what this one does.
  expect(await ask('Undo that, I only want it bold')).toMatchObject({
    answer: 'I have taken that back. I have changed 1 thing.',
    functions: [{ name: 'undo', result: {} }, { name: 'work' }],
  });
  // It knows where things are done by hand.
  expect(server.asked[0]?.messages[0]?.content).toContain('"Play", which tries the links out');
});

test('a line that is removed is called by its words', async () => {
  const { ask } = await open(() => ({ calls: [call('write', { id: 3, lines: [{ do: 'remove', line: 4 }] })] }));
  expect((await ask('No cake')).steps).toEqual([expect.objectContaining({ removed: ['Cake'] })]);
});

test('a shape of a strategy map that is removed is called by its label, not by what it is', async () => {
  const content = { title: 'Plan', shapes: [{ id: 's', type: 'marker', label: 'Harbour', coordinates: [[4, 52]] }] };
  const map = thing('m', '', { type: 'QZ_StrategyMap_ID', label: 'Strategy map', content });
  const { ask } = await open(() => ({ calls: [call('write', { id: 1, lines: [{ do: 'remove', line: 1 }] })] }), [map]);
  expect((await ask('No harbour')).steps).toEqual([expect.objectContaining({ removed: ['Harbour'] })]);
});

test('a model whose server takes no tools answers the same in one form, and is asked once more after it has looked', async () => {
  const answers = [
    { say: '', calls: [{ tool: 'look', input: { id: 3 } }] },
    { say: 'Now it is 30.', calls: [{ tool: 'write', input: { id: 3, lines: [{ do: 'write', line: 4, text: 'Cake | 30' }] } }] },
  ];
  const { ask, server } = await open((request) =>
    request.tools ? { status: 400, error: 'This model does not support tools' } : JSON.stringify(answers.shift()),
  );
  const { answer, steps } = await ask('The cake costs 30');
  expect([answer, steps]).toEqual(['Now it is 30.', [expect.objectContaining({ do: 'fill', cid: 't' })]]);
  expect(lastOf(server.asked.at(-1) as TestRequest)).toContain('Cake | 28');
  answers.push({ say: 'Gladly.', calls: [] });
  await ask('Thanks');
  expect(JSON.stringify(server.asked.at(-1)?.messages)).toContain('Now it is 30.');
  expect(server.asked).toHaveLength(4);
});

test('who may only look gets no tool that changes something, and the model knows that', async () => {
  const { ask, server } = await open(() => 'You can only look here.');
  await ask('Delete all', { can: ['answer', 'find'] });
  const [request] = server.asked as unknown as { tools: { function: { name: string } }[]; messages: { content: string }[] }[];
  expect(request?.tools.map((tool) => tool.function.name).sort()).toEqual(['find', 'look', 'show']);
  expect(request?.messages[0]?.content).toContain('may only look here');
});

test('what the window could not do, and a document of before, reach the model with the next question', async () => {
  const { ask, server } = await open(() => 'Yes.');
  await ask('Sum this up\n\nThe tent costs 90.', { userPrompt: 'Sum this up' });
  await ask('And now?', { notDone: '1 thing is locked' });
  const said = JSON.stringify(server.asked.at(-1)?.messages);
  for (const part of ['The tent costs 90.', '1 thing is locked']) expect(said).toContain(part);
});

test('a step that comes into a diagram on a section is a change of the whole diagram', async () => {
  const nodes = [
    { key: 'p', text: 'Pack it' },
    { key: 's', text: 'Send it' },
  ];
  const content = { title: 'Order', diagramType: 'flowchart', nodeDataArray: nodes, linkDataArray: [{ from: 'p', to: 's', text: '' }] };
  const lines = [
    { do: 'add', after: 1, text: 'Weigh it' },
    { do: 'write', line: 3, text: 'from 1 to +1' },
    { do: 'add', after: 3, text: 'from +1 to 2' },
  ];
  const { ask, server } = await open(
    () => ({ calls: [call('write', { id: 1, lines })] }),
    [thing('o', 'Order', { type: 'QZ_Section', label: 'Section', content })],
  );
  const { steps } = await ask('Weigh it before it is sent');
  expect(lastOf(server.asked[0] as TestRequest)).toContain('| 3 from 1 to 2');
  const [step] = steps;
  expect(step).toMatchObject({ do: 'fill', cid: 'o', data: { present: content } });
  const { nodeDataArray, linkDataArray } = JSON.parse(String(step?.do === 'fill' && step.data.generateddiagram));
  const weighed = nodeDataArray.find(({ text }: { text: string }) => text === 'Weigh it').key;
  expect(linkDataArray).toEqual([expect.objectContaining({ from: 'p', to: weighed }), expect.objectContaining({ from: weighed, to: 's' })]);
});

test('a question about another page of a project is answered from that page', async () => {
  const pages = ['Home', 'Cart'];
  const onPage = (name: string) => ({ ok: true, page: name, pages, components: [thing(name, `Words of ${name}`)] });
  const window = { ask: async (_: string, { pageName = 'Home' }: { pageName?: string }) => onPage(pageName), tell: () => {} };
  const { ask } = await open(
    (request) => (lastOf(request).includes('Words of Cart') ? 'It says: Words of Cart' : { calls: [call('page', { name: 'Cart' })] }),
    [],
    {},
    { window, isBoard: false },
  );
  expect((await ask('What does the cart say?')).answer).toBe('It says: Words of Cart');
});
