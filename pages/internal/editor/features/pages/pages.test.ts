/*
 * Browser tests that drive a `PageController` against a small project of three pages and a folder.
 * Each test calls `openPanel` first, which opens a test editor, puts spies in place of the live
 * connection and draws the panel into a fixed box. The tests then act through controller methods
 * or through real pointer and key input. They compare the page pool, written as one line by
 * `outline`, the messages that went out, the open page, and in some cases the stored XML or the
 * calls to the store.
 */
import { render } from 'lit';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { PageController } from './PageController.ts';
import '#styles/index.css';
import { Unanswered } from '#common/remote.ts';
import { closeDialogs, openDialog } from '#common/widgets/dialog.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { type PageItem, QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pressInDialog } from '../../testing/press.ts';

/**
 * A page without children is its bare label, and one with children has theirs in brackets after
 * it, so the untouched project reads `a f(b) c`.
 */
const outline = (items: readonly PageItem[]): string =>
  items.map(({ label, children = [] }) => (children.length > 0 ? `${label}(${outline(children)})` : label)).join(' ');

/** The panel of a project with the pages a, b and c, and a folder that holds b. */
async function openPanel(role: Role = 'Owner') {
  // `parentPage` is what puts b into the folder f, and `navHide` makes c the hidden page that the
  // tests on roles and on the viewer need.
  const xml =
    '<qzproject><page eid="a" pageName="a"></page><page eid="f" pageName="f" folder="true"></page><page eid="b" pageName="b" parentPage="f"></page><page eid="c" pageName="c" navHide="true"></page></qzproject>';
  const deletePage = vi.fn(async () => {});
  // The address is shared by all tests in this document, so a hash that one test left must not
  // carry over into the next.
  history.replaceState(null, '', '#');
  const opened = await openTestEditor({ a: '', b: '', c: '' }, xml, role, { deletePage });
  const { editor } = opened;
  // Only the calls of `siteMapSync` are read, by `told`; the other spies just have to be callable.
  const room = {
    siteMapSync: vi.fn(),
    changeSync: vi.fn(),
    editorSync: vi.fn(),
    settled: vi.fn(),
    expectPage: vi.fn(),
    followPage: vi.fn(),
    isKept: vi.fn(),
  };
  // Set once the editor is open, so messages sent while it opened are not among the recorded ones.
  qz_main.rtc = room as never;
  // The fixed height leaves the tree less room than its rows can need, which the test on scrolling
  // after a search relies on.
  const side = Object.assign(document.createElement('div'), {
    style: 'width: 260px; height: 400px; display: flex; flex-direction: column',
  });
  document.body.append(side);
  const pages = new PageController(editor);
  // A redraw that the editor asks for draws just the panel, into the same element, so lit updates
  // it in place.
  editor.view = { renderNow: () => render([pages.panelTools(), pages.panelContent()], side) };
  editor.view.renderNow();
  await nextFrame();
  // Looked up afresh at each call, since a redraw may replace a row. Despite the cast it gives
  // null for a row that is not drawn, and the search test waits for that.
  const row = (name: string) => side.querySelector(`[data-id="${name}"]`) as HTMLElement;
  // Gives command and page name, such as `addPage New page`. Names are read from the recorded
  // objects when this runs, not when the message was sent. Messages starting with `savePage` are
  // dropped, so the expected lists do not depend on how often a page is stored.
  const told = () =>
    room.siteMapSync.mock.calls.map(([command, { pageName }]) => `${command} ${pageName}`).filter((text) => !text.startsWith('savePage'));
  return { ...opened, pages, deletePage, row, told, tree: () => outline(QZ_PagePool.getMap()) };
}

