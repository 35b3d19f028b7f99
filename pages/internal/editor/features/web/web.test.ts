/*
 * Tests custom HTML blocks and embeds on a real canvas in the browser, with the web feature
 * loaded. Most block tests start from openBlock(), act through the controller, the frame's
 * document or the dialog, and then read the block's stored text or what the frame shows. Frames
 * and dialogs fill later than the call that causes them, hence the many polls. The tests of embeds
 * replace fetch or the service, so that titles come from prepared answers.
 */
import '#styles/index.css';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import { htmlDecode, htmlEncode } from '#common/utils/escaping.ts';
import type { QZ_BYOC } from '../../components/web/QZ_BYOC.ts';
import type { QZ_Embed } from '../../components/web/QZ_Embed.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import type { BlockController } from './BlockController.ts';
import { web } from './feature.ts';

afterEach(() => vi.restoreAllMocks());

/**
 * Adds a block with the given HTML, waits until its frame has loaded and selects it. The markup is
 * encoded first, because that is the form in which a block keeps its text.
 */
async function openBlock(markup: string) {
  const { editor, add } = await canvasAtHand(web);
  const block = await add<QZ_BYOC>('QZ_BYOC', { text: htmlEncode(markup) });
  await expect.poll(() => block.byocLoaded).toBe(true);
  editor.selectItems([block]);
  return { editor, block, page: block.frame?.contentDocument as Document, blocks: (await editor.use('byocController')) as BlockController };
}

test("a co-editor's HTML is checked as it is drawn, gets its utility classes, and could run no script anyway", async () => {
  const { page } = await openBlock(
    '<p class="p-4" onclick="x()">Hi</p><script>parent.ran = 1</script><meta http-equiv="refresh" content="0;url=/">',
  );
  expect(page.body.innerHTML).toBe('<p class="p-4">Hi</p>');
  // The class p-4 stands for 1rem, which is 16 pixels at the usual root size, so the utility
  // styles have reached the frame.
  expect(getComputedStyle(page.body.children[0] as Element).padding).toBe('16px');
  // This script is added past the cleaning, to show that the frame itself runs none.
  page.body.append(Object.assign(page.createElement('script'), { textContent: 'parent.ran = 1' }));
  expect('ran' in window).toBe(false);
});

test('HTML is stored clean and encoded, with a mark for the folder of a file; when cleaning fails, not at all', async () => {
  const { block } = await openBlock('');
  Object.assign(qz_main, { FILEMODE: true, fileProjDir: '/tmp-1/p/p' });
  // Two pictures with the same folder prove that each occurrence is replaced, not just the first.
  const markup = '<img src="/tmp-1/p/p/images/a"><img src="/tmp-1/p/p/images/b"><object>gone</object>';
  // The second save is compared in its cleaned form, and so finds nothing new.
  expect([block.saveHTML(markup), block.saveHTML(markup)]).toEqual(['saved', 'unchanged']);
  const text = htmlEncode('<img src="/qzvar/qzfolders/images/a"><img src="/qzvar/qzfolders/images/b">');
  // Keeps the expected error out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Throws as soon as the cleaning touches it. The save must then be refused and the earlier text
  // remain.
  const unreadable = { replaceAll: () => expect.fail('The check breaks') };
  expect([block.saveHTML(unreadable as never), block.text]).toEqual(['refused', text]);
});

test('a picture in a block is that of the project it shows in, and one of another host comes through the service; neither is stored', async () => {
  const { block, page, blocks } = await openBlock('<p>Tea</p>');
  // The block's own picture names the project 'original', while the open project is 'copy'; the
  // drawn address has to follow the open one.
  Object.assign(qz_main.editorController?.projectObj as object, { company: 'c', id: 'copy' });
  // The ampersand shows whether the address survives being encoded in attributes.
  const outside = 'https://elsewhere.org/a.png?b=1&c=2';
  const own = (project: string) => `${QZ_Global.getS3CdnURL()}app/lattico/company/c/projects/${project}/images/tea.png`;
  const markup = `<p style="background-image: url('${outside}')">Tea</p><img src="${own('original')}"><img src="${outside}" srcset="${outside} 2x"><svg><image href="${outside}"></image></svg>`;
  expect(block.saveHTML(markup)).toBe('saved');
  // Saving refills the frame later, so the test waits for both pictures before it reads them.
  await expect.poll(() => page.querySelectorAll('img').length).toBe(2);
  const [library, foreign] = [...page.querySelectorAll('img')];
  expect(library?.getAttribute('src')).toBe(own('copy'));
  const drawn = page.querySelector('image')?.getAttribute('href');
  expect([drawn, foreign?.src, foreign?.srcset, page.querySelector('p')?.style.backgroundImage]).toEqual([
    seenThroughService(outside),
    seenThroughService(outside),
    `${seenThroughService(outside)} 2x`,
    `url("${seenThroughService(outside)}")`,
  ]);
  // An edit in place reads its markup from the drawn page, where the addresses are the rewritten
  // ones. Storing has to turn them back.
  blocks.contentEditor.startEditor(block);
  // No input event is fired here, so it is the store in stopEditor() that catches the change.
  page.querySelector('p')?.append(' and cake');
  blocks.contentEditor.stopEditor();
  expect(htmlDecode(block.text)).toContain('Tea and cake');
  // The outside address stands in four places: background, src, srcset and the svg image.
  // Splitting at four matches gives five parts.
  expect(htmlDecode(block.text).split(outside.replaceAll('&', '&amp;')).length).toBe(5);
});

