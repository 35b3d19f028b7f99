import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { findTestPort } from '#service/findTestPort.ts';
import { expectSame } from './harness/expect-same.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { startApplication } from './harness/start-application.ts';
import { startBridge } from './harness/start-bridge.ts';
import { startSystemBrowser } from './harness/system-browser.ts';
import { typeInField } from './harness/type-in-field.ts';

const coder = `node ${join(import.meta.dirname, 'harness', 'scripted-coder.mjs')}`;
const session =
  '<component type="QZ_ClaudeCodeSession_ID" eid="s" cid="s" x="500" y="80" w="460" h="560"><settings></settings></component>';
/**
 * Only the height on the board varies. At y 80 and 240, with a height of 120, the two notes do not
 * overlap.
 */
const note = (id: string, text: string, y: number) =>
  `<component type="QZ_Note2" eid="${id}" cid="${id}" x="200" y="${y}" w="180" h="120"><settings><property name="text" type="String">${text}</property></settings></component>`;
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * The widget can hold more than one text box, and the last one is where prompts are written.
 */
const field = (page: Page) => page.locator('.widget-chat').getByRole('textbox').last();

async function say(page: Page, words: string): Promise<void> {
  await field(page).fill(words);
  await page.keyboard.press('Enter');
}

test('a team works with the agent of one of them, who alone allows what it does', async () => {
  // Both applications and the bridge have to agree on the port, so it is found once and passed to
  // each of them.
  const port = await findTestPort();
  const [profile, work] = await Promise.all(['bridge', 'code'].map((name) => mkdtemp(join(tmpdir(), `quazel-${name}-`))));
  const app = await startApplication({ settings: { QZ_AI: 'off', QZ_BRIDGE_PORT: String(port) } });
  const notes = [note('n1', 'Sign up now', 80), note('n2', 'Pay later', 240)];
  const { editor: first, user, project } = await openProject(app, [session, ...notes], 'mindcove');
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, member.username, 'Editor');
  // Uses the service of the first application, so that both users work on the same project.
  const second = await startApplication({ serviceUrl: await app.serviceUrl(), settings: { QZ_BRIDGE_PORT: String(port) } });
  await second.page('signin');
  const grace = await openEditor(second, { ...member, firstName: 'Grace' }, project, 'mindcove-editorview');

  // The bridge is paired first if there is none, and the start follows.
  await press(first, 'Start on this computer');
  // Started only now, so the window must notice a bridge that appears after the button was
  // pressed. The agent works in `work`, which is why the files are looked for there.
  const bridge = await startBridge(profile ?? '', port, { QZ_AI: 'off', QZ_BRIDGE_CODE: coder, INIT_CWD: work ?? '' });
  await first.getByText('Bridge found. Enter the pairing code above.').waitFor();
  await first.locator('#qzAgentBridgeCodeInput').fill(await bridge.nextCode());
  await press(first, 'Pair');
  await press(first, 'Done');
  await grace.getByText('Scripted coder is ready.').waitFor();

  await field(first).click();
  await typeInField(first, 'Test context @Sig');
  await first.keyboard.press('Enter');
  await first.keyboard.type('. Run `touch made`. Ask me. Write a.ts: export const a = 1');
  await first.keyboard.press('Enter');
  // The mention reaches the session as the note's full text and component id, not as the letters
  // typed.
  await grace.getByText(/"Sign up now" \(Note, component id n1\)/).waitFor();
  await grace.getByText('Waiting for Ada Byron to allow this on their machine').waitFor();
  // The other user sees the request without a button to allow it, and the empty folder shows that
  // the command has not run ahead of the answer.
  expect([await grace.getByRole('button', { name: 'Allow' }).count(), await readdir(work ?? '')]).toEqual([0, []]);
  await photograph(first, 'command');
  await press(first, 'Allow this command this session');
  // A question may be answered by somebody other than the host, unlike a permission.
  await grace.getByRole('radio', { name: /Vitest/ }).click();
  await press(grace, 'Answer');
  await first.getByText('You want {"framework":"vitest"}.').waitFor();
  // This second permission is for writing a.ts. The earlier one covered the command alone.
  await press(first, 'Allow');
  await grace.getByText(/^Done in/).waitFor();
  expect(await readdir(work ?? '')).toEqual(['a.ts', 'made']);

  await say(grace, 'Run `touch more`');
  await first.getByText('Waits for your approval').waitFor();
  // Approving lets a prompt from somebody else go to the agent. The command in it still needs its
  // own permission afterwards.
  await press(first, 'Approve');
  // The first request stays in the transcript, so the new one is the second. Allowing `touch made`
  // for the session does not cover `touch more`.
  await first.getByText('Run this command?').nth(1).waitFor();

  // The agent goes on where it was, also when the browser has ended a busy window before that could store anything.
  await first.evaluate('void setTimeout(() => { for (;;); })');
  await first.close();
  const ada = await openEditor(app, user, project, 'mindcove-editorview');
  await ada.getByText('Run this command?').nth(1).waitFor();
  await press(ada, 'Allow');
  await grace
    .getByText(/^Done in/)
    .nth(1)
    .waitFor();
  expect(await readdir(work ?? '')).toEqual(['a.ts', 'made', 'more']);

  // Somebody else goes on with an agent of their own.
  await press(grace, 'Run it on your machine');
  await press(grace, 'Take over');
  // Pairing counts per application: the same bridge asks for a new code although the first user is
  // paired already.
  await grace.locator('#qzAgentBridgeCodeInput').fill(await bridge.nextCode());
  await press(grace, 'Pair');
  await press(grace, 'Done');
  await ada.getByText('Grace Byron · Ready').waitFor();
  await photograph(ada, 'taken-over');
  // The roles are now reversed: ada writes the prompt, and both approval and permission lie with
  // the user whose agent it is.
  await say(ada, 'Run `touch theirs`');
  await press(grace, 'Approve');
  await ada.getByText('Waiting for Grace Byron to allow this on their machine').waitFor();
  await press(grace, 'Deny');
  await ada.getByText('Grace Byron denied this').waitFor();
  await photograph(grace, 'denied');
  const transcript = (page: Page) => page.locator('.widget-chat [role="log"]').innerText();
  // Both windows must show the same log after two hosts, a restart and a refusal.
  await expectSame(ada, grace, transcript);

  // The others read at once that the agent has gone.
  await grace.close();
  await ada.getByText('Grace Byron is away.').waitFor();
});

