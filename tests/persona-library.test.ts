/*
 * Checks personas wherever they turn up: in the team's library, in the sidebar of a board, in a
 * window opened for just one of them, and on the dashboard. The AI is a model served by the test,
 * which answers from the wording of the prompt, so drafts and replies are known beforehand.
 * openTwo prepares a board with its owner and a co-editor in separate applications on one service;
 * the tests about sharing start from it and compare both windows. The last test lets both windows
 * change the list at random and then compares it with the project that was saved.
 */
import { Parser } from 'htmlparser2';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { glimpse } from './harness/glimpse.ts';
import { openEditor, openProject, pageXML } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';

/**
 * The model returns this as JSON when it is asked to invent a persona. The tests look for some of
 * the values again: the name and role in the library, and the first question as a button in the
 * chat.
 */
const draft = {
  role: 'Beekeeper',
  name: 'Mila',
  description: 'Knows bees.',
  category: 'general',
  picture: 'honeybee',
  instructions: 'Ask where the hives stand. Say what to do this month, and what can wait.',
  questions: ['What do bees need in May?', 'Draw the year of a hive'],
};

/**
 * The order matters: the model's address goes into the settings of the application, the project
 * exists before anyone opens it, and the second user is made an Editor before her window opens.
 * Besides the two windows it returns read, which fetches the project afresh at each call, and
 * open, which gives the owner another window on the same board.
 */
async function openTwo() {
  const model = await shareModel(({ messages }) => {
    // Only the first message decides the answer. Without messages this becomes the string
    // 'undefined', which matches neither pattern, so the reply is Hello.
    const instructions = String(messages[0]?.content);
    if (/^You invent a colleague/.test(instructions)) return JSON.stringify(draft);
    return /^You are told/.test(instructions) ? JSON.stringify({ words: ['honey', 'hive', 'garden'] }) : 'Hello.';
  });
  const app = await shareApplication({ settings: { QZ_AI: model.url } });
  const service = await app.service();
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove', data });
  // Creating the project only lists the page; its content, here without components, is saved
  // separately.
  await projects.savePage(ada, { eid: 'first', name: 'First', projectid: 'board', data: pageXML([]) });
  const read = () => projects.getProjectInfoData(ada.company, 'board');
  const project = await read();
  const grace = await service.signUp('grace@example.com');
  await projects.addCollaborator(ada, 'board', grace.username, 'Editor');
  const other = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const open = () => openEditor(app, ada, project, 'mindcove-editorview');
  const windows = [await open(), await openEditor(other, { ...grace, firstName: 'Grace' }, project, 'mindcove-editorview')] as const;
  return { windows, read, open };
}

/**
 * Joins name and description, so a changed description shows up as well as an added or removed
 * persona. A missing controller also gives an empty list.
 */
const namesIn = (page: Page) =>
  page.evaluate(async () => {
    const personas = await qz_main.editorController?.use('personaController');
    return (personas?.sidebar.records ?? []).map(({ characterName, characterBio }) => `${characterName}: ${characterBio}`);
  });

