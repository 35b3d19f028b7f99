/*
 * Drives chat personas on a project board through browser pages, while a scripted model supplies
 * the answers. openBoard starts that model and an application, stores a project whose page holds
 * the XML built by persona, and returns the owner's editor along with join, which brings in
 * further members on the same service. Replies come from say, which searches the answers table by
 * a request's instructions and last words, so the wording of a question decides what a test gets
 * back. read and askAtOnce go through qz_main in the page instead of the composer, for the tests
 * that ask many questions quickly.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { SharePermRecord } from '#contract/records/SharingRecord.ts';
import type { QZ_AIConceptBuilder_ID } from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import { type Scripted, scriptedCall, type TestRequest } from '#service/ai/model/startTestModel.ts';
import { findTestPort } from '#service/findTestPort.ts';
import { ask } from './harness/ask.ts';
import { glimpse } from './harness/glimpse.ts';
import { openEditor, pageXML } from './harness/open-project.ts';
import { soon } from './harness/patience.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { startBridge } from './harness/start-bridge.ts';
import { startPainter } from './harness/start-painter.ts';

const screens = ['Find a bike', 'Your ride', 'Users, roles'].map((title) => ({ kind: 'screen', title, brief: `Screen: ${title}` }));

const boards = [
  { kind: 'document', title: 'Mood', brief: 'How it feels' },
  { kind: 'flowchart', title: 'Steps', brief: 'The steps of a ride' },
];

const form = {
  title: 'Find a bike',
  device: 'phone',
  menu: [],
  sections: [{ rows: [[{ widget: 'button', text: 'Rent', items: [], icon: '' }]] }],
};

/** What a model might say, by the beginning of its instructions and the user's last words. Plainly fixtures. */
const answers: readonly (readonly [RegExp, (words: string, content: string) => unknown])[] = [
  [/^You are a colleague/, (words) => /^Q\d/.test(words) && `Answer to ${words}.`],
  [/^You are a colleague/, (words) => /boards/.test(words) && scriptedCall('plan', { title: 'Bikes', items: boards }, 'These would help.')],
  [
    /^You are a colleague/,
    (words) => /screens/.test(words) && scriptedCall('plan', { title: 'Bikes', items: screens }, 'These would help.'),
  ],
  [
    /^You are a colleague/,
    (words, content) => {
      const [, id, line] = /(\d+) Wireframe "Users, roles"[^|]*(?:\|[^|]*)*?\| (\d+) button/.exec(content) ?? [];
      const lines = [{ do: 'write', line: Number(line), text: 'button: Rent | colour: #101010' }];
      return /darker/.test(words) && scriptedCall('write', { id: Number(id), lines }, 'It is darker now.');
    },
  ],
  [
    /^You are a colleague/,
    (words) => scriptedCall('choices', { by: { type: 'single', options: ['Schools', 'Teams'] } }, `You said: ${words}. Who is it for?`),
  ],
  [/^You are Veka/, (words) => `Answer to ${words}.`],
  [/^You write documents in markdown/, () => ({ markdown: '# Mood\n\nCalm and quick.' })],
  [/^You design one screen/, () => form],
  [/^You change numbered lines/, () => ({ title: null, changes: [{ do: 'write', line: 1, text: 'button: Rent | colour: #101010' }] })],
  [
    /steps/i,
    () => ({
      title: 'Ride',
      steps: [
        { id: 1, text: 'Unlock', next: [{ when: null, to: 2 }] },
        { id: 2, text: 'Ride', next: [] },
      ],
    }),
  ],
];

/**
 * Plays the model for one request. The last message is split into an optional leading content
 * block and the words behind it; both parts of the pattern may be empty, so a message without a
 * block still yields its words.
 */
