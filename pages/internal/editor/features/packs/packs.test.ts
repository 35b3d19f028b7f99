/*
 * Exercises packs and the code around them on a test canvas with a fake service: placing symbols,
 * reordering rows, pasting, missing picture rights, file mode and linked skills. `packsAtHand`
 * builds the canvas, list and controller that the tests share, while `shape` and `library` write
 * the XML they feed in. The hooks stand in a signed-in user before each test and clear dialogs and
 * spies after it.
 */
import '#styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Design_ID } from '../../powerups/design/QZ_Design_ID.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { ImageController } from '../images/ImageController.ts';
import { ComponentList } from '../palette/ComponentList.ts';
import { OrderedRows } from './OrderedRows.ts';
import { PackController } from './PackController.ts';

beforeEach(() => {
  vi.spyOn(QZ_UserSession, 'isSignedIn').mockReturnValue(true);
  vi.spyOn(QZ_UserSession, 'getUser').mockReturnValue({ username: 'ada', password: 'key' } as never);
});
afterEach(() => {
  // Some tests search the text of the whole body, so a dialog left open could satisfy or disturb a
  // later one.
  closeDialogs();
  vi.restoreAllMocks();
});

async function packsAtHand() {
  const hand = await canvasAtHand();
  // The controller reads its list from this global, so it has to be set before a pack operation
  // runs.
  qz_main.componentList = new ComponentList(hand.editor);
  return { ...hand, list: qz_main.componentList, packs: new PackController(hand.editor) };
}

/**
 * Every shape starts at x 300 and carries a `diffx`, so that a test can see the position change
 * and the attribute disappear.
 */
const shape = (cid: string, group: string, settings = '', type = 'QZ_Rectangle2') =>
  `<component type="${type}" eid="${cid}" cid="${cid}" x="300" y="300" w="40" h="40" diffx="0" groupid="${group}"><settings>${settings}</settings></component>`;
const library = (content: string, groups = '') => `<library version="1.0">${content}<qzGroupList>${groups}</qzGroupList></library>`;

// `groups` is the total on the page after placing. One group, or loose components, end as a single
// group. A group mixed with a loose component ends as two, of which only one still has a symbolid:
// `card`, not `inner`.
test.each([
  { master: 'one group', data: library(shape('a', 'g') + shape('b', 'g'), '<qzgroup id="g" parent=""></qzgroup>'), groups: 1 },
  { master: 'loose components', data: library(shape('a', '') + shape('b', '')), groups: 1 },
  {
    master: 'an instance and more',
    data: library(shape('a', 'g') + shape('b', ''), '<qzgroup id="g" symbolid="inner"></qzgroup>'),
    groups: 2,
  },
])('a symbol of $master is placed as one instance, in one step', async ({ data, groups }) => {
  const { list, page } = await packsAtHand();
  // Shapes drawn at x 300 are expected at x 10, the place given here.
  (await list.load({ n: 'card', l: 'Card', packid: 'project', data }))?.add(10, 20);
  const instances = page.groupManager.groups.filter(({ symbolid }) => symbolid);
  expect([instances.map(({ symbolid, groupname }) => [symbolid, groupname]), page.groupManager.groups.length]).toEqual([
    [['card', 'Card']],
    groups,
  ]);
  expect(instances[0]?.components.map(({ symbol, symbolcid, x }) => `${symbol} ${symbolcid} ${x}`).sort()).toEqual([
    'card a 10',
    'card b 10',
  ]);
  expect(page.formXML()).not.toContain('diffx');
  // A single undo must empty the page, which proves that placing was recorded as one step.
  QZ_ChangeManager.execUndo();
  expect(page.childComponents.data).toEqual([]);
});

// With B and D ticked in ABCD, the top gives BD followed by the rest, AC; the bottom gives AC
// followed by BD.
test.each([
  ['top', 'BDAC'],
  ['bottom', 'ACBD'],
] as const)('ticked rows go to the %s in their order, with one save', (end, order) => {
  const save = vi.fn();
  const rows = Object.assign(new OrderedRows<string>({ idOf: String, nameOf: String, save, redraw() {} }), { rows: [...'ABCD'] });
  // No rows are drawn here, so the ticks are supplied through the getter.
  vi.spyOn(rows, 'ticked', 'get').mockReturnValue(['B', 'D']);
  rows.moveTo(end);
  // The nesting reads as calls, arguments, rows: exactly one call with one argument, the whole new
  // order.
  expect(save.mock.calls).toEqual([[[...order]]]);
});

