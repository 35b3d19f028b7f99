/*
 * Drives the library panel of frames on a board as a user does, with mouse and keys, and reads the
 * result from the editor's components, often in a second window to prove that the change has
 * travelled. The helpers build frames as XML, select one and open its panel; a frame has to be on
 * the page before its library can be opened. The tests cover diagram shapes, wireframe widgets,
 * templates from submission to use, and the sidebar that gives way to the panel.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { boxOf } from './harness/box-of.ts';
import { glimpse } from './harness/glimpse.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { openWorkspace } from './harness/open-workspace.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * Gives the XML of one frame, 400 wide and 428 high, with its top at 20. The same identifier
 * serves as eid and cid. Property values go into the markup as they are, so they must not contain
 * characters that XML reserves.
 */
const frame = (type: string, eid: string, x: number, properties: Record<string, string> = {}) => {
  const settings = Object.entries(properties).map(([name, value]) => `<property name="${name}" type="String">${value}</property>`);
  return `<component type="${type}" eid="${eid}" cid="${eid}" x="${x}" y="20" w="400" h="428"><settings>${settings.join('')}</settings></component>`;
};
/**
 * A design of one page with a single text, so the text of the drawing alone tells which design a
 * frame holds.
 */
const square = (text: string) =>
  encodeDocument({
    version: 1,
    page: 0,
    pages: [{ id: 'p', w: 1080, h: 1080, bg: '#ffffff', els: [{ id: 'a', type: 'text', text, x: 90, y: 400, w: 900, size: 90 }] }],
  });

/** Brings a component into view and selects it. */
const select = (window: Page, eid: string) =>
  window.evaluate((id) => {
    const editor = qz_main.editorController;
    const component = editor?.page?.getComponentByID(id);
    // Without this a wrong identifier would show up much later, as a button that never appears.
    if (!editor || !component) throw new Error(`There is no ${id}`);
    editor.showBox(component);
    editor.selectItems([component]);
  }, eid);
const panel = (window: Page) => window.getByRole('complementary', { name: 'Library' });
/**
 * The button belongs to the selected frame, so selecting comes first. Waiting for the search box
 * makes sure that the panel can be typed in when this returns.
 */
const openLibrary = async (window: Page, eid: string) => {
  await select(window, eid);
  await window.getByRole('button', { name: 'Library', exact: true }).first().click();
  await panel(window).getByRole('searchbox').waitFor();
};
/**
 * The identifiers of the shapes in page order; frames have another NAME and drop out through the
 * empty list. Without a page the result is undefined, which a polling caller simply tries again.
 */
const shapes = (window: Page) =>
  window.evaluate(() =>
    qz_main.editorController?.page?.childComponents.data.flatMap((each) => (each.NAME === 'QZ_ImageComp' ? each.cid : [])),
  );

