import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import type { AutomationAnswers, AutomationCall, AutomationFields } from '#contract/automations/calls.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import { exampleAutomation as blank } from '#contract/automations/shape.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestApp } from '#service/connectors/startTestApp.ts';
import { killService } from './harness/kill-service.ts';
import { openWorkspace } from './harness/open-workspace.ts';
import { soon } from './harness/patience.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { type Application, startApplication } from './harness/start-application.ts';

const list = JSON.stringify({ title: 'Week', items: ['Ship it', 'Rest'] });

const addition = JSON.stringify({ title: null, changes: [{ do: 'add', after: 2, text: '[ ] Swim' }] });

async function startWithModel(rest: () => Promise<unknown> = async () => {}) {
  const model = await shareModel(async ({ messages }) => {
    await rest();
    return JSON.stringify(messages.at(-1)).includes('add only what is new') ? addition : list;
  });
  return shareApplication({ signedIn: true, settings: { QZ_AI: model.url } });
}

async function ask<Name extends AutomationCall>(
  app: Application,
  name: Name,
  fields: AutomationFields<Name>,
): Promise<AutomationAnswers[Name]> {
  const headers = { 'content-type': 'application/json', ...proofOf(app.user) };
  const address = (await app.serviceUrl()) + automationsPath.slice(1) + name;
  return (await fetch(address, { method: 'POST', headers, body: JSON.stringify(fields) })).json();
}

const record = (parts: Partial<SavedAutomation> = {}): SavedAutomation => ({
  ...blank,
  name: 'My week',
  in: { ...blank.in, spaceid: 'Research' },
  ...parts,
});

const ended = (app: Application, id: string): Promise<AutomationRun> =>
  soon(async () => {
    const [run] = (await ask(app, 'runs', { id })).runs;
    if (!run || run.status === 'queued' || run.status === 'running') throw new Error(`The run has not ended: ${JSON.stringify(run)}`);
    return run;
  });

test('a run makes a board in its space, and keeps a component of another up to date', async () => {
  const app = await startWithModel();
  const { page, user } = await openWorkspace(app, ['Plan']);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const { automation } = await ask(app, 'save', { automation: record() });
  await ask(app, 'run', { id: automation.id });
  const run = await ended(app, automation.id);
  expect(run, JSON.stringify(run)).toMatchObject({ status: 'done', boardTitle: expect.stringMatching(/^Week, /) });
  const made = await projects.getProjectInfoData(user.company, run.boardId as string);
  expect(made.spaceId).toBe('Research');
  const text = await textOf(projects, app, run.boardId as string);
  expect(text.split('QZ_CheckList_ID')).toHaveLength(2);
  expect(decodeURIComponent(text)).toContain('Ship it');

  // The address that a last step sends leads there, by the application.
  const address = `${await app.serviceUrl()}#/board/${run.boardId}`;
  expect(await (await fetch(address)).text()).toContain('“Search by name”');
  const openId = () => page.evaluate(() => qz_main.editorController?.projectObj?.id);
  await page.getByPlaceholder('Search by name').fill(address);
  await expect.poll(openId).toBe(run.boardId);
  await page.getByPlaceholder('Search by name').fill(address.replace(run.boardId as string, 'Plan'));
  await expect.poll(openId).toBe('Plan');

  // Somebody who has the board open sees it come.
  const onBoard = record({ in: { mode: 'board', spaceid: '', boardId: 'Plan', itemId: '', how: '' } });
  const { automation: second } = await ask(app, 'save', { automation: onBoard });
  await ask(app, 'run', { id: second.id });
  await page.locator('.qzWFCompCls', { hasText: 'Ship it' }).waitFor();
  const { itemIds = [] } = await ended(app, second.id);
  const update = record({ in: { mode: 'item', spaceid: '', boardId: 'Plan', itemId: itemIds[0] as string, how: 'add' } });
  const { automation: third } = await ask(app, 'save', { automation: update });
  expect(third.in).toMatchObject({ title: 'Plan' });
  await ask(app, 'run', { id: third.id });
  expect(await ended(app, third.id)).toMatchObject({ status: 'done', boardId: 'Plan', itemIds });
  await page.locator('.qzWFCompCls', { hasText: /Ship it.*Rest.*Swim/s }).waitFor();
});

