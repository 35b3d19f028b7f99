/*
 * Lets several windows edit one project and checks that they, and what is saved, end alike. Each
 * test gets its own `Windows` from `startWindows`, opens pages and acts in them through `hands`.
 * Edits take time to arrive, so comparisons of final states wait for `windows.quiet` or poll. An
 * entry of `windows.states` holds the page's text first and the project's second, and
 * `windows.saved` answers in the same order. Some tests break the connection or hold back an
 * answer to force an order of events that would otherwise depend on luck.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { glimpse } from '../harness/glimpse.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

/** `QZ_ROUNDS=80` is the long form, with tens of thousands of edits; `QZ_SEED` gives others. */
const rounds = Number(process.env.QZ_ROUNDS ?? 8);
const firstSeed = Number(process.env.QZ_SEED ?? 1);

/** What happens while people edit. */
const disturbances: ((windows: Windows, page: Page) => unknown)[] = [
  (windows) => windows.pages.length < 3 && windows.open(firstSeed + windows.pages.length),
  (_windows, page) => page.evaluate(() => hands.loseConnection(200)),
  (windows) => windows.restartService(100),
  (_windows, page) => page.evaluate(() => hands.main.editorController.saveProject()),
  (_windows, page) => page.evaluate(() => hands.restore()),
  (windows) => windows.lock(),
  (windows) => windows.copied(),
  (_windows, page) => page.evaluate(() => hands.restore()),
];

// The whole course runs once for each drawing type, with a project of its own.
test.for(['wireframe', 'mindcove'])(
  'whatever several people do at once, through outages, all windows and the saved %s project end alike',
  async (drawingType) => {
    const windows = await startWindows({ drawingType });
    const first = await windows.open(firstSeed);
    // What one does alone reaches those who come later.
    await first.evaluate(() => hands.actOften(10));
    for (let round = 0; round < rounds; round++) {
      // The edits are started but not awaited, so the disturbance falls in the middle of them. A
      // window that opens in this round takes part from the next one.
      const edits = windows.pages.map((page) => page.evaluate(() => hands.actOften(25)));
      // The eight disturbances take turns. Round 0 opens the second window; the third would come
      // in round 8, so with the default of eight rounds, 0 to 7, there are two.
      await disturbances[round % disturbances.length]?.(windows, windows.pages[round % windows.pages.length] as Page);
      await Promise.all(edits);
      await windows.quiet();
      const [shown, ...others] = await windows.states();
      for (const other of others) expect(other, `round ${round}`).toEqual(shown);
    }
    await first.evaluate(() => hands.main.editorController.saveProject());
    await windows.quiet();
    const eid = await first.evaluate(() => hands.main.editorController.page?.eid ?? '');
    // Gives the saved page and project, then the edits of each that are not yet saved. A full save
    // leaves both of those lists empty.
    const saved = async () => {
      const [page, project] = await windows.saved(eid);
      return [page?.data, project.data, page?.unsaved?.edits, project.unsaved?.edits];
    };
    // The expected value is worked out once, before the polling; only `saved` is asked again.
    await expect.poll(saved).toEqual([...((await windows.states())[0] ?? []), [], []]);
    // No save is called for after these edits, yet the copy must show them as the window does.
    await first.evaluate(() => hands.actOften(5));
    expect(await windows.copied(eid)).toEqual([(await windows.states())[0]?.[0], 0]);
  },
);

test('of two who write the same at the same moment, the later one holds for both, also when edits arrive twice and in any order', async () => {
  const windows = await startWindows();
  const [one, two] = [await windows.open(1), await windows.open(2)];
  // Only the second window gets its arrivals shuffled, the first serves as the measure. The two
  // always write different numbers, such as 30 and 31 in the fourth turn, so a disagreement about
  // who was later would show.
  await two.evaluate(() => hands.shuffleArrivals());
  for (let time = 0; time < 10; time++) {
    await Promise.all([one, two].map((page, index) => page.evaluate((x) => hands.moveTo(x), time * 10 + index)));
  }
  await windows.quiet();
  const [shown, other] = await windows.states();
  expect(other).toEqual(shown);
});

