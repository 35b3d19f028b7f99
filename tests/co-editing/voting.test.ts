import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { Widget } from '#editor/components/workshop/base/Widget.ts';
import type { QZ_Poll_ID } from '#editor/components/workshop/voting/QZ_Poll_ID.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';
import { Wire } from './Wire.ts';

const stage = await Stage.share();

const vote = (page: Page, option: number) =>
  page.evaluate(
    (option) => (hands.main.editorController.page?.getComponentByCID('poll') as QZ_Poll_ID | undefined)?.castVote(option),
    option,
  );

const unfitWidgets = () =>
  ((hands.main.editorController.page?.childComponents.data ?? []) as unknown as Widget[])
    .filter((widget) => widget.followsContent && Math.abs((widget.naturalSize()?.height ?? widget.height) - widget.height) >= 5)
    .map(({ cid }) => cid);

const votesIn = (page: Page) =>
  page.evaluate(() => String(hands.main.editorController.page?.getComponentByCID('poll')?.e2xml.settings.properties.votesJson));

test('ten votes of one instant are ten votes; a reviewer votes also alone, and only as themselves', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.open(1);
  await owner.evaluate(async () => {
    const editor = hands.main.editorController;
    await editor.invokeComponent('QZ_Poll_ID', 'new', 0, 0, { values: { cid: 'poll', startPoll: true } });
    await editor.saveProject();
  });
  await windows.pages.pop()?.context().close();

  const members = await Promise.all(
    [...'abcdefghi'].map((name, index) => windows.addMember(`${name}@example.com`, index % 3 === 2 ? 'Editor' : 'Reviewer')),
  );
  const reviewer = await windows.open(2, members[0]);
  await expect.poll(() => reviewer.evaluate(() => hands.main.rtc?.isInStep && hands.main.rtc.sessionCount)).toBe(1);
  await vote(reviewer, 2);
  await expect.poll(() => reviewer.evaluate(() => hands.main.rtc?.own.size)).toBe(0);
  for (const member of [windows.user, ...members.slice(1)]) await windows.open(3, member);
  await windows.quiet();
  expect(await votesIn(windows.pages[9] as Page)).toBe('{"2":["a@example.com"]}');

  // Nobody has heard of another's vote when they give their own.
  const hold = (isInStep: boolean) =>
    Promise.all(
      windows.pages.map((page) =>
        page.evaluate((isInStep) => Object.assign(hands.main.rtc ?? {}, { isInStep }).isInStep && hands.main.rtc?.sendOwn(), isInStep),
      ),
    );
  await Promise.all(
    windows.pages.map((page) => page.evaluate(() => void Object.assign(hands.main.editorController, { saveProject() {} }))),
  );
  await hold(false);
  await Promise.all(windows.pages.map((page, index) => vote(page, index % 2)));
  await hold(true);
  await windows.quiet();
  const [votes = '', ...others] = await Promise.all(windows.pages.map(votesIn));
  expect(Object.values<string[]>(JSON.parse(votes)).map(({ length }) => length)).toEqual([5, 5]);
  expect(others).toEqual(Array(9).fill(votes));

  const own = { type: 'vote', by: 'a@example.com', key: '1' };
  const editor = windows.pages[3] as Page;
  for (const [page, fields, refused] of [
    [reviewer, { act: { ...own, by: 'b@example.com' } }, 'You can only vote as yourself.'],
    [editor, { act: own }, 'You can only vote as yourself.'],
    [reviewer, {}, 'Your role in this project does not allow this.'],
    [reviewer, { act: { type: 'recount', removed: 'all' } }, 'Your role in this project does not allow this.'],
    [reviewer, { act: own, propName: 'text' }, 'Your role in this project does not allow this.'],
  ] as const) {
    const changeobj = { type: 'propSingle', eid: '', cid: 'poll', propName: 'votesJson', propValue: '{}', ...fields };
    const answer = await page.evaluate((changeobj) => {
      const message = { cmd: 'changesync', sessionID: '', pageid: hands.main.editorController.page?.eid, changeobj };
      return new Promise((resolve) => hands.main.rtc?.socket?.emit('sendmsg', message, resolve));
    }, changeobj);
    expect(answer).toEqual({ refused });
  }

  // Only the owner writes the options: whoever tries all the same has theirs again, and does not try for ever.
  await editor.evaluate(() => (hands.main.editorController.page?.getComponentByCID('poll') as QZ_Poll_ID | undefined)?.addOption('Mine'));
  await windows.quiet();
  expect(await windows.differences(() => [])).toEqual([]);
});

test('who votes over a cut line is asked before the window closes with the vote, which counts once when the line is mended', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.openWith(['QZ_Poll_ID'], { values: { cid: 'poll', startPoll: true } });
  const wire = await Wire.to(windows.url);
  onTestFinished(() => wire.close());
  const user = JSON.stringify(await windows.addMember('grace@example.com', 'Reviewer'));
  const reviewer = await stage.openWindow({ service: wire.url, user, seed: '2', drawingType: 'mindcove' });
  await reviewer.evaluate(({ id, company }) => hands.open(id, company), windows.project);
  windows.pages.push(reviewer);
  await windows.quiet();
  wire.cut();
  await reviewer.waitForFunction(() => hands.main.rtc?.socketDisconnected);
  await vote(reviewer, 1);
  expect(await reviewer.evaluate(() => hands.main.editorController.hasLooseEnds)).toBe(true);
  const closing = reviewer.evaluate(() => hands.main.mayClose());
  await reviewer.getByRole('button', { name: 'Cancel' }).click();
  expect(await closing).toBe(false);
  wire.mend();
  await windows.quiet();
  expect(await votesIn(owner)).toBe('{"1":["grace@example.com"]}');
  expect(await reviewer.evaluate(() => hands.main.mayClose())).toBe(true);
});

test('whatever an owner, an editor and a reviewer do to widgets at once, all windows and the saved board end alike', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.openWith(
    ['QZ_Poll_ID', 'QZ_UpvoteIdeas_ID', 'QZ_SpinningWheel_ID', 'QZ_AllHandsMeeting_ID', 'QZ_CheckList_ID'],
    { values: { startPoll: true } },
  );
  await windows.open(2, await windows.addMember('grace@example.com', 'Editor'));
  await windows.open(3, await windows.addMember('lin@example.com', 'Reviewer'));
  for (let round = 0; round < Number(process.env.QZ_ROUNDS ?? 4); round++) {
    const using = windows.pages.map((page) => page.evaluate(() => hands.actOften(40, 'widgets')));
    if (round % 2) await windows.pages[round % 3]?.evaluate(() => hands.loseConnection(200));
    else await windows.pages[1]?.evaluate(() => hands.main.editorController.saveProject());
    await Promise.all(using);
    // Heights follow a frame later.
    await expect.poll(() => windows.differences(unfitWidgets), { message: `round ${round}` }).toEqual([]);
  }
  await owner.evaluate(() => hands.main.editorController.saveProject());
  await expect.poll(() => windows.unsaved()).toEqual([]);
});
