import { afterEach, expect, test, vi } from 'vitest';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { applyChange } from '#editor/model/sharing/apply-change.ts';
import { soon } from '#editor/testing/soon.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';
import type { BoardAssistant } from './BoardAssistant.ts';
import { filledPercent, IntakeForm } from './IntakeForm.ts';

afterEach(() => void vi.useRealTimers());

/** What the service would write. */
const written: Record<string, object> = {
  QZ_CheckList_ID: { data: { generatedtodo: JSON.stringify({ title: 'To do', data: [{ item: 'Invite', checked: false }] }) } },
  QZ_BoardTable_ID: { data: { generatedboardtable: JSON.stringify({ fields: [{ name: 'Who' }], rows: [['Ada']] }) } },
  QZ_Timeline_ID: { data: { generatedtext: JSON.stringify({ events: [{ title: 'Landing', date: '1969-07-20' }] }) } },
  genwhiteboard: {
    aitype: 'genwhiteboard',
    data: { generatedui: JSON.stringify({ title: 'Ideas', c: [{ t: 'QZ_Note2', x: 0, y: 0, w: 100, h: 80, text: 'Music' }] }) },
  },
};

async function open(role: 'Owner' | 'Reviewer' = 'Owner') {
  const opened = await openTestBoard(storedNote('a', 5000, 5000), '', role);
  const calls: {
    calltype: string;
    data: { query?: { reqid: string; can?: string[]; skipIntake?: boolean; imageChoice?: boolean; question: string } };
  }[] = [];
  const asked: { data: { prompt?: string; enableImages?: boolean } }[] = [];
  const shared: { type: string }[] = [];
  const emit = vi.fn();
  const rtc = {
    halvoroCall: async (data: object, calltype: string) => void calls.push({ calltype, data }),
    joins: [],
    joinAll: async (data: object) => data,
    askAI: async (_cmd: string, { comptype, aitype, data }: { comptype?: string; aitype?: string; data: object }) => {
      asked.push({ data });
      const answer = written[comptype ?? aitype ?? ''];
      if (!answer) throw new Error('No model');
      return answer;
    },
    changeSync: (change: { type: string }, page: { isDraft: boolean }) => page.isDraft || shared.push(change),
    memberCollection: { data: [] },
    lockedComponents: new Map(),
    events: new EventTarget(),
    socket: { emit },
    settled: async () => {},
    isKept: () => false,
    siteMapSync: () => {},
    editorSync: () => {},
  };
  Object.assign(qz_main, { rtc });
  const assistant = (await opened.editor.use('hvoController')) as unknown as BoardAssistant;
  const ask = async (words: string) => {
    const before = calls.length;
    assistant.openAndSendMessage(words);
    return soon(() => calls.slice(before).find(({ data }) => data.query)?.data.query ?? expect.fail('Not asked'));
  };
  const answer = (reqid: string, data: object) => assistant.receive({ cmd: 'halvoro', reqid, data });
  return { ...opened, assistant, calls, asked, shared, emit, ask, answer };
}

const button = (name: string) =>
  soon(
    () =>
      [...document.querySelectorAll<HTMLElement>('.hands-form button, .hands-cards button')].find(
        (each) => each.textContent?.trim() === name || each.ariaLabel === name,
      ) ?? expect.fail(name),
  );

const fill = { do: 'fill', cid: 'a', data: { generatedtext: 'Short' }, removed: [] };

test.each([
  ['deletes it', 'This was not done. What was to change is no longer here.'],
  ['takes the right to edit away', 'This was not done. You can only look at this project, so nothing can be added or changed.'],
])('when somebody %s before the answer is there, Veka says what is true, and the model hears it', async (deed, said) => {
  const { page, editor, assistant, ask, answer } = await open();
  const { reqid } = await ask('Make this shorter');
  if (deed === 'deletes it') await applyChange(page, { type: 'removeComponents', cids: ['a'] });
  else editor.takeRole('Reviewer');
  answer(reqid, { answer: 'It is shorter now.', functions: [{ name: 'work', result: { steps: [fill] } }] });
  await soon(() => expect(assistant.conversation.chatCollection.at(-1)?.message).toBe(said));
  expect(await ask('And now?')).toMatchObject({ notDone: said });
});