function say({ messages }: TestRequest): Scripted {
  const [, content = '', words = ''] = /^(<content>[\s\S]*<\/content>)?\s*([\s\S]*)$/.exec(String(messages.at(-1)?.content)) ?? [];
  // Drops a speaker's name of one or two words, so that 'Grace: Q102' becomes 'Q102'. The handlers
  // test how the words begin, and the answers repeat them, so a name left in front would change
  // both.
  const asked = words.trim().replace(/^\w+ ?\w*: /, '');
  // The first message holds the instructions, and several entries can share one pattern. They are
  // kept in table order, which matters below.
  const fitting = answers.filter(([pattern]) => pattern.test(String(messages[0]?.content)));
  // The first handler with a truthy result wins, and a handler declines by returning false. 'Draw
  // boards of screens' therefore gets the two boards, as that entry stands before the one for
  // screens, while 'Hello' falls through to the choices, which take any words. The loose pattern
  // for steps comes last, so that it can't take over instructions that an earlier entry answers.
  const said = fitting.map(([, say]) => say(asked, content)).find(Boolean) ?? 'nothing';
  // Text and scripted calls go out as they are. Any other object, such as the form or the
  // markdown, is sent as JSON text.
  return typeof said === 'string' || Object(said).calls ? (said as Scripted) : JSON.stringify(said);
}

/**
 * The id serves as eid and cid alike, so the tests can use one string for the element on the board
 * and for getComponentByCID. Values go into the XML unescaped, so they must not contain quotes,
 * ampersands or angle brackets. With a width of 380, personas at x 100 and 600 don't overlap: the
 * first one ends at 480.
 */
const persona = (id: string, x: number, fields: Record<string, string | boolean> = {}) => {
  const properties = Object.entries(fields).map(
    ([name, value]) => `<property name="${name}" type="${typeof value === 'boolean' ? 'Boolean' : 'String'}">${value}</property>`,
  );
  return `<component type="QZ_AIConceptBuilder_ID" eid="${id}" cid="${id}" x="${x}" y="100" w="380" h="520"><settings>${properties.join('')}</settings></component>`;
};

/**
 * Sets up in the order of need: the model's address goes into the application's settings, the
 * owner must exist before the project, and the page is saved before an editor opens it. pause is
 * called anew for each model request, so a random function gives every answer its own delay.
 */
async function openBoard(components: readonly string[], pause = () => 0, settings: Record<string, string> = {}) {
  const model = await shareModel(async (request) => {
    await setTimeout(pause());
    return say(request);
  });
  // The caller's settings are spread last, so they add to QZ_AI and would also replace it.
  const app = await shareApplication({ settings: { QZ_AI: model.url, ...settings } });
  const service = await app.service();
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove', data });
  // The project's own data just names the page. The components are saved separately, under the
  // same eid 'first'.
  await projects.savePage(ada, { eid: 'first', name: 'First', projectid: 'board', data: pageXML(components) });
  const project = await projects.getProjectInfoData(ada.company, 'board');
  const join = async (name: string, role: 'Editor' | 'Reviewer', rights: SharePermRecord = {}) => {
    const member = await service.signUp(`${name.toLowerCase()}@example.com`);
    await projects.addCollaborator(ada, 'board', member.username, role, rights);
    // A second application is pointed at the first one's service, so that the members work on the
    // same project and not each on a copy.
    const other = await shareApplication({ serviceUrl: await app.serviceUrl() });
    return openEditor(other, { ...member, firstName: name }, project, 'mindcove-editorview');
  };
  // Stays callable after the first editor has closed, which lets a test come back to the same
  // board as the same user.
  const open = () => openEditor(app, ada, project, 'mindcove-editorview');
  return { model, ada: await open(), open, join };
}

