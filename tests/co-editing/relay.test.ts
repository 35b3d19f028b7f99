import type { Page } from 'playwright';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { startRelay } from './start-relay.ts';

const stage = await Stage.build();
afterAll(() => stage.close());

const user = JSON.stringify({ username: 'ada@example.com', password: 'credential', firstName: 'Ada', lastName: 'Byron' });
const patience = { timeout: 20_000 };

async function openTwo(options = '') {
  const empty = await stage.openWindow({ service: '', user, seed: '0' });
  const relay = await startRelay(
    '<qzproject><page eid="first" pageName="First"></page></qzproject>',
    await empty.evaluate(() => hands.firstPage),
  );
  await empty.context().close();
  Object.assign(relay.project, { options });
  const open = async (seed: string) => {
    const page = await stage.openWindow({ service: relay.url, user, seed });
    await page.evaluate(() => hands.open('project', 'company', true));
    expect(await page.evaluate(() => hands.main.editorController.loadingProblem)).toBe('');
    return page;
  };
  const [one, two] = await Promise.all([open('1'), open('2')]);
  onTestFinished(async () => {
    await Promise.all([one, two].map((page) => page.context().close()));
    await relay.close();
  });
  await expect.poll(relay.joined, patience).toBe(2);
  return { relay, one, two };
}

const stateOf = (page: Page) => page.evaluate(() => hands.state());
const save = (page: Page) => page.evaluate(() => hands.main.editorController.saveProject());
const expectAlike = async (leader: Page, follower: Page) => expect.poll(() => stateOf(follower), patience).toEqual(await stateOf(leader));

test('two windows edit together and save through a service that only passes messages on', { timeout: 200_000 }, async () => {
  const { relay, one, two } = await openTwo();
  for (const [leader, follower] of [
    [one, two],
    [two, one],
    [one, two],
  ] as const) {
    await leader.evaluate(() => hands.actOften(20));
    await expectAlike(leader, follower);
  }
  await two.evaluate(() => hands.moveTo(321));
  await save(two);
  expect([relay.pages.get('first')?.data, relay.project.data]).toEqual(await stateOf(two));
  await expect.poll(() => relay.pictures, patience).toContain('first');
  const { changeobj: _change, ...envelope } = relay.messages.find(({ cmd }) => cmd === 'changesync') ?? {};
  expect(envelope).toEqual({
    cmd: 'changesync',
    sessionID: expect.any(String),
    pageid: 'first',
    sender: 'ada@example.com',
    senderName: 'Ada Byron',
  });
});

test('after an outage a window takes what was saved meanwhile, and keeps what its user did', { timeout: 200_000 }, async () => {
  const { relay, one, two } = await openTwo();
  await two.evaluate(() => void hands.main.rtc?.socket?.disconnect());
  await two.evaluate(() => hands.moveTo(222, 1));
  await one.evaluate(() => hands.moveTo(111));
  await save(one);
  await two.evaluate(() => void hands.main.rtc?.socket?.connect());
  await expect.poll(async () => (await stateOf(one))[0], patience).toMatch(/ x="111".* x="222"/s);
  await expectAlike(one, two);
  await save(two);
  expect(relay.pages.get('first')?.data).toMatch(/ x="111".* x="222"/s);
});

test('where pages are locked, the other sees a page when it is saved', { timeout: 200_000 }, async () => {
  const { one, two } = await openTwo('{"newRealtime":false}');
  await one.evaluate(() => hands.moveTo(123));
  await two.getByText('Ada Byron is now editing this page').waitFor();
  await save(one);
  await expectAlike(one, two);
});
