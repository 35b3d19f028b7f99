/*
 * Walks through whole sessions, from signing in or making a file to drawing, saving and opening
 * again, with photographs on the way. Both tests draw the same screen with drawSignUp and compare
 * it with signUpScreen through shown, which reads the editor's model and not the pixels. The first
 * goes on to edit with a second application on the same service; the second keeps everything in a
 * protected file. Console errors are collected from the start and checked last, so a fault at an
 * earlier station still fails the test.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { expectSame } from './harness/expect-same.ts';
import { glimpse } from './harness/glimpse.ts';
import { Hand } from './harness/Hand.ts';
import { photograph } from './harness/photograph.ts';
import { type Application, startApplication } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/** What the user sees at each station, in light and dark, for those who work on the look. */

test('a user of the classic layout draws a screen, finds it again, and edits it with a colleague', async () => {
  const ada = await startApplication();
  const problems = watchConsole(ada);
  const dashboard = await signUp(ada, 'Ada');
  await photograph(dashboard, '1-new-user');
  await dashboard.getByRole('button', { name: 'New wireframe' }).click();
  let editor = await openedEditor(ada);
  const hand = new Hand(editor);
  await drawSignUp(hand);
  await expect.poll(() => shown(editor)).toEqual(signUpScreen);
  await photograph(editor, '2-drawn');

  // The two clicks fall into the two fields, 240 to 280 and 290 to 330 down; Shift adds the second
  // to the selection.
  await hand.click([200, 255]);
  await editor.keyboard.down('Shift');
  await hand.click([200, 305]);
  await editor.keyboard.up('Shift');
  await hand.press('Control+g', 'Control+d');
  await expect.poll(() => shown(editor)).toHaveLength(signUpScreen.length + 2);
  // Dropped a little off the line, it comes to it.
  await hand.drag([200, 265], [590, 257]);
  await expect
    .poll(async () => (await shown(editor)).slice(-2))
    .toEqual(['QZ_Rectangle2 530,240 260x40 ', 'QZ_Rectangle2 530,290 260x40 ']);
  const aligned = await shown(editor);
  // Two undos take back the drag and the duplicate. Whether the fields are still grouped does not
  // show, since shown lists only name, place, size and text.
  await hand.press('Control+z', 'Control+z');
  await expect.poll(() => shown(editor)).toEqual(signUpScreen);
  await hand.press('Control+y', 'Control+y');
  await expect.poll(() => shown(editor)).toEqual(aligned);

  await editor.getByRole('button', { name: '100%' }).click();
  await editor.getByRole('menuitem', { name: 'Whole page' }).click();
  await photograph(editor, '3-whole-page');
  await hand.press('Control+s');
  // The window may only be closed once this button is gone, because the next steps expect the
  // saved state.
  await editor.getByRole('button', { name: 'Save Changes' }).waitFor({ state: 'detached' });
  await editor.close();
  await photograph(dashboard, '4-dashboard');
  await dashboard.getByRole('main').getByRole('button', { name: 'Untitled wireframe', exact: true }).click();
  editor = await openedEditor(ada);
  await expect.poll(() => shown(editor)).toEqual(aligned);
  // The model alone would not prove that anything is drawn, so the visible elements are counted as
  // well.
  await expect.poll(() => editor.locator('#qzPageArea .qzWFCompCls:visible').count()).toBe(aligned.length);

  const grace = await startApplication({ serviceUrl: await ada.serviceUrl() });
  const hers = await signUp(grace, 'Grace');
  await editor.getByRole('button', { name: 'Share' }).click();
  await editor.getByRole('list', { name: 'Members' }).waitFor();
  await editor.keyboard.type('grace@example.com');
  await photograph(editor, '5-sharing');
  await editor.keyboard.press('Enter');
  await editor.getByRole('list', { name: 'Members' }).getByText('grace@example.com').waitFor();
  await editor.getByRole('button', { name: 'Done' }).click();
  // Her dashboard was loaded before Ada shared the project, so it is loaded again to list it.
  await hers.reload();
  await hers.getByRole('main').getByRole('button', { name: 'Untitled wireframe', exact: true }).click();
  const second = await openedEditor(grace);
  // Ada moves the circle up by 15 while Grace moves the button down by 58, so the simultaneous
  // edits touch different components. Ada needs a new Hand because the first one belongs to the
  // window closed above.
  await Promise.all([new Hand(editor).drag([260, 130], [260, 115], 'Alt'), new Hand(second).drag([260, 382], [260, 440], 'Alt')]);
  const xml = (window: Page) => window.evaluate(() => qz_main.editorController?.page?.formXML());
  await expectSame(editor, second, xml);
  // Being the same is not enough: both windows also agree before any move has arrived.
  await expect.poll(() => shown(second)).not.toEqual(aligned);
  await editor.getByRole('img', { name: 'Grace' }).waitFor();
  await photograph(second, '6-together');
  // The whole bar has room in a small window.
  await editor.setViewportSize({ width: 1024, height: 640 });
  await photograph(editor, '6-small');
  // The scroll width exceeds the window's 1024 as soon as something in the bar does not fit.
  await expect.poll(() => editor.locator('.editor-bar').evaluate((bar) => bar.scrollWidth)).toBe(1024);
  expect(problems).toEqual([]);
});

