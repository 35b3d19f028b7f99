/*
 * Plays prototypes in a real browser and checks what shows, what is followed and what is left
 * afterwards. Before each test a fresh canvas gets a hotspot; a test then adds boxes, gives them
 * actions, calls play and sends pointer events or keys. Actions are given before play. Effects,
 * lazy loading and changes of page end later than the event that starts them, so their results are
 * polled, while plain state is read directly. Coordinates are those of the canvas, on which the
 * boxes share x 20 and differ in y.
 */
import '#styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { htmlEncode } from '#common/utils/escaping.ts';
import { itemsOf } from '../../components/base/items.ts';
import { QZ_ConnectorPath } from '../../components/paths/QZ_ConnectorPath.ts';
import { type Action, type EventId, setActions } from '../../model/interactions.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { preview } from './feature.ts';

let canvas: Awaited<ReturnType<typeof canvasAtHand>>;
let hotspot: QZ_Component;
/**
 * Lies inside the hotspot, whose corner beforeEach puts at 20, 20.
 */
const onHotspot = { x: 30, y: 30 };
const box = (y: number, values = {}) => canvas.add('QZ_Rectangle2', { x: 20, y, ...values });
/**
 * The id joins event and index, such as qz_event_mouseclick0, so actions that one owner has for
 * click and for hover do not share ids.
 */
const give = (owner: Owner, actions: Omit<Action, 'id'>[], event: EventId = 'qz_event_mouseclick') =>
  setActions(
    { owner },
    event,
    actions.map((action, index) => ({ id: event + index, ...action })),
  );
const newPage = () => Object.assign(QZ_PagePool.addNewPage(), { loaded: true });

/**
 * The click alone does not guarantee that the controller is there, as its module is imported
 * lazily. Waiting for it, and then for a frame, lets a test send events right after.
 */
async function play() {
  await screen.getByRole('button', { name: 'Play' }).click();
  await canvas.editor.use('previewController');
  await nextFrame();
}

/**
 * Waits a frame, so that what the event changes is drawn before the test looks. A test that needs
 * the state right at the event calls canvas.send itself.
 */
async function point(type: 'click' | 'pointermove', at = onHotspot) {
  canvas.send(type, at);
  await nextFrame();
}

beforeEach(async () => {
  await screen.viewport(1280, 800);
  canvas = await canvasAtHand(preview);
  hotspot = await canvas.add('QZ_Hotspot_html', { x: 20, y: 20 });
});

test('things are shown, hidden, toggled and replaced; back in the editor nothing of it is left, and nothing is to be saved', async () => {
  const [hidden, shown, old, next] = [await box(120, { HIDE: true }), await box(130), await box(140), await box(300, { HIDE: true })];
  const [member, hiddenMember] = [await box(150, { GROUPID: 'g' }), await box(160, { GROUPID: 'g', HIDE: true })];
  canvas.page.groupManager.ensureGroup('g').HIDE = true;
  // The delay is text and the duration a number. The effects code passes both through Number, so
  // they count as 50 and 300 milliseconds.
  const slowly = [{ id: 'e', type: 'fadeout', delay: '50', duration: 300 } as const];
  give(hotspot, [
    { type: 'showcomp', targetcid: hidden.cid, effects: [{ id: 'e', type: 'zoomin', delay: 0, duration: 50, scale: 50 }] },
    { type: 'hidecomp', targetcid: shown.cid, effects: slowly },
    { type: 'togglecomp', targetgid: 'g' },
    { type: 'replacecomp', targetcid: old.cid, replacecid: next.cid },
  ]);
  const all = [hidden, shown, old, next, member, hiddenMember];
  const seen = () => all.map(({ element }) => !element.hidden);
  const before = canvas.page.formXML();
  await play();
  canvas.send('click', onHotspot);
  // An exit hides its element only when the animations have settled, here after 50 + 300 ms, so
  // just after the click the box is still there.
  expect(shown.element.hidden).toBe(false);
  // The group was hidden, so the toggle shows it: member appears, but hiddenMember has HIDE of its
  // own and is skipped. The box old makes way for next.
  await expect.poll(seen).toEqual([true, false, false, true, true, false]);
  // The replacement takes the corner of old by an offset of 140 - 300 = -160, while its stored y
  // stays 300.
  expect(next.element.style.top).toBe('140px');
  await userEvent.keyboard('{Escape}');
  // The stored values count again. member has no HIDE itself, yet it goes, because its group is
  // hidden.
  await expect.poll(seen).toEqual([false, true, true, false, false, false]);
  expect(next.element.style.top).toBe('300px');
  // Three traces that playing could leave: other stored XML, a mark that there are changes, and
  // messages sent.
  expect([canvas.page.formXML(), QZ_ChangeManager.getCHANGED(), canvas.sent]).toEqual([before, false, []]);
});

