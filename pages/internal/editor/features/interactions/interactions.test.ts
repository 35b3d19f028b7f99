/*
 * Drives the link section, its dialogs and the marks on the page in a real browser, then checks
 * the stored values, the messages sent to co-editors and the undo steps. Before each test a new
 * canvas gets a hotspot, which is selected, and a rectangle with the text "Note", which serves as
 * target or group member. Answers of dialogs are saved asynchronously, so several checks poll or
 * wait for a visible element before they read the model.
 */
import '#styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { actionsOf, allActions, hasInteractions } from '../../model/interactions.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { applyChange } from '../../model/sharing/apply-change.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { interactions } from './feature.ts';

let canvas: Awaited<ReturnType<typeof canvasAtHand>>;
let hotspot: QZ_Component;
let note: QZ_Component;
/**
 * The whole name has to match; by default a part of it would be enough.
 */
const button = (name: string) => screen.getByRole('button', { name, exact: true });
const choose = (name: string) => screen.getByRole('menuitem', { name }).click();

/**
 * Waits for the controller as well, since its module is imported on demand.
 */
async function select(owner: Owner) {
  canvas.editor.selectItems([owner]);
  await canvas.editor.use('interactController');
}

/**
 * The events have buttons of the same name, so the search is limited to the group of one event.
 */
async function addAction(name: string, event = 'On Mouse Click') {
  await screen.getByRole('group', { name: event }).getByRole('button', { name: 'Add Action' }).click();
  await choose(name);
}

async function dismiss(message: string) {
  await expect.element(screen.getByText(message)).toBeVisible();
  await button('OK').click();
}

beforeEach(async () => {
  await screen.viewport(1280, 800);
  canvas = await canvasAtHand(interactions);
  canvas.editor.rememberToggleSettings.clear();
  hotspot = await canvas.add('QZ_Hotspot_html', { x: 20, y: 20 });
  note = await canvas.add('QZ_Rectangle2', { text: 'Note', x: 20, y: 200 } as never);
  await select(hotspot);
});

test('one press and the page link a component; a mark on the page shows it, and another page takes the place of the first', async () => {
  for (const pageName of ['Sign up', 'Welcome']) Object.assign(QZ_PagePool.addNewPage(), { pageName });
  // Goes from the stored page ids back to names, so the test sees which page is linked and how
  // many links there are.
  const target = () => allActions(hotspot).map(({ pageid = '' }) => QZ_PagePool.getPage(pageid)?.pageName);
  const marks = () => document.querySelectorAll('.interact-marks > i').length;
  const choosePage = (name: string) => screen.getByRole('menuitemcheckbox', { name }).click();
  await button('Link to page…').click();
  await choosePage('Sign up');
  // The link exists but has no mark yet, because the links of selected components are left out of
  // the marks.
  expect([target(), marks()]).toEqual([['Sign up'], 0]);
  canvas.editor.clearSelection();
  await expect.poll(marks).toBe(1);
  await select(hotspot);
  await button('Leads to Sign up').click();
  await choosePage('Welcome');
  expect(target()).toEqual(['Welcome']);
  await button('Leads to Welcome').click();
  await choose('Remove link');
  canvas.editor.clearSelection();
  await expect.poll(() => [target(), marks()]).toEqual([[], 0]);
});