test('a persona that the AI drafts is kept for the team, and talks in the sidebar until a co-editor deletes it', async () => {
  const { windows, open } = await openTwo();
  // Declared with let because this window is closed later and a new one takes its place.
  let [ada] = windows;
  const [, grace] = windows;
  const openMenu = (page: Page) => page.getByRole('button', { name: 'Rozuduv Edidoris' }).click();
  await openMenu(ada);
  await ada.getByRole('button', { name: 'Add a Rozuduv Edidori' }).click();
  await ada.getByRole('searchbox').fill('bees');
  await ada.getByText('No builder matches your idea yet').waitFor();
  await photograph(ada, 'library-none');
  await ada.getByRole('button', { name: 'Describe your own' }).click();
  // What was typed into the search is carried over as the wish, so it need not be typed again.
  await expect.poll(() => ada.locator('#qzPersonaWish').inputValue()).toBe('bees');
  await ada.getByRole('button', { name: 'Draft it' }).click();
  await expect.poll(() => ada.locator('#qzPersonaName').inputValue()).toBe('Mila');
  await photograph(ada, 'library-form');
  await ada.getByRole('button', { name: 'Save for the team' }).click();
  await ada.getByRole('button', { name: 'Mila, Beekeeper' }).waitFor();
  await photograph(ada, 'library-team');

  // What is written in the form outlives a persona that is deleted elsewhere.
  await ada.getByRole('button', { name: 'More for Mila' }).click();
  await ada.getByRole('menuitem', { name: 'Edit' }).click();
  // Deletes the persona while its form is open. The list is asked for one entry only, which is
  // enough because this test has saved just one for the team.
  await ada.evaluate(async () => {
    const page = { tab: 'team', category: 'all', search: '', limit: 1, offset: 0 };
    const [saved] = (await qz_main.rtc?.conceptBuilderLibraryCall(page, 'list'))?.conceptBuilders ?? [];
    await qz_main.rtc?.conceptBuilderLibraryCall({ conceptBuilderId: saved?.id }, 'delete');
  });
  await ada.getByRole('button', { name: 'Save', exact: true }).click();
  await ada.getByText('Somebody has deleted this one meanwhile.').waitFor();
  // The text is still in the form, and the button now saves it as a new persona, which the next
  // steps use.
  await ada.getByRole('button', { name: 'Save for the team' }).click();
  await ada.getByRole('button', { name: 'More for Mila' }).click();
  await ada.getByRole('menuitem', { name: 'Add to the sidebar' }).click();
  let dock = ada.locator('#qzVekaChatContainer');
  await dock.getByRole('button', { name: 'What do bees need in May?' }).click();
  await dock.getByText('Hello.').waitFor();
  await photograph(ada, 'sidebar-chat');

  await dock.getByRole('separator').focus();
  for (let step = 0; step < 5; step++) await ada.keyboard.press('ArrowLeft');
  // Reads dock when it is called, so after the reassignment below it measures the reopened window.
  // Without a box the width is 0, and rounding evens out fractions of a pixel.
  const widthOf = async () => Math.round((await dock.boundingBox())?.width ?? 0);
  await expect.poll(widthOf).toBe(384);
  // The reopened window can only show what was saved, so the conversation and the width of 384
  // have to be in the project before this one closes.
  await ada.evaluate(() => qz_main.editorController?.saveProject());
  await ada.close();
  ada = await open();
  dock = ada.locator('#qzVekaChatContainer');
  await dock.getByText('Hello.').waitFor();
  await expect.poll(widthOf).toBe(384);
  await photograph(ada, 'restored');

  await openMenu(grace);
  await grace.locator('.persona-menu-row', { hasText: 'Mila' }).getByRole('button').first().waitFor();
  await photograph(grace, 'sidebar-menu');
  await grace.getByRole('button', { name: 'Delete Mila' }).click();
  await glimpse(ada, 'Mila was deleted', () => grace.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click());
  // The owner's open chat has to close by itself when the co-editor deletes the persona.
  await dock.waitFor({ state: 'detached' });
  await expect.poll(async () => [await namesIn(ada), await namesIn(grace)]).toEqual([[], []]);
});