/**
 * The inner callback runs one frame after the outer one, so a whole frame has been laid out by the
 * time this resolves.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

// A new page goes into the selected folder, or into the folder of the selected page behind it;
// with nothing selected it goes to the end. A new folder goes to the end of the top level even
// while a folder is selected.
test.each([
  { selected: 'f', kind: 'page', tree: 'a f(b New page) c' },
  { selected: 'b', kind: 'page', tree: 'a f(b New page) c' },
  { selected: 'f', kind: 'folder', tree: 'a f(b) c New folder' },
  { selected: '', kind: 'page', tree: 'a f(b) c New page' },
])('a new $kind while "$selected" is selected: $tree', async ({ selected, kind, tree: expected }) => {
  const { pages, tree, told, editor } = await openPanel();
  pages.treeview.select([selected]);
  await (kind === 'page' ? pages.openAddPageDialog() : pages.openAddFolderDialog());
  expect(tree()).toBe(expected);
  expect(told()).toEqual([`addPage New ${kind}`]);
  // A new page is opened at once, while a new folder leaves the page a open.
  expect(editor.page?.pageName).toBe(kind === 'page' ? 'New page' : 'a');
  // The flat list must have the order of the tree read from left to right: `a f(b New page) c` is
  // split into a, f, b, New page and c.
  expect(QZ_PagePool.getPages().data.map(({ pageName }) => pageName)).toEqual(expected.match(/New \w+|\w/g));
});

test('a page is renamed in its row, and moves by keys; both are saved and told', async () => {
  const { row, tree, told, editor } = await openPanel();
  await userEvent.dblClick(row('c'));
  // Markup in the name shows whether it is handled as plain text on its way through the row, the
  // tree and the stored XML.
  await userEvent.keyboard('<b>C</b>{Enter}');
  await nextFrame();
  expect(row('c').textContent?.trim()).toContain('<b>C</b>');
  // Up puts the page before the folder, giving `a <b>C</b> f(b)`; Right then puts it beneath the
  // page before it, which is a.
  await userEvent.keyboard('{Alt>}{ArrowUp}{ArrowRight}{/Alt}');
  expect(tree()).toBe('a(<b>C</b>) f(b)');
  // One message for the new name, then one for each of the two moves.
  expect(told()).toEqual(['renamePage <b>C</b>', 'updatePageParent <b>C</b>', 'updatePageParent <b>C</b>']);
  // Polled, because the project's data may be written after the keys were handled. The name must
  // be escaped there, or its brackets would break the XML.
  await expect.poll(() => editor.projectObj?.data).toContain('pageName="&lt;b&gt;C&lt;/b&gt;" parentPage="a"');
  // Each can be undone, and what is drawn stays.
  const trees = ['execUndo', 'execUndo', 'execUndo', 'execRedo'].map((step) => {
    // The undos take back the nesting, the move and the name, in that order; the redo brings the
    // name back alone.
    QZ_ChangeManager[step as 'execUndo' | 'execRedo']();
    return tree();
  });
  expect(trees).toEqual(['a <b>C</b> f(b)', 'a f(b) <b>C</b>', 'a f(b) c', 'a f(b) <b>C</b>']);
});

// The page c is hidden, so a click opens it for an owner, while a reviewer stays on a.
test.each([
  { role: 'Owner', open: 'c' },
  { role: 'Reviewer', open: 'a' },
] as const)('a click on a hidden page as $role leaves $open open', async ({ role, open }) => {
  const { row, editor } = await openPanel(role);
  await userEvent.click(row('c'));
  await expect.poll(() => editor.pageloaded).toBe(true);
  expect(editor.page?.eid).toBe(open);
});

test('deleting asks; what lies in a folder stays, and another page opens for the open one', async () => {
  const { pages, deletePage, tree, told, editor, pageOf } = await openPanel();
  // Twelve characters 500 times make a name of 6000, far more than a question can show.
  pageOf('a').pageName = 'A long name '.repeat(500);
  // Not awaited yet: the deletion goes on only when the dialog has been answered.
  const kept = pages.deletePage(pageOf('a'));
  await expect.element(page.getByText('A long name A')).toHaveTextContent(/^Delete “A long name .{1,80}”\?$/);
  await pressInDialog('Cancel');
  await kept;
  // The short name is put back because the outlines and the call to the store below expect it.
  pageOf('a').pageName = 'a';
  expect(tree()).toBe('a f(b) c');
  // The folder goes first, so b has to move to the top level before a is deleted.
  for (const eid of ['f', 'a']) {
    const deletion = pages.deletePage(pageOf(eid));
    await pressInDialog('Delete');
    await deletion;
  }
  expect(tree()).toBe('b c');
  // The store is asked to delete the page only; the folder f leads to no such call.
  expect(deletePage.mock.calls).toEqual([['a', 'a']]);
  // The move of b is told before the deletion of its folder, so nobody is left with a page whose
  // parent is gone.
  expect(told()).toEqual(['updatePageParent b', 'delPage f', 'delPage a']);
  expect(editor.page?.eid).toBe('b');
});

test('a page that comes right back from the trash lies where it was, with what lay in it', async () => {
  const { pages, tree, editor, pageOf } = await openPanel();
  // Puts b on the top level with c beneath it, so that the deleted page has both a place among
  // others and a child to get back.
  await pages.placePages(
    ['a', 'b', 'c', 'f'].map((eid) => ({ page: pageOf(eid), parentPage: eid === 'c' ? 'b' : '' })),
    [pageOf('b'), pageOf('c')],
  );
  expect(tree()).toBe('a b(c) f');
  // The trash is made to list b and to accept its return, without a real service behind it.
  Object.assign(editor.store ?? {}, { listDeletedPages: async () => [{ eid: 'b', name: 'b' }], restorePage: async () => {} });
  const deletion = pages.deletePage(pageOf('b'));
  await pressInDialog('Delete');
  await deletion;
  // While b is away, c takes its place on the top level.
  expect(tree()).toBe('a c f');
  await page.getByRole('button', { name: 'Restore' }).click();
  await expect.poll(tree).toBe('a b(c) f');
});

// An unsaved file is not saved behind the user's back; otherwise opening a page and deleting
// another save once more each, two times in all.
test.each([
  { isUnsavedProject: true, saves: 0 },
  { isUnsavedProject: false, saves: 2 },
])(
  'opening a page and deleting another saves $saves times in a file for which isUnsavedProject is $isUnsavedProject',
  async ({ isUnsavedProject, saves }) => {
    const { row, editor, pages, pageOf, tree } = await openPanel();
    Object.assign(qz_main, { fileController: { isUnsavedProject } });
    const save = vi.spyOn(editor, 'saveProject').mockResolvedValue(true);
    await userEvent.click(row('c'));
    // The page must be open before the deletion starts, or the two actions could overlap and the
    // count would say little.
    await expect.poll(() => editor.page?.eid).toBe('c');
    const deletion = pages.deletePage(pageOf('a'));
    await pressInDialog('Delete');
    await deletion;
    // Shows that the deletion went through in both cases, so a count of 0 does not come from
    // nothing having happened.
    expect(tree()).toBe('f(b) c');
    expect(save).toHaveBeenCalledTimes(saves);
  },
);

test('a page that was found by a search stays in sight when that ends', async () => {
  const { pages, row } = await openPanel();
  // With rows of 300 pixels in a panel of 400, hardly more than one fits, so c is out of sight
  // unless the tree scrolls to it.
  pages.treeview.rowHeight = 300;
  const field = page.getByLabelText('Search pages');
  await field.fill('c');
  await expect.poll(() => row('a')).toBe(null);
  row('c').click();
  // Emptying the field ends the filter and makes the panel reveal the selected page.
  await field.clear();
  await expect.poll(() => row('a')).not.toBe(null);
  expect(pages.treeview.element.scrollTop).toBeGreaterThan(300);
});

test('a copy of a page has all that is on it, under new ids', async () => {
  const { pages, editor, tree } = await openPanel();
  await editor.createComponent('QZ_Rectangle2', 30, 40);
  await pages.duplicatePage(editor.page as NonNullable<typeof editor.page>);
  expect(tree()).toBe('a a copy f(b) c');
  // The copy lies right behind its original, so the first two pages of the flat list are the pair,
  // and the first component of each is compared.
  const [original, copy] = QZ_PagePool.getPages().data.map(({ childComponents }) => childComponents.data[0]);
  // The position is the same and the copy is now the open page; only after this does a differing
  // `cid` mean that a copied component exists.
  expect([copy?.x, copy?.y, editor.page?.pageName]).toEqual([30, 40, 'a copy']);
  expect(copy?.cid).not.toBe(original?.cid);
});

test('Enter on the chosen page of the dialog makes it the master', async () => {
  const { pages, editor } = await openPanel();
  // Not awaited, since the choice is made in the dialog by the steps below.
  void pages.openMasterChoice();
  await nextFrame();
  // The open page is not offered as its own master.
  expect(document.querySelector('.pages-masters [data-id="a"]')).toBeNull();
  await userEvent.click(document.querySelector('.pages-masters [data-id="c"]') as Element);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => editor.page?.masterPage).toBe('c');
});

test('the menu of a page that is not open stays when the pointer leaves its row, and a copy is named at once', async () => {
  const { row, tree } = await openPanel();
  await userEvent.hover(row('b'));
  await userEvent.click(row('b').querySelector('[aria-label="More"]') as Element);
  // Held on to before the pointer moves, so the click below reaches this very menu and not one
  // opened anew.
  const menu = document.querySelector('.qz-menu') as HTMLElement;
  await userEvent.hover(row('a'));
  await userEvent.click(menu.querySelectorAll('[role="menuitem"]')[1] as Element);
  // The keys may be sent only when the name field of the copy has the focus.
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  await userEvent.keyboard('Experience{Enter}');
  await expect.poll(tree).toBe('a f(b Experience) c');
});

test.each([
  { name: 'a', entry: 'Hide in viewer', isHidden: true },
  { name: 'c', entry: 'Show in viewer', isHidden: false },
])('$entry in the menu of $name is saved and told', async ({ name, entry, isHidden }) => {
  const { row, told, pageOf, editor } = await openPanel();
  await userEvent.hover(row(name));
  await userEvent.click(row(name).querySelector('[aria-label="More"]') as Element);
  await page.getByRole('menuitem', { name: entry }).click();
  // Both are read right after the click, so the flag and the message may not wait for the project
  // to be stored.
  expect([pageOf(name).navHide, told()]).toEqual([isHidden, [`navHide ${name}`]]);
  // `[^>]*` cannot leave the tag, so the `navHide` of another page does not count for this one.
  const hidden = new RegExp(`eid="${name}"[^>]* navHide="true"`);
  await expect.poll(() => hidden.test(editor.projectObj?.data ?? '')).toBe(isHidden);
});

test.each([
  { change: 'show', hash: '#/page/a' },
  { change: 'hide', hash: '#/page/a/sidebar/off' },
])('the address after $change is $hash', async ({ change, hash }) => {
  const { editor } = await openPanel();
  if (change === 'show') editor.showNavBar();
  else editor.hideNavBar();
  expect(location.hash).toBe(hash);
});

// Each refusal gives its reason as text on the page and opens no dialog.
test.each([
  { role: 'Reviewer', selected: ['a'], text: 'Permission denied to rename existing page' },
  { role: 'Owner', selected: ['a', 'b'], text: 'Please select only one page/folder to edit' },
  { role: 'Owner', selected: [], text: 'No page selected' },
] as const)('renaming $selected as $role: $text', async ({ role, selected, text }) => {
  const { pages } = await openPanel(role);
  pages.treeview.select([...selected]);
  await pages.pageEditHandler();
  expect(document.body.textContent).toContain(text);
  expect(document.querySelector('dialog[open]')).toBeNull();
});

// Neither a folder nor the open page itself is accepted as master. Only b is, and it then lies on
// the canvas along with a.
test.each([
  { chosen: 'f', shown: ['a'] },
  { chosen: 'a', shown: ['a'] },
  { chosen: 'b', shown: ['a', 'b'] },
])('with $chosen as master the canvas shows $shown', async ({ chosen, shown }) => {
  const { pages, editor, pageOf, told } = await openPanel();
  await pages.selectMasterHandler(pageOf(chosen));
  expect(editor.loadedPages.map(({ eid }) => eid)).toEqual(shown);
  // One message for the accepted master and none for a refused one: the length of `shown` less the
  // page a.
  expect(told()).toHaveLength(shown.length - 1);
});

test('a page that the trash lists without its long text comes back with its master, also if it is only answered later', async () => {
  const { editor, pages } = await openPanel();
  const listed = { eid: 'long', name: 'Long', data: '', isWithoutText: true, deletedBy: '', deleteDate: null };
  // The first call fails as unanswered and later ones give the full text, so the page returns only
  // if loading is tried again.
  const loadPage = vi.fn(async () => ({ ...listed, data: '<page masterpage="a"></page>' })).mockRejectedValueOnce(new Unanswered());
  Object.assign(editor.store ?? {}, { listDeletedPages: async () => [listed], restorePage: async () => {}, loadPage });
  const recovered = vi.spyOn(editor, 'addRecovered');
  await pages.restorePage(listed);
  // The master can only come from the text loaded later, as the listed entry has empty data.
  expect(recovered).toHaveBeenCalledWith([{ eid: 'long', name: 'Long' }], expect.objectContaining({ masterPage: 'a' }));
});

test('a page that comes back late closes the dialog of the trash, and none that was opened meanwhile', async () => {
  const { pages, store, tree } = await openPanel();
  Object.assign(qz_main, { closeDialog: closeDialogs });
  const listed = { eid: 'd', name: 'd', data: '<component type="Page"></component>', deletedBy: '', deleteDate: null };
  Object.assign(store, { listDeletedPages: async () => [listed], restorePage: async () => {}, loadPage: async () => listed });
  const restoring = pages.restorePage(listed);
  // Opened while the restoring is under way, so it is not the dialog that the restoring may close.
  void openDialog({ title: 'Note' });
  await restoring;
  await expect.element(page.getByRole('dialog', { name: 'Note' })).toBeVisible();
  closeDialogs();
  // The same page now comes back from within the open trash, and this time the dialog has to go.
  void pages.openTrash();
  await page.getByRole('list', { name: 'Deleted pages' }).getByRole('button').dblClick();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(tree()).toMatch(/ d$/);
});

test('a reviewer cannot empty the trash, and a damaged page stays in it', async () => {
  const damaged = { eid: 'x', name: 'x', data: 'rubbish', deletedBy: '', deleteDate: null };
  // One set of spies serves both roles, so the check at the end covers the reviewer's attempt and
  // the owner's together.
  const trash = { listDeletedPages: async () => [damaged], emptyPageTrash: vi.fn(), restorePage: vi.fn() };
  for (const role of ['Reviewer', 'Owner'] as const) {
    const { pages, store } = await openPanel(role);
    Object.assign(store, trash);
    // The owner's call waits for its message to be confirmed, so the press on OK has to run beside
    // it.
    await (role === 'Reviewer' ? pages.emptyTrash() : Promise.all([pages.restorePage(damaged), pressInDialog('OK')]));
  }
  expect([trash.emptyPageTrash.mock.calls, trash.restorePage.mock.calls]).toEqual([[], []]);
});