test('a persona that was picked on the board proposes, and makes what is taken of that', async () => {
  const { ada } = await openBoard([persona('p', 100)]);
  await ada.getByText('Pick a Rozuduv Edidori').waitFor();
  await photograph(ada, 'landing');
  await ada.getByRole('button', { name: 'From the library' }).click();
  await ada.getByRole('button', { name: 'All Builders' }).waitFor();
  await photograph(ada, 'library');
  await ada.locator('[data-category="games"]').click();
  await ada.getByRole('button', { name: /^Juno,/ }).waitFor();
  await photograph(ada, 'category');
  await ada.getByRole('searchbox').fill('Screens for an app');
  await ada.getByText('Best match').waitFor();
  await photograph(ada, 'matches');
  await ada.getByRole('button', { name: /^Teo,/ }).click();
  const chat = ada.locator('[id="p"]');
  // Typing goes to whatever has the focus, so the first key must wait until the chat's text field
  // has it.
  await expect.poll(() => chat.getByRole('textbox').evaluate((field) => field === document.activeElement)).toBe(true);
  // Enter follows later on purpose: the suggested questions are checked while the words are typed
  // but not yet sent.
  await ada.keyboard.type('Hello');
  await chat.getByRole('button', { name: 'Draw three screens for a bike rental' }).waitFor();
  await photograph(ada, 'picked');
  await ada.keyboard.press('Enter');
  await chat.getByRole('button', { name: 'Schools' }).waitFor();
  await photograph(ada, 'answered');
  await chat.getByRole('button', { name: 'Open in the dock' }).click();
  const dock = ada.locator('#qzVekaChatContainer');
  await dock.getByText('You said: Hello').waitFor();
  await photograph(ada, 'dock');
  await ask(dock.getByRole('textbox'), 'Draw three screens');
  await dock.getByRole('button', { name: 'Create 3 things' }).waitFor();
  // Index 1 is the second thing in the proposal, 'Your ride'. Its type is changed in the dock, and
  // the poll below expects the chat on the board to show the same.
  await dock.locator('.hands-type').nth(1).click();
  await photograph(ada, 'types');
  await ada.getByRole('menuitem', { name: 'Flowchart' }).click();
  await photograph(ada, 'proposal');
  await expect.poll(() => chat.locator('.hands-type').nth(1).textContent()).toBe('Flowchart');
  // Another exchange comes between proposal and acceptance, which shows that an earlier proposal
  // can still be taken once the talk has moved on.
  await ask(dock.getByRole('textbox'), 'Thanks');
  await dock.getByText('You said: Thanks').waitFor();
  await dock.getByRole('button', { name: 'Create 3 things' }).click();

  await dock.getByText('I have put 3 things into').waitFor();
  await photograph(ada, 'made');
  const made = () => ada.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME) ?? []);
  // Of the three things one became a flowchart, so two wireframes remain. The filter leaves out
  // the persona itself and whatever else the page holds, but the order of the rest counts.
  await expect
    .poll(async () => (await made()).filter((name) => /Section|Wireframe/.test(name)))
    .toEqual(['QZ_Section', 'QZ_Section', 'QZ_Wireframe_ID', 'QZ_Wireframe_ID']);
  // The word 'darker' selects the handler that looks for the third screen, 'Users, roles', in the
  // content sent along. This works only after the wireframes have been made.
  await ask(dock.getByRole('textbox'), 'Make the third one darker');
  await dock.getByText('It is darker now.').waitFor();
  await photograph(ada, 'changed');
  // Undo runs backwards: the first click takes back the colour, the second all that was made from
  // the proposal, in one step. Just the persona is left, and its answer still stands in the dock,
  // because undoing the board doesn't rewrite the conversation.
  for (const _ of ['the change', 'what was made']) await ada.getByRole('button', { name: 'Undo' }).click();
  await expect.poll(made).toEqual(['QZ_AIConceptBuilder_ID']);
  expect([await dock.getByText('It is darker now.').count(), await dock.getByText('Stopped').count()]).toEqual([1, 0]);
});