test('the items of an app become a new table, and go on in a table that is there', async () => {
  const app = await startWithModel();
  const { page } = await openWorkspace(app, ['Plan']);
  const items = [{ Subject: 'Prices', Amount: '120' }];
  const what: { kind: 'items'; type: string; items: typeof items; itemId?: string } = { kind: 'items', type: 'table', items };
  // No app is there that could be read: what its mails are mapped to comes in place of a list.
  await page.context().route(`**${automationsPath}claimdrawing`, async (route) => {
    const response = await route.fetch();
    const { drawing } = await response.json();
    await route.fulfill({ response, json: { drawing: drawing && { ...drawing, what } } });
  });
  const place = { mode: 'board', spaceid: '', boardId: 'Plan', itemId: '', how: '' } as const;
  const { automation } = await ask(app, 'save', { automation: record({ in: place }) });
  const run = async () => {
    await ask(app, 'run', { id: automation.id });
    return ended(app, automation.id);
  };
  const first = await run();
  expect(first, JSON.stringify(first)).toMatchObject({ status: 'done' });
  const table = page.locator('.qzWFCompCls', { hasText: 'Prices' });
  await table.waitFor();
  Object.assign(what, { itemId: first.itemIds?.[0], items: [{ subject: 'Invoice', Amount: '80' }] });
  expect(await run()).toMatchObject({ status: 'done', itemIds: first.itemIds });
  await table.filter({ hasText: /Subject.*Amount.*Prices.*120.*Invoice.*80/s }).waitFor();
  await expect.poll(() => page.locator('.qzWFCompCls').count()).toBe(1);
  // The hidden window asks whether there is more to do. If the answer were lost with the route, it would draw nothing for the next test.
  await expect
    .poll(() =>
      page
        .context()
        .pages()
        .some((each) => each.url().includes('automation.html')),
    )
    .toBe(false);
  await page.context().unrouteAll({ behavior: 'ignoreErrors' });
});

test('the list runs an automation and leads to its board, and Back goes through the views to the board before', async () => {
  const app = await startWithModel();
  const { page } = await openWorkspace(app, ['Plan']);
  const view = page.locator('#qzAutomations');
  await page.getByRole('button', { name: 'Automations', exact: true }).click();
  await view.getByPlaceholder('Search templates').fill('new member');
  await expect.poll(() => view.locator('.automations-card').count()).toBe(1);
  await view.getByPlaceholder('Search templates').fill('');
  await view.getByRole('button', { name: 'Use Guide for an interview' }).waitFor();
  await view.getByRole('button', { name: 'New automation' }).click();
  await view.getByRole('heading', { name: 'Popular templates' }).waitFor();
  await page.goBack();
  await view.getByPlaceholder('Search templates').waitFor();
  // The board beneath hears no keys.
  const keys = await page.evaluate(() => qz_main.editorController?.page?.childComponents.data.length);
  await page.keyboard.press('n');
  await page.mouse.click(700, 600);
  await expect.poll(() => page.evaluate(() => qz_main.editorController?.page?.childComponents.data.length)).toBe(keys);

  const { automation } = await ask(app, 'save', { automation: record() });
  await page.goto(`${page.url().split('#')[0]}#/automations/${automation.id}/history`);
  await view.getByText('It has not run yet.').waitFor();
  await view.getByRole('button', { name: 'All automations' }).click();
  await view.getByText('My week', { exact: true }).click();
  await view.getByLabel('Add any additional').or(view.getByLabel('Tell Quazel AI')).fill('My month');
  await view.getByRole('button', { name: 'History' }).click();
  await page.getByRole('button', { name: 'Stay' }).click();
  await page.goBack();
  await page.goForward();
  await view.getByRole('button', { name: 'Save changes' }).click();
  await view.getByText('All changes saved').waitFor();
  await view.getByRole('button', { name: 'Automations', exact: true }).click();
  await view.getByRole('switch', { name: 'Turn on My week' }).click();
  await view.getByRole('switch', { name: 'Turn off My week' }).waitFor();
  await view.getByRole('button', { name: 'Run', exact: true }).click();
  await view.getByRole('button', { name: /^Open Week/ }).click();
  await page.locator('.qzWFCompCls', { hasText: 'Ship it' }).waitFor();
  await ask(app, 'delete', { id: automation.id });
  await page.evaluate((id) => location.assign(`#/automations/${id}`), automation.id);
  await view.getByText('That automation was deleted, or it is not yours.').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => view.count()).toBe(0);
  await page.locator('.qzWFCompCls', { hasText: 'Ship it' }).waitFor();
});