// lit is stored at y 300 but shows at y 20, in the place of the hotspot. The move to 40, 40
// therefore stays on it and must not count as leaving; the one to 250, 250 does.
test('what replaces itself under the pointer is left only when the pointer leaves its place', async () => {
  const lit = await box(300, { HIDE: true });
  give(hotspot, [{ type: 'replacecomp', targetcid: hotspot.cid, replacecid: lit.cid }], 'qz_event_mousehover');
  give(hotspot, [{ type: 'replacecomp', targetcid: lit.cid, replacecid: hotspot.cid }], 'qz_event_mouseout');
  await play();
  await point('pointermove');
  await point('pointermove', { x: 40, y: 40 });
  expect([hotspot.isShown, lit.isShown]).toEqual([false, true]);
  await point('pointermove', { x: 250, y: 250 });
  expect([hotspot.isShown, lit.isShown]).toEqual([true, false]);
});

test('a reviewer follows the items of a list on a master page, and the item of the page on show is selected', async () => {
  const { editor, page: master } = canvas;
  const [first, second] = [newPage(), newPage()];
  // Links are keyed by the index of the item: 0 leads to the first page, 1 to the second. The
  // third item has none.
  const linkArray = Object.fromEntries([first, second].map(({ eid }, index) => [index, `onclick:--:page:--:${eid}`]));
  const list = await canvas.add('QZ_BulletList_html', { x: 20, y: 200, linkArray, pageSetLink: true } as never);
  // The list lies on the master alone, so it can be clicked on both pages only because they name
  // that page as their master.
  for (const page of [first, second]) page.masterPage = master.eid;
  editor.takeRole('Reviewer');
  await editor.viewPage(first);
  await editor.use('previewController');
  await screen.getByText('Second item').click();
  await vi.waitUntil(() => editor.page === second && editor.pageloaded, 30_000);
  // The second page is on show, so the item at index 1 is the selected one, though the list itself
  // belongs to the master.
  expect(itemsOf(list as never).map(({ isSelected }) => isSelected)).toEqual([false, true, false]);
});

test('by keys one goes through the links as one reads them, and Enter follows them', async () => {
  const second = Object.assign(newPage(), { pageName: 'Checkout' });
  const [button, menu] = [await box(300, { text: 'Buy' }), await box(400, { text: 'More', HIDE: true })];
  give(hotspot, [{ type: 'togglecomp', targetcid: menu.cid }]);
  give(button, [{ type: 'pagelink', pageid: second.eid }]);
  give(menu, [{ type: 'weblink', weburl: 'example.com' }]);
  give(button, [{ type: 'showcomp', targetcid: menu.cid }], 'qz_event_mousehover');
  await play();
  const stops = () => [...document.querySelectorAll('.editor-link-stops > button')].map((stop) => `${stop.role}: ${stop.ariaLabel}`);
  // The menu is hidden and so has no stop yet. What leads to another page is announced as a link
  // with its target, what merely toggles as a button.
  await expect.poll(stops).toEqual(['button: Hotspot', 'link: Buy, to Checkout']);
  // Puts the focus where the next Tab reaches the first stop, the hotspot.
  document.getElementById('qzclipboard')?.focus();
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.poll(stops).toEqual(['button: Hotspot', 'link: Buy, to Checkout', 'link: More, to example.com']);
  // The focus has stayed on the hotspot although the stops were drawn anew, so a second Enter
  // toggles the menu off.
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => menu.isShown).toBe(false);
  // Moving the focus to Buy counts as hovering over it, and its hover action shows the menu again.
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => menu.isShown).toBe(true);
  await userEvent.keyboard('{Enter}');
  await vi.waitUntil(() => canvas.editor.page === second && canvas.editor.pageloaded, 30_000);
  // From there the next Tab leads to the links of that page.
  await expect.poll(() => document.activeElement?.id).toBe('qzclipboard');
  // Checkout has no actions, hence no stops.
  await expect.poll(stops).toEqual([]);
  // The status element is not seen but read out, so a change of page is told to those who use a
  // screen reader.
  const said = () => document.querySelector('.qz-unseen[role="status"]')?.textContent;
  await expect.poll(said).toBe('Checkout');
  Object.assign(newPage(), { pageName: 'Thanks' });
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(said).toBe('Thanks');
});

