/*
 * Opens a project that stores a grid section and records what a feature listening for it is told,
 * first on opening, then after a co-editor's message or a reload.
 */
import { expect, test, vi } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const stored = '<grid size="5"></grid>';

async function openWithGrid() {
  const grid = vi.fn();
  const xml = `<qzproject><page eid="a" pageName="a"></page>${stored}</qzproject>`;
  const { editor } = await openTestEditor({ a: '' }, xml, 'Owner', {}, { features: [{ sections: { grid } }] });
  return { editor, heard: () => grid.mock.calls.flat() };
}

test.each([
  ['another one', 'grid', '<grid size="8"/>', [stored, '<grid size="8"></grid>']],
  ['none', 'grid', '', [stored, '']],
  ['the same', 'grid', stored, [stored]],
  ['another element', 'grid', '<fonts></fonts>', [stored]],
  ['one with a page behind it', 'grid', '<grid></grid><page eid="smuggled"></page>', [stored, '<grid></grid>']],
  ['a page', 'page', '<page eid="smuggled"></page>', [stored]],
])('a co-editor sends %s in the place of a section', async (_case, name, xml, expected) => {
  const { editor, heard } = await openWithGrid();
  editor.takeSection(name, xml);
  expect(heard()).toEqual(expected);
  // The last text heard must also be the one saved: for an empty text the page is followed
  // directly by the closing tag, and `$` leaves no room for a smuggled page behind the grid.
  expect(editor.getProjectXML()).toMatch(new RegExp(`pageName="a"></page>${expected.at(-1)}</qzproject>$`));
});

test('a feature hears that its section is gone when the project is read anew', async () => {
  const { editor, heard } = await openWithGrid();
  editor.loadProjectXML('<qzproject></qzproject>');
  expect(heard()).toEqual([stored, '']);
});