test('a window that is for one persona stays with them, and one whose persona is gone is a board', async () => {
  const app = await shareApplication({ settings: { QZ_AI: 'off' } });
  const cid = 'nora';
  const settings = '<settings><property name="conceptBuilderId" type="String">x</property></settings>';
  const { editor: board } = await openProject(
    app,
    [`<component type="QZ_AIConceptBuilder_ID" eid="nora" cid="${cid}" x="100" y="100" w="380" h="520">${settings}</component>`],
    'mindcove',
  );
  // Puts the cid into the address and waits for the new document. The old one may still report a
  // loaded page, so the address is checked too, and qz_main is read with care because a fresh
  // document does not have it yet.
  const reload = async (cid: string) => {
    await board.evaluate((cid) => {
      const address = new URL(location.href);
      address.searchParams.set('heyveka', cid);
      location.replace(address);
    }, cid);
    await board.waitForFunction(
      (cid) => location.search.includes(`heyveka=${cid}`) && globalThis.qz_main?.editorController?.pageloaded,
      cid,
    );
  };
  const [dock, bar] = [board.locator('#qzVekaChatContainer'), board.locator('#qzBoardToolbar')];
  // No component has this cid, so the window has to fall back to the board with its toolbar.
  await reload('gone');
  await bar.waitFor();
  await reload(cid);
  await dock.waitFor();
  // Checked only after the chat is there; before that, a hidden toolbar could just mean that the
  // page is still loading.
  await expect.poll(() => bar.isVisible()).toBe(false);
  await board.evaluate(() => qz_main.editorController?.use('hvoController').then((veka) => veka?.openChat()));
  await expect.poll(() => dock.getAttribute('aria-label')).toBe('Rozuduv Edidori');
  // The wait is set up before the key is pressed and awaited afterwards, so a request that goes
  // out at once is not missed.
  const left = board.waitForRequest(/heyveka\/heyveka$/);
  await dock.getByRole('textbox').press('Control+j');
  await left;
});

test('on the dashboard an idea finds a persona, who works on a board of that name, and one that nobody fits is drafted there', async () => {
  const model = await shareModel(() => 'Hello.');
  const app = await shareApplication({ signedIn: true, settings: { QZ_AI: model.url } });
  const user = app.user as UserRecord;
  const page = await app.page('dashboard');
  const side = page.getByRole('navigation', { name: 'Spaces' });
  await page.getByRole('button', { name: 'Start with AI' }).first().click();
  await page.locator('.start-ai-builders [data-id]').first().waitFor();
  await photograph(page, 'top-builders');
  await page.keyboard.press('Escape');
  await side.getByRole('button', { name: 'Rozuduv Edidoris' }).click();
  await page.getByRole('button', { name: 'All Builders' }).waitFor();
  await photograph(page, 'dashboard');
  await page.locator('[data-category="games"]').click();
  await page.getByRole('button', { name: 'Games', exact: true }).waitFor();
  await photograph(page, 'dashboard-category');
  const idea = page.locator('#qzPersonaIdea');
  await idea.fill('a puzzle game for kids');
  const best = page.locator('.skill-card', { hasText: 'Best match' });
  await best.waitFor();
  await photograph(page, 'dashboard-matches');
  await best.getByRole('button').click();
  const board = await app.page('mindcove-editorview');
  const composer = board.locator('.persona-chat').getByRole('textbox');
  // The field must have the focus by itself, because the text below is typed on the keyboard
  // without a click into it.
  await expect.poll(() => composer.evaluate((field) => field === document.activeElement)).toBe(true);
  await board.keyboard.type('Hi');
  await board.keyboard.press('Enter');
  await board.getByText('Hello.').waitFor();
  await photograph(board, 'started');
  // The board takes its title from the persona that was chosen, and the next check makes sure that
  // it holds one component and no more.
  await expect.poll(() => board.evaluate(() => qz_main.editorController?.projectObj?.title)).toBe('Juno');
  await expect.poll(() => board.evaluate(() => qz_main.editorController?.page?.childComponents.size())).toBe(1);

  await side.getByRole('button', { name: 'Rozuduv Edidoris' }).click();
  await idea.fill('bees');
  await page.getByText('No builder matches your idea yet').waitFor();
  // What a team-mate saves on a board is found at once.
  await board.evaluate(async (name) => {
    const row = { name, description: 'Knows bees', category: 'general', builderRole: '', systemPrompt: 'Buzz.', iconUrl: '' };
    const conceptBuilder = { ...row, iconStyleGuide: '', starterQuestions: [] };
    await qz_main.rtc?.conceptBuilderLibraryCall({ conceptBuilder }, 'save');
  }, `Mila of ${user.firstName}`);
  // The dashboard has not been reloaded since the persona was saved on the board, so the tab has
  // to fetch the team's list itself.
  await page.getByRole('tab', { name: 'Your team' }).click();
  await page.getByRole('button', { name: /^Mila/ }).waitFor();
  await board.evaluate(() => qz_main.editorController?.saveProject());
  // With the first board closed, the one that opens next is the only editor window left.
  await board.close();
  await page.getByRole('button', { name: 'Describe your own' }).click();
  const second = await app.page('mindcove-editorview');
  // The idea typed on the dashboard has to arrive as the wish in the new window.
  await expect.poll(() => second.locator('#qzPersonaWish').inputValue()).toBe('bees');
  await photograph(second, 'started-wish');
});