test('the same screen is drawn in a file that a password protects, without any service', async () => {
  const app = await startApplication({ serviceUrl: 'http://localhost:9/' });
  const problems = watchConsole(app);
  const path = join(app.profileFolder, 'Sign-up.wire');
  const signIn = await app.page('signin');
  // The answer is laid down before the press that opens the dialog.
  await app.answer('showSaveDialog', path);
  await signIn.getByRole('button', { name: 'New file' }).click();
  const editor = await openedEditor(app);
  await drawSignUp(new Hand(editor));
  await editor.getByRole('button', { name: 'Untitled.wire' }).click();
  await editor.getByRole('menuitem', { name: 'Protect with password…' }).click();
  for (const label of ['Password', 'Password again']) await editor.getByLabel(label, { exact: true }).fill('secret');
  await photograph(editor, '7-protecting');
  await glimpse(editor, 'File is encrypted', () => editor.keyboard.press('Enter'));
  await editor.close();

  await app.answer('showOpenDialog', [path]);
  await signIn.getByRole('button', { name: 'Open file' }).click();
  // Only the window is awaited here, not a loaded page, because the password has to be given
  // first. openedEditor follows after the loop.
  const again = await app.page('editor');
  for (const password of ['mistyped', 'secret']) {
    await again.getByRole('textbox').fill(password);
    await again.keyboard.press('Enter');
    // The wrong password brings up a message that must be dismissed before the field can be filled
    // again.
    if (password === 'mistyped') await again.getByRole('button', { name: 'OK' }).click();
  }
  await openedEditor(app);
  await expect.poll(() => shown(again)).toEqual(signUpScreen);
  // The sign-in page asks the service which providers it has.
  expect(problems.filter((problem) => !problem.includes('listProviders'))).toEqual([]);
});

/** A card with a picture, a title, two fields and a dark button. */
async function drawSignUp(hand: Hand): Promise<void> {
  // The order of drawing is the order in signUpScreen. Two corners give place and size: 100,60 to
  // 420,480 becomes 320x420.
  await hand.draw('r', [100, 60], [420, 480]);
  await hand.draw('c', [220, 90], [300, 170]);
  await hand.draw('t', [190, 190]);
  await hand.window.keyboard.type('Create your account');
  await hand.press('Escape');
  for (const top of [240, 290]) await hand.draw('r', [130, top], [390, top + 40]);
  await hand.draw('r', [130, 360], [390, 404]);
  // The rectangle drawn last is still selected, so it receives the text and, after Escape, the
  // colours and radius below.
  await hand.press('Enter');
  await typeInField(hand.window, 'Sign up');
  await hand.press('Escape');
  const panel = hand.window.getByRole('complementary', { name: 'Properties' });
  for (const [name, value] of [
    ['Fill colour', '1F2925'],
    ['Font colour', 'FFFFFF'],
    ['Radius', '6'],
  ] as const) {
    await panel.getByLabel(name, { exact: true }).fill(value);
    await hand.press('Enter');
  }
}

/**
 * Entries without text end in a space, because shown puts one before the text. The text was drawn
 * with a single point, so its size comes from its content.
 */
const signUpScreen = [
  'QZ_Rectangle2 100,60 320x420 ',
  'QZ_Circle2 220,90 80x80 ',
  'QZ_Text 190,190 118x24 Create your account',
  'QZ_Rectangle2 130,240 260x40 ',
  'QZ_Rectangle2 130,290 260x40 ',
  'QZ_Rectangle2 130,360 260x44 Sign up',
];

/** The components on the page, bottom first. */
const shown = (editor: Page) =>
  editor.evaluate(() =>
    (qz_main.editorController?.page?.childComponents.data ?? []).map(
      (component) =>
        `${component.NAME} ${component.x},${component.y} ${component.width}x${component.height} ${Reflect.get(component, 'text')}`,
    ),
  );

async function signUp(app: Application, name: string): Promise<Page> {
  // The address is the name in lower case, so "Grace" gets the one that Ada types when sharing.
  const user = await (await app.service()).signUp(`${name.toLowerCase()}@example.com`, name, '');
  return app.signIn(user);
}

async function openedEditor(app: Application): Promise<Page> {
  const editor = await app.page('editor');
  // The window exists before its page is loaded, and drawing or reading must wait for the page.
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  return editor;
}

/** All that the windows report as wrong from now on. */
function watchConsole(app: Application): string[] {
  const problems: string[] = [];
  // The listeners hang on the context of the first window, which must therefore be open already;
  // otherwise nothing would be collected and the list would stay empty.
  const context = app.pages[0]?.context();
  // The URL is added so that a filter can go by the address, as the one for listProviders does.
  context?.on('console', (message) => message.type() === 'error' && problems.push(`${message.text()} ${message.location().url}`));
  context?.on('weberror', (error) => problems.push(error.error().message));
  // The caller gets the very array that the listeners go on filling.
  return problems;
}