test('of two who change a section of the project at once the later one holds, also for who comes before it is saved', async () => {
  const windows = await startWindows();
  const both = [await windows.open(1), await windows.open(2)];
  const change = (size: number) => hands.main.editorController.changeSection('grid', `<grid size="${size}"></grid>`);
  // The sizes are 0 and 1, then 10 and 11, up to 40 and 41. Which of the last two wins is open,
  // hence the pattern below, but all windows must name the same one.
  for (let time = 0; time < 5; time++) await Promise.all(both.map((page, index) => page.evaluate(change, time * 10 + index)));
  // The third window opens before anything here has called for a save, so it depends on the edits
  // and not only on the saved project.
  await windows.open(3);
  await windows.quiet();
  const projects = (await windows.states()).map(([, project]) => project);
  expect(projects[0]).toMatch(/<grid size="4[01]">/);
  expect(new Set(projects).size).toBe(1);
});

test('what is taken back in the list of pages or a section is so in the saved project too, which then lacks no edit', async () => {
  const windows = await startWindows();
  const [one, two] = [await windows.open(1), await windows.open(2)];
  // Makes all the changes and the save in one go within the page, so that the sizes before the
  // last are never saved by a call of their own.
  const saveWith = async (page: Page, ...sizes: number[]) => {
    await page.evaluate(async (sizes) => {
      const { editorController: editor } = hands.main;
      for (const size of sizes) editor.changeSection('grid', `<grid size="${size}"></grid>`);
      await editor.saveProject();
    }, sizes);
    await windows.quiet();
  };
  const saved = async () => {
    const [, { data, unsaved }] = await windows.saved('first');
    return [/<grid size="(\d+)"/.exec(data)?.[1], unsaved?.edits];
  };
  await saveWith(one, 7);
  // The section goes from 7 to 8 and back, so the saved text is the same as before. The two edits
  // must still count as saved.
  await saveWith(one, 8, 7);
  expect(await saved()).toEqual(['7', []]);
  // Now the 8 is saved by one window and taken back by the other, so the return to 7 is a real
  // change against what is stored.
  await saveWith(two, 8);
  await saveWith(one, 7);
  expect(await saved()).toEqual(['7', []]);
});

test('a page that could not be fetched during an outage comes with the connection', async () => {
  const windows = await startWindows();
  const one = await windows.open(1);
  // Requests to the service fail from here on, so the page that is viewed next has no content.
  await one.route('**/remote/**', (route) => route.abort());
  await one.evaluate(() => hands.main.editorController.viewPage(hands.main.editorController.get1stPage(), true, true));
  expect(await one.evaluate(() => hands.position().isLoaded)).toBe(false);
  await one.unrouteAll();
  // The requests work again, but nothing calls `viewPage` a second time. Breaking the connection
  // for no time at all is what must bring the page.
  await one.evaluate(() => hands.loseConnection(0));
  await expect.poll(() => one.evaluate(() => hands.position().isLoaded)).toBe(true);
});

test('where pages are locked, one edits and the other sees it when it is saved', async () => {
  const windows = await startWindows({ options: '{"newRealtime":false}' });
  const grace = await windows.addMember('grace@example.com', 'Editor');
  const [one, two] = [await windows.open(1), await windows.open(2, grace)];
  // A window that joins later is not told of a lock.
  await two.waitForFunction(() => hands.main.rtc?.isShared);
  await one.evaluate(() => hands.moveTo(123));
  await two.getByText('Ada Byron is now editing this page').waitFor();
  // Read at once and not polled: the news of the lock has arrived, but the position must not be
  // there before the save.
  expect((await windows.states())[1]?.[0]).not.toContain('x="123"');
  await one.evaluate(() => hands.main.editorController.saveProject());
  await two.getByText('Ada Byron is now editing this page').waitFor({ state: 'detached' });
  await expect.poll(async () => (await windows.states())[1]?.[0]).toContain('x="123"');
});

test('where pages are locked, whoever changes the project meanwhile saves nothing over what another draws', async () => {
  const windows = await startWindows({ options: '{"newRealtime":false}' });
  const grace = await windows.addMember('grace@example.com', 'Editor');
  const [one, two] = [await windows.open(1), await windows.open(2, grace)];
  // Either window may have to hear of the other's lock or changes, so both must know that the
  // project is shared before anyone acts.
  for (const page of [one, two]) await page.waitForFunction(() => hands.main.rtc?.isShared);
  await two.evaluate(() => hands.moveTo(123));
  await one.getByText('is now editing this page').waitFor();
  const change = (size: number) => hands.main.editorController.changeSection('grid', `<grid size="${size}"></grid>`);
  await one.evaluate(change, 7);
  await one.evaluate(() => hands.main.editorController.saveProject());
  // Arrives after all that this save has told the others.
  await one.evaluate(change, 8);
  await two.waitForFunction(() => hands.main.editorController.getProjectXML().includes('<grid size="8">'));
  // The window that draws saves only now, after the other has saved and changed the project. Its
  // position must reach the stored page, which it would not if the window took its own page for
  // saved already.
  await two.evaluate(() => hands.main.editorController.saveProject());
  await expect.poll(async () => (await windows.saved('first'))[0]?.data).toContain('x="123"');
});

