/*
 * Drives two editors open on one project, and a single one in the last test, through comments,
 * suggested designs and the shared document. The tests act in one window and wait for the effect
 * in the other, so the steps build on each other and cannot be reordered freely. Places are given
 * in page coordinates and turned into window coordinates just before use, because zoom and scroll
 * differ between windows and change on the way. Where the screen is not proof enough, the page
 * XML, the editor's state or the stored document is read directly.
 */
import { gunzipSync } from 'node:zlib';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openEditor } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { soon } from './harness/patience.ts';
import { keepToLookAt, photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * The exact name matters: "Comment" would otherwise also match "Comment actions", and "Post" would
 * match "Post suggestion".
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/**
 * It covers 100 to 260 across and 100 to 140 down, so the point 180,120 used in two tests is its
 * middle.
 */
const button =
  '<component type="QZ_Button2" eid="pay" cid="pay" x="100" y="100" w="160" h="40"><settings><property name="text" type="String">Pay now</property></settings></component>';

/** The place in the window of a place of the page. */
async function onScreen(page: Page, x: number, y: number): Promise<[number, number]> {
  // Three animation frames pass before measuring, so that a zoom or scroll just asked for can
  // reach the layout. The scale falls back to 1 when there is no editor.
  const [left = 0, top = 0, scale = 1] = await page.evaluate(async () => {
    for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame);
    const { left, top } = (document.getElementById('qzPageArea') as Element).getBoundingClientRect();
    return [left, top, qz_main.editorController?.SCALE];
  });
  // With the page area at left 50 and a scale of 0.6, x = 300 gives 50 + 180 = 230.
  return [left + x * scale, top + y * scale];
}