/** All that a user reads of a persona, on the board and in the dock. */
const read = async (page: Page, cid: string) => {
  // The function runs inside the page and can't see variables of the test, so the place is handed
  // over as an argument. Questions and replies come back in document order, which the pairing
  // check relies on.
  const textsIn = (place: string) =>
    page.evaluate(
      (place) => Array.from(document.querySelectorAll(`${place} :is(.qz-said, .qz-reply)`), (each) => each.textContent?.trim() ?? ''),
      place,
    );
  await page.evaluate(async (cid) => {
    const persona = qz_main.editorController?.page?.getComponentByCID(cid) as QZ_AIConceptBuilder_ID;
    await persona.enterChatMode();
  }, cid);
  // Opening the chat doesn't mean that the dock has switched yet. The wait looks for the cid as
  // text in the dock, so a persona read this way needs a characterName that contains its cid, as
  // 'shared' and 'apart' do.
  await page.locator('#qzVekaChatContainer', { hasText: cid }).waitFor();
  return soon(async () => {
    const [board, dock] = [await textsIn(`[id="${cid}"]`), await textsIn('#qzVekaChatContainer')];
    expect(dock).toEqual(board);
    return board;
  });
};

/** Asks without a composer, and waits until the answer has ended or is stopped. False when the persona takes no question now. */
const askAtOnce = (page: Page, cid: string, words: string, stopAfter?: number) =>
  page.evaluate(
    async ([cid, words, stopAfter]) => {
      const persona = qz_main.editorController?.page?.getComponentByCID(cid) as QZ_AIConceptBuilder_ID;
      const chat = (await qz_main.editorController?.use('personaController'))?.chatOf(persona);
      const isAsked = chat?.say(words) ?? false;
      // With stopAfter the answer is cut off after that many milliseconds, or the stop comes too
      // late and finds it finished. Without it the loop looks every 20 ms until the conversation
      // is idle, even when the question was refused.
      if (stopAfter !== undefined) {
        await new Promise((resolve) => window.setTimeout(resolve, stopAfter));
        chat?.stop();
      } else while (chat?.conversation.isBusy) await new Promise((resolve) => window.setTimeout(resolve, 20));
      return isAsked;
    },
    [cid, words, stopAfter] as const,
  );

