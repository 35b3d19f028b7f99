/*
 * Checks how pages reach the canvas when loading is slow, repeated, interrupted or refused. Most
 * tests open an editor on a few stored pages, change the order or the time at which answers
 * arrive, and then read the text of the components in the document. That text names the page it
 * came from, so one look tells which pages show and in what order. The later tests cover the
 * choice of the first page, lost pages, component libraries and roles.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import type { StoredPage } from '../../store/ProjectStore.ts';
import { holdPages, openTestEditor } from '../../testing/openTestEditor.ts';
import { writeAddress } from '../view/address.ts';
import { recoverPages } from './recovering.ts';

/**
 * The same text serves as content, `eid` and `cid`, so a page that is read anew holds a component
 * with the same `cid`, by which the editor finds it again.
 */
const pageWith = (text: string) =>
  `<component type="Page"><settings></settings><children><component type="QZ_Rectangle2" eid="${text}" cid="${text}" x="1" y="1" w="9" h="9">
  <settings><property name="text" type="String">${text}</property></settings></component></children></component>`;
const stored = () => ({ a: pageWith('on a'), b: pageWith('on b'), c: pageWith('on c') });
/**
 * Lists the texts in document order, in which a master comes before the page that lies above it.
 */
const shown = () => [...document.querySelectorAll('.qzWFCompCls')].map(({ textContent }) => textContent);

test('a page lies above its masters, and masters that show each other are drawn once', async () => {
  const { editor, pageOf } = await openTestEditor(stored());
  Object.assign(pageOf('a'), { masterPage: 'b' });
  Object.assign(pageOf('b'), { masterPage: 'c' });
  Object.assign(pageOf('c'), { masterPage: 'a' });
  // `mastersOf` starts with a, adds b and c, and stops when c leads back to a. The pages are
  // loaded as a, b, c and put on the canvas the other way round. Without `force` nothing would
  // happen if a were open already.
  await editor.viewPage(pageOf('a'), true);
  expect([shown(), editor.loadedPages.map(({ eid }) => eid)]).toEqual([
    ['on c', 'on b', 'on a'],
    ['a', 'b', 'c'],
  ]);
});

test('the page that was asked for last shows, whichever comes first', async () => {
  const { editor, store, pageOf } = await openTestEditor(stored());
  const load = store.loadPage;
  store.loadPage = async (eid) => {
    // The page asked for first answers last. By then `loadedPages` belongs to c, so `viewPage`
    // must not show b.
    if (eid === 'b') await new Promise((resolve) => setTimeout(resolve, 30));
    return load(eid);
  };
  await Promise.all([editor.viewPage(pageOf('b')), editor.viewPage(pageOf('c'))]);
  expect(shown()).toEqual(['on c']);
});

/**
 * More than the 100 components from which `viewPage` draws a page ahead, out of sight, before it
 * takes its place.
 */
const many = Array.from(
  { length: 400 },
  (_, index) => `<component type="QZ_Rectangle2" eid="r${index}" x="${index}" y="1" w="9" h="9"></component>`,
);
const large = `<component type="Page"><settings></settings><children>${many.join('')}</children></component>`;

test('a large page takes the place of the one before as a whole, also when the user went elsewhere while it was drawn', async () => {
  const { editor, pageOf } = await openTestEditor({ ...stored(), large });
  await editor.viewPage(pageOf('a'));
  // Components drawn ahead are in the document already, so only those that can really be seen are
  // counted, with opacity taken into account.
  const seen = () => [...document.querySelectorAll('.qzWFCompCls')].filter((element) => element.checkVisibility({ opacityProperty: true }));
  const counts = new Set<number>();
  const watch = new MutationObserver(() => counts.add(seen().length));
  watch.observe(editor.canvas.pages, { subtree: true, childList: true, attributeFilter: ['class'] });
  const leaving = editor.viewPage(pageOf('large'));
  // Waits until part of the large page is in its layer, so that the change to c interrupts the
  // drawing and does not come before it.
  await expect.poll(() => pageOf('large').layer?.childElementCount).toBeGreaterThan(0);
  await Promise.all([leaving, editor.viewPage(pageOf('c'))]);
  expect(shown()).toEqual(['on c']);
  await editor.viewPage(pageOf('large'));
  expect(seen()).toHaveLength(400);
  watch.disconnect();
  // One component is page a or c, 400 are the whole large page. A 0 would mean that the canvas was
  // empty in between, any other number that a half-drawn page showed.
  expect([...counts].sort()).toEqual([1, 400]);
});

