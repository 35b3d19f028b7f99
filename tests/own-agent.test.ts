/*
 * Checks how a board works with an agent on its user's own computer, which it reaches through a
 * bridge. `open` prepares the sides: a scripted model, an application told the bridge's port, and
 * a function that starts the bridge when a test wants it. Replies come from `answer`, or from a
 * scripted command where `QZ_BRIDGE_AGENT` is set, so the texts waited for are known beforehand.
 * Bridges started from one `open` share a profile folder, and a board paired with the first goes
 * on with the next without a new code.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type Scripted, scriptedCall, type TestRequest } from '#service/ai/model/startTestModel.ts';
import { application } from '#service/base/origins.ts';
import { findTestPort } from '#service/findTestPort.ts';
import { ask as send } from './harness/ask.ts';
import { glimpse } from './harness/glimpse.ts';
import { insideArtifact } from './harness/inside-artifact.ts';
import { openNewFile } from './harness/open-file.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { startBridge } from './harness/start-bridge.ts';
import { startPainter } from './harness/start-painter.ts';

/**
 * Built from the folder of this module, so the command works from whatever directory the bridge
 * runs it in.
 */
const scripted = `node ${join(import.meta.dirname, 'harness', 'scripted-agent.mjs')}`;
const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');
/**
 * `exact` applies to names given as strings; a pattern matches as it is written.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

/** What a model might say. Plainly fixtures. */
function answer({ messages }: TestRequest): Scripted {
  // The first message carries the instructions and the last the newest words. A missing one
  // becomes the text "undefined" instead of an error.
  const [system, words] = [messages[0], messages.at(-1)].map((message) => String(message?.content)) as [string, string];
  const list = { kind: 'checklist', title: 'To do', content: { title: 'To pack', items: ['Tent', 'Stove'] } };
  // Making something takes two requests. The words "Make a checklist for camping" to the assistant
  // bring a call of `make`; the request that then has "checklist" in its instructions gets the
  // content as JSON. Everything else gets the plain sentence, such as "Where do you run?", which
  // has no "make" in it.
  if (system.startsWith('You are Veka') && /make/i.test(words)) return scriptedCall('make', list, 'Here is your checklist.');
  if (/checklist/.test(system) && !system.startsWith('You are Veka')) return '{"title":"To pack","items":["Tent","Stove","Maps"]}';
  return 'I run on your own machine.';
}

const ask = (page: Page, words: string) => send(page.locator('#qzHalvoroInput'), words);

/** Pairs a board with the bridge by the menu of models, as a user does. */
async function pair(board: Page, bridge: { nextCode(): Promise<string> }): Promise<void> {
  await board.keyboard.press('Control+j');
  await press(board, 'Model Settings');
  await board.getByRole('menuitem', { name: 'Connect your own agent…' }).click();
  // Shown once a running bridge has been found, so whoever calls this has to start one first.
  await board.getByText('Bridge found. Enter the pairing code above.').waitFor();
  await board.locator('#qzAgentBridgeCodeInput').fill(await bridge.nextCode());
  await press(board, 'Pair');
  await press(board, 'Done');
}

/**
 * The application gets this port as a setting and the bridge listens on it; they meet only if both
 * have the same number.
 */
const port = await findTestPort();

async function open(settings: Record<string, string> = {}) {
  const model = await shareModel(answer);
  // A fresh folder for each call, so that a test does not find pairings which another has left.
  const profile = await mkdtemp(join(tmpdir(), 'quazel-bridge-'));
  // The application's own AI is off, and the address of the model goes to the bridge alone. An
  // answer from the model can therefore have come only by way of the bridge.
  const app = await shareApplication({ settings: { QZ_AI: 'off', QZ_AI_PICTURES: await startPainter(), QZ_BRIDGE_PORT: String(port) } });
  // A function, because some tests look at the board before there is a bridge or start a second
  // one later. `settings` comes last and may replace the model's address.
  const start = () => startBridge(profile, port, { QZ_AI: model.url, ...settings });
  return { app, model, start };
}