test('the links in a block of HTML are followed by keys, too', async () => {
  // A mock stands in for the opening, so that no window opens and the address can be compared.
  qz_main.openURL = vi.fn();
  const markup = '<p>Tea or <a href="https://example.org/cake">cake</a>, <a href="#">later</a></p>';
  await canvas.add('QZ_BYOC', { x: 20, y: 300, text: htmlEncode(markup) } as Partial<QZ_Component>);
  await play();
  await expect.poll(() => document.querySelector('.editor-link-stops > [role="link"]')?.ariaLabel).toBe('cake');
  document.getElementById('qzclipboard')?.focus();
  await userEvent.keyboard('{Tab}{Enter}');
  expect(vi.mocked(qz_main.openURL).mock.calls).toEqual([['https://example.org/cake', true]]);
});

// The second entries are functions because this table is built before beforeEach has set canvas.
// They run after play, so each state begins while the prototype is already playing.
test.each([
  ['while editing', () => canvas.editor.showEditor()],
  ['in comment mode', () => canvas.editor.openSideMode('comment')],
  ['for who follows a presentation', () => Object.assign(qz_main, { PRESENTER_MODE: true })],
])('a link does nothing %s', async (_when, prepare) => {
  give(hotspot, [{ type: 'pagelink', pageid: newPage().eid }]);
  await play();
  prepare();
  await point('click');
  expect(canvas.editor.page).toBe(canvas.page);
});

test('of stored addresses only those of the web open, past the check', async () => {
  qz_main.openURL = vi.fn();
  // Parsers of URLs drop tabs, so the second is a javascript: address too, although it contains
  // http: further on. The last has no scheme at all.
  const stored = ['javascript:alert(1)', 'java\tscript:alert(1)//http:', 'file:///etc/passwd', 'example.com'];
  give(
    hotspot,
    stored.map((weburl) => ({ type: 'weblink', weburl })),
  );
  await play();
  await point('click');
  expect(vi.mocked(qz_main.openURL).mock.calls).toEqual([['http://example.com/', true]]);
});

test('a click beside the links flashes them; annotations come when they are asked for, and a hidden one never', async () => {
  give(hotspot, [{ type: 'pagelink', pageid: 'page' }]);
  const notes = [await box(120, { ANNOTATION: true }), await box(130, { ANNOTATION: true, HIDE: true })];
  const marks = () => document.querySelectorAll('.preview-mark').length;
  await play();
  await expect.poll(marks).toBe(0);
  // This point lies beside the hotspot, so nothing is followed, and its one link is marked at
  // once.
  canvas.send('click', { x: 250, y: 250 });
  expect(marks()).toBe(1);
  // Looks first and clicks then: annotations start switched off, the first click brings them, the
  // second takes them away. The note with HIDE stays hidden throughout.
  for (const isShown of [false, true, false]) {
    expect(notes.map((note) => note.isShown)).toEqual([isShown, false]);
    await screen.getByLabelText('Annotations').click();
  }
});

test('on a page of which one group shows, annotations show as far as they lie in it, with their connectors', async () => {
  const [inside, outside] = [await box(120, { ANNOTATION: true, GROUPID: 'g' }), await box(130, { ANNOTATION: true })];
  canvas.page.groupManager.ensureGroup('g').primary = true;
  const ends = [
    [inside, hotspot],
    [inside, outside],
    [outside, hotspot],
  ] as const;
  const connectors = ends.map(([from, to]) => {
    const [startComp, endComp] = [from, to].map(({ cid }) => ({ compid: cid, GROUP: false, side: 'right' as const }));
    const id = `${from.cid} ${to.cid}`;
    const connector = Object.assign(new QZ_ConnectorPath(), { eid: id, cid: id, startComp, endComp });
    canvas.page.addComponent(connector);
    return connector;
  });
  await play();
  await screen.getByLabelText('Annotations').click();
  // A connector goes with the annotations at its ends. The first shows, since the hotspot is no
  // annotation and does not hold it back; the other two touch outside, which is not in the group.
  expect([inside, outside, ...connectors].map(({ isShown }) => isShown)).toEqual([true, false, true, false, false]);
});

test('the page has the room of the open panel while it is played, and that comes back', async () => {
  const { editor } = canvas;
  editor.openNavBarContent('qzNavElementBtn');
  await play();
  // An empty string means that no panel is open.
  expect(editor.currentNavBarEditorShown).toBe('');
  // What is asked for meanwhile does not take its place.
  editor.openNavBarContent('qzNavPagesBtn');
  editor.showEditor();
  expect(editor.currentNavBarEditorShown).toBe('qzNavElementBtn');
});