test('a key that is pressed while a large page is drawn is for that page', async () => {
  const { editor, pageOf } = await openTestEditor({ ...stored(), large });
  editor.start();
  let draw = () => {};
  const drawing = new Promise<void>((resolve) => {
    draw = resolve;
  });
  // Whatever yields to the browser now waits for `draw`, which holds the large page unfinished for
  // as long as the test needs.
  const wait = vi.spyOn(scheduler, 'yield').mockReturnValue(drawing);
  onTestFinished(() => wait.mockRestore());
  const coming = editor.viewPage(pageOf('large'));
  await expect.poll(() => wait.mock.calls.length).toBeGreaterThan(0);
  // On a busy machine the page comes later than somebody would wait for it.
  const pressed = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => performance.now());
  onTestFinished(() => pressed.mockRestore());
  await userEvent.keyboard('r');
  expect(editor.pageloaded).toBe(false);
  draw();
  await coming;
  await expect.poll(() => editor.compMode).toBe('QZ_Rectangle2');
});

test('of two that renew a page at once the second one stays, until what is stored is read', async () => {
  const { editor, pageOf } = await openTestEditor(stored());
  const page = pageOf('a');
  await editor.viewPage(page);
  // Both calls start in the same turn. The second finds the first under way and waits for it in
  // `renewPage`, so its content is the last to be put in.
  const renew = (text: string) => editor.renewPage(page, { eid: 'a', data: pageWith(text) } as StoredPage);
  await Promise.all(['first', 'second'].map(renew));
  expect(shown()).toEqual(['second']);
  // Renewing changed only the page in the editor. With `reload` the page is emptied and fetched
  // from the store again, which still has the old text.
  await editor.viewPage(page, true, true);
  expect(shown()).toEqual(['on a']);
});

/** Somebody writes "Buy milk" on a page that is being read anew, until its text is to `arrive`. */
async function writeWhileRenewed() {
  const { editor, pageOf } = await openTestEditor(stored());
  const [a, b] = [pageOf('a'), pageOf('b')];
  await editor.viewPage(a);
  editor.selectItems(a.childComponents.data);
  editor.editText();
  await userEvent.keyboard('Buy milk');
  let arrive = (_: StoredPage) => {};
  const answer = new Promise<StoredPage>((resolve) => {
    arrive = resolve;
  });
  // `renewing` is handed out inside an object on purpose: returned by itself, it would be awaited
  // by the async function, which could then not end before `arrive` is called. The answer may be a
  // promise because `fetchPage` awaits it.
  return { editor, a, b, arrive, renewing: editor.renewPage(a, answer as never) };
}

test('whoever goes to another page while one is read anew is left alone there, and keeps the words that the first one lacks', async () => {
  const { editor, a, b, arrive, renewing } = await writeWhileRenewed();
  // Read while a is empty. `readAnew` has copied the undo steps and puts them back only after the
  // answer, hence 0 here and 1 at the end.
  const steps = a.undo.length;
  // These keys find no text field and are collected. Two letters of "beer" are taken back and "ad"
  // follows, so the words kept at the end are "Buy milk and bead".
  await userEvent.keyboard(' and beer{Backspace}{Backspace}ad');
  await editor.viewPage(b);
  editor.selectItems(b.childComponents.data);
  const press = vi.fn();
  document.body.addEventListener('keydown', press, { once: true });
  await userEvent.keyboard('v');
  // On page b keys are no longer held back for the text on a, so this one has to reach the
  // document.
  expect(press).toHaveBeenCalled();
  arrive({ eid: 'a', name: 'a', data: pageWith('on a') });
  await renewing;
  expect([editor.selectedItems, editor.textEditor, steps, a.undo.length]).toEqual([b.childComponents.data, null, 0, 1]);
  await expect.element(screen.getByText('“a” has changed while you were writing there')).toBeVisible();
  expect((await keptHere()).map(({ words }) => words)).toContain('Buy milk and bead');
});