test('what is removed that nobody had selected is named, with the way back', async () => {
  const { page, editor, ask, answer } = await open();
  const remove = { name: 'work', result: { steps: [{ do: 'edit', c: [], removed: ['a'], isFree: true }] } };
  answer((await ask('Delete the old note')).reqid, { answer: 'It is gone.', functions: [remove] });
  (await button('Undo')).click();
  expect([page.getComponentByCID('a') !== null, document.querySelector('.hands-removed')?.textContent]).toEqual([
    true,
    expect.stringContaining('“a”'),
  ]);
  editor.selectItems(page.childComponents.data);
  answer((await ask('Delete this')).reqid, { answer: 'It is gone.', functions: [remove] });
  await soon(() => expect(page.getComponentByCID('a')).toBeNull());
  expect(document.querySelectorAll('.hands-removed')).toHaveLength(1);
});

test('a diagram that is asked for beside the shapes of a pack is drawn with these', async () => {
  const { page, assistant, calls, answer } = await open();
  assistant.openAndSendMessage('a lamp', { pack: 'circuits' });
  const query = await soon(() => calls.find(({ data }) => data.query)?.data.query ?? expect.fail('Not asked'));
  const generateddiagram = JSON.stringify({
    title: 'Lamp',
    diagramType: 'flowchart',
    nodeDataArray: [{ key: '1', text: 'Lamp' }],
    linkDataArray: [],
  });
  const show = { do: 'show', title: 'Lamp', kind: 'flowchart', answer: { aitype: 'genflow', data: { generateddiagram } } };
  answer(query.reqid, { answer: 'A lamp.', functions: [{ name: 'work', result: { steps: [show] } }] });
  await soon(() => expect(page.childComponents.data.map(({ NAME }) => NAME)).toContain('QZ_ImageComp'));
});

test('a plan comes into one section, as one undo step and one change for the others, and leads there', async () => {
  const { page, shared, ask, answer, emit, assistant } = await open();
  const before = page.formXML();
  const { reqid, can } = await ask('Plan our party');
  expect(can).toContain('plan');
  const items = [
    { kind: 'checklist', title: 'To do', brief: 'What to do' },
    { kind: 'notes', title: 'Ideas', brief: 'Ideas' },
    { kind: 'gantt', title: 'Schedule', brief: 'No model writes this' },
    { kind: 'table', title: 'Budget', brief: 'Dropped' },
  ];
  answer(reqid, { functions: [{ name: 'plan', result: { title: 'Party', items, canDraw: false } }] });
  const boxes = await soon(() => {
    const all = document.querySelectorAll<HTMLInputElement>('.hands-plan input');
    expect(all.length).toBe(4);
    return all;
  });
  boxes[3]?.click();
  (await button('Create 3 things')).click();
  await soon(() => expect(document.querySelector('.qzVekaLocalPlanStatus')?.textContent).toContain('I have put 2 things into “Party”.'));
  expect(document.querySelector('.qzVekaLocalPlanStatus')?.textContent).toContain('Schedule: No model');
  const [section] = page.childComponents.data.filter(({ NAME }) => NAME === 'QZ_Section');
  expect(section).toMatchObject({ text: 'Party' });
  expect(page.childComponents.data.map(({ NAME }) => NAME)).toEqual(expect.arrayContaining(['QZ_CheckList_ID', 'QZ_Note2']));
  expect(shared.filter(({ type }) => type === 'undoChange')).toHaveLength(1);
  (await button('Good')).click();
  expect(emit).toHaveBeenCalledWith(
    'qz-ai-mindcove-feedback',
    expect.objectContaining({ cid: section?.cid, comptype: 'QZ_Section', rating: 1 }),
  );
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
  expect(assistant.conversation.isBusy).toBe(false);
});

test('of an answer without words, only that is said which was done', async () => {
  const { page, ask, answer, assistant } = await open();
  const steps = [
    { do: 'edit', c: ['a', 'gone'].map((id) => ({ id, fontSize: 30 })), removed: [], isFree: true },
    { do: 'fill', cid: 'gone', data: {}, removed: [] },
  ];
  const { reqid } = await ask('Larger');
  answer(reqid, { answer: 'I have changed 3 things.', isSummary: true, functions: [{ name: 'work', result: { steps } }] });
  await soon(() => expect(assistant.conversation.isBusy).toBe(false));
  expect(page.getComponentByCID('a')).toMatchObject({ fontSize: 30 });
  expect(assistant.conversation.answer).toMatch(/^I have changed 1 thing\.\n\n\*\*Not all of this was done\.\*\* /);
});