test('a paste from another window asks for its pictures first; other pastes ask nothing', async () => {
  const { editor, page } = await packsAtHand();
  const imageSync = vi.fn();
  Object.assign(qz_main.rtc ?? {}, { imageSync });
  const calls = fakeService({ loadCopiedComponents: () => ({ images: [{ id: 'logo' }] }) });
  // Only this copy refers to a picture; the second text in the loop is a plain rectangle.
  const copy = `<latticocopy>${shape('a', '', '<property name="imageID" type="String">logo</property>', 'QZ_ImageComp')}</latticocopy>`;
  for (const text of [copy, `<latticocopy>${shape('a', '')}</latticocopy>`]) await editor.editManager.pasteComponent(false, text);
  // The second entry of each recorded call is left out of the comparison. One call for two pastes
  // shows that the plain one asked nothing.
  expect(calls.map(([method, , ...rest]) => [method, ...rest])).toEqual([['loadCopiedComponents', copy, { id: 'project' }]]);
  expect([page.childComponents.data.length, imageSync.mock.calls]).toEqual([2, [['refreshImageListing']]]);
});

test('who may add no pictures gets a design of another project or a pack with empty places for them, and reads why', async () => {
  const { editor, page } = await packsAtHand();
  // Both the missing upload right and the refusing service are needed for the case: the paste must
  // still succeed.
  Object.assign(editor.projectObj ?? {}, { permissionType: 'Editor', sharePerm: { canUploadImage: false } });
  qz_main.imageController = new ImageController(editor);
  fakeService({ loadCopiedComponents: () => Promise.reject(new Error('refused')) });
  const els = [{ id: 'photo', type: 'image', src: 'https://service/lattico/company/c/projects/p/images/logo', x: 5, y: 5, w: 50, h: 50 }];
  const design = `<property name="designData">${encodeDocument({ pages: [{ id: 'page', w: 100, h: 100, els }] })}</property>`;
  await editor.editManager.pasteComponent(false, `<latticocopy>${shape('d', '', design, 'QZ_Design_ID')}</latticocopy>`);
  const [pasted] = page.childComponents.data as unknown as [QZ_Design_ID];
  // The element keeps its id and width although its picture is dropped, so the layout survives.
  expect(pasted.document?.pages[0]?.els).toMatchObject([{ id: 'photo', w: 50 }]);
  expect(pasted.designData).not.toContain('logo');
  expect(document.body.textContent).toContain('Permission denied by project owner: To add images');
  const data = `<library version="1.0">${shape('e', '', design, 'QZ_Design_ID')}</library>`;
  // The same design now arrives from a pack, where `lacksPictures` in the reply marks the case
  // instead of a refused call.
  fakeService({ loadPackComponent: () => ({ id: 'e', name: 'Poster', data, lacksPictures: true }) });
  const [added] = (await editor.loadPackComponent('e', 0, 0, 'pack')) as [QZ_Design_ID];
  expect(added.designData).not.toContain('logo');
});

test.each([
  ['openNewPackHandler', 'Custom pack creation is not allowed in file mode!'],
  ['mergePackHandler', 'Merge pack creation is not allowed in file mode!'],
  ['openAddComponentHandler', 'Symbols are not allowed in file mode'],
] as const)('a local file refuses %s', async (operation, refusal) => {
  const { packs } = await packsAtHand();
  qz_main.FILEMODE = true;
  const calls = fakeService({});
  // Not awaited yet: the operation waits for its notice to be dismissed, which the click below
  // does. Awaiting here would hang.
  const asked = packs[operation]();
  await expect.poll(() => document.body.textContent).toContain(refusal);
  document.querySelector<HTMLElement>('dialog .is-main')?.click();
  await asked;
  // The refusal has to come before any request to the service.
  expect(calls).toEqual([]);
});

test('staff link a pack to a skill that was used lately, and see a link that is older', async () => {
  const { packs } = await packsAtHand();
  Object.assign(qz_main, { aiManagerController: { recent: { _recentSkillsResolved: [{ id: 'a', name: 'House forms' }] } } });
  // The fake reads this variable at each call, so changing it later turns the same user into a
  // non-member of staff.
  let isStaff = true;
  fakeService({ isStoreStaff: () => isStaff });
  // `a` is among the recent skills and adds nothing; `b` is not, so it is appended with a remark.
  expect([await packs.linkableSkills('a'), await packs.linkableSkills('b')]).toEqual([
    { a: 'House forms' },
    { a: 'House forms', b: '(Not in recents)' },
  ]);
  isStaff = false;
  expect(await packs.linkableSkills('a')).toBeUndefined();
});