test.each([' soon', ''])(
  'whoever writes on by %j and goes on in another field while the page is read anew writes there, and all is on the page',
  async (rest) => {
    const { editor, arrive, renewing } = await writeWhileRenewed();
    if (rest) await userEvent.keyboard(rest);
    const chat = document.createElement('input');
    document.body.append(chat);
    onTestFinished(() => chat.remove());
    // Such as a field for a new name, which ends when the focus leaves it.
    if (!rest) chat.addEventListener('blur', () => Object.assign(chat, { disabled: true }));
    // The click tells `readAnew` that the user has moved on: the focus is in another text field
    // than when the reading began, so later keys belong there.
    await userEvent.click(chat);
    await userEvent.keyboard('Hello');
    // The angle brackets limit the replacement to the text. The `cid` stays "on a", so the
    // component counts as the same one and not as deleted.
    arrive({ eid: 'a', name: 'a', data: pageWith('on a').replace('>on a<', '>Buy milk<') });
    await renewing;
    await userEvent.keyboard(' Grace');
    // With " soon" the text is opened again to take the late letters, then closed, and the focus
    // returns to the field. Without late letters it must stay closed, because the field would be
    // disabled on losing the focus and " Grace" would be lost.
    expect([chat.value, editor.textEditor, shown()]).toEqual(['Hello Grace', null, [`Buy milk${rest}`]]);
  },
);

test('who only looks turns one page for each press, also while the pages load', async () => {
  const { editor, store } = await openTestEditor({ ...stored(), d: pageWith('on d') }, undefined, 'Reviewer');
  editor.start();
  const answer = holdPages(store);
  // From a, three presses lead to d and one back to c. This works before any page has come because
  // `viewPage` sets the open page ahead of loading.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowRight}{ArrowLeft}');
  answer();
  await expect.poll(shown).toEqual(['on c']);
});

test('who works on a project begins where they left it, and who looks at it with its first page', async () => {
  const { editor, pageOf } = await openTestEditor({ one: '', two: '', three: '' });
  await editor.viewPage(pageOf('two'));
  const first = () => editor.findFirstPage()?.eid;
  expect(first()).toBe('two');
  writeAddress({ page: 'three' });
  expect(first()).toBe('three');
  // Without a page in the address, the one kept by `viewPage` counts again. Reviewers skip that
  // and get the first page offered to them.
  writeAddress({ page: null });
  expect(first()).toBe('two');
  editor.takeRole('Reviewer');
  expect(first()).toBe('one');
});

test('a page that does not come, or comes as another, can be asked for again', async () => {
  const { editor, store, refused, pageOf } = await openTestEditor(stored());
  refused.add('b');
  await editor.viewPage(pageOf('b'));
  expect([editor.loadingProblem?.message, editor.pageloaded]).toEqual(['b is refused', false]);
  refused.clear();
  const load = store.loadPage;
  // An answer with the wrong `eid` is thrown out before any of it is put into the page, so b stays
  // unloaded and can be requested again.
  store.loadPage = () => load('c');
  await editor.viewPage(pageOf('b'), true);
  expect(pageOf('b').loaded).toBe(false);
  store.loadPage = load;
  // `force` is needed, since b is the open page already although it never showed.
  await editor.viewPage(pageOf('b'), true);
  expect([shown(), editor.loadingProblem]).toEqual([['on b'], undefined]);
});

test('saved pages that the project has lost come back', async () => {
  // The store holds a, b and c, but the project lists only a.
  const { editor, pageOf } = await openTestEditor(stored(), '<qzproject><page eid="a" pageName="A"></page></qzproject>');
  await recoverPages(editor);
  expect([pageOf('b').pageName, pageOf('c').pageName, editor.getProjectXML().includes('eid="c"')]).toEqual(['b', 'c', true]);
});

test('a document of saved components fills a page; for a picture its last word names the part to take', async () => {
  const { editor } = await openTestEditor({});
  editor.RENDER = true;
  const page = Object.assign(new QZ_Page(), { eid: 'library' });
  const rectangle = '<component type="QZ_Rectangle2" eid="r" cid="r" x="70" y="20" w="9" h="9"></component>';
  const section = '<screenshot sectionexport="true" cid="r" sx="1" sy="2" sw="3" sh="4"></screenshot>';
  // Two sections name the same component, the first with 7 for `sx` and the second with 1. The
  // expected `x` of 1 shows that the later one wins.
  await editor.loadPageCompLib(page, `<library version="1.0">${rectangle}${section.replace('sx="1"', 'sx="7"')}${section}</library>`);
  // `viewPage` would set this, but the page is filled directly here.
  editor.loadedPages = [page];
  expect([page.childComponents.size(), editor.screenshotObj, editor.getLowestPositions()]).toEqual([
    1,
    { cid: 'r', x: 1, y: 2, w: 3, h: 4 },
    { lowestX: 30, lowestY: 20 },
  ]);
});

test.each([
  { role: 'Editor', edits: true },
  { role: 'Reviewer', edits: false },
] as const)('a member with the role $role edits: $edits', async ({ role, edits }) => {
  const { editor } = await openTestEditor(stored(), undefined, role);
  expect([editor.EDITOR, editor.VIEWER]).toEqual([edits, !edits]);
});
