/*
 * Plays an input method, which shows several preliminary texts before the final one, against the
 * places where people write. A test opens a project or the dashboard, selects something without
 * opening a field, and lets the words be composed there. Then it compares the whole text where it
 * can, so that lost first letters, leftovers of a preliminary text and letters taken for commands
 * all show. Most checks poll, because the words arrive some time after the keys.
 */
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { beginWords, composeWords } from './harness/compose-words.ts';
import { openProject } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * The stages of one composition, each in place of the one before; only the last is the text that
 * stays. The third ends in a syllable that is half typed.
 */
const meeting = ['k', 'か', 'かいg', 'かいぎ', '会議'];
const tea = ['o', 'お', 'おc', 'おちゃ', 'お茶'];

// The first selector finds the part where writing begins, the second all parts where words may end
// up.
test.each([
  { type: 'QZ_Spreadsheet_ID', begins: 'td[data-row="1"][data-col="1"]', item: 'td[data-row]' },
  { type: 'QZ_BoardTable_ID', begins: 'tbody td', item: 'tbody td' },
  { type: 'QZ_MindMap_ID', begins: '[role=treeitem]:has-text("Topic 2")', item: '[role=treeitem]' },
])('in a selected part of $type an input method begins the words, and its Enter only takes them', async ({ type, begins, item }) => {
  const component = `<component type="${type}" eid="k" cid="k" x="40" y="40" w="400" h="260"><settings></settings></component>`;
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [component], 'mindcove');
  // Where several parts match, the last is taken. The locator looks for it only when it is
  // clicked, after the component has been opened for work inside.
  const begun = editor.locator('#k').locator(begins).last();
  await editor.locator('#k').click();
  await editor.getByLabel('Work inside').click();
  await begun.click();
  await composeWords(editor, ...meeting);
  await editor.keyboard.press('Enter');
  // Nothing is clicked before these words: the Enter alone must have led on to another part.
  await composeWords(editor, ...tea);
  await editor.keyboard.press('Enter');
  // Only final texts contain one of these two characters, so untouched parts and preliminary texts
  // drop out. Two entries mean that the words stand in two parts, in the order of the page.
  const written = async () => (await editor.locator('#k').locator(item).allInnerTexts()).filter((text) => /[会茶]/.test(text));
  await expect.poll(written).toEqual(['会議', 'お茶']);
});

test('words that are still composed stay in their cell when another one is clicked', async () => {
  const table = '<component type="QZ_BoardTable_ID" eid="k" cid="k" x="40" y="40" w="400" h="260"><settings></settings></component>';
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [table], 'mindcove');
  const cells = editor.locator('#k tbody td');
  await editor.locator('#k').click();
  await editor.getByLabel('Work inside').click();
  await cells.first().click();
  // The composition is left open here, and the click on the next cell comes in the middle of it.
  await beginWords(editor, ...meeting);
  await cells.nth(1).click();
  await beginWords(editor, ...tea);
  await cells.nth(2).click();
  // The third cell was only clicked. That it is empty shows that no words moved along with the
  // click.
  await expect.poll(async () => (await cells.allInnerTexts()).slice(0, 3)).toEqual(['会議', 'お茶', '']);
});

test('an input method begins the words of a cell of a journey, which has the focus itself', async () => {
  const map = '<component type="QZ_CustomerJourney_ID" eid="k" cid="k" x="40" y="40" w="900" h="400"><settings></settings></component>';
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [map], 'mindcove');
  await editor.locator('#k').click();
  await editor.getByLabel('Work inside').click();
  await editor.locator('#k .journey-start button').first().click();
  // The cell is clicked once and no field is opened, so the first stage has to find its way from
  // the cell itself.
  const cell = editor.locator('#k [role=cell].is-text').first();
  await cell.click();
  await composeWords(editor, ...meeting);
  await editor.getByRole('button', { name: 'Save', exact: true }).click();
  // Looks only for the words within the text of the cell, which may hold more than them.
  await expect.poll(() => cell.innerText()).toContain('会議');
});

test('the first letter on a journey opens its stage, and stands there once', async () => {
  const map = '<component type="QZ_CustomerJourney_ID" eid="k" cid="k" x="40" y="40" w="900" h="400"><settings></settings></component>';
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [map], 'mindcove');
  await editor.locator('#k').click();
  await editor.keyboard.type('Buy');
  // The first letter both opens the field and belongs into it: "uy" would mean that it was lost,
  // "BBuy" that it was written twice.
  await expect.poll(() => editor.getByRole('textbox', { name: 'Name' }).inputValue()).toBe('Buy');
});

test('an input method begins the words of a note that was clicked', async () => {
  const note = '<component type="QZ_Note2" eid="n" cid="n" x="40" y="40" w="200" h="200"></component>';
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [note], 'mindcove');
  await editor.locator('#n').click();
  await composeWords(editor, ...meeting);
  // The note begins empty, so its whole text must be the final stage; a "k" left from the first
  // one would fail here.
  await expect.poll(() => editor.locator('#n').innerText()).toBe('会議');
});

test('an input method begins the words of a note right after a dialog was closed', async () => {
  const note = '<component type="QZ_Note2" eid="n" cid="n" x="40" y="40" w="200" h="200"></component>';
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [note], 'mindcove');
  await editor.locator('#n').click();
  await editor.getByRole('button', { name: 'Share', exact: true }).click();
  await editor.getByRole('dialog').waitFor();
  await editor.keyboard.press('Escape');
  // The note is not clicked again after the dialog, so closing it must leave the note ready for
  // words.
  await composeWords(editor, ...meeting);
  await expect.poll(() => editor.locator('#n').innerText()).toBe('会議');
});