/** GitHub with one repository, as far as it is asked. */
async function startGitHub(): Promise<Record<string, string>> {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-git-'));
  // Name and address are given with each call, so the commit works on a machine where git has not
  // been set up.
  const git = (...words: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', ...words], { cwd: folder });
  git('init', '-q', 'ada/shop.git');
  await writeFile(join(folder, 'ada/shop.git/readme.md'), 'A shop');
  git('-C', 'ada/shop.git', 'add', '.');
  git('-C', 'ada/shop.git', 'commit', '-qm', 'First');
  // Looked up by path alone; method, query and token make no difference. Whatever is not listed
  // gets a 404 with an empty object.
  const answers: Readonly<Record<string, unknown>> = {
    '/token': { access_token: 'ours' },
    '/user': { login: 'ada' },
    '/user/repos': ['ada/shop', 'ada/site'].map((full_name) => ({ full_name, private: true, description: null })),
  };
  const server = createServer((request, response) => {
    const answer = answers[new URL(request.url ?? '', 'http://localhost').pathname];
    response.writeHead(answer ? 200 : 404, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer ?? {}));
  }).listen(0, '127.0.0.1');
  // With port 0 the system chooses a free one, and it can be read only once the server is
  // listening.
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { QZ_GITHUB_CLIENT_ID: 'quazel', QZ_GITHUB_API: url, QZ_GITHUB_TOKENS: `${url}/token`, QZ_GITHUB_GIT: `file://${folder}` };
}

test('an agent of the service works on a repository, for those who may have one', async () => {
  const browser = await startSystemBrowser();
  const username = 'coder@example.com';
  // Just the second user is named as one who may have an agent of the service. The owner of the
  // project is not, and sees an announcement instead.
  const settings = { ...browser.settings, ...(await startGitHub()), QZ_AI: 'off', QZ_BRIDGE_CODE: coder, QZ_CLOUD_CODERS: username };
  const app = await startApplication({ settings });
  const { editor: stranger, user, project } = await openProject(app, [session], 'mindcove');
  await stranger.getByText('Soon also in the cloud, on a repository of yours.').waitFor();
  const service = await app.service();
  const member = await service.signUp(username);
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, username, 'Editor');
  await stranger.close();
  const board = await openEditor(app, member, project, 'mindcove-editorview');
  await press(board, 'Connect GitHub');
  // The test takes GitHub's place in the sign-in: it reads the address that the application
  // opened, and calls its redirect address with a code. The state must come back unchanged, as
  // OAuth uses it to match the reply to its request.
  const asked = new URL(await browser.next()).searchParams;
  await fetch(`${asked.get('redirect_uri')}?code=c1&state=${asked.get('state')}`);
  await board.getByText('Or have it work in the cloud, as ada on GitHub.').waitFor();
  // Capitals make no difference to the search, and of the two repositories only `ada/shop`
  // contains the word.
  await board.getByLabel('Find a repository').fill('SHOP');
  await expect.poll(() => board.getByRole('option').allInnerTexts()).toEqual(['ada/shop']);
  await board.getByRole('option').click();
  await photograph(board, 'repositories');
  await press(board, 'Start in the cloud');
  await board.getByText('Scripted coder is ready.').waitFor();
  // `grep -c` prints 0 when nothing matches, but then ends with status 1. The `|| true` keeps the
  // command from counting as failed.
  await say(board, 'Run `ls && env | grep -c ^QZ_GITHUB || true`');
  await press(board, 'Allow');
  await board.getByText(/^Done in/).waitFor();
  // The output of the command is folded away until its summary is clicked.
  await board.locator('summary').first().click();
  // The repository is there, and nothing of what the service knows.
  await board.getByText('readme.md\n0').waitFor();
  await photograph(board, 'cloud');
});