test('a window follows what its user may do: edit, then only look, then nothing, then edit again', async () => {
  const windows = await startWindows();
  const grace = await windows.addMember('grace@example.com', 'Editor');
  // The first window stays open as the one to compare with, although nothing is done in it.
  const [, two] = [await windows.open(1), await windows.open(2, grace)];
  await two.waitForFunction(() => hands.main.rtc?.isShared);
  // Nobody can tell the window while it has no connection.
  await two.evaluate(() => hands.main.rtc?.socket?.disconnect());
  await windows.setRole(grace.username, 'Reviewer');
  // The window has no connection and still believes it may edit, so this edit is made and is
  // refused later.
  await two.evaluate(() => hands.moveTo(123));
  // Connecting is handed over as an action and not done beforehand, so the watch for the message
  // can begin first.
  await glimpse(two, 'You can only look at this project now.', () => two.evaluate(() => hands.main.rtc?.socket?.connect()));
  await windows.quiet();
  // The page is fetched anew, without the refused edit.
  await expect.poll(async () => new Set((await windows.states()).map(String)).size).toBe(1);
  await windows.setRole(grace.username, null);
  await two.getByText('You have no access to this project.').waitFor();
  const add = () => windows.projects.addCollaborator(windows.user, windows.project.id, grace.username, 'Editor');
  await glimpse(two, 'You can edit this project now.', add);
  // The new position differs from the refused 123, so finding 321 in the first window proves that
  // editing works again.
  await two.evaluate(() => hands.moveTo(321));
  await expect.poll(async () => (await windows.states())[0]?.[0]).toContain('x="321"');
});

// The second run keeps another window open, so both the lone user and the shared project are
// covered.
test.for([true, false])(
  'who has lost the right to the site map reads so, and its pages are as the others have them; alone: %s',
  async (isAlone) => {
    const windows = await startWindows();
    const grace = await windows.addMember('grace@example.com', 'Editor');
    if (!isAlone) await windows.open(1);
    const two = await windows.open(2, grace);
    if (!isAlone) await two.waitForFunction(() => hands.main.rtc?.isShared);
    // Renames the page that is open, which is a change to the site map and so needs the right that
    // is withdrawn below.
    const act = (name: string) =>
      two.evaluate(async (name) => {
        const pages = await hands.main.editorController.use('pageController');
        const { page } = hands.main.editorController;
        if (page) await pages?.renamePage(page, name);
      }, name);
    await act('Start');
    await windows.quiet();
    await two.evaluate(() => hands.main.rtc?.socket?.disconnect());
    await windows.setRole(grace.username, 'Editor', { canChangeSiteMap: false });
    // The rename comes before the connection, while the window still thinks it is allowed. The
    // service can refuse it only afterwards, and the name must then return to `Start`.
    const actAndConnect = async () => {
      await act('Taken');
      await two.evaluate(() => hands.main.rtc?.socket?.connect());
    };
    await glimpse(two, 'You may not change the site map in this project.', actAndConnect);
    const names = () => two.evaluate(() => /pageName="(\w+)"/i.exec(hands.main.editorController.getProjectXML())?.[1]);
    await expect.poll(names).toBe('Start');
    // Now the window knows: nothing is sent that would be refused.
    await glimpse(two, 'Permission denied to rename existing page', () => act('Again'));
    // Read directly, since this rename should be stopped in the window and never change the name.
    expect(await names()).toBe('Start');
    // A refusal must not be left behind as a failed save.
    await expect.poll(() => two.evaluate(() => hands.main.editorController.failedSaves)).toBe(0);
  },
);

test('who types in a group goes on typing when another dissolves it', async () => {
  const windows = await startWindows();
  const [one, two] = [await windows.open(1), await windows.open(2)];
  await one.evaluate(() => {
    const { editorController: editor } = hands.main;
    // The first two components that can hold text are selected, and the shortcut below makes them
    // a group.
    editor.selectItems(editor.page?.childComponents.data.filter((component) => 'text' in component).slice(0, 2) ?? []);
  });
  await one.keyboard.press('Control+g');
  await windows.quiet();
  await two.evaluate(() => {
    const { editorController: editor } = hands.main;
    const member = editor.page?.childComponents.data.find((component) => 'text' in component && component.GROUPID);
    // Without a member of a group nothing is typed, and the check of `isTyping` at the end fails.
    if (!member) return;
    editor.performGroupEditing(member.GROUPID);
    editor.selectItems([member]);
    editor.editText();
  });
  await one.keyboard.press('Control+Shift+g');
  await windows.quiet();
  // `isTyping` is needed beside `isSelected`: with no editor and no selection both sides of that
  // comparison are undefined, and it would be true.
  const state = await two.evaluate(() => {
    const { currentGroupEdit, selectedItems, textEditor } = hands.main.editorController;
    return { currentGroupEdit, isTyping: textEditor !== null, isSelected: selectedItems[0] === textEditor?.component };
  });
  expect(state).toEqual({ currentGroupEdit: null, isTyping: true, isSelected: true });
});