test('whatever three people ask at once, and whatever they stop, each reads exactly what is theirs to read, also after a restart', async () => {
  // A SEED that is missing, zero or no number becomes 7. The seed fixes the sequence of numbers,
  // but the model's delays and the three people draw from it in turn, so who gets which number
  // still depends on timing.
  const random = randomFrom(Number(process.env.SEED) || 7);
  const fields = { conceptBuilderId: 'own', systemPrompt: 'Answer.' };
  const { ada, join } = await openBoard(
    [
      persona('shared', 100, { ...fields, characterName: 'shared', sharedMemory: true }),
      persona('apart', 600, { ...fields, characterName: 'apart' }),
    ],
    () => random() * 150,
  );
  const people = [ada, await join('Grace', 'Editor'), await join('Rita', 'Editor')];
  const reader = await join('Walter', 'Reviewer');
  const asked: string[][] = [[], [], []];
  const act = async (page: Page, who: number) => {
    // mostAsked is declared further down, which is fine because tests run after the whole module
    // has been evaluated. Three people with six questions each put at most 18 into the shared
    // conversation.
    for (let count = 0; count < mostAsked; count++) {
      const cid = random() < 0.5 ? 'shared' : 'apart';
      // Person 1's fourth question is 'Q103'. The padding makes the order of the strings the order
      // of asking, and the person's digit keeps questions from different people apart.
      const words = `Q${who}${String(count).padStart(2, '0')}`;
      const isAsked = await askAtOnce(page, cid, words, random() < 0.5 ? random() * 250 : undefined);
      // A refused question is not recorded, so the later comparison expects just the ones that the
      // chat took.
      if (isAsked) asked[who]?.push(`${cid} ${words}`);
    }
  };
  await Promise.all(people.map(act));
  // Within one page the two personas are read one after the other, since reading one switches the
  // dock to it. Different people's pages can be read side by side.
  const shown = async () =>
    Promise.all(people.map(async (page) => ({ shared: await read(page, 'shared'), apart: await read(page, 'apart') })));
  const questionsIn = (texts: readonly string[] = []) => texts.filter((text) => /^Q\d+$/.test(text)).sort();
  const before = await soon(async () => {
    // Answers that were stopped may still be on their way.
    const earlier = await shown();
    // Two readings 1.5 seconds apart must agree before anything else is compared, so a late answer
    // can't slip in between the checks.
    await setTimeout(1500);
    const now = await shown();
    expect(now).toEqual(earlier);
    const [first, ...others] = now;
    for (const other of others) expect(other.shared).toEqual(first?.shared);
    // The shared conversation must hold everybody's questions, once each. Slicing 7 characters
    // removes 'shared ' and leaves, say, 'Q103'; both sides are sorted because the people's
    // questions interleave.
    expect(questionsIn(first?.shared)).toEqual(
      asked
        .flat()
        .filter((each) => each.startsWith('shared'))
        .map((each) => each.slice(7))
        .sort(),
    );
    // Here 6 characters go, for 'apart '. The recorded questions need no sorting, since one person
    // asks in rising order.
    for (const [who, { apart }] of now.entries())
      expect(questionsIn(apart)).toEqual(asked[who]?.filter((each) => each.startsWith('apart')).map((each) => each.slice(6)));
    // An answer stands right behind its question.
    for (const texts of now.flatMap(({ shared, apart }) => [shared, apart]))
      for (const [index, text] of texts.entries()) if (!text.startsWith('Q')) expect(text).toBe(`Answer to ${texts[index - 1]}.`);
    return now;
  });
  await photograph(ada, 'shared');
  await photograph(reader, 'reviewer');
  // A reviewer reads the shared conversation in full, but finds the other persona empty, as those
  // talks belong to the people who had them.
  await expect.poll(async () => [await read(reader, 'shared'), await read(reader, 'apart')]).toEqual([before[0]?.shared, []]);
  await expect.poll(() => reader.locator('.qz-composer').count()).toBe(0);
  for (const page of people) {
    await page.reload();
    // A loaded page may not show its conversations yet, so the wait includes a first reply. After
    // that, everything must read as it did before the reload.
    await page.waitForFunction(() => qz_main.editorController?.pageloaded && document.querySelector('.persona-chat .qz-reply'));
  }
  await expect.poll(shown).toEqual(before);
});