test('a board is paired once, and then the user’s own model answers', async () => {
  const { app, start } = await open();
  const { editor: board, user, project } = await openProject(app, [], 'mindcove');
  await board.keyboard.press('Control+j');
  await press(board, 'Model Settings');
  await board.getByRole('menuitem', { name: 'Connect your own agent…' }).click();
  await photograph(board, 'waiting');
  const bridge = await start();
  await board.getByText('Bridge found. Enter the pairing code above.').waitFor();
  // A wrong code is refused, but the dialog stays open and takes the right one afterwards.
  await board.locator('#qzAgentBridgeCodeInput').fill('000');
  await press(board, 'Pair');
  await board
    .getByText(/This code is not right/)
    .first()
    .waitFor();
  await photograph(board, 'refused');
  await board.locator('#qzAgentBridgeCodeInput').fill(await bridge.nextCode());
  await press(board, 'Pair');
  await board.getByText('Connected. Your local agent is live on this board.').waitFor();
  await photograph(board, 'paired');
  await press(board, 'Done');
  await ask(board, 'Where do you run?');
  await board.getByText('I run on your own machine.').waitFor();
  await photograph(board, 'answered');
  await bridge.end();
  await board.getByRole('alert').getByText('Your local agent has ended. The next message goes to Quazel AI.').waitFor();
  await photograph(board, 'ended');
  // The same profile and port as before: the board finds this bridge by itself, and no code is
  // entered again.
  await start();
  await board.getByText('Your local agent answers here').waitFor();
  await expect.poll(() => board.getByText('Your local agent has ended').count()).toBe(0);
  await board.close();
  const again = await openEditor(app, user, project, 'mindcove-editorview');
  // Polled, since a reopened board connects some time after it has loaded. It too does so without
  // a code.
  await expect.poll(() => again.evaluate(() => qz_main.agentBridgeController?.isConnected())).toBe(true);
});

test('a page of another site gets no connection, and nobody is heard who was not let in', async () => {
  // These hide the port of the module: this test needs a bridge of its own and no application.
  const [port, profile] = [await findTestPort(), await mkdtemp(join(tmpdir(), 'quazel-bridge-'))];
  const started = join(profile, 'started');
  // The agent here is a command that leaves a file behind, so the file would betray that somebody
  // had got it to run.
  await startBridge(profile, port, { QZ_BRIDGE_AGENT: `touch ${started}` });
  const connect = (origin: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/`, origin ? { origin } : {});
    onTestFinished(() => socket.terminate());
    // `once` rejects if the socket reports an error before it opens, and so a refused handshake
    // arrives at the caller as a rejection with the status in its message.
    return once(socket, 'open').then(() => socket);
  };
  // Another site, a page with an opaque origin, a caller that sends no origin at all (the empty
  // string leaves the option out), and the address of the bridge itself.
  for (const origin of ['https://example.com', 'null', '', `http://127.0.0.1:${port}`])
    await expect(connect(origin), origin).rejects.toThrow('401');
  const socket = await connect(application);
  // Listening starts before anything is sent, so the first reply cannot be missed.
  const heard = once(socket, 'message');
  const query = { reqid: 'a', sessionid: 'b', question: 'Hello' };
  // A question without pairing, an empty proof, and a greeting with a made-up word. The first
  // thing to come back must be the demand for a code, not an answer.
  for (const frame of [
    { t: 'chat', id: 'a', text: 'Hello', query },
    { t: 'proof', proof: '' },
    { t: 'hello', name: 'guess', word: 'a' },
  ])
    socket.send(JSON.stringify(frame));
  expect(String((await heard)[0])).toBe('{"t":"code"}');
  const tools = `http://127.0.0.1:${port}/tools/guess`;
  const statusFor = async (headers: Record<string, string>) => (await fetch(tools, { method: 'POST', headers, body: '{}' })).status;
  // A foreign origin is turned away with 403 whatever it asks for. Without an origin the request
  // gets further, but "guess" names nothing there, hence 404.
  expect([await statusFor({ origin: 'https://example.com' }), await statusFor({})]).toEqual([403, 404]);
  expect(existsSync(started)).toBe(false);
});

test('an agent that a command starts plans, and its user picks', async () => {
  const { app, start } = await open({ QZ_BRIDGE_AGENT: scripted });
  const { editor: board } = await openProject(app, [], 'mindcove');
  await pair(board, await start());
  await ask(board, 'Plan a camping trip');
  // The plan has three things, all ticked. Without Food two are left, which the name of the next
  // button repeats.
  await board.getByRole('checkbox', { name: 'Food' }).uncheck();
  await photograph(board, 'plan');
  await press(board, 'Create 2 things');
  // The progress text may be gone before it is looked for, so the text that follows it will do as
  // well.
  await board.getByText(/Generating 2 of 3 items with your local agent…|Your board is ready/).waitFor();
  await board.getByText(/The board says: I have put 2 things into “Camping”/).waitFor();
  await photograph(board, 'planned');
  const said = await board.locator('.assistant-answer, .qz-step').allTextContents();
  expect(said.map((text) => text.trim().replaceAll(/\s+/g, ' ').slice(0, 16))).toEqual([
    'I plan it first.',
    expect.stringContaining('Planning'),
    'The board says: ',
  ]);
});

test('an agent asks whether there are pictures in what it draws, and they come only where they are wanted', async () => {
  const { app, start } = await open({ QZ_BRIDGE_AGENT: scripted });
  const { editor: board } = await openProject(app, [], 'mindcove');
  await pair(board, await start());
  await ask(board, 'Write a document about bees');
  // The name of the switch tells its state, so this finds it on and turns it off.
  await board.getByRole('switch', { name: 'Generate images: On' }).click();
  await photograph(board, 'pictures');
  await press(board, 'Go on');
  await board.getByText(/Written/).waitFor();
  await board.getByText('They fly.').first().waitFor();
  await photograph(board, 'document');
  // Reads the stored content instead of the screen: a request for a picture left in the document
  // might not be visible there.
  const documents = await board.evaluate(() =>
    qz_main.editorController?.page?.childComponents.data.map((each) => JSON.stringify(Object(each).docData ?? '')),
  );
  expect(documents).toHaveLength(1);
  expect(String(documents)).not.toContain('prompt::');

  await ask(board, 'Write a document with its picture');
  // The switch is left as it is this time, so the picture is wanted.
  await press(board, 'Go on');
  const picture = board.getByRole('img', { name: 'A bee' }).first();
  // The natural width is 0 until an image has loaded, so 300 shows that a real picture has arrived
  // and not just its place.
  await expect.poll(() => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth)).toBe(300);
  await photograph(board, 'illustrated');
});