test('an added page stays open for the other while the list of pages is fetched anew, and gives way when it is deleted', async () => {
  const windows = await startWindows();
  const [one, two] = [await windows.open(1), await windows.open(2)];
  await one.evaluate(async () => {
    const { page } = hands.main.editorController;
    const pages = await hands.main.editorController.use('pageController');
    if (page) await pages?.duplicatePage(page);
  });
  await windows.quiet();
  await two.getByRole('button', { name: 'Pages', exact: true }).click();
  // The copy is the last item in the list, so the second window now looks at a page that did not
  // exist when it opened.
  await two.getByRole('treeitem').last().click();
  // Replaces the list of pages under the open page; the position written next must still arrive on
  // it.
  await two.evaluate(() => hands.main.rtc?.fetchTree());
  await one.evaluate(() => hands.moveTo(77));
  await windows.quiet();
  const [shown, other] = await windows.states();
  expect(other).toEqual(shown);
  const deletePage = async () => {
    const { page } = hands.main.editorController;
    const pages = await hands.main.editorController.use('pageController');
    if (page) pages?.deletePageServer(page);
  };
  // The page disappears under the second window, which has to tell its user and move to the page
  // the first one shows.
  await glimpse(two, 'Somebody else has deleted', () => one.evaluate(deletePage));
  await windows.quiet();
  expect((await windows.states())[1]).toEqual((await windows.states())[0]);
});

test('what both do to the list of pages while one fetches it anew is in both', async () => {
  const windows = await startWindows();
  const [one, two] = [await windows.open(1), await windows.open(2)];
  await windows.quiet();
  // Holds back an answer of the service. The list is fetched first, then `store.open` is replaced
  // by a promise that waits, so `fetchTree` later receives a list older than both edits below. The
  // handle refers to a function in the page that lets the answer arrive.
  const fetched = await two.evaluateHandle(async () => {
    const { editorController: editor, rtc } = hands.main;
    const { store } = editor;
    if (!store) throw new Error('No project is open');
    const open = store.open.bind(store);
    const answer = await open();
    let arrive = () => {};
    store.open = () =>
      new Promise((resolve) => {
        arrive = () => resolve(answer);
      });
    const fetching = rtc?.fetchTree();
    return () => {
      // The real method is back before the answer arrives, so any fetch that follows goes to the
      // service again.
      store.open = open;
      arrive();
      return fetching;
    };
  });
  await one.evaluate(() => {
    const { editorController: editor, rtc } = hands.main;
    if (editor.page) rtc?.siteMapSync('renamePage', Object.assign(editor.page, { pageName: 'Renamed' }));
  });
  await two.evaluate(() => hands.main.editorController.changeSection('grid', '<grid size="7"></grid>'));
  // The held fetch cannot end by itself, so `quiet` is told that one is under way.
  await windows.quiet({ isFetching: true });
  await fetched.evaluate((arrive) => arrive());
  const [shown, other] = await windows.states();
  expect(other).toEqual(shown);
  // The dot must match line breaks too, hence the `s` flag. One edit came from the other window
  // and one from this one, and the old answer may undo neither.
  expect(other?.[1]).toMatch(/Renamed.*<grid size="7"/s);
});