test('a click in Play finds the link that lies there in a block', async () => {
  const { block, page } = await openBlock(
    ['https://example.org/', '#'].map((address) => `<a href="${address}" style="display: block; height: 60px">Tea</a>`).join(''),
  );
  await expect.poll(() => page.querySelector('a')).not.toBeNull();
  const { left, top } = block.element.getBoundingClientRect();
  // Each link is 60 pixels high, so 30 hits the middle of the first and 90 that of the second,
  // whose bare # counts as no link.
  const at = (y: number) => block.linkAt(new MouseEvent('click', { clientX: left + 20, clientY: top + y }));
  expect([at(30), at(90)]).toEqual(['https://example.org/', undefined]);
});

test('an edit in place is one step, keeps coloured text, and leaves nothing of the editor behind', async () => {
  const { editor, block, page, blocks } = await openBlock('<div><h1>Title</h1></div>');
  blocks.contentEditor.startEditor(block);
  // The colour command acts on the selection, so the heading's text is selected in the frame's own
  // document.
  page.getSelection()?.selectAllChildren(page.querySelector('h1') as Element);
  blocks.contentEditor.richTextOperator('forecolor', '#ff0000');
  blocks.contentEditor.richTextOperator('justifycenter');
  // Clearing the selection makes the feature stop the editor, which stores the edit.
  editor.clearSelection();
  // The colour is a span with a style, the alignment lies on the heading, and no contenteditable
  // is left.
  expect(htmlDecode(block.text)).toBe('<div><h1 style="text-align: center;"><span style="color: rgb(255, 0, 0);">Title</span></h1></div>');
  expect(editor.shortcutsFlag).toBe(true);
  // A single undo takes back both the colour and the alignment.
  QZ_ChangeManager.execUndo();
  await expect.poll(() => page.body.innerHTML).toBe('<div><h1>Title</h1></div>');
});

test('what is typed in a block is stored meanwhile, by whoever leaves too, and copied components stay out of it', async () => {
  const { block, page, blocks } = await openBlock('<p>Tea</p>');
  blocks.contentEditor.startEditor(block);
  const paragraph = page.querySelector('p') as HTMLElement;
  // Changing the text by script fires no event, so the input event is sent by hand.
  const type = (text: string) => {
    paragraph.textContent += text;
    paragraph.dispatchEvent(new Event('input', { bubbles: true }));
  };
  for (const text of [' and', ' cake']) type(text);
  // The first input is stored at once, while the second still waits.
  expect(htmlDecode(block.text)).toBe('<p>Tea and</p>');
  await storeUnfinished();
  // The waiting text is now stored too, and both stores together make one undo step.
  expect([htmlDecode(block.text), block.onPage?.undo.length]).toEqual(['<p>Tea and cake</p>', 1]);
  // Storing must not redraw the frame, or the user would lose the caret.
  expect(paragraph.isConnected).toBe(true);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', '<latticocopy></latticocopy>');
  // dispatchEvent() gives false when a listener has prevented the default, so the browser does not
  // insert the copied component as text.
  expect(paragraph.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))).toBe(false);
  blocks.contentEditor.stopEditor();
  QZ_ChangeManager.execUndo();
  expect(htmlDecode(block.text)).toBe('<p>Tea</p>');
});

