/*
 * Runs the page grid and the snap settings through an opened test editor: stored XML goes in, then
 * the controller's fields, the `#qzGrid` element and the XML written back are checked.
 * `readPageGrid` is also called directly with raw values, since its fallbacks need no editor.
 */
import { expect, test } from 'vitest';
import { readProjectXML } from '../../model/saved/project-xml.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { grid } from './feature.ts';
import type { GridController } from './GridController.ts';
import { readPageGrid } from './grids.ts';

/**
 * `sections` lands beside the page, inside the project element, so a test can supply stored
 * settings as the raw XML they are read from.
 */
async function open(sections: string, role: 'Owner' | 'Reviewer' = 'Owner') {
  const { editor } = await openTestEditor(
    { a: '' },
    `<qzproject><page eid="a" pageName="a"></page>${sections}</qzproject>`,
    role,
    {},
    { features: [grid] },
  );
  return { editor, grids: (await editor.use('gridController')) as GridController };
}

// Attribute names count in either casing. The first row has both kinds of snapping on, and the
// grid wins. The second leaves out the components setting, which then counts as on, and its step
// `abc` falls back to 5.
test.each([
  { stored: "snapToGrid='true' snapToComponents='true' snapPos='12px'", type: 'snapgrid', step: 12 },
  { stored: "snaptogrid='false' snappos='abc'", type: 'snapcomponents', step: 5 },
  { stored: "snapToComponents='false'", type: 'snapoff', step: 5 },
])('$stored reads as $type with a step of $step', async ({ stored, type, step }) => {
  const { grids } = await open(`<pageCommon ${stored}></pageCommon>`);
  await expect.poll(() => [grids.snapType, grids.snapPos]).toEqual([type, step]);
});

// The apostrophe would close a single-quoted attribute and let a second page in. Reading the
// written XML back and writing it again would bring that page to light.
test('no value ends its attribute, and a stored colour loads nothing', async () => {
  const { editor, grids } = await open("<pageCommon backgroundColor='url(https://example.com/x)'></pageCommon>");
  expect(editor.canvas.pages.style.background).not.toContain('url');
  grids.setBackground("'><page eid='x'>");
  readProjectXML(editor.getProjectXML(), editor);
  expect(editor.getProjectXML()).not.toContain('eid="x"');
});

// An empty size and the text `x` both keep the default, while a gutter of 0 is a real value
// because its least length is 0.
test.each([
  { given: { type: 'mesh', size: '', lineColor: 'url(x)' }, grid: { size: 20, lineColor: '#dddddd', position: 'behind' } },
  { given: { type: '960', columnSize: 'x' }, grid: { columnSize: 60, gutterSize: 20 } },
  { given: { type: '960', guttersize: '0', position: 'over' }, grid: { gutterSize: 0, position: 'over' } },
])('$given is $grid', ({ given, grid }) => {
  expect(readPageGrid(given)).toMatchObject(grid);
});

// The saved section is cut out of the owner's XML and opened by a reviewer. With `false` the
// values still arrive, `columnSize` 80 among them, but nothing is drawn.
test.each([true, false])('a grid is saved with the project, and viewers see it: %s', async (showInViewer) => {
  const { editor, grids } = await open('');
  grids.save960(true, { columnSize: 80, showInViewer });
  expect(document.querySelector('#qzGrid')).not.toBeNull();
  const viewer = await open(/<grid .*<\/grid>/.exec(editor.getProjectXML())?.[0] ?? '', 'Reviewer');
  await expect.poll(() => viewer.editor.grid).toMatchObject({ columnSize: 80 });
  expect(document.querySelector('#qzGrid') !== null).toBe(showInViewer);
});