test('what is deleted while it is being changed is not said to be changed', async () => {
  const { page, editor, ask, answer, assistant } = await open();
  const list = await editor.invokeComponent('QZ_CheckList_ID', 'new', 0, 0);
  const generateAIComp = async () => page.removeComponent(list?.eid ?? '');
  Object.assign(qz_main.rtc ?? {}, { generateAIComp });
  const { reqid } = await ask('Make it shorter');
  answer(reqid, { answer: 'I make it shorter.', functions: [{ name: 'change', result: { words: 'Shorter', cids: [list?.cid] } }] });
  await soon(() => expect(assistant.conversation.isBusy).toBe(false));
  expect(assistant.conversation.answer).toMatch(/^This was not done\. “.+” has been deleted meanwhile\.$/);
});

test('what a busy server has refused of a plan is made at the second try; a question without an answer is there to be sent again', async () => {
  const { page, ask, answer, assistant } = await open();
  const { reqid } = await ask('Plan our party');
  const items = [
    { kind: 'table', title: 'Guests', brief: 'Who comes' },
    { kind: 'timeline', title: 'Moon', brief: 'Its landing' },
  ];
  const { QZ_Timeline_ID: timeline = {}, ...others } = written;
  delete written.QZ_Timeline_ID;
  answer(reqid, { functions: [{ name: 'plan', result: { title: 'Party', items, canDraw: false } }] });
  (await button('Create 2 things')).click();
  const again = await button('Make “Moon” again');
  await button('Guests');
  Object.assign(written, { ...others, QZ_Timeline_ID: timeline });
  again.click();
  await soon(() => expect(page.childComponents.data.map(({ NAME }) => NAME)).toContain('QZ_Timeline_ID'));
  // It comes to what was made before, without a section of its own.
  const [section, other] = page.childComponents.data.filter(({ SECTION }) => SECTION);
  const held = page.childComponents.data.filter((each) => page.frames?.ownerOf(each) === section);
  expect([other, held.map(({ NAME }) => NAME)]).toEqual([undefined, ['QZ_BoardTable_ID', 'QZ_Timeline_ID']]);
  assistant.receive({ cmd: 'halvoro', reqid: (await ask('And a cake?')).reqid, error: 'The server is busy.' });
  expect(assistant.view.box.text).toBe('And a cake?');
});

test('what was made and cannot be placed leaves nothing there, and can be made again', async () => {
  const { page, ask, answer } = await open();
  const before = page.formXML();
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(page, 'place').mockImplementationOnce(() => {
    throw new Error('Broken');
  });
  const { reqid } = await ask('Plan our party');
  const items = [{ kind: 'checklist', title: 'To do', brief: 'What to do' }];
  answer(reqid, { functions: [{ name: 'plan', result: { title: 'Party', items, canDraw: false } }] });
  (await button('Create 1 thing')).click();
  const again = await button('Make “To do” again');
  await soon(() => expect(document.querySelector('.qzVekaLocalPlanStatus')?.textContent).toContain('could not be put onto the page'));
  expect([page.formXML(), page.undo, logged.mock.calls[0]?.[0]]).toEqual([before, [], 'processMultiBoardResults phase 2 failed:']);
  again.click();
  await soon(() => expect(page.childComponents.data.map(({ NAME }) => NAME)).toContain('QZ_CheckList_ID'));
  vi.restoreAllMocks();
});

test('the quick questions lead to the next turn, once, with the skill that was chosen for it', async () => {
  const { ask, answer, calls } = await open();
  const skill = { name: 'House style', systemPrompt: 'Calm colours.', skillType: 'write', outputType: 'anything' };
  Object.assign(qz_main, { aiManagerController: { openSkillsForIntake: async () => skill } });
  const { reqid } = await ask('Plan our party');
  const questions = [{ label: 'Place', kind: 'one', values: ['Garden', 'Office'] }];
  answer(reqid, { functions: [{ name: 'ask', result: { questions, words: 'Plan our party' } }] });
  (await button('Garden')).click();
  (await button('Choose a skill')).click();
  await button('House style');
  const create = await button('Create');
  create.click();
  create.click();
  const asked = () => calls.flatMap(({ data }) => data.query ?? []);
  await soon(() =>
    expect(asked()[1]).toMatchObject({ question: 'Plan our party\nPlace: Garden', skipIntake: true, instructions: 'Calm colours.' }),
  );
  expect(asked()).toHaveLength(2);
});