test('shapes go into a diagram, and a co-editor sees each; the panel follows to another frame, and a Reviewer has none', async () => {
  const { app, ada, grace, second, project, projects, user } = await openTogether('Editor', [
    frame('QZ_DiagramFrame', 'diagram', 40),
    frame('QZ_DiagramFrame', 'other', 640, { text: 'Second', lastShapePack: 'uml-general' }),
  ]);
  await openLibrary(ada, 'diagram');
  const tiles = panel(ada).locator('.qz-tile');
  await tiles.first().waitFor();
  // Enter alone adds nothing to a diagram.
  await panel(ada).getByRole('searchbox').fill('decision');
  // The first Enter is pressed with no tile chosen and must do nothing, the arrow moves to a tile,
  // and the second Enter adds it. One shape in total therefore proves both halves.
  for (const key of ['Enter', 'ArrowDown', 'Enter']) await ada.keyboard.press(key);
  await expect.poll(() => shapes(grace)).toHaveLength(1);

  // Dragged to its place, which has to lie in the frame.
  await panel(ada).getByRole('searchbox').fill('');
  // The search follows a pause in typing, and would take the tile away from the pointer.
  await tiles.nth(9).waitFor();
  // Takes a position relative to the top left corner of the first frame. The box is measured anew
  // each time, and the pointer moves in several steps, so that the page sees a drag and not a
  // jump.
  const drag = async (x: number, y: number) => {
    const box = await boxOf(ada.locator('#diagram'));
    await tiles.first().hover();
    await ada.mouse.down();
    await ada.mouse.move(box.x + x, box.y + y, { steps: 4 });
    await ada.mouse.up();
  };
  // This drop ends 30 pixels to the left of the frame and must add nothing. The next one lands
  // inside, so the count goes from 1 to 2 and not to 3.
  await drag(-30, 120);
  await drag(100, 120);
  await expect.poll(() => shapes(grace)).toHaveLength(2);
  // The newest component is last in the list. Its centre should lie where the pointer let go: the
  // frame starts at 40 and 20, the drop was 100 and 120 further, which makes 140 both ways. A
  // precision of -0.5 allows a difference of about 1.6.
  const place = await grace.evaluate(() => {
    const { x, y, width, height } = qz_main.editorController?.page?.childComponents.data.at(-1) ?? { x: 0, y: 0, width: 0, height: 0 };
    return [x + width / 2, y + height / 2];
  });
  expect(place).toEqual([expect.closeTo(140, -0.5), expect.closeTo(140, -0.5)]);

  await panel(ada).getByRole('button', { name: 'Diagram' }).click();
  await ada.getByRole('dialog', { name: 'Frames' }).getByRole('button', { name: 'Second' }).click();
  // The second frame names a pack in its `lastShapePack`, and after the switch the panel has to
  // show that one.
  await panel(ada).getByRole('button', { name: 'Pack' }).getByText('UML').waitFor();
  await panel(ada).getByRole('button', { name: 'Hide library' }).click();
  await expect.poll(() => panel(ada).count()).toBe(0);

  const reviewer = await (await app.service()).signUp('reviewer@example.com');
  await projects.addCollaborator(user, project.id, reviewer.username, 'Reviewer');
  const visitor = await openEditor(second, reviewer, project, 'mindcove-editorview');
  await select(visitor, 'diagram');
  await expect.poll(() => visitor.getByRole('button', { name: 'Library', exact: true }).count()).toBe(0);
  // A hidden button alone would not prove much, so the panel is also asked to open directly
  // through its controller, and must stay closed.
  const isOpen = await visitor.evaluate(async () => {
    const editor = qz_main.editorController;
    const library = await editor?.use('framePaletteController');
    await library?.open(editor?.page?.getComponentByID('diagram') as never);
    return library?.isOpen();
  });
  expect(isOpen).toBe(false);
});

test('who clicks or drags widgets into a wireframe moves and deletes them by keys at once', async () => {
  const data = encodeDocument({ version: 1, nodes: [], device: 'none', frame: { w: 400, h: 400 } });
  const { editor } = await openProject(await shareApplication(), [
    frame('QZ_Wireframe_ID', 'wire', 40, { wireframeData: data, device: 'none' }),
  ]);
  // The widgets in the frame's own document, in the order in which they were added, reduced to
  // what the test compares. The heading is at index 1 as long as the box is there.
  const nodes = () =>
    editor.evaluate(() => {
      const wire = qz_main.editorController?.page?.getComponentByID('wire') as unknown as {
        document: { nodes: { type: string; x: number }[] };
      };
      return wire?.document.nodes.map(({ type, x }) => ({ type, x }));
    });
  await openLibrary(editor, 'wire');
  const tile = (name: string) => panel(editor).getByRole('button', { name, exact: true }).first();
  await tile('Box').click();
  await expect.poll(nodes).toHaveLength(1);
  await tile('Heading').click();
  await expect.poll(nodes).toHaveLength(2);
  await editor.getByRole('toolbar', { name: 'Wireframe tools' }).waitFor();
  // Read before the key is pressed, as the place that a clicked widget gets is not fixed here.
  // What counts is that the arrow key moves the widget and not the focus in the panel.
  const before = (await nodes())[1]?.x ?? 0;
  await editor.keyboard.press('ArrowRight');
  await expect.poll(async () => (await nodes())[1]?.x).toBeGreaterThan(before);
  await editor.keyboard.press('Delete');
  // Delete must remove the heading that was added last and leave the box, which also brings the
  // list back to one for the drag below.
  await expect.poll(nodes).toMatchObject([{ type: 'box' }]);

  // What is dragged in has the keys as well, not the tile that it came from.
  const { x, y } = await boxOf(editor.locator('#wire'));
  await tile('Heading').hover();
  await editor.mouse.down();
  await editor.mouse.move(x + 120, y + 120, { steps: 4 });
  await editor.mouse.up();
  await expect.poll(nodes).toHaveLength(2);
  const dropped = (await nodes())[1]?.x ?? 0;
  await editor.keyboard.press('ArrowRight');
  // Exactly one further: the key has reached the widget once, and the drop itself has ended, or
  // the position would still change.
  await expect.poll(async () => (await nodes())[1]?.x).toBe(dropped + 1);
});

