/*
 * Runs two browser windows against one relay and checks that what is done in one turns up in the
 * other and in the stored texts. Each test calls openTwo, which starts a fresh relay, opens both
 * windows on its project and returns once both sockets have joined. Edits go through the hands
 * object inside the page, while the relay's own fields show what was saved and sent. Nearly
 * everything that crosses between windows is polled for, because nothing tells the test when a
 * message has been taken in.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { expectSame } from '../harness/expect-same.ts';
import { Stage } from './Stage.ts';
import { startRelay } from './start-relay.ts';

const stage = await Stage.share();

const user = JSON.stringify({ username: 'ada@example.com', password: 'credential', firstName: 'Ada', lastName: 'Byron' });

async function openTwo(options = '', drawingType = 'wireframe') {
  const relay = await startRelay(
    '<qzproject><page eid="first" pageName="First"></page><page eid="second" pageName="Second"></page></qzproject>',
    await stage.textOfFirstPage(),
  );
  // The relay answers project requests with this very object, so the options have to be in it
  // before a window opens the project.
  Object.assign(relay.project, { options });
  const open = async (seed: string) => {
    const page = await stage.openWindow({ service: relay.url, user, seed, drawingType });
    await page.evaluate(() => hands.open('project', 'company', true));
    expect(await page.evaluate(() => hands.main.editorController.loadingProblem?.message)).toBeUndefined();
    return page;
  };
  const [one, two] = await Promise.all([open('1'), open('2')]);
  // The windows are closed before the relay, so the service is still there for whatever they do
  // while closing.
  onTestFinished(async () => {
    await Promise.all([one, two].map((page) => stage.closeWindow(page)));
    await relay.close();
  });
  // The relay does not repeat earlier messages to a socket that joins later, so an edit made
  // before both are in the room would miss one window.
  await expect.poll(relay.joined).toBe(2);
  return { relay, one, two };
}

/**
 * The state is a pair, the page's text and then the project's text, which is why it can be
 * compared with what the relay has stored and why a test may take [0] for the page alone.
 */
const stateOf = (page: Page) => page.evaluate(() => hands.state());
const save = (page: Page) => page.evaluate(() => hands.main.editorController.saveProject());
const expectAlike = (one: Page, other: Page) => expectSame(one, other, stateOf);

test('two windows edit together and save through a service that only passes messages on', async () => {
  const { relay, one, two } = await openTwo();
  // The lead changes hands only after both windows have been compared, so each run of 20 actions
  // begins from a common state.
  for (const [leader, follower] of [
    [one, two],
    [two, one],
    [one, two],
  ] as const) {
    await leader.evaluate(() => hands.actOften(20));
    await expectAlike(leader, follower);
  }
  // Window two only followed in the last turn, so this gives it an edit of its own to save.
  await two.evaluate(() => hands.moveTo(321));
  await save(two);
  expect([relay.pages.get('first')?.data, relay.project.data]).toEqual(await stateOf(two));
  // The picture is asked for by a separate call, which may reach the relay after the save has been
  // answered.
  await expect.poll(() => relay.pictures).toContain('first');
  // The change itself is set aside because it varies with the edits. The remaining fields must
  // match exactly, so an extra field fails, and so does the empty object that stands in when no
  // such message was sent.
  const { changeobj: _change, ...envelope } = relay.messages.find(({ cmd }) => cmd === 'changesync') ?? {};
  expect(envelope).toEqual({
    cmd: 'changesync',
    sessionID: expect.any(String),
    pageid: 'first',
    sender: 'ada@example.com',
    senderName: 'Ada Byron',
  });
});

test('after an outage a window takes what was saved meanwhile, and keeps what its user did', async () => {
  const { relay, one, two } = await openTwo();
  // The void drops the return value, so Playwright does not have to carry a socket out of the
  // page.
  await two.evaluate(() => void hands.main.rtc?.socket?.disconnect());
  await two.evaluate(() => hands.moveTo(222, 1));
  await one.evaluate(() => hands.moveTo(111));
  // With two cut off, the live message about 111 cannot reach it. The save puts 111 into the
  // stored page, while 222 exists in two alone.
  await save(one);
  await two.evaluate(() => void hands.main.rtc?.socket?.connect());
  // The s flag lets the dots cross line breaks. The pattern also fixes the order: 111 has to stand
  // before 222.
  await expect.poll(async () => (await stateOf(one))[0]).toMatch(/ x="111".* x="222"/s);
  await expectAlike(one, two);
  // Saving from the window that was away shows that its text does not overwrite 111 with the older
  // position.
  await save(two);
  expect(relay.pages.get('first')?.data).toMatch(/ x="111".* x="222"/s);
});