test('a reviewer points, chats and comments; the owner follows, replies, suggests a design and resolves', async () => {
  const { app, ada, grace, user } = await openTogether('Reviewer', [button]);
  // Ada gets a zoom of her own, so Grace's cursor lands in the right place only if it is passed on
  // in page coordinates.
  await ada.evaluate(() => qz_main.editorController?.zoomTo(0.6));
  const cursor = ada.locator('.cursors > .qz-cursor');
  await soon(async () => {
    await grace.mouse.move(...(await onScreen(grace, 300, 200)), { steps: 3 });
    // The short timeout lets an absent cursor fail this attempt after half a second instead of
    // holding it up.
    const [box, [x, y]] = [await cursor.boundingBox({ timeout: 500 }), await onScreen(ada, 300, 200)];
    // The box's corner is expected 3 pixels left of and above the point, hence the added 3; less
    // than 2 pixels of distance is tolerated. Without a box the corner counts as 0,0, far from the
    // point.
    expect(Math.hypot((box?.x ?? 0) + 3 - x, (box?.y ?? 0) + 3 - y)).toBeLessThan(2);
  });
  await grace.keyboard.press('Control+/');
  await grace.keyboard.type('Look here');
  await grace.keyboard.press('Enter');
  await cursor.getByText('Look here').waitFor();
  await ada.getByRole('button', { name: '60%' }).click();
  await ada.locator('.minimap').getByText('Grace').waitFor();
  await photograph(ada, 'minimap');
  await press(ada, 'Members');
  await ada.getByText('2 online out of 2 members').waitFor();
  await photograph(ada, 'members');
  // Nobody has let Grace see the members, but she knows who is there.
  await press(grace, 'Members');
  await grace.getByText('2 online', { exact: true }).waitFor();
  await grace.keyboard.press('Escape');
  expect(await grace.getByRole('button', { name: 'Activity' }).count()).toBe(0);
  await press(ada, 'Go to view');
  const scaleOf = (page: Page) => page.evaluate(() => qz_main.editorController?.SCALE);
  // Ada was at 0.6; going to Grace's view must also take over her scale.
  await soon(async () => expect(await scaleOf(ada)).toBe(await scaleOf(grace)));

  for (const page of [ada, grace]) await press(page, 'Comment');
  await grace.getByText('No comments yet').waitFor();
  await grace.mouse.move(...(await onScreen(grace, 400, 300)));
  await grace.mouse.down();
  // The drag starts on an empty place and ends at 250,140, on the lower edge of the button. Ada is
  // later expected to have the arrow that it leaves.
  await grace.mouse.move(...(await onScreen(grace, 250, 140)), { steps: 4 });
  await grace.mouse.up();
  await grace.getByRole('textbox', { name: 'Add a comment' }).waitFor();
  await grace.keyboard.type('This button is too quiet');
  // Waiting for the chooser has to begin before the press, or the event could pass unheard; the
  // array is evaluated in this order.
  const [chooser] = await Promise.all([grace.waitForEvent('filechooser'), press(grace, 'Attach a file')]);
  await chooser.setFiles({ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('notes') });
  await grace.getByText('notes.txt').waitFor();
  await photograph(grace, 'new-comment');
  await press(grace, 'Post');
  const thread = ada.getByRole('article');
  await thread.getByText('This button is too quiet').click();
  await thread.getByText('attachment.txt').waitFor();
  // Being attached is enough here; Playwright's visibility check would also demand a box with a
  // size.
  await ada.locator('#qzAnnotateArrow').waitFor({ state: 'attached' });

  const xmlOf = (page: Page) => page.evaluate(() => qz_main.editorController?.page?.formXML());
  // Kept to show later that a suggestion leaves the page itself as it was.
  const before = await xmlOf(ada);
  await press(ada, 'Reply');
  await ada.getByRole('textbox', { name: 'Write a reply' }).fill('How about this?');
  await press(ada, 'Suggest a design');
  await press(ada, 'Start');
  await ada.mouse.move(...(await onScreen(ada, 180, 120)));
  await ada.mouse.down();
  // The press at 180,120 takes hold of the button and moves it by 120,140, which must change Ada's
  // XML.
  await ada.mouse.move(...(await onScreen(ada, 300, 260)), { steps: 4 });
  await ada.mouse.up();
  await expect.poll(() => xmlOf(ada)).not.toBe(before);
  // Even an explicit save while suggesting must leave neither a changed page nor a draft. If the
  // editor or its drafts were absent, the values would be undefined and not 0, so the check cannot
  // pass by accident.
  const unsaved = await ada.evaluate(async () => {
    const editor = qz_main.editorController;
    await editor?.saveProject();
    await editor?.keepDrafts();
    return [editor?.changedPages.length, (await editor?.drafts?.list())?.length];
  });
  expect(unsaved).toEqual([0, 0]);
  await photograph(ada, 'suggesting');
  await press(ada, 'Post suggestion');
  await thread.getByText('How about this?').waitFor();
  // Once posted, Ada's page goes back to its former state, and Grace's must equal it too. Both are
  // read in one attempt.
  await expect.poll(async () => [await xmlOf(ada), await xmlOf(grace)]).toEqual([before, before]);
  await photograph(ada, 'thread');

  await press(grace, 'Compare suggested design');
  await grace.getByRole('img', { name: 'Current page' }).waitFor();
  await photograph(grace, 'compare');
  await press(grace, 'Overlay');
  await grace.getByRole('slider', { name: 'Cut at the right' }).press('ArrowUp');
  await photograph(grace, 'overlay');
  await grace.keyboard.press('Escape');

  await press(ada, 'Resolve');
  await press(grace, 'Comment actions');
  await grace.getByRole('menuitem', { name: 'Edit' }).click();
  // Grace edits after Ada has resolved. The new text must reach Ada with the attachment still
  // there, and the thread must stay resolved, which Grace's "Reopen" button shows.
  await grace.getByRole('textbox', { name: 'Edit the comment' }).fill('This button is too quiet, I think');
  await grace.keyboard.press('Enter');
  await thread.getByText('I think').waitFor();
  await thread.getByText('attachment.txt').waitFor();
  await grace.getByRole('button', { name: 'Reopen' }).waitFor();
  await grace.getByRole('tab', { name: 'All pages' }).click();
  await grace.getByRole('combobox', { name: 'Filter' }).selectOption('unresolved');
  await grace.getByText('No unresolved comments').waitFor();
  await expect.poll(() => grace.locator('.comment-marker').count()).toBe(0);

  await press(ada, 'Compare suggested design');
  await press(ada, 'Restore as new page');
  await ada.locator('#qzPageLabel').getByText('First (suggestion)').waitFor();

  const dashboard = await app.signIn(user);
  await dashboard.getByRole('button', { name: 'Notifications' }).click();
  await dashboard.getByText('Commented on “Checkout redesign”').click();
  // The notification is pressed in the dashboard, but the comment is awaited in the editor window
  // that Ada has had open since the start. The aria-current attribute tells the chosen comment
  // from one merely listed.
  await ada.locator('.comment[aria-current="true"]').getByText('This button is too quiet').waitFor();

  await press(grace, 'Docs');
  await grace.getByText('Read only').waitFor();
  await expect.poll(() => grace.getByRole('textbox', { name: 'Document' }).getAttribute('contenteditable')).toBe('false');
});