test('a logo that is chosen with the quick questions stands beside what is made at once, and not beside what is asked for later', async () => {
  const { ask, answer, calls, page, assistant, editor } = await open();
  const pick = async () => ({ id: 'mark', name: 'Mark', width: 400, height: 100 });
  Object.assign((await editor.use('imageController')) ?? {}, { pick });
  Object.assign((await editor.use('brandKitController')) ?? {}, { list: async () => [] });
  const questions = [{ label: 'Logo', kind: 'logo', values: [] }];
  answer((await ask('A list')).reqid, { functions: [{ name: 'ask', result: { questions, words: 'A list' } }] });
  (await button('Choose a picture')).click();
  await soon(() => expect(document.querySelector('.hands-logo')).not.toBeNull());
  (await button('Create')).click();
  const second = await soon(() => calls.flatMap(({ data }) => data.query ?? [])[1] ?? expect.fail('Not asked'));
  const list = { aitype: 'gencomp', comp: 'QZ_CheckList_ID', ...written.QZ_CheckList_ID };
  const work = { name: 'work', result: { steps: [{ do: 'show', title: 'To do', kind: 'checklist', answer: list }] } };
  const made = async ({ reqid }: { reqid: string }) => {
    answer(reqid, { answer: 'There.', functions: [work] });
    await soon(() => expect(assistant.conversation.isBusy).toBe(false));
    return page.childComponents.data.map((each) => (each as { imageID?: string }).imageID ?? each.NAME).sort();
  };
  expect(await made(second)).toEqual(['QZ_CheckList_ID', 'QZ_Note2', 'QZ_Section', 'mark']);
  expect(await made(await ask('Another list'))).toEqual(['QZ_CheckList_ID', 'QZ_CheckList_ID', 'QZ_Note2', 'QZ_Section', 'mark']);
});

test('pictures are drawn only for who wants them, and the choice goes with the next question instead', async () => {
  const { ask, answer, page, asked, assistant, editor } = await open();
  const item = { kind: 'timeline', title: 'Moon', brief: 'Landings' };
  const create = { name: 'create', result: { items: [item], canDraw: true } };
  const made = () => asked.filter(({ data }) => data.prompt === 'Landings').map(({ data }) => data.enableImages === true);
  answer((await ask('A timeline')).reqid, { functions: [create] });
  (await button('Generate images: On')).click();
  await button('Generate images: Off');
  const next = await ask('Rather one about Mars');
  expect([next.imageChoice, made()]).toEqual([false, []]);
  answer(next.reqid, { functions: [create] });
  await soon(() => expect(made()).toEqual([false]));
  await soon(() => expect(assistant.conversation.isBusy).toBe(false));
  const last = await ask('And one about Venus');
  expect(last.imageChoice).toBeUndefined();
  answer(last.reqid, { functions: [create] });
  const before = page.childComponents.data.length;
  (await button('Create')).click();
  await soon(() => expect(made()).toEqual([false, true]));
  await soon(() => expect(page.childComponents.data.length).toBe(before + 1));
  // A user who may not add pictures is not asked about them.
  Object.assign(editor.projectObj ?? {}, { permissionType: 'Editor', sharePerm: { canUploadImage: false } });
  answer((await ask('One about Pluto')).reqid, { functions: [create] });
  await soon(() => expect(made()).toEqual([false, true, false]));
});

test('what was made without a word about pictures is there at once, and is asked to be created with them or without', async () => {
  const { ask, answer, page, assistant, calls } = await open();
  const timeline = { aitype: 'gencomp', comp: 'QZ_Timeline_ID', ...written.QZ_Timeline_ID };
  const show = { do: 'show', title: 'Moon', kind: 'timeline', answer: timeline, mayHavePictures: true };
  const work = { answer: 'Here it is.', functions: [{ name: 'work', result: { steps: [show] } }] };
  answer((await ask('A timeline')).reqid, work);
  const create = await button('Create');
  expect(page.childComponents.data.map(({ NAME }) => NAME)).toContain('QZ_Timeline_ID');
  await soon(() => expect(assistant.conversation.isBusy).toBe(false));
  (await button('Generate images: On')).click();
  (await button('Generate images: Off')).click();
  await button('Generate images: On');
  await soon(() => expect(create.matches(':disabled')).toBe(false));
  create.click();
  const asked = () => calls.flatMap(({ data }) => data.query ?? []);
  await soon(() => expect(asked()[1]).toMatchObject({ question: 'Go ahead and create it with images', imageChoice: true }));
});

test('what is made for a request of the team chat leaves nothing in the conversation of whose window makes it', async () => {
  const { page, assistant } = await open();
  const list = { aitype: 'gencomp', comp: 'QZ_CheckList_ID', ...written.QZ_CheckList_ID };
  const work = { name: 'work', result: { steps: [{ do: 'show', title: 'To do', kind: 'checklist', answer: list }] } };
  await assistant.followHandoff({ handoff: 'one', state: 'start' });
  await assistant.followHandoff({ handoff: 'one', state: 'end', functions: [work] as never });
  expect(page.childComponents.data.map(({ NAME }) => NAME)).toContain('QZ_CheckList_ID');
  expect(assistant.conversation.entries).toEqual([]);
});