test('a page is linked as a page, whichever tab was open first; a folder or nothing is refused', async () => {
  const next = Object.assign(QZ_PagePool.addNewPage(), { pageName: 'Next' });
  QZ_PagePool.addNewFolder('Drafts');
  await addAction('Open URL');
  await screen.getByRole('tab', { name: 'Page' }).click();
  await button('Save').click();
  await dismiss('No page selected');
  // The expectation starts before the double click, so that a message which shows only for a short
  // time isn't missed.
  const told = expect.element(screen.getByText('Cannot select folder')).toBeVisible();
  await Promise.all([told, screen.getByRole('treeitem', { name: 'Drafts' }).dblClick()]);
  await screen.getByRole('treeitem', { name: 'Next' }).dblClick();
  await expect.element(button('Goto: Next')).toBeVisible();
  const id = allActions(hotspot)[0]?.id;
  // The action is stored under its event and its id again in allactions. Nothing of the web
  // address tab, which was open first, remains in it.
  expect(JSON.parse(hotspot.interactJson)).toEqual({ qz_event_mouseclick: [{ id, type: 'pagelink', pageid: next.eid }], allactions: [id] });
  // Deleting the page leaves the action in place; the panel is redrawn so that its label is looked
  // up again.
  QZ_PagePool.deletePage(next);
  canvas.editor.updateFullSettings();
  await expect.element(button('Goto: Not Found')).toBeVisible();
});

test('an address is stored trimmed, and only one of the web; the actions of a group are sent and undone', async () => {
  note.GROUPID = 'g';
  const group = canvas.page.groupManager.ensureGroup('g');
  await select(group);
  await addAction('Open URL', 'On Mouse Hover');
  const refusals = { '  ': 'Web URL cannot be empty', 'file:///etc/passwd': 'Only http and https addresses can be linked' };
  // The last entry has no message, so the loop doesn't wait for a refusal there and the address is
  // accepted.
  for (const [text, message] of [...Object.entries(refusals), [' example.com:8080/a ']]) {
    await screen.getByLabelText('Web URL').fill(text as string);
    await userEvent.keyboard('{Enter}');
    if (message) await dismiss(message);
  }
  await expect.poll(() => actionsOf({ owner: group }, 'qz_event_mousehover')).toMatchObject([{ weburl: 'example.com:8080/a' }]);
  // Exactly one message is expected: the refused addresses sent nothing.
  expect(canvas.sent).toEqual([{ type: 'updateGroup', groupId: 'g', interactJson: group.interactJson }]);
  QZ_ChangeManager.execUndo();
  expect(hasInteractions(group)).toBe(false);
});

test("the panel of a group follows a co-editor's actions", async () => {
  note.GROUPID = 'g';
  await select(canvas.page.groupManager.ensureGroup('g'));
  for (const weburl of ['one.example', 'two.example']) {
    await nextFrame();
    // The id is the same in both rounds and just the address differs, so the panel has to follow
    // the value and not the id.
    const interactJson = JSON.stringify({ qz_event_mouseclick: [{ id: 'a', type: 'weblink', weburl }], allactions: ['a'] });
    await applyChange(canvas.page, { type: 'updateGroup', groupId: 'g', interactJson });
    await expect.element(screen.getByText(`Goto: ${weburl}`)).toBeInTheDocument();
  }
});

test('effects are added once and edited; an action whose target is gone leaves allactions with the next save', async () => {
  await addAction('Show Component');
  await button('Save').click();
  await dismiss('No comp selected');
  await screen.getByRole('treeitem', { name: 'Note' }).dblClick();
  // The second round meets the effect added by the first and has to end in the alert below.
  for (let count = 0; count < 2; count++) {
    await button('Add effect').click();
    await choose('Slide Out');
  }
  await dismiss('Effect already added');
  await button('Slide Out').click();
  // For an effect that slides out, the field "Final position" edits initialPos.
  for (const [name, value] of Object.entries({ Delay: '300', 'Final position': '-40' })) {
    await screen.getByRole('spinbutton', { name }).fill(value);
    await userEvent.keyboard('{Enter}');
  }
  // The delay is stored as text and initialPos as a number; the duration keeps its first value of
  // 200.
  expect(allActions(hotspot)).toMatchObject([
    { targetcid: note.cid, effects: [{ type: 'slideout', delay: '300', duration: 200, initialPos: -40 }] },
  ]);

  // Removing the target changes nothing in the hotspot yet; the next action that is added triggers
  // the save that sorts it out.
  canvas.editor.removeComponent(note);
  await addAction('Goto Page');
  await screen.getByRole('treeitem').dblClick();
  await vi.waitUntil(() => allActions(hotspot).length === 2, 30_000);
  // Both actions are still in the list of the event, but allactions names just the second one,
  // whose page exists.
  expect(JSON.parse(hotspot.interactJson).allactions).toEqual([allActions(hotspot)[1]?.id]);
  await expect.element(screen.getByText(/^Show: /)).not.toBeInTheDocument();
});