test('two write the document at once and nothing is lost, not even what is typed just before closing', async () => {
  const { ada, grace, user, project, projects } = await openTogether('Editor', [button]);
  const textOf = (page: Page) => page.getByRole('textbox', { name: 'Document' });
  for (const page of [ada, grace]) await press(page, 'Docs');
  await ada.getByText('Start writing').waitFor();
  await photograph(ada, 'empty-document');
  await press(ada, 'Design brief');
  await ada.getByRole('document', { name: 'Preview' }).getByText('Audience').waitFor();
  await photograph(ada, 'templates');
  await press(ada, 'Use template');
  await textOf(grace).getByText('Audience').waitFor();

  const append = async (page: Page, heading: string, text: string) => {
    // Playwright clicks the middle of the heading. Its text is short, so the caret lands behind it
    // and the typed words continue it: "Problem" becomes "Problem by Ada".
    await textOf(page).getByRole('heading', { name: heading }).click();
    await page.keyboard.type(text, { delay: 20 });
  };
  // Both type at the same time, slowed by the delay so that their keystrokes interleave.
  // Afterwards both windows must show both additions.
  await Promise.all([append(ada, 'Problem', ' by Ada'), append(grace, 'Goals', ' by Grace')]);
  for (const page of [ada, grace]) for (const text of ['Problem by Ada', 'Goals by Grace']) await textOf(page).getByText(text).waitFor();

  await ada.keyboard.press('Enter');
  await press(ada, 'Link');
  await ada.getByRole('menuitem', { name: 'Component on the page…' }).click();
  // The click on the page picks the component to link to, and the link takes the button's text,
  // "Pay now". Following it in Grace's window must select that one component.
  await ada.mouse.click(...(await onScreen(ada, 180, 120)));
  await textOf(grace).getByRole('link', { name: 'Pay now' }).click();
  await soon(async () => expect(await grace.evaluate(() => qz_main.editorController?.selectedItems.length)).toBe(1));
  await press(ada, 'Emoji');
  // More than one emoji can match this name, and Playwright refuses to act on a locator that
  // matches several.
  await ada
    .getByRole('menuitem', { name: /grinning face,/ })
    .first()
    .waitFor();
  await photograph(ada, 'emoji');
  await ada
    .getByRole('menuitem', { name: /grinning face,/ })
    .first()
    .click();
  await textOf(grace).getByText('😀').waitFor();
  await press(grace, 'Contents');
  await grace.getByRole('searchbox', { name: 'Search headings' }).fill('GOAL');
  // The search ignores case, and the listing shows the heading with what Grace added to it.
  await expect.poll(() => grace.locator('#qzTOClisting button').allInnerTexts()).toEqual(['Goals by Grace']);
  await photograph(grace, 'document');

  await press(ada, 'Document actions');
  // The replacement must be in place before the export is pressed. The promise is wrapped in an
  // object because evaluateHandle would wait for a bare one, and it resolves only after the press
  // further down.
  const pdf = await ada.evaluateHandle(() => {
    const offered = URL.createObjectURL;
    return {
      file: new Promise<Blob>((resolve) =>
        Object.assign(URL, {
          createObjectURL: (file: Blob) => {
            resolve(file);
            return offered(file);
          },
        }),
      ),
    };
  });
  await ada.getByRole('menuitem', { name: 'Export as PDF' }).click();
  // The bytes leave the browser as a plain array of numbers and become a Buffer here.
  const bytes = Buffer.from(await pdf.evaluate(async ({ file }) => [...new Uint8Array(await (await file).arrayBuffer())]));
  await keepToLookAt('document.pdf', bytes);
  expect(bytes.toString('latin1', 0, 5)).toBe('%PDF-');

  await press(ada, 'Checkout redesign');
  await ada.getByRole('menuitem', { name: 'Rename…' }).click();
  await ada.getByRole('textbox', { name: 'Title' }).fill('Checkout 2');
  await press(ada, 'Rename');
  await grace.getByRole('button', { name: 'Checkout 2' }).waitFor();

  await append(ada, 'Scope', ' at last');
  // This close runs the page's beforeunload handlers, which Playwright's own close skips by
  // default. It is not awaited, since the page that would answer is going away.
  void (await ada.context().newCDPSession(ada)).send('Page.close');
  await soon(async () => expect(ada.isClosed()).toBe(true));
  const stored = await projects.getDocs(user, project.id);
  // The document is stored as base64 of gzipped JSON. Its block holds the text twice, as HTML and
  // as a JSON string of operations, hence the second parse below.
  const { blocks } = JSON.parse(gunzipSync(Buffer.from(stored?.compressedData ?? '', 'base64')).toString());
  expect(blocks[0].quilljs_html).toContain('Scope at last</h2>');
  expect(JSON.parse(blocks[0].quilljs_editor).ops).toContainEqual({
    insert: 'Pay now',
    attributes: { link: '@design/QZ_Button2/pay/first' },
  });
});