test('a persona gets a name, a picture and one memory for all; a copy is one’s own and remembers nothing', async () => {
  const fields = { conceptBuilderId: 'games', characterName: 'Juno', characterRole: 'Game designer', systemPrompt: 'Answer.' };
  const { ada, join } = await openBoard([persona('p', 100, fields)]);
  const grace = await join('Grace', 'Editor');
  const [chat, other] = [ada, grace].map((page) => page.locator('[id="p"]')) as [Locator, Locator];
  const say = async (place: Locator, words: string) => {
    await ask(place.getByRole('textbox'), words);
    await place.getByText(`Answer to ${words}.`).waitFor();
  };
  await say(chat, 'Q1');
  await chat.getByRole('button', { name: 'Settings' }).click();
  await ada.getByLabel('Name').fill('Vera');
  // The wait for the file chooser has to begin before the click, or the event could pass
  // unnoticed.
  const [chooser] = await Promise.all([ada.waitForEvent('filechooser'), ada.getByRole('button', { name: 'Upload a picture' }).click()]);
  const green = await sharp({ create: { width: 64, height: 64, channels: 3, background: '#2f6b4f' } })
    .png()
    .toBuffer();
  await chooser.setFiles({ name: 'face.png', mimeType: 'image/png', buffer: green });
  await ada.getByText('One memory for everybody on the board').click();
  await photograph(ada, 'settings');
  await ada.getByRole('button', { name: 'Save', exact: true }).click();
  await other.getByText('Vera').first().waitFor();
  await other.locator('.persona-avatar > img:not([hidden])').first().waitFor();
  // Q1 was asked while memory was still separate. Once the persona has one memory for all, that
  // exchange no longer shows.
  await expect.poll(() => chat.getByText('Q1').count()).toBe(0);
  await say(chat, 'Q2');
  await other.getByText('Answer to Q2.').waitFor();
  await say(other, 'Q3');
  await chat.getByText('Answer to Q3.').waitFor();
  await photograph(grace, 'shared-memory');
  await grace.getByRole('button', { name: 'Rozuduv Edidoris' }).click();
  await photograph(grace, 'menu');
  await grace.keyboard.press('Escape');
  await other.getByText('Vera').first().click();
  await photograph(grace, 'toolbar');
  await grace.keyboard.press('Control+d');
  // Gives the name, the owner and whether ownerCid is the component's own cid. The original has no
  // owner, while the copy belongs to Grace and points to itself.
  const owners = (page: Page) =>
    page.evaluate(() => {
      const all = qz_main.editorController?.page?.childComponents.data as unknown as QZ_AIConceptBuilder_ID[];
      return all.map(({ ownerUserId, ownerCid, cid, characterName }) => [characterName, ownerUserId, ownerCid === cid]);
    });
  const expected = [
    ['Vera', '', false],
    ['Vera', 'grace@example.com', true],
  ];
  for (const page of [ada, grace]) await expect.poll(() => owners(page)).toEqual(expected);
  // Two personas named Vera stand on the board now, so a count of 1 means that the copy didn't
  // take over the conversation.
  await expect.poll(() => grace.getByText('Answer to Q3.').count()).toBe(1);
  await grace.keyboard.press('Delete');
  await chat.getByText('Vera').first().click();
  await ada.getByRole('button', { name: 'Reset memory' }).first().click();
  await ada.getByText('Reset all chat memory for Vera? This cannot be undone.').waitFor();
  await glimpse(ada, 'Memory reset for Vera', () => ada.getByRole('button', { name: 'Reset Chat' }).click());
  await expect.poll(() => other.getByText('Answer to Q3.').count()).toBe(0);
  await ada.keyboard.press('Escape');
  const model = () =>
    ada.evaluate(() => {
      const persona = qz_main.editorController?.page?.getComponentByCID('p') as QZ_AIConceptBuilder_ID | undefined;
      return persona?.modelType;
    });
  await chat.getByRole('button', { name: 'Open in the dock' }).click();
  await ada.getByRole('button', { name: 'Model Settings' }).click();
  await ada.getByRole('menuitem', { name: /Text/ }).click();
  await ada.getByRole('menuitemcheckbox', { name: 'other' }).click();
  // The choice of model is one undoable step: after Undo the type is the empty string again. A
  // persona missing from the page would give undefined and fail both checks.
  await expect.poll(model).toBe('other');
  await ada.getByRole('button', { name: 'Undo' }).click();
  await expect.poll(model).toBe('');
  await say(chat, 'Q4');
  await grace.getByRole('button', { name: 'Rozuduv Edidoris' }).click();
  await glimpse(ada, 'Vera was deleted from the board', () => grace.getByRole('button', { name: 'Delete Vera' }).click());
  await expect.poll(() => ada.locator('#qzVekaChatContainer').count()).toBe(0);
  await grace.keyboard.press('Escape');
  await grace.getByRole('button', { name: 'Undo' }).click();
  // Q4 was answered before the deletion, so its return shows that undo brings back the
  // conversation along with the persona.
  await chat.getByText('Answer to Q4.').waitFor();
});

const port = await findTestPort();

/** Pictures and the user's own agent, for two tests that so share an application. */
const withMore = async () => ({ QZ_AI_PICTURES: await startPainter(), QZ_BRIDGE_PORT: String(port) });