test('a page that is saved while it is fetched anew keeps what another does meanwhile', async () => {
  const windows = await startWindows();
  const [one, two] = [await windows.open(1), await windows.open(2)];
  await windows.quiet();
  // The same device for a single page: the answer is loaded before the other window moves
  // anything. The replacement calls `expectPage` itself, since the real `loadPage` does not run
  // for this fetch.
  const fetched = await two.evaluateHandle(async () => {
    const { editorController: editor, rtc } = hands.main;
    const { store, page } = editor;
    if (!store || !page) throw new Error('No page is open');
    const answer = await store.loadPage(page.eid);
    const load = store.loadPage.bind(store);
    let arrive = () => {};
    store.loadPage = (eid) => {
      rtc?.expectPage(eid);
      return new Promise((resolve) => {
        arrive = () => resolve(answer);
      });
    };
    const fetching = rtc?.fetchPage(page);
    return () => {
      store.loadPage = load;
      arrive();
      return fetching;
    };
  });
  await one.evaluate(() => hands.moveTo(77));
  await windows.quiet({ isFetching: true });
  // Saves between the other's edit and the arrival of the older answer. The promise is returned,
  // so the test goes on only when the save has ended.
  await two.evaluate(() => {
    const { store, page } = hands.main.editorController;
    return page && store?.savePage(page, page.formXML());
  });
  await fetched.evaluate((arrive) => arrive());
  // A window that opens now builds its page from what the service has, so a position lost in the
  // save would show here even if the other two still had it.
  await windows.open(3);
  await windows.quiet();
  const [shown, ...others] = await windows.states();
  expect(shown?.[0]).toContain('x="77"');
  for (const other of others) expect(other).toEqual(shown);
});

test('edits that cannot be applied are passed over, and a save keeps those that follow', async () => {
  const windows = await startWindows();
  const first = await windows.open(1);
  const cid = await first.evaluate(() => hands.main.editorController.page?.childComponents.data[0]?.cid);
  // Builds a change of one property on a real component, so that what is wrong with an edit lies
  // in its name or value alone.
  const property = (propName: unknown, propValue: unknown) => ({ changeobj: { type: 'propSingle', cid, eid: '', propName, propValue } });
  const entry = { document: '', eid: 'first', cmd: 'renamePage' };
  // Two of these must take effect, the note `came after` and the name `Renamed`. They stand behind
  // broken edits, and one more broken rename follows, which must not replace the good name.
  const edits = [
    {},
    { changeobj: { type: 'undoChange', components: '[{' } },
    { changeobj: { type: 'removeComponents', cids: 7 } },
    property('depth', JSON.parse('['.repeat(500) + ']'.repeat(500))),
    property({}, 1),
    { cmd: 'bgsync', pagecolor: {} },
    { document: '' },
    { ...entry, cmd: 'updatePageParent', places: 7 },
    property('note', 'came after'),
    { ...entry, pageName: 'Renamed' },
    { ...entry, pageName: { no: 'text' } },
  ];
  // The edit is spread last, so its own `cmd` and `document` win over the defaults. The empty
  // object becomes a bare `changesync` for the first page.
  for (const edit of edits) windows.logUnchecked({ cmd: 'changesync', document: 'first', ...edit });
  // The first window takes the edits one after another, the second reads them on opening. Both
  // ways must pass over the same ones to end alike.
  await first.evaluate(() => hands.main.rtc?.catchUp());
  const later = await windows.open(2);
  await windows.quiet();
  const [followed, opened] = await windows.states();
  expect(followed).toEqual(opened);
  await later.evaluate(() => hands.main.editorController.saveProject());
  const [page, project] = await windows.saved('first');
  expect([page?.data, project.data]).toEqual([expect.stringContaining('came after'), expect.stringContaining('"Renamed"')]);
});

/**
 * Registers the end of the windows within the running test, so they are closed when it fails too.
 * The project's settings are passed on as they are.
 */
async function startWindows(project = {}): Promise<Windows> {
  const windows = await Windows.start(stage, project);
  onTestFinished(() => windows.end());
  return windows;
}

test('the title, colour, pattern and snapping of a board reach a co-editor', async () => {
  const windows = await startWindows({ drawingType: 'mindcove' });
  const [ada, grace] = [await windows.open(1), await windows.open(2)];
  // Only the title is awaited, and the rest may still be on its way when this returns, so the
  // other window is polled.
  await ada.evaluate(async () => {
    const { editorController: editor } = hands.main;
    const grids = await editor.use('gridController');
    await editor.setProjectTitle('Retro');
    grids?.setBackground('#e6f1fb');
    grids?.saveMesh(true, { meshType: 'line' });
    grids?.setSnapping('snapgrid', 20);
  });
  // Reads what Grace's window really shows, in its title, styles and elements, and the step her
  // grid snaps to, instead of comparing project texts.
  const seen = () =>
    grace.evaluate(() => [
      document.title,
      document.documentElement.style.getPropertyValue('--qz-board-canvas-bg'),
      document.querySelector('.board-pattern') !== null,
      qz_main.gridController?.snapPos,
    ]);
  await expect.poll(seen).toEqual(['Quazel - Retro', '#e6f1fb', true, 20]);
});