test('a comment on another page is counted, marked in the list of pages and a press away', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com', 'Grace')];
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const data = '<qzproject><page eid="first" pageName="First"></page><page eid="second" pageName="Second"></page></qzproject>';
  await projects.create(ada, { id: 'Shop', title: 'Shop', drawingType: 'wireframe', projectType: 'uidrawing', data });
  for (const eid of ['first', 'second']) await projects.savePage(ada, { projectid: 'Shop', eid, name: eid, data: '' });
  await projects.addCollaborator(ada, 'Shop', grace.username, 'Reviewer');
  const comment = { id: 'c', projectid: 'Shop', pageid: 'second', message: 'Where is the cart?', creatorName: 'Grace' };
  // The comment is stored before the editor opens, so the count must come from loading and not
  // from a message received live.
  await service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', grace).addFeedback(grace, comment);
  const editor = await openEditor(app, ada, { id: 'Shop', company: ada.company });
  await press(editor, 'Pages');
  await editor.getByRole('treeitem', { name: 'Second' }).getByTitle('Comments').waitFor();
  const mode = editor.getByRole('button', { name: 'Comment', exact: true });
  await expect.poll(() => mode.getAttribute('aria-description')).toBe('1');
  await mode.click();
  await photograph(editor, 'other-pages');
  // The label counts comments on other pages; pressing it must lead to the thread on the second
  // page.
  await press(editor, '1 comment on other pages');
  await editor.getByRole('article').getByText('Where is the cart?').waitFor();
});
