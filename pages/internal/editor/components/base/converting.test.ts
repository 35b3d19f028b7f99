import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { openMenu } from '#common/widgets/menu.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { convertItem, getContextCompName, getConvertIcon } from './converting.ts';
import type { Generated, GeneratingToolbar } from './GeneratingToolbar.ts';

// Each shortening replaces only the first occurrence, in list order: `QZ_Markdown2_ID` loses
// `QZ_`, `_ID` and `2` before `Markdown` becomes `Document`, and `A2B2` keeps its second 2.
test.each([
  ['QZ_Button2', 'Button'],
  ['QZ_AdvancedDataGrid', 'Table'],
  ['QZ_BoardTable_ID', 'Table'],
  ['QZ_Markdown2_ID', 'Document'],
  ['QZ_TreeDiagram_ID', 'Tree Diagram'],
  ['A2B2', 'AB2'],
])('%s is called %s', (name, called) => expect(getContextCompName(name)).toBe(called));

test('a name that holds two words has the icon of the first rule', () => {
  expect(getConvertIcon('Database and Sequence')).toBe(getConvertIcon('Sequence'));
});

const list = (id: string) =>
  `<component type="QZ_CheckList_ID" eid="${id}" cid="${id}" x="40" y="40" w="300" h="200"><settings><property name="checklistObjJson" type="String">{"items":[{"item":"Pack","checked":false}]}</property></settings></component>`;
const savedPage = `<component type="Page" w="800" h="600"><settings/><children>${list('a')}${list('b')}</children></component>`;

test('what the service writes can be searched, and is asked for of the component that was chosen', async () => {
  const { editor } = await openTestEditor({ one: savedPage });
  // Three of these become rows. The checklist drops out as the selected class itself, and a name
  // outside `kindNames` counts only where a drawn form is tied to it.
  const writes = ['QZ_CheckList_ID', 'QZ_Kanban_ID', 'QZ_TreeDiagram_ID', 'QZ_Unknown_ID', 'genflow', 'gentext'];
  const aiToolSync = vi.fn(async (_data: object, _aitype: string) => undefined);
  Object.assign(qz_main, { rtc: { aiCredits: { totalCredits: 0, availableCredits: 1, writes }, aiToolSync } });
  const open = (id: string) => {
    editor.selectItems([editor.getComponentById(id) as never]);
    const item = convertItem(editor, editor.selectedItems);
    openMenu(document.body.appendChild(document.createElement('button')), item?.items ?? [], { search: item?.search });
  };
  const rows = () =>
    screen
      .getByRole('menuitem')
      .all()
      .map((row) => row.element().textContent.trim());
  open('a');
  expect(rows()).toEqual(['Flowchart / Diagram', 'Kanban', 'Tree Diagram']);
  // The search ignores case and the space between the words.
  await userEvent.keyboard('TREEd');
  expect(rows()).toEqual(['Tree Diagram']);
  await userEvent.keyboard('x');
  expect(rows()).toEqual([]);
  await userEvent.keyboard('{Escape}');
  // Another component than before, so a selection left over from `a` would show as a wrong
  // `fromconvert`.
  open('b');
  await userEvent.keyboard('tree{Enter}');
  (editor.lastQuickSetting as GeneratingToolbar<Generated>).genTextExec();
  await expect
    .poll(() => aiToolSync.mock.calls[0])
    .toMatchObject([{ fromconvert: 'b', tocomptype: 'QZ_TreeDiagram_ID' }, 'genmindcove', expect.anything()]);
});

test('where nothing but the sample is, the AI offers something new alone', async () => {
  const { editor } = await openTestEditor({ one: savedPage.replaceAll(/<property.*?<\/property>/g, '') });
  Object.assign(qz_main, { rtc: { aiCredits: { totalCredits: 0, availableCredits: 1, writes: ['QZ_Kanban_ID'] } } });
  const [list, other] = ['a', 'b'].map((id) => editor.getComponentById(id) as never);
  expect(convertItem(editor, [list as never])).toBeUndefined();
  // Only a single blank component is turned away; two of one kind get the one target in `writes`.
  expect(convertItem(editor, [list as never, other as never])?.items).toHaveLength(1);
});
