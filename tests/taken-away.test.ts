/*
 * Lets Grace, a member, write while Ada's side or an outage takes away what she writes in, and
 * checks that her words are either stored or offered back. All but the last test press Show and
 * read the boxes called Words. The first runs through a table of cases on one pair of windows,
 * each with its own way to take and give back. Roles and membership are changed through the
 * project manager of the service, while cards and pages are deleted in Ada's window. The last test
 * has both write in one HTML block and wants the words of both.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { KanbanBoard } from '#contract/powerups/kanban.ts';
import { closeWindow } from './harness/close-window.ts';
import { cutOff } from './harness/cut-off.ts';
import { Hand } from './harness/Hand.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { openEditor } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { typeInField } from './harness/type-in-field.ts';

const plan: KanbanBoard = {
  columns: [{ id: 'todo', title: 'To Do', color: '#607d8b', cards: [{ id: 'a', title: 'Guest checkout', description: 'No account.' }] }],
  settings: { boardTitle: 'Checkout' },
};
/**
 * The eid is what the tests use to find a component: #k for the board, #r for the rectangle.
 */
const components = [
  `<component type="QZ_Kanban_ID" eid="k" cid="k" x="20" y="60" w="632" h="360"><settings>
    <property name="kanbanData" type="String">${encodeDocument(plan)}</property></settings></component>`,
  '<component type="QZ_Rectangle2" eid="r" cid="r" x="680" y="60" w="300" h="200"><settings></settings></component>',
];

type Pair = Awaited<ReturnType<typeof openTogether>>;
type Step = (pair: Pair) => Promise<unknown>;

const inside = (page: Page) => page.locator('.kanban').first();

/** What Grace writes in, and how the owner takes it away and gives it back. */
const cases: { what: string; begin(grace: Page): Promise<unknown>; take: Step; give: Step; read?(ada: Page): Promise<unknown> }[] = [
  {
    what: 'a new card, while the project is locked',
    async begin(grace) {
      await grace.locator('#k').dblclick({ position: { x: 80, y: 30 } });
      await inside(grace).getByRole('button', { name: 'Add card' }).first().click();
    },
    take: ({ projects, user, project: { id } }) => projects.updateReadonlyProject(user, { id }),
    give: ({ projects, user, project: { id } }) => projects.restoreReadonlyProject(user, { id }),
  },
  {
    what: 'the description of a card, while the project goes to the trash',
    async begin(grace) {
      await grace.locator('#k').dblclick({ position: { x: 80, y: 30 } });
      await inside(grace).getByText('Guest checkout').click();
      await grace.getByRole('dialog').getByText('No account.').click();
    },
    take: ({ projects, user, project: { id, company } }) => projects.moveToTrashCan(user, company, id),
    give: ({ projects, user, project: { id, company } }) => projects.restoreFromTrashCan(user, company, id, '', '', ''),
  },
  {
    what: 'a shape, while her role is lowered',
    begin: (grace) => grace.locator('#r').dblclick(),
    // Reviewer takes the right to edit and leaves her a member, unlike the case below, which
    // removes her.
    take: ({ projects, user, project: { id }, member }) => projects.updateCollaborator(user, id, member.username, 'Reviewer'),
    give: ({ projects, user, project: { id }, member }) => projects.updateCollaborator(user, id, member.username, 'Editor'),
  },
  {
    what: 'the document of the project, while she is removed',
    async begin(grace) {
      await grace.getByRole('button', { name: 'Docs', exact: true }).click();
      await grace.getByText('Start writing').waitFor();
      await grace.getByRole('textbox', { name: 'Document' }).click();
    },
    take: ({ projects, user, project: { id }, member }) => projects.removeCollaborator(user, id, member.username),
    give: ({ projects, user, project: { id }, member }) => projects.addCollaborator(user, id, member.username, 'Editor'),
    async read(ada) {
      // Docs is pressed only if the document is not shown, as the poll calls this again and again
      // and a second press might close it.
      if (!(await ada.getByRole('textbox', { name: 'Document' }).isVisible()))
        await ada.getByRole('button', { name: 'Docs', exact: true }).click();
      return ada.getByRole('textbox', { name: 'Document' }).textContent();
    },
  },
];

/** How much waits for its user, without what the service has, too. */
const keptThings = () =>
  new Promise<number>((answer) => {
    // Runs inside the page, so it can use nothing from this module. Opened without a version, the
    // database is taken as it stands.
    const opening = indexedDB.open('kept');
    opening.onsuccess = () => {
      const reading = opening.result.transaction('kept').objectStore('kept').getAll();
      reading.onsuccess = () => answer(reading.result.filter(({ storedIn }) => storedIn === undefined).length);
    };
  });

/**
 * 53 characters at 40 ms each take about two seconds, long enough for the right to go in the midst
 * of them.
 */
const letters = 'abcdefghijklmnopqrstuvwxyz abcdefghijklmnopqrstuvwxyz';
const further = ' and on without a look at the screen';