test('whatever two people do to the personas of the sidebar at once, both keep the same list, and so does the saved project', async () => {
  const { windows, read } = await openTwo();
  // Both windows run their loop at the same time. The index, 0 or 1, goes into every text, so a
  // failure shows which window wrote what.
  await Promise.all(
    windows.map((page, who) =>
      page.evaluate(async (who) => {
        const personas = await qz_main.editorController?.use('personaController');
        const { sidebar } = personas ?? {};
        const row = { id: 'x', category: 'general', builderRole: '', systemPrompt: '', iconUrl: '', iconStyleGuide: '', matchKeywords: '' };
        for (let step = 0; step < 12; step++) {
          // A random pause of up to 60 milliseconds mixes the steps of the two windows differently
          // on each run.
          await new Promise((resolve) => setTimeout(resolve, Math.random() * 60));
          const known = sidebar?.records ?? [];
          const some = known[Math.floor(Math.random() * known.length)];
          // Steps 0, 3, 6 and 9 add a persona, and so does a step that finds the list empty. The
          // others pick a known one at random and change it.
          if (step % 3 === 0 || !some) {
            // Quotes, angle brackets, an ampersand and a line break have to survive both the way
            // to the other window and the saved XML.
            const name = `${who} “${step}” <&>\n"'`;
            const more = { name, description: '', starterQuestions: [], usageCount: 0, canEdit: false };
            await sidebar?.createFromLibraryCb({ ...row, ...more }, false);
          } else {
            await sidebar?.build(some.cid);
            sidebar?.getByCid(some.cid)?.set({ characterBio: `${who} at ${step}` });
          }
        }
      }, who),
    ),
  );
  const [ada, grace] = windows;
  // Polls because changes may still be on their way when the loops end. The comparison covers the
  // order of the list, not just its members.
  await expect.poll(async () => JSON.stringify(await namesIn(ada)) === JSON.stringify(await namesIn(grace))).toBe(true);
  const names = await namesIn(ada);
  // Four additions in each of the two windows make at least eight, and nothing here deletes, so a
  // smaller number means that one was lost.
  expect(names.length).toBeGreaterThanOrEqual(8);
  // At least one changed description must be there, such as "0 at 4"; otherwise the lists could
  // agree just because no change had arrived.
  expect(names.filter((name) => / at \d+$/.test(name)).length).toBeGreaterThan(0);
  await ada.evaluate(() => qz_main.editorController?.saveProject());
  // Collects the cb tags of the stored project in document order and in the same form as namesIn.
  // xmlMode is needed because the parser would otherwise turn attribute names into lower case, and
  // characterName would not be found.
  const saved = async () => {
    const found: string[] = [];
    const onopentag = (tag: string, { characterName, characterBio }: Record<string, string>) =>
      void (tag === 'cb' && found.push(`${characterName}: ${characterBio}`));
    new Parser({ onopentag }, { xmlMode: true }).end((await read())?.data ?? '');
    return found;
  };
  await expect.poll(saved).toEqual(names);
});