test('the code dialog previews, and asks before it throws changes away', async () => {
  const { block, blocks } = await openBlock('<b>Old</b>');
  // Not awaited yet, because the promise settles only after the dialog has closed.
  const editing = blocks.openBYOCeditor(block);
  const code = await vi.waitUntil(() => document.querySelector<HTMLTextAreaElement>('dialog textarea'), 30_000);
  expect(code.value).toBe('<b>Old</b>');
  Object.assign(code, { value: '<i>New</i>' }).dispatchEvent(new Event('input'));
  await expect.poll(() => document.querySelector<HTMLIFrameElement>('dialog iframe')?.contentDocument?.body.innerHTML).toBe('<i>New</i>');
  code.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  // Closes the question without an answer, which counts as no: the code dialog stays open with its
  // changes.
  document.querySelector<HTMLDialogElement>('[role=alertdialog]')?.close();
  // Gives leave() time to go on after the question before the save button is pressed.
  await nextFrame();
  document.querySelector<HTMLElement>('dialog .is-main')?.click();
  await editing;
  expect(htmlDecode(block.text)).toBe('<i>New</i>');
});

test('who may no longer edit keeps what they have typed in the code dialog, and the block stays', async () => {
  const { editor, block, blocks } = await openBlock('<b>Old</b>');
  const editing = blocks.openBYOCeditor(block);
  const code = await vi.waitUntil(() => document.querySelector<HTMLTextAreaElement>('dialog textarea'), 30_000);
  Object.assign(code, { value: '<i>New</i>' }).dispatchEvent(new Event('input'));
  // Takes the right to edit away while the dialog is open.
  editor.EDITOR = false;
  document.querySelector<HTMLElement>('dialog .is-main')?.click();
  // The save is refused: dialog and typed code are still there, and the block has its old text.
  expect([code.isConnected, code.value, htmlDecode(block.text)]).toEqual([true, '<i>New</i>', '<b>Old</b>']);
  editor.EDITOR = true;
  // With the right restored the same button saves and closes, which lets the pending promise
  // settle.
  document.querySelector<HTMLElement>('dialog .is-main')?.click();
  await editing;
});

test('an address is asked about once, again after a failure, and an unknown host gets no frame', async () => {
  const { add } = await canvasAtHand(web);
  // The first request fails, and the later ones get the prepared answer.
  const fetch = vi.spyOn(window, 'fetch').mockRejectedValueOnce(new Error('Offline'));
  fetch.mockImplementation(async () => Response.json({ ogTitle: '<b>Tea</b>', metaDesc: 'And cake', icon: '' }));
  // The address has spaces and no scheme, and the stated domain does not agree with it.
  const embed = await add<QZ_Embed>('QZ_Embed', { embedURL: ' example.com/a ', embedDomain: 'youtube' });
  // After the failure the card falls back to the host as its title.
  await expect.poll(() => embed.element.querySelector('b')?.textContent).toBe('example.com');
  await embed.processEdit();
  await embed.processEdit();
  await nextFrame();
  // Three rounds make two requests: the failed one, and the one repeated by the first
  // processEdit(). The second processEdit() already has its answer.
  expect(fetch.mock.calls.map(([, request]) => request?.body)).toEqual(Array(2).fill('{"url":"https://example.com/a"}'));
  // The title appears with its tags as plain text, and the stated domain alone does not bring a
  // frame.
  expect([embed.element.querySelector('b')?.textContent, embed.element.querySelector('iframe')]).toEqual(['<b>Tea</b>', null]);
});

test('the card of another board has its title, and opens it in the application', async () => {
  const openLink = vi.fn();
  // Stands in for the controller that opens links, and is loaded under its name like a real
  // feature.
  const load = async () => Object.assign(qz_main, { derezBarController: { openLink } });
  // The global outlives the test, so it is removed for those that follow.
  onTestFinished(() => void Object.assign(qz_main, { derezBarController: undefined }));
  vi.spyOn(QZ_UserSession, 'isSignedIn').mockReturnValue(true);
  const { add } = await canvasAtHand(web, { controller: { name: 'derezBarController', load } } as never);
  fakeService({ getProjectInfoData: (_company: string, id: string) => ({ id, title: 'Workshop' }) });
  const embed = await add<QZ_Embed>('QZ_Embed', { embedURL: `${QZ_Global.getAppDomain()}/mindcove-editor.jsp?projectid=b2` });
  await expect.poll(() => embed.element.querySelector('b')?.textContent).toBe('Workshop');
  embed.element.querySelector<HTMLElement>('[aria-label="Open project"]')?.click();
  await expect.poll(() => openLink.mock.calls).toMatchObject([[{ kind: 'board', id: 'b2' }]]);
});