test('who lets something appear that is already in view is offered to hide it until then', async () => {
  note.GROUPID = 'g';
  const group = canvas.page.groupManager.ensureGroup('g');
  // The group comes first and then its member alone. Hiding either one puts the note out of view,
  // so the same check serves both rounds.
  for (const [target, name] of [
    [group, 'Group'],
    [note, 'Note'],
  ] as const) {
    await select(hotspot);
    await addAction('Show Component');
    await screen.getByRole('treeitem', { name }).last().dblClick();
    await button('Hide until then').first().click();
    await expect.element(button('Hide until then')).not.toBeInTheDocument();
    expect([target.HIDE, note.isShown]).toEqual([true, false]);
    // The first undo brings the target back into view, the second takes away the action, so that
    // the next round starts with a hotspot without actions.
    QZ_ChangeManager.execUndo();
    expect(note.isShown).toBe(true);
    QZ_ChangeManager.execUndo();
  }
});

test('each item of a list has its own link, also to a component that is picked on the page', async () => {
  // The second item, with index 1, has no link at first. The test deletes link 0 and adds link 1,
  // and link 2 has to come through untouched.
  const linkArray = { 0: 'onclick:--:web:--:a.example', 2: 'onclick:--:page:--:page' };
  const list = await canvas.add('QZ_BulletList_html', { x: 200, linkArray, pageSetLink: true } as never);
  await select(list);
  await button('Delete link of First item').click();
  await button('Link of Second item').click();
  await screen.getByRole('tab', { name: 'Component' }).click();
  await button('Pick on page').click();
  await expect.element(screen.getByText('Pick component to navigate')).toBeVisible();
  await userEvent.click(note.element);
  await expect.element(screen.getByText('Internal:Note')).toBeVisible();
  // The name of the component follows its id, so the panel can show "Internal:Note".
  expect(Reflect.get(list, 'linkArray')).toEqual({ 1: `onclick:--:internal:--:${note.lid}|--::--|Note`, 2: linkArray[2] });
  // Picking ended the selection mode and left the list selected, although the click landed on the
  // note.
  expect([canvas.editor.SELECTMODE, canvas.editor.selectedItems, canvas.editor.getComponentByLid(note.lid)]).toEqual([false, [list], note]);
});

// An address without a scheme gets https, one with http keeps it, and the name after the id of a
// component is dropped.
test.each([
  ['page:--:next', { type: 'pagelink', pageid: 'next' }],
  ['web:--:example.com', { type: 'weblink', weburl: 'https://example.com' }],
  ['web:--:http://example.com', { type: 'weblink', weburl: 'http://example.com' }],
  ['internal:--:lid|--::--|Name', { type: 'complink', compid: 'lid' }],
])('the old link %s of a component and of a group becomes one action, however often the page is saved', async (link, action) => {
  // The same link stands once in the settings of the component and once in the list for its group,
  // so both ways of reading it are covered.
  let text = `<component type="QZ_Text" cid="a" groupid="g"><settings><property name="link" type="String">onclick:--:${link}</property></settings></component>
    <linkedGroups><linkgid group="g">onclick:--:${link}</linkgid></linkedGroups>`;
  // The second round loads what the first one saved. If the old link were written out beside the
  // new action, it would be converted again and give two actions.
  for (let count = 0; count < 2; count++) {
    const page = new QZ_Page();
    await loadPage(page, text);
    expect([...page.childComponents, ...page.groupManager.groups].map(allActions)).toMatchObject([[action], [action]]);
    text = page.formXML();
    expect(text).not.toContain('onclick');
  }
});