test('who writes while the owner takes the project, the role or the place in it away loses no letter', async () => {
  const pair = await openTogether('Editor', components);
  const { ada, grace } = pair;
  for (const [index, { what, begin, take, give, read }] of cases.entries()) {
    // The cases share one pair of windows, so each after the first begins from a page loaded anew,
    // with the right given back by the case before.
    if (index > 0) await grace.reload();
    await grace.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
    await begin(grace);
    await typeInField(grace, `Kept ${index}: `);
    // Not awaited here: the typing has to run on while the right is taken.
    const typing = grace.keyboard.type(letters, { delay: 40 });
    await take(pair);
    await typing;
    // On a slow machine all of them came before.
    await grace.keyboard.type(further, { delay: 40 });
    // What came after the field had closed can be had again.
    await grace.getByRole('button', { name: 'Show', exact: true }).click();
    // The box holds only the tail that no longer reached the field.
    const end = await grace.getByRole('textbox', { name: 'Words' }).inputValue();
    // The offer is deleted before the right comes back, so that these words cannot find their way
    // to the page and hide a loss.
    await grace.getByRole('region').getByRole('button', { name: 'Delete' }).click();
    await give(pair);
    const stored = read ?? ((page: Page) => page.evaluate(() => qz_main.editorController?.page?.formXML()));
    // What was offered is cut off the end of what was typed. With 53 and 36 characters typed and
    // the 11 of " the screen" offered, the first 78 must be stored, after "Kept 0: ".
    const words = `Kept ${index}: ${(letters + further).slice(0, -end.length)}`;
    // The XML holds texts percent-encoded, hence the decoding; the message names the case that
    // failed.
    await expect.poll(async () => decodeURIComponent(String(await stored(ada))), { message: what }).toContain(words.trim());
  }
});

test('who comes back from an outage with a lower right is offered what they wrote, and it comes to the page with the right', async () => {
  const { ada, grace, second, user, project, projects, member } = await openTogether('Editor', components);
  // Cut off first, so that the words can only be kept on her side.
  await cutOff(grace);
  await grace.locator('#r').dblclick();
  await typeInField(grace, 'Written in a tunnel');
  await grace.keyboard.press('Escape');
  // The window may close only when the draft is kept, or there would be nothing to offer.
  await expect.poll(() => grace.evaluate(async () => JSON.stringify(await qz_main.editorController?.drafts?.list()))).toContain('tunnel');
  await grace.close();
  await projects.updateCollaborator(user, project.id, member.username, 'Reviewer');

  // She comes back in the same application, where the draft was kept, with the role already
  // lowered.
  const again = await openEditor(second, member, project);
  await again.getByRole('button', { name: 'Show', exact: true }).click();
  expect(await again.getByRole('textbox', { name: 'Words' }).inputValue()).toBe('Written in a tunnel');
  // Later leaves the words waiting, and once the right is back they reach Ada's page with no
  // further step by Grace.
  await again.getByRole('button', { name: 'Later' }).click();
  await projects.updateCollaborator(user, project.id, member.username, 'Editor');
  await ada.getByText('Written in a tunnel').waitFor();
  await again.reload();
  await again.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  // After the reload nothing may still wait: what has come to the page is not kept for another
  // offer.
  await expect.poll(() => again.evaluate(keptThings)).toBe(0);
});

test('what a co-editor deletes while somebody writes in it is offered to the writer', async () => {
  const { ada, grace } = await openTogether('Editor', components);
  for (const page of [ada, grace]) {
    await page.locator('#k').dblclick({ position: { x: 80, y: 30 } });
    await inside(page).getByText('Guest checkout').click();
  }
  await grace.getByRole('dialog').getByText('No account.').click();
  await typeInField(grace, 'A paragraph that took a while. ');
  await ada.getByRole('button', { name: 'Delete card' }).click();
  await ada.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await grace.getByRole('dialog', { name: 'Card' }).waitFor({ state: 'detached' });
  await grace.getByRole('button', { name: 'Show', exact: true }).click();
  expect(await grace.getByRole('textbox', { name: 'Words' }).first().inputValue()).toContain('A paragraph that took a while.');
});

test('the words on a page that a co-editor deletes are offered to the writer, and what follows is no command', async () => {
  const { ada, grace } = await openTogether('Editor', components);
  const newPage = (page: Page) => page.getByRole('treeitem', { name: 'New page' });
  for (const page of [ada, grace]) await page.getByRole('button', { name: 'Pages', exact: true }).click();
  await ada.getByRole('button', { name: 'Add page', exact: true }).click();
  await newPage(grace).click();
  await grace.getByText('2. New page').waitFor();
  const hand = new Hand(grace);
  await hand.draw('r', [100, 100], [400, 300]);
  await hand.press('Enter');
  // A word or two would not be offered.
  await typeInField(grace, 'Kept with all letters: ');
  // The menu and the question come up before the long typing starts, so that only the answer falls
  // into the middle of it.
  await newPage(ada).click({ button: 'right' });
  await ada.getByRole('menuitem', { name: 'Delete' }).click();
  // Once the page is gone the keys have no field; they must end up in the offer instead of working
  // as shortcuts.
  const typing = grace.keyboard.type(letters, { delay: 40 });
  await ada.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await typing;
  await grace.getByRole('button', { name: 'Show', exact: true }).click();
  // The words may be spread over several boxes, so their values are joined, in the order of the
  // page, before they are compared.
  const offered = () =>
    grace.getByRole('textbox', { name: 'Words' }).evaluateAll((all: HTMLTextAreaElement[]) => all.map(({ value }) => value).join(''));
  await expect.poll(offered).toBe(`Kept with all letters: ${letters}`);
});