test('who may not add pictures to the project is offered none, in a proposal that others share too', async () => {
  const fields = { conceptBuilderId: 'own', characterName: 'Vera', sharedMemory: true };
  const { ada, join } = await openBoard([persona('p', 100, fields)], undefined, await withMore());
  const grace = await join('Grace', 'Editor', { canUploadImage: false });
  const [hers, other] = [ada, grace].map((page) => page.locator('[id="p"]')) as [Locator, Locator];
  await ask(hers.getByRole('textbox'), 'Draw boards of screens');
  await hers.getByRole('switch', { name: 'Pictures: On' }).first().waitFor();
  // The proposal must have reached the second editor before switches are counted there; otherwise
  // a count of zero would pass simply because nothing had arrived.
  await other.getByRole('button', { name: 'Create 2 things' }).waitFor();
  await photograph(ada, 'pictures');
  await expect.poll(() => other.getByRole('switch').count()).toBe(0);
  await other.getByRole('button', { name: 'Create 2 things' }).click();
  await hers.getByText('Taken: Mood, Steps').waitFor();
  await hers.getByText('I have put 2 things into').waitFor();
  await photograph(grace, 'without-pictures');
});

test('the user’s own agent answers for a persona, and what it has said is remembered; older messages come as one scrolls up', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-bridge-'));
  const fields = { conceptBuilderId: 'own', characterName: 'Vera' };
  const { ada, open, model } = await openBoard([persona('p', 100, fields)], undefined, await withMore());
  const bridge = await startBridge(profile, port, { QZ_AI: model.url });
  await ada.evaluate(async () => (await qz_main.editorController?.use('agentBridgeController'))?.headerToggleHandler());
  await ada.getByText('Bridge found. Enter the pairing code above.').waitFor();
  await ada.locator('#qzAgentBridgeCodeInput').fill(await bridge.nextCode());
  await ada.getByRole('button', { name: 'Pair', exact: true }).click();
  await ada.getByRole('button', { name: 'Done', exact: true }).click();
  const chat = ada.locator('[id="p"]');
  const say = async (words: string, answer: RegExp) => {
    await ask(chat.getByRole('textbox'), words);
    // All of it, whose first words show before.
    await chat.locator('article[aria-busy=false]').getByText(answer).last().waitFor();
  };
  await say('Q1', /\w/);
  await expect.poll(() => chat.locator('.qz-reply').count()).toBe(1);
  await expect.poll(() => ada.evaluate(() => qz_main.rtc?.replies.size)).toBe(0);
  await bridge.end();
  // The next question has to wait for the disconnection, since it expects the scripted model's
  // wording instead of the agent's.
  await expect.poll(() => ada.evaluate(() => qz_main.agentBridgeController?.isConnected())).toBe(false);
  await say('Q2', /Answer to Q2\./);
  // 22 more questions after Q1 and Q2 make 24, enough that a reopened chat doesn't load the oldest
  // at once.
  for (let count = 3; count <= 24; count++) expect(await askAtOnce(ada, 'p', `Q${count}`)).toBe(true);
  await ada.close();
  const again = (await open()).locator('[id="p"]');
  await again.getByText('Answer to Q24.').waitFor();
  // Without exact, 'Q1' would also match Q10 to Q19 and the answers that quote them.
  await expect.poll(() => again.getByText('Q1', { exact: true }).count()).toBe(0);
  await again.locator('.qz-chat').evaluate((list) => list.scrollTo({ top: 0 }));
  await again.getByText('Q1', { exact: true }).waitFor();
  await expect.poll(() => again.locator('.qz-reply').count()).toBe(24);
  // Loading older messages above must not leave the reader at the very top: the list has moved
  // down by more than 100 pixels to make room for them.
  await expect.poll(() => again.locator('.qz-chat').evaluate((list) => list.scrollTop)).toBeGreaterThan(100);
});

/** How many questions each person asks: all that they ask together shows at once after a restart. */
const mostAsked = 6;

/** Numbers between 0 and 1 that come again. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    // Math.imul keeps the low 32 bits of the product, and the shift by zero makes the sum
    // unsigned, so the state stays between 0 and 2^32 - 1 and the result below 1. From seed 7 the
    // first state is 7 * 1664525 + 1013904223 = 1025555898, which gives about 0.239.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}