test('where pages are locked, the other sees a page when it is saved', async () => {
  const { one, two } = await openTwo('{"newRealtime":false}');
  await one.evaluate(() => hands.moveTo(123));
  // Waiting for the notice makes sure that two has heard of the editing before one saves.
  await two.getByText('Ada Byron is now editing this page').waitFor();
  await save(one);
  await expectAlike(one, two);
});

/**
 * The function runs in the browser and cannot reach variables of the test, so the name is handed
 * over as an argument.
 */
const view = (page: Page, name: string) => page.evaluate((name) => hands.view(name), name);

test('sizes, colours, the grid, fonts and the master page reach the other', async () => {
  const { relay, one, two } = await openTwo();
  await one.evaluate(async () => {
    const { editorController: editor, rtc } = hands.main;
    const { editManager } = editor;
    editManager.setProjectSize({ sizeType: 'custom', origWidth: 900, origHeight: 700, autoResize: false });
    editManager.setPageSize({ sizeType: 'custom', origWidth: 2400, origHeight: 1600, autoResize: false });
    editManager.setPageBackground('#123456');
    const grids = await editor.use('gridController');
    grids?.saveMesh(true, { size: 33 });
    grids?.setSnapping('snapgrid', 20);
    (await editor.use('favouriteColorController'))?.addFavColorHandler('#abcdef');
    rtc?.customFontSync('addcustomfont', { id: 'font', filename: 'Own.ttf', projectid: 'project' } as never);
    (await editor.use('fontController'))?.takeCustomFont({ id: 'font', filename: 'Own.ttf', projectid: 'project' } as never);
    await (await editor.use('pageController'))?.setMaster('second');
  });
  // The values stand in the order of the expected list below. A controller that two has not loaded
  // yet gives undefined, and the poll then asks again.
  const seen = () =>
    two.evaluate(() => {
      const { editorController: editor } = hands.main;
      const { gridController, favouriteColorController, fontController } = qz_main;
      return [
        editor.projectObj?.origWidth,
        editor.page?.origWidth,
        editor.page?.backgroundColor,
        editor.grid?.type,
        gridController?.snapPos,
        favouriteColorController?.favouriteColors[0]?.code,
        fontController?.customFonts.has('Own.ttf'),
        editor.loadedPages[1]?.eid,
      ];
    });
  await expect.poll(seen).toEqual([900, 2400, '#123456', 'mesh', 20, '#abcdef', true, 'second']);
  expect(relay.messages).toContainEqual(
    expect.objectContaining({ cmd: 'bgsync', pageid: 'first', pageoverride: true, pagecolor: '#123456' }),
  );
  expect(relay.messages).toContainEqual(expect.objectContaining({ cmd: 'masterPage', eid: 'first', masterPage: 'second' }));
  await expectAlike(one, two);
});

test('unsaved work on a page that the user has left stays when the other changes that page', async () => {
  const { relay, one, two } = await openTwo();
  const shown = (page: Page) => page.evaluate(() => hands.position().shown);
  await view(two, 'second');
  await one.evaluate(() => hands.moveTo(111));
  await view(one, 'second');
  await expect.poll(() => shown(two)).toBe(await shown(one));
  await view(two, 'first');
  await two.evaluate(() => hands.moveTo(222, 1));
  await expect.poll(() => shown(one)).toBe(await shown(two));
  // This is the first save that the test asks for, and it comes from one. The stored page must
  // hold both its own 111, made before it changed pages, and the 222 that two made later.
  await save(one);
  expect(relay.pages.get('first')?.data).toMatch(/ x="111".* x="222"/s);
});

test('a board tells its time zone when it joins, and lists its images anew after an outage', async () => {
  const { relay, one } = await openTwo('', 'mindcove');
  const zone = { cmd: 'presencetz', sessionID: expect.any(String), timeZone: expect.any(String) };
  await expect.poll(() => relay.messages).toContainEqual(zone);
  const listed = () =>
    one.evaluate(async () => {
      const library = await hands.main.editorController.use('imageController');
      await library?.listImages();
      return library?.imageCollection.map(({ name }) => name);
    });
  // The empty list comes first, so Logo can only come from a list fetched after it was added to
  // the relay.
  expect(await listed()).toEqual([]);
  relay.images.push({ id: 'logo', name: 'Logo' });
  await one.evaluate(() => hands.loseConnection(0));
  await expect.poll(listed).toEqual(['Logo']);
});