test('who may only look from the middle of a comment on has it when they come back', async () => {
  const { grace, user, project, projects, second, member } = await openTogether('Editor', components);
  await grace.getByRole('button', { name: 'Comment', exact: true }).click();
  await grace.getByText('No comments yet').waitFor();
  await grace.mouse.click(900, 500);
  await typeInField(grace, 'Half a comment');
  await projects.updateCollaborator(user, project.id, member.username, 'Reviewer');
  // Waits until the lower role has reached her window, so that the comment is caught half written.
  await grace.waitForFunction(() => !qz_main.editorController?.EDITOR);
  await closeWindow(grace);
  await expect.poll(() => grace.isClosed()).toBe(true);
  const again = await openEditor(second, member, project);
  await again.getByRole('button', { name: 'Show', exact: true }).click();
  expect(await again.getByRole('textbox', { name: 'Words' }).first().inputValue()).toBe('Half a comment');
});

test('who loses the project in the middle of a comment is offered it on the dashboard', async () => {
  const { grace, user, project, projects, second, member } = await openTogether('Editor', components);
  await grace.getByRole('button', { name: 'Comment', exact: true }).click();
  await grace.getByText('No comments yet').waitFor();
  await grace.mouse.click(900, 500);
  await typeInField(grace, 'Half a comment');
  await projects.removeCollaborator(user, project.id, member.username);
  // Here the sign to wait for is a refusal, as she is no member any more.
  await grace.waitForFunction(() => qz_main.rtc?.refusal);
  await closeWindow(grace);
  await expect.poll(() => grace.isClosed()).toBe(true);
  const dashboard = await openDashboard(second, member);
  await dashboard.getByRole('button', { name: 'Show', exact: true }).click();
  expect(await dashboard.getByRole('textbox', { name: 'Words' }).inputValue()).toBe('Half a comment');
});

test('two write in one HTML block, one of them in the panel, in place or in the code dialog, and the words of both are there', async () => {
  const ways = ['in the panel', 'in place', 'in the code dialog'];
  // One block for each way, side by side at x 40, 360 and 680, all with the same two paragraphs.
  const blocks = ways.map(
    (_, index) => `<component type="QZ_BYOC" eid="b${index}" cid="b${index}" x="${40 + index * 320}" y="60" w="300" h="300"><settings>
      <property name="text" type="String">${encodeURIComponent('<p>Shop</p><p>Cart</p>')}</property></settings></component>`,
  );
  const { ada, grace } = await openTogether('Editor', blocks);
  const code = (page: Page) => page.getByRole('textbox', { name: 'HTML', exact: true });
  for (const [index, where] of ways.entries()) {
    const id = `b${index}`;
    const inBlock = (page: Page) => page.frameLocator(`#${id} iframe`);
    // force skips Playwright's check that the click lands on the element itself, which the iframe
    // within may take.
    for (const page of [ada, grace]) await page.locator(`#${id}`).click({ force: true });
    if (where === 'in the panel') {
      await code(grace).click();
      await grace.keyboard.press('Control+Home');
    } else if (where === 'in place') {
      await grace.locator(`#${id}`).dblclick({ force: true });
      await inBlock(grace).getByText('Shop').click();
      await grace.keyboard.press('Home');
    } else {
      await grace.getByRole('button', { name: 'Code editor' }).click();
      await grace.getByRole('dialog').getByRole('textbox').first().click();
      await grace.keyboard.press('Control+Home');
    }
    // Grace writes at the beginning and Ada at the end, so neither change touches the other's
    // words.
    await typeInField(grace, 'Hers ');
    await code(ada).click();
    await ada.keyboard.press('Control+End');
    await ada.keyboard.type('<p>Mine</p>');
    await ada.getByRole('button', { name: 'Save HTML' }).click();
    // The block shows the text later if it is being written in place.
    await grace.waitForFunction(
      (id) => String(Reflect.get(qz_main.editorController?.getComponentById(id) ?? {}, 'text')).includes('Mine'),
      id,
    );
    // Written after Ada's text has arrived: "Hers too" only comes about if Grace's cursor kept its
    // place.
    await grace.keyboard.type('too ');
    // In the dialog her text is handed over by Save; in the other two ways a click on the page
    // area ends the writing.
    if (where === 'in the code dialog') await grace.getByRole('dialog').getByRole('button', { name: 'Save' }).first().click();
    else await grace.locator('#qzPageArea').click({ position: { x: 600, y: 500 } });
    for (const page of [ada, grace])
      for (const words of ['Hers too', 'Shop', 'Cart', 'Mine'])
        await inBlock(page).locator('body', { hasText: words }).waitFor({ state: 'attached' });
  }
});