test('an agent reads and changes what stands on a board, and sees a picture that comes without a word', async () => {
  const { app, start } = await open({ QZ_BRIDGE_AGENT: scripted });
  const { editor: board } = await openProject(app, [], 'mindcove');
  await pair(board, await start());
  // The scripted agent takes the name of a tool and its arguments from the message, and repeats in
  // the chat what the tool said.
  const use = async (name: string, given: object) => {
    await ask(board, `Use ${name}: ${JSON.stringify(given)}!`);
    await board.getByText(`${name} says: It is`).last().waitFor();
  };
  await use('render_checklist', { title: 'Trip', items: ['Tent', 'Boots'] });
  // The checklist is the first thing on the board and has the id 1; the note added later is listed
  // as 2. Boots must still be there after the one line is rewritten.
  await use('write', { id: 1, lines: [{ do: 'write', line: 1, text: '[ ] Lamp' }] });
  for (const text of ['Lamp', 'Boots']) await board.getByText(text, { exact: true }).first().waitFor();
  await use('edit', { add: [{ kind: 'note', text: 'Who has a map?', x: 0, y: 0, width: 180, height: 130 }] });
  await ask(board, 'Use read_board: {}!');
  await board.getByText('2 Note "Who has a map?"').waitFor();

  // Waiting begins before the click that opens the chooser; begun afterwards, it could miss the
  // event.
  const chooser = board.waitForEvent('filechooser');
  await press(board, 'Add');
  await board.getByRole('menuitem', { name: 'Add image' }).click();
  await (await chooser).setFiles({ name: 'bee.png', mimeType: 'image/png', buffer: png });
  // Sent without any words typed, so the board itself supplies the text that stands in the chat.
  await press(board, 'Send');
  await board.getByText('Visualize this image').waitFor();
  await board.getByText(/The picture has \d+ bytes/).waitFor();
  await photograph(board, 'changed');
});