test('staff make a template of a frame and publish it; another user finds it in the panel and in the store of a board', async () => {
  // The setting names the address with which the staff member signs up below; it has to be there
  // when the application starts.
  const app = await shareApplication({ settings: { QZ_STORE_ADMINISTRATORS: 'staff@example.com' } });
  const service = await app.service();
  const { editor, user, project } = await openProject(app, [
    frame('QZ_Design_ID', 'done', 40, { designData: square('Spring fair') }),
    frame('QZ_Design_ID', 'mine', 640, { designData: square('My words') }),
  ]);
  const staff = await service.signUp('staff@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, project.id, staff.username, 'Editor');
  // A second application with the same service gives the staff member a window apart from the
  // user's.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const desk = await openEditor(second, staff, project);
  await openLibrary(desk, 'done');
  await panel(desk).getByRole('tab', { name: 'Templates' }).click();
  await panel(desk).getByRole('button', { name: 'Submit this frame as a template' }).click();
  // Submitted without a name at first: the dialog has to stay open and ask for one, which the next
  // lines then fill in.
  await desk.getByRole('button', { name: 'Submit', exact: true }).click();
  await desk.getByText('Give the template a name.').waitFor();
  await desk.getByLabel('Name', { exact: true }).fill('Spring fair');
  await glimpse(desk, 'Template submitted', () => desk.getByRole('button', { name: 'Submit', exact: true }).click());
  // A locator is resolved when it is used, so it can be defined before the search that brings the
  // draft up. The addition to the name tells the draft from the published template, which the user
  // later finds under the bare name.
  const draft = panel(desk).getByRole('button', { name: 'Spring fair (not published)' });
  await panel(desk).getByRole('searchbox').fill('spring');
  await draft.hover();
  await panel(desk).getByRole('button', { name: 'Edit' }).first().click();
  await desk.getByRole('button', { name: 'Publish', exact: true }).click();
  // The button changes its name once the template is published, and waiting for that keeps the
  // save from overtaking it.
  await desk.getByRole('button', { name: 'Unpublish', exact: true }).waitFor();
  await desk.getByRole('button', { name: 'Save', exact: true }).click();

  // Looks at the frame that starts with "My words", so a change to the other frame, which holds
  // "Spring fair" from the start, cannot pass for success.
  const words = (window: Page) => window.locator('#mine .powerup-drawing').textContent();
  await openLibrary(editor, 'mine');
  await panel(editor).getByRole('tab', { name: 'Templates' }).click();
  await panel(editor).getByRole('searchbox').fill('spring');
  await panel(editor).getByRole('button', { name: 'Spring fair', exact: true }).click();
  await editor.getByRole('button', { name: 'Replace', exact: true }).click();
  await expect.poll(() => words(editor)).toContain('Spring fair');
  await expect.poll(() => words(desk)).toContain('Spring fair');
  // A single undo has to bring the old design back, so the replacement must count as one step.
  await editor.keyboard.press('Control+z');
  await expect.poll(() => words(editor)).toContain('My words');

  const board = await openEditor(app, user, project, 'mindcove-editorview');
  await board.keyboard.press('Control+3');
  await board.getByRole('searchbox', { name: 'Search templates' }).fill('spring fair');
  await board.getByRole('button', { name: 'Spring fair', exact: true }).click();
  // The two frames from the start and the one that the template adds.
  await expect.poll(() => board.evaluate(() => qz_main.editorController?.page?.childComponents.size())).toBe(3);
  await board.getByText('Spring fair').last().waitFor();
});

test('the sidebar of a workspace steps aside for the library of a frame, and comes back after it', async () => {
  const { page } = await openWorkspace(await shareApplication({ signedIn: true }), ['Plan']);
  const isSidebarOpen = () => page.evaluate(() => document.body.classList.contains('qzWSOpen'));
  // The frame is made through the editor and placed within the area that the editor names, so it
  // lies in view. Nothing selects it afterwards: placing it has to be enough for its Library
  // button to appear.
  await page.evaluate(async () => {
    const editor = qz_main.editorController;
    const component = await editor?.newComponent('QZ_DiagramFrame');
    if (!editor || !component) throw new Error('There is no frame');
    const { x, y } = editor.areaAround(0);
    editor.placeComponent(component, { x: x + 60, y: y + 100 });
  });
  await page.getByRole('button', { name: 'Library', exact: true }).click();
  await panel(page).getByRole('searchbox').waitFor();
  await expect.poll(isSidebarOpen).toBe(false);
  await panel(page).getByRole('button', { name: 'Hide library' }).click();
  await expect.poll(isSidebarOpen).toBe(true);
});
