/*
 * Runs symbol instances through opening, editing, saving, resetting and pasting, with a
 * `loadSymbols` that stands in for the service. Page a holds one instance whose member says 'old'
 * while the master says 'new', so the member's text tells whether the master was applied. What is
 * left in `updatedSymbols` tells which updates are still due after a save.
 */
import { expect, test, vi } from 'vitest';
import type { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { lockReceivers } from '../../room/locks.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const rectangle = (attributes: string, text: string) =>
  `<component type="QZ_Rectangle2" ${attributes}><settings><property name="text" type="String">${text}</property></settings></component>`;
const instance = rectangle('eid="i" cid="i" groupid="g" symbol="s1" symbolcid="m"', 'old');
const page = `<component type="Page"><settings></settings><children>${instance}</children><qzgroup id="g" symbol="true" symbolid="s1"></qzgroup></component>`;
const master = `<library version="1.0">${rectangle('eid="m" cid="m"', 'new')}</library>`;
/**
 * Both ids are due on page a, but its content mentions s1 alone: s2 counts as applied without
 * being fetched.
 */
const projectXML = '<qzproject><page eid="a" pageName="a" updatedSymbols="s1,s2"></page><page eid="b" pageName="b"></page></qzproject>';

async function openProject() {
  const loadSymbols = vi.fn(async () => [{ id: 's1', data: master }]);
  const opened = await openTestEditor({ a: page, b: '' }, projectXML, 'Owner', { loadSymbols });
  const member = () => opened.pageOf('a').getComponentByID('i') as QZ_Rectangle2;
  return { ...opened, loadSymbols, member };
}

test('a fetched page shows what changed in its symbols; only masters that it uses are fetched', async () => {
  const { editor, loadSymbols } = await openProject();
  expect(document.querySelector('.qzWFCompCls')?.textContent).toBe('new');
  // One call with one argument, the list holding s1. The undo list stays empty because masters are
  // applied within `updateSymbols`.
  expect([loadSymbols.mock.calls, editor.page?.undo.length]).toEqual([[[['s1']]], 0]);
});

test('what the user changes inside an instance stays, whether the page is shown, drawn or fetched again', async () => {
  const { editor, pageOf, member } = await openProject();
  QZ_ChangeManager.edit([member()], (component) => {
    component.text = 'mine';
  });
  await editor.viewPage(pageOf('b'));
  await editor.viewPage(pageOf('a'));
  await editor.viewPage(pageOf('a'), true);
  expect(member().text).toBe('mine');
  // Opening applied s1 and found s2 unused, so this save leaves nothing due. The fetch below then
  // has no reason to lay the master over 'mine'.
  await editor.savePage(pageOf('a'));
  await editor.viewPage(pageOf('a'), true, true);
  expect([member().text, pageOf('a').updatedSymbols]).toEqual(['mine', '']);
});

test('an update whose master could not be fetched is still due after a save', async () => {
  const { editor, pageOf } = await openTestEditor({ a: page, b: '' }, projectXML, 'Owner', { loadSymbols: () => Promise.reject() });
  await editor.savePage(pageOf('a'));
  // s2 is settled because the page does not use it; s1 has no master after the rejection and
  // stays.
  expect(pageOf('a').updatedSymbols).toBe('s1');
});

test('an update that a co-editor has saved without is still due on a page that is not loaded', async () => {
  const { pageOf } = await openProject();
  pageOf('b').updatedSymbols = 's1,s2';
  // `inTurn` runs its work at once, so the expectation can follow without waiting.
  const room = { inTurn: (work: () => void) => work(), isNumbered: true, pages: new Map() };
  lockReceivers.savePage(room as never, { cmd: 'savePage', sessionID: '', eid: 'b', dueSymbols: 's2' });
  expect(pageOf('b').updatedSymbols).toBe('s2');
});

test('an instance is reset to its symbol as one step', async () => {
  const { editor, member } = await openProject();
  // Set outside `QZ_ChangeManager.edit`, this adds no undo step: one undo takes back the reset and
  // leaves the list empty.
  member().text = 'mine';
  expect(await editor.resetInstance(editor.page?.groupManager.getGroupByID('g') as QZ_Group)).toBe(true);
  expect(member().text).toBe('new');
  QZ_ChangeManager.execUndo();
  expect([member().text, editor.page?.undo.length]).toEqual(['mine', 0]);
});

// An empty answer proves that the symbol is lacking, so group and member lose their ids. A
// rejected request proves nothing, and the ids stay.
test.each([
  { found: async () => [{ id: 's1', data: master }], pasted: 's1', when: 'has its symbol' },
  { found: async () => [], pasted: '', when: 'lacks it' },
  { found: () => Promise.reject(), pasted: 's1', when: 'cannot tell' },
])('an instance that is pasted into a project that $when', async ({ found, pasted }) => {
  const { editor } = await openTestEditor({ b: '' }, undefined, 'Owner', { loadSymbols: found });
  const copied = `<latticocopy>${instance}<qzgroup id="g" symbol="true" symbolid="s1"></qzgroup></latticocopy>`;
  await editor.editManager.pasteComponent(false, copied);
  const [group] = editor.selectedItems as [QZ_Group];
  expect([group.symbolid, ...group.components.map(({ symbol }) => symbol)]).toEqual([pasted, pasted]);
});