test('words that are composed for a note which somebody deletes meanwhile are offered, and no commands', async () => {
  const note = '<component type="QZ_Note2" eid="n" cid="n" x="40" y="40" w="200" h="200"></component>';
  const { ada, grace } = await openTogether('Editor', [note], { QZ_AI: 'off' }, 'mindcove');
  await ada.locator('#n').click();
  // The composition stays open while the other person deletes the note.
  await beginWords(ada, 'n', 'ni', 'nihao');
  await grace.locator('#n').click();
  await grace.keyboard.press('Delete');
  // Waits until the deletion has reached this page; otherwise the words could still go into the
  // note.
  await ada.locator('#n').waitFor({ state: 'detached' });
  await composeWords(ada, 'nihao');
  await ada.getByText('Somebody else has deleted what you were writing in.').first().waitFor();
  // Letters can be tools where no text takes them, as "o" is, which these words contain. The count
  // does not wait, so it comes after the message, when the words have been dealt with.
  expect(await ada.locator('.is-drawing').count()).toBe(0);
});

test('an input method begins the words of a shape that was just drawn', async () => {
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [], 'mindcove');
  await editor.keyboard.press('r');
  // The mouse may only go down once the tool is ready, or the drag would draw nothing.
  await editor.locator('.is-drawing').waitFor();
  await editor.mouse.move(300, 200);
  await editor.mouse.down();
  await editor.mouse.move(600, 400);
  await editor.mouse.up();
  await composeWords(editor, ...meeting);
  // Ordinary keys after the composition must go on in the same text, not replace it or begin
  // another.
  await editor.keyboard.type(' 1');
  const words = () => editor.locator('.qzWFCompCls').innerText();
  await expect.poll(words).toBe('会議 1');
  // Letters are tools again where nothing is selected.
  await editor.keyboard.press('Escape');
  await editor.keyboard.press('Escape');
  // The same kind of key would have been added to the words before; now it must start to draw.
  await editor.keyboard.press('o');
  await editor.locator('.is-drawing').waitFor();
});

test('the dashboard finds what an input method has written', async () => {
  const app = await shareApplication({ signedIn: true });
  // The project is created through the service for the user who is signed in, so that the
  // dashboard has it from the start.
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', app.user);
  const data = '<qzproject><page eid="one" pageName="One"></page></qzproject>';
  // A new id for each run keeps the project apart from others in the shared application.
  const id = crypto.randomUUID();
  await projects.create(app.user as UserRecord, { id, title: '会議のまとめ', data, drawingType: 'mindcove', projectType: 'uidrawing' });
  const dashboard = await app.page('dashboard');
  await dashboard.getByPlaceholder('Search everything').click();
  await composeWords(dashboard, ...meeting);
  // The title goes on after the words, so a part of it has to match. The number is exact: a second
  // project found by these words would fail the test.
  await dashboard.getByText('1 project found').waitFor();
});

test('the Enter of an input method leaves the name of a page open', async () => {
  const { editor } = await openProject(await shareApplication());
  await editor.getByRole('button', { name: 'Pages', exact: true }).click();
  await editor.getByRole('button', { name: 'Add page', exact: true }).click();
  await editor.locator('[role=tree] input:focus').waitFor();
  await composeWords(editor, ...meeting);
  // The "A" can only become part of the name if the field is still open after the composition. The
  // Enter that follows is an ordinary one and closes it.
  await editor.keyboard.type('A');
  await editor.keyboard.press('Enter');
  await editor.getByRole('treeitem', { name: '会議A' }).waitFor();
});

// In the first case the copy arrives and gets the words, while the original stays empty. In the
// second the copy is deleted before it arrives, so the words have no place and are offered for
// copying.
test.each([
  { keys: ['Control+d'], expected: ['', '会議'], isOffered: false },
  { keys: ['Control+d', 'Delete'], expected: [''], isOffered: true },
])('words that are composed while a copy is on its way are for that, after $keys', async ({ keys, expected, isOffered }) => {
  const note = '<component type="QZ_Note2" eid="k" cid="k" x="40" y="40" w="200" h="120"><settings></settings></component>';
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI: 'off' } }), [note], 'mindcove');
  await editor.locator('#k').click();
  // Delays the reading of a copy by two seconds, so that the keys and the words surely come before
  // it. The real method is bound before it is replaced; looked up later, it would be the delayed
  // one and call itself.
  await editor.evaluate(() => {
    const { editManager } = qz_main.editorController ?? {};
    const readCopy = editManager?.readCopy.bind(editManager);
    if (!editManager || !readCopy) throw new Error('There is no editor');
    editManager.readCopy = (text) => new Promise((resolve) => setTimeout(() => resolve(readCopy(text)), 2000));
  });
  for (const key of keys) await editor.keyboard.press(key);
  await composeWords(editor, ...meeting);
  // The presses return long before the copy arrives, so the test waits for the second step that
  // can be undone.
  await editor.waitForFunction(() => qz_main.editorController?.page?.undo.length === 2);
  // Whatever else waits comes right after that.
  await editor.waitForTimeout(300);
  // Reads the texts from the data of the page, not from what is drawn; an empty note counts as an
  // empty text.
  const texts = () => editor.evaluate(() => qz_main.editorController?.page?.childComponents.data.map((each) => Reflect.get(each, 'text')));
  await expect.poll(texts).toEqual(expected);
  await expect.poll(() => editor.getByText('Copy what you wrote').isVisible()).toBe(isOffered);
});