test('with a question goes what was made before it, the newest first', async () => {
  const { ask, answer, page, assistant } = await open();
  const isDone = () => soon(() => expect(assistant.conversation.isBusy).toBe(false));
  const note = { t: 'QZ_Note2', x: 0, y: 0, w: 100, h: 80, text: 'Idea' };
  const add = { name: 'work', result: { steps: [{ do: 'edit', c: [note], removed: [], isFree: true }] } };
  answer((await ask('A note')).reqid, { answer: 'There.', functions: [add] });
  await isDone();
  const first = page.childComponents.data[1]?.cid;
  const second = await ask('Another one');
  expect(second).toMatchObject({ made: [first] });
  answer(second.reqid, { answer: 'There too.', functions: [add] });
  await isDone();
  expect(await ask('Make it blue')).toMatchObject({ made: [page.childComponents.data[2]?.cid, first] });
});

test('one call that fails keeps neither the next from being done nor the turn open; one that nobody knows ends without a word', async () => {
  const { ask, answer, assistant } = await open();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { reqid } = await ask('Make two things');
  const fails = { name: 'show', result: { components: 'none' } };
  answer(reqid, { functions: [fails, { result: {} }, { name: 'show', result: { components: [{ cid: 'a' }] } }], answer: 'There.' });
  await soon(() => expect(assistant.conversation.isBusy).toBe(false));
  expect(logged.mock.calls[0]?.slice(0, 2)).toEqual(['Veka: execFunction failed for', 'show']);
  await soon(() => expect(document.querySelectorAll('.qzVekaCompLocateChip')).toHaveLength(1));
  answer((await ask('Again')).reqid, { functions: [{ name: 'dance' }] });
  await soon(() => expect([assistant.conversation.isBusy, assistant.conversation.lastXResponse]).toEqual([false, null]));
  logged.mockRestore();
});

test('a Reviewer may ask and search, and nothing is made for them', async () => {
  const { ask, answer, page, assistant } = await open('Reviewer');
  const { reqid, can } = await ask('A checklist');
  expect(can).toEqual(['answer', 'find']);
  const item = { kind: 'checklist', title: 'To do', brief: 'What to do' };
  answer(reqid, { functions: [{ name: 'create', result: { items: [item, item] } }] });
  await soon(() => expect(assistant.conversation.lastXResponse?.message).toContain('You can only look'));
  expect(page.childComponents.data.length).toBe(1);
});

test('whoever may no longer edit reads why what was offered is not placed', async () => {
  const { editor, ask, answer } = await open();
  const add = vi.fn();
  Object.assign(qz_main, { artworkController: { packs: { searchAll: async () => [{ setid: 'a', n: 'cat', l: 'Cat' }] }, add } });
  const { reqid } = await ask('Find icons of a cat');
  answer(reqid, { answer: 'Press one to place it.', functions: [{ name: 'artwork', result: { kind: 'icons', words: 'cat' } }] });
  const cat = await soon(() => document.querySelector<HTMLElement>('.hands-pictures [data-id="cat"]') ?? expect.fail('Not offered'));
  cat.click();
  await soon(() => expect(add).toHaveBeenCalledOnce());
  editor.takeRole('Reviewer');
  cat.click();
  await soon(() => expect(document.body.textContent).toContain('You can only look at this project, so nothing can be added'));
  expect(add).toHaveBeenCalledOnce();
});

test('what the form answers', () => {
  const some = { label: 'What', kind: 'some', values: ['A', 'B', 'C'] } as const;
  const number = { label: 'Guests', kind: 'number', values: ['1', '3'] } as const;
  const scale = { label: 'Size', kind: 'scale', values: ['S', 'M', 'L'] } as const;
  const form = new IntakeForm([some, number, scale, { label: 'Logo', kind: 'logo', values: [] }] as never, {
    create: () => true,
    pickLogo: async () => undefined,
    changed: () => {},
  });
  const told = () => form.answers.map(({ value }) => value);
  for (let press = 0; press < 5; press++) form.stepBy(number as never, 1);
  expect(told()).toEqual(['3']);
  form.pick(some as never, 2);
  form.pick(some as never, 0);
  expect(told()).toEqual(['A, C only (leave out: B)', '3']);
  form.pick(some as never, 1);
  expect(told()).toEqual(['A, B, C', '3']);
  form.close();
  form.pick(some as never, 1);
  expect(told()).toEqual(['A, B, C', '3']);
  expect([filledPercent(3, 5), filledPercent(0, 1)]).toEqual([75, 0]);
});