test('an agent makes an artifact, reads what is wrong with its files, and changes some of them', async () => {
  const { app, start } = await open({ QZ_BRIDGE_AGENT: scripted });
  const { editor: board } = await openProject(app, [], 'mindcove');
  await pair(board, await start());
  const use = async (given: object, said: string) => {
    await ask(board, `Use make_artifact: ${JSON.stringify(given)}!`);
    await board.getByText(`make_artifact says: ${said}`).last().waitFor();
  };
  // The page shows what the shared state holds, and that comes from data.json. Changing this one
  // file is therefore enough to change what is seen.
  const page =
    "<title>Names</title><p></p><script>shared.onState((state) => { document.querySelector('p').textContent = state.names; })</script>";
  const files = { 'index.html': page, 'data.json': '{"names":"Ada and Grace"}' };
  await use({}, 'You write small applications');
  // Without its closing parenthesis the call of `onState` is never completed, which makes the
  // script a syntax error.
  await use(
    { files: { 'index.html': page.replace('})', '}') } },
    'The artifact was rejected and NOTHING was stored: a script has an error',
  );
  await use({ files }, 'It is on the board.');
  // A locator searches anew on each use, so this one also finds the paragraph after the artifact
  // has been changed.
  const shown = insideArtifact(board, '.artifact-view').locator('p');
  await expect.poll(() => shown.textContent()).toBe('Ada and Grace');
  // An id without files changes nothing and gives back the files that are stored.
  await use({ id: 1 }, '{"index.html":"<title>Names');
  // A lone brace is no valid JSON, so the whole change is refused and the next one starts from the
  // files as they were.
  await use(
    { id: 1, merge: true, files: { 'data.json': '{' } },
    'The change was rejected and the stored artifact is unchanged: data.json cannot',
  );
  // With `merge`, index.html is kept although it is not sent along; the page goes on showing the
  // names from the new data.
  await use({ id: 1, merge: true, files: { 'data.json': '{"names":"Lin"}' } }, 'It is changed.');
  await expect.poll(() => shown.textContent()).toBe('Lin');
  await photograph(board, 'artifact');

  // In its tile the same agent changes it.
  await board.evaluate(() => qz_main.editorController?.selectItems(qz_main.editorController.page?.childComponents.data.slice() ?? []));
  await board.locator('[aria-label="AI"]').click();
  await board.getByRole('menuitem', { name: /^Modify/ }).click();
  await board.locator('.editor-prompt > input').fill('Say who has made it');
  await board.keyboard.press('Enter');
  await expect.poll(() => shown.textContent()).toBe('By my agent: Grace');
});

test('two boards use one agent at once, which draws nothing for whoever may only look', async () => {
  const { app, start } = await open({ QZ_BRIDGE_AGENT: scripted });
  const { editor: ada, user, project } = await openProject(app, [], 'mindcove');
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.addCollaborator(user, project.id, member.username, 'Reviewer');
  // Grace's application uses the same service and the same bridge port as Ada's, so two users meet
  // at one agent.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl(), settings: { QZ_BRIDGE_PORT: String(port) } });
  const grace = await openEditor(second, member, project, 'mindcove-editorview');
  const bridge = await start();
  for (const board of [ada, grace]) await pair(board, bridge);
  // Both questions are sent before either answer is waited for. Each board must then get its own:
  // Ada's checklist is made, while Grace, a reviewer, is told that she can only look.
  for (const board of [ada, grace]) await ask(board, 'Use render_checklist: {"title":"Trip","items":["Tent","Boots"]}!');
  await ada.getByText('render_checklist says: It is on the board.').waitFor();
  await grace.getByText('render_checklist says: You can only look at this project').waitFor();
  // Planning is tried as well, since it reaches the board by another way than a single tool.
  await ask(grace, 'Plan a camping trip');
  await grace.getByText('The board says: You can only look at this project').waitFor();
});

test('in a local file the AI is that of the user’s own agent', async () => {
  const { app, start } = await open();
  const file = join(app.profileFolder, 'trip.board');
  const board = await openNewFile(app, file, 'mindcove-editorview');
  await board.locator('#qzVekaLauncher').click();
  const needsAgent = 'Connect your local agent to use AI on a local file.';
  // The question is passed as a function, so `glimpse` decides when to ask it and can watch for
  // the notice from then on.
  await glimpse(board, needsAgent, () => ask(board, 'Where do you run?'));
  const bridge = await start();
  // No menu is opened here, unlike in `pair`: the question asked without an agent has already led
  // to the dialog for the code.
  await board.getByText('Bridge found. Enter the pairing code above.').waitFor();
  await board.locator('#qzAgentBridgeCodeInput').fill(await bridge.nextCode());
  await press(board, 'Pair');
  await press(board, 'Done');
  await ask(board, 'Make a checklist for camping');
  await board.getByText('Here is your checklist.').waitFor();
  await photograph(board, 'file');
  const texts = () => board.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME));
  // The names of all components are compared, so the request must have made one checklist and
  // nothing else.
  await expect.poll(texts).toEqual(['QZ_CheckList_ID']);
  await board.evaluate(() => qz_main.editorController?.selectItems(qz_main.editorController.page?.childComponents.data.slice() ?? []));
  await board.locator('[aria-label="AI"]').click();
  await board.getByRole('menuitem', { name: /Generate new/ }).click();
  await board.locator('.editor-prompt > input').fill('for a boat');
  await board.keyboard.press('Enter');
  await photograph(board, 'file-toolbar');
  await bridge.end();
  // With the bridge gone the same notice comes back: a local file has no other AI that would take
  // over.
  await glimpse(board, needsAgent, () => ask(board, 'Are you there?'));
});