test('two windows of one owner follow the same run, and who has closed the page hears of its end', async () => {
  let answer = (_?: unknown) => {};
  const isFollowed = new Promise((resolve) => (answer = resolve));
  const app = await startWithModel(() => isFollowed);
  const { page, user } = await openWorkspace(app, ['Plan']);
  const { automation } = await ask(app, 'save', { automation: record() });
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const other = await second.signIn(user, 'mindcove-editorview');
  const run = async (window: Page) => {
    await window.getByRole('button', { name: 'Automations', exact: true }).click();
    await window.locator('#qzAutomations').getByRole('button', { name: 'Run', exact: true }).click();
    await window.locator('.automations-run').waitFor();
  };
  await run(page);
  await page.keyboard.press('Escape');
  await run(other);
  const isTold = page.getByText(/^“My week” has made “Week, .+”\.$/).waitFor();
  answer();
  await Promise.all([isTold, other.getByRole('button', { name: /^Open Week/ }).waitFor()]);
  await expect.poll(async () => (await ask(app, 'runs', { id: automation.id })).runs).toHaveLength(1);
});

test('the builder, the list and the history tell of each run what the service did', async () => {
  const answers: ((said: string) => void)[] = [];
  let [isFull, isArchived] = [true, true];
  const model = await shareModel(async () =>
    isFull ? { status: 400, error: 'No room left' } : new Promise<string>((resolve) => answers.push(resolve)),
  );
  const answer = async () => {
    await expect.poll(() => answers.length).toBeGreaterThan(0);
    answers.shift()?.(list);
  };
  const slack = await startTestApp('xoxb-1', { status: 200, answer: { ok: false, error: 'invalid_auth' } }, ({ path }) => {
    if (path === 'chat.postMessage' && isArchived) return { ok: false, error: 'is_archived' };
    return { ok: true, ts: '100.1', permalink: 'https://example.com/100.1' };
  });
  onTestFinished(() => slack.close());
  const app = await startApplication({ signedIn: true, settings: { QZ_AI: model.url, QZ_SLACK_API: slack.url } });
  const { page, user } = await openWorkspace(app, ['Plan']);
  await ask(app, 'connect', { appId: 'slack', initParams: { token: 'xoxb-1' } });
  const post = { app: 'slack', action: 'post', config: { channel: 'C1' }, auto: false };
  const { automation } = await ask(app, 'save', { automation: record({ then: post }) });
  await ask(app, 'save', { automation: record({ name: 'My month' }) });
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const other = (await second.signIn(user, 'mindcove-editorview')).locator('#qzAutomations');
  await other.page().getByRole('button', { name: 'Automations', exact: true }).click();
  const row = (view: Locator, name: string) =>
    view.locator('.automations-row', { has: view.page().getByRole('button', { name, exact: true }) });

  await page.getByRole('button', { name: 'Automations', exact: true }).click();
  const view = page.locator('#qzAutomations');
  const card = view.locator('.automations-run');
  await row(view, 'My week').getByRole('button', { name: 'My week', exact: true }).click();
  await view.getByRole('button', { name: 'Run now' }).click();
  await card.getByText('Did not finish').waitFor();
  const [failed] = (await ask(app, 'runs', { id: automation.id })).runs;
  expect(failed?.status).toBe('failed');
  await card.getByText(failed?.reason as string).waitFor();
  await row(other, 'My week')
    .getByText(failed?.reason as string)
    .waitFor();

  // A second automation runs beside it, and each row has its own card.
  isFull = false;
  await card.getByRole('button', { name: 'Run again' }).click();
  await card.getByText('Making a checklist').first().waitFor();
  await view.getByRole('button', { name: 'Automations', exact: true }).click();
  await row(view, 'My month').getByRole('button', { name: 'Run', exact: true }).click();
  await expect.poll(() => card.count()).toBe(2);
  await answer();
  await row(view, 'My week').getByText('It waits for you to post it in Slack').waitFor();
  await row(view, 'My month').locator('.qz-spinner').waitFor();
  await answer();
  await row(view, 'My month')
    .getByRole('button', { name: /^Open Week/ })
    .waitFor();

  // The tap, which Slack refuses at first
  await row(other, 'My week').getByRole('button', { name: 'My week', exact: true }).click();
  await other.getByRole('button', { name: 'History' }).click();
  const newest = other.locator('.automations-row').first();
  await newest.getByText('Post it in Slack: waits for your tap').waitFor();
  await view.locator('.automations-need').getByRole('button', { name: 'Post it in Slack' }).click();
  await row(view, 'My week').getByText('Made it, but not sent').waitFor();
  await newest.getByText('Post it in Slack: not sent, This channel is archived.').waitFor();
  isArchived = false;
  await row(view, 'My week').getByRole('button', { name: 'My week', exact: true }).click();
  await card.getByRole('button', { name: 'Try again' }).click();
  await card.getByText('Made it', { exact: true }).waitFor();
  await newest.getByText('Post it in Slack: sent').waitFor();
  await expect.poll(() => view.getByRole('button', { name: /Try again|Post it in Slack/ }).count()).toBe(0);
  expect((await ask(app, 'runs', { id: automation.id })).runs).toMatchObject([
    { status: 'done', thenStatus: 'sent' },
    { status: 'failed' },
  ]);
});

