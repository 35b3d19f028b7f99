import '../components/base/kinds.ts';
import { beforeEach, expect, test } from 'vitest';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Group } from './QZ_Group.ts';
import { QZ_Page } from './QZ_Page.ts';
import { type Copy, readCopy, writeCopy, writeLibrary } from './saved/copy-document.ts';
import { detachSymbol, formSymbol, updateInstances } from './symbols.ts';

const read = async (text: string) => (await readCopy(text)) as Copy;
const rectangle = (cid: string, x: number, text: string, GROUPID = '') =>
  Object.assign(new QZ_Rectangle2(), { eid: cid, cid, x, text, GROUPID });

let page: QZ_Page;
/** What each instance shows, from left to right. */
const instances = () =>
  page.groupManager.groups.map(({ components }) => components.map((each) => `${Reflect.get(each, 'text')} ${each.x}`));

/** Two instances of the symbol "button", the second 500 to the right of the first. */
beforeEach(async () => {
  page = new QZ_Page();
  Object.assign(globalThis, { qz_main: { editorController: { page } } });
  for (const component of [rectangle('label', 10, 'Label', 'first'), rectangle('icon', 60, 'Icon', 'first')]) page.addComponent(component);
  const first = page.groupManager.getGroupByID('first') as QZ_Group;
  formSymbol(first, 'button', page);
  (await read(writeCopy([first], page))).addTo(page, { dx: 500 });
});

/** The symbol after its editing: another label, a badge in place of the icon. */
async function editedMaster(): Promise<Copy> {
  const library = new QZ_Page();
  for (const component of [rectangle('label', 0, 'Send'), rectangle('badge', 30, 'New')]) library.addComponent(component);
  return read(writeLibrary(library.childComponents.data, library));
}

test('all instances follow the master where they stand, as one step', async () => {
  const before = instances();
  expect(before).toEqual([
    ['Label 10', 'Icon 60'],
    ['Label 510', 'Icon 560'],
  ]);
  const master = await editedMaster();
  for (let times = 0; times < 2; times++) QZ_ChangeManager.edit([master], () => updateInstances('button', master, page));
  expect([...instances(), page.undo.length]).toEqual([['Send 10', 'New 40'], ['Send 510', 'New 540'], 1]);
  QZ_ChangeManager.execUndo();
  expect(instances()).toEqual(before);
});

test('a detached instance stays as it is', async () => {
  const [first] = page.groupManager.groups as [QZ_Group];
  QZ_ChangeManager.edit([first], detachSymbol);
  const master = await editedMaster();
  updateInstances('button', master, page);
  expect(instances()).toEqual([
    ['Label 10', 'Icon 60'],
    ['Send 510', 'New 540'],
  ]);
  QZ_ChangeManager.execUndo();
  expect([first.symbolid, ...first.components.map(({ symbolcid }) => symbolcid)]).toEqual(['button', 'label', 'icon']);
});