test('however often the service is killed during a run, it ends with one board', async () => {
  const app = await startWithModel(() => wait(600));
  const { user } = await openWorkspace(app, ['Plan']);
  const { automation } = await ask(app, 'save', { automation: record() });
  await ask(app, 'run', { id: automation.id });
  for (let kill = 0; kill < 4; kill++) {
    await wait(Math.random() * 2000);
    await killService(app);
  }
  expect(await ended(app, automation.id)).toMatchObject({ status: 'done' });
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const spaces = (await app.service()).manager<QZ_DerezManager>('QZ_DerezManager', user);
  const boards = (await spaces.getAtelionData(user, 'Research', false))?.projects.filter(({ title }) => title.startsWith('Week')) ?? [];
  expect(boards).toHaveLength(1);
  await expect.poll(async () => (await textOf(projects, app, boards[0]?.id ?? '')).split('QZ_CheckList_ID')).toHaveLength(2);
});

async function textOf(projects: QZ_ProjectManager, app: Application, id: string): Promise<string> {
  const { user } = app;
  const company = user?.company ?? '';
  const listed = await projects.getOrphanedPages(user as never, id, company, false, []);
  const pages = await Promise.all(listed.map(({ eid }) => projects.getPageData(user as never, id, company, eid, false, null)));
  return pages.map((page) => page?.data).join('');
}
