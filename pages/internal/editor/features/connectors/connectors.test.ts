/*
 * Checks connectors in a real browser, mostly by pressing, dragging and typing as a user would.
 * Before each test a canvas gets three rectangles of 100 by 100, and a second page is loaded from
 * the same XML to play the co-editor. Most tests draw a connector with connect and compare its
 * course, a string of corner points, with numbers that follow from those rectangles. The changes
 * that the canvas sends are replayed on the second page, which must end up with the same
 * connectors. The tests rely on the page starting with an empty undo list and nothing sent.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '#styles/index.css';
import { page as screen, userEvent } from 'vitest/browser';
import { areOverlapping, type Point } from '#common/utils/geometry.ts';
import { releaseGesture } from '#stage/run-gesture.ts';
import { groupComponents, ungroupComponents } from '../../canvas/edit/grouping.ts';
import { takeFidelityType } from '../../canvas/input/drawing.ts';
import { toldOwner } from '../../components/base/told.ts';
import type { QZ_ArrowPath } from '../../components/paths/QZ_ArrowPath.ts';
import type { QZ_ConnectorPath } from '../../components/paths/QZ_ConnectorPath.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { type Copy, readCopy } from '../../model/saved/copy-document.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { applyChange } from '../../model/sharing/apply-change.ts';
import { mergeProperty } from '../../model/sharing/merge.ts';
import { spellOut } from '../../model/sharing/spell-out.ts';
import { formSymbol, updateInstances } from '../../model/symbols.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { connectors } from './feature.ts';

let canvas: Awaited<ReturnType<typeof canvasAtHand>>;
/**
 * Empty until beforeEach fills them, so they may be read inside tests but not while the tests are
 * being declared.
 */
let [first, second, third] = [] as unknown as [QZ_Component, QZ_Component, QZ_Component];
/** The page of a co-editor, as it was before the test began. */
let theirs: QZ_Page;

const at = (x: number, y: number): Point => ({ x, y });
/**
 * The default page is looked up at each call, so it is the canvas of the running test.
 */
const all = (page = canvas.page) => page.childComponents.data.filter(({ CONNECTOR }) => CONNECTOR) as QZ_ConnectorPath[];
const course = ({ points }: { points: readonly Point[] }) => points.map(({ x, y }) => `${x} ${y}`).join(', ');
const panel = screen.getByRole('complementary', { name: 'Properties' });

/** Draws a connector from the dot at the right of the first shape. */
async function connect(to = at(450, 350)): Promise<QZ_ConnectorPath> {
  // The first rectangle ends at x 200, and its right dot lies 22 pixels further out, at 222, 150.
  // The point in between makes the press a drag. The default goal is the middle of the second
  // rectangle.
  canvas.editor.selectItems([first]);
  await canvas.drag(at(222, 150), at(260, 200), to);
  return all().at(-1) as QZ_ConnectorPath;
}

async function expectTheSameForCoEditors() {
  // Taking the changes out of the list lets a test call this several times, each time replaying
  // just the new ones. The trip through JSON gives the second page copies, as a real transfer
  // would, so the two pages share no objects.
  for (const change of canvas.sent.splice(0)) await applyChange(theirs, JSON.parse(JSON.stringify(change)));
  expect(all(theirs).map(({ e2xml }) => e2xml.formXML())).toEqual(all().map(({ e2xml }) => e2xml.formXML()));
}

beforeEach(async () => {
  canvas = await canvasAtHand(connectors);
  await canvas.editor.use('connectionController');
  first = await canvas.add('QZ_Rectangle2', at(100, 100));
  second = await canvas.add('QZ_Rectangle2', at(400, 300));
  third = await canvas.add('QZ_Rectangle2', at(100, 450));
  // Loaded after the three rectangles are there, since these are not replayed as changes.
  theirs = new QZ_Page();
  await loadPage(theirs, canvas.page.formXML());
});

// The neighbour spans x 205 to 305, so it lies under the right dot at 222 and under the points at
// 208. The left dot at 78 has nothing beneath it and keeps the first shape selected. The last
// point, 92, 100, is on neither shape nor dot, and the selection is lost.
test('a click on a dot or beside a handle takes what lies there, a dot over nothing keeps its shape selected, and a double click on the edge opens the text', async () => {
  const { editor, drag, add, doubleClick } = canvas;
  const beside = await add('QZ_Rectangle2', at(first.x + first.width + 5, 100));
  const [edge, middle] = [first.x + first.width, first.y + first.height / 2];
  const selected: unknown[] = [];
  for (const place of [
    at(edge + 22, middle),
    at(edge + 8, first.y + 20),
    at(edge + 8, first.y),
    at(first.x - 22, middle),
    at(first.x - 8, first.y),
  ]) {
    editor.selectItems([first]);
    await drag(place);
    selected.push(editor.selectedItems[0]);
  }
  expect(selected).toEqual([beside, beside, beside, first, undefined]);
  editor.selectItems([second]);
  await doubleClick(at(second.x, second.y + second.height / 2));
  expect(editor.textEditor?.component).toBe(second);
});

test.each(['released', 'cancelled'])(
  'a connector is drawn along while its shape is dragged, and can be taken where it lies once %s',
  async (how) => {
    const connector = await connect();
    // The start of a line is measured within its own drawing, so the offset of the element is
    // added to get a place on the page.
    const startOf = (name: string) =>
      connector.element.offsetLeft + (connector.element.querySelector(name) as SVGPathElement).getPointAtLength(0).x;
    canvas.send('pointerdown', at(150, 150), { buttons: 1 });
    for (const x of [147, 90]) canvas.send('pointermove', at(x, 150), { buttons: 1 });
    await nextFrame();
    // The shape has moved by 90 - 150 = -60, which puts its right side at 140. This line begins
    // arrowSpacing away from the shape, while the one measured at the end begins right at it.
    expect(startOf('.qzNodeConnectorPath')).toBe(140 + connector.arrowSpacing);
    if (how === 'released') canvas.send('pointerup', at(90, 150));
    else await userEvent.keyboard('{Escape}');
    await nextFrame();
    // A release keeps the move, so the side stays at 140; Escape puts the shape back and the side
    // returns to 200.
    const left = how === 'released' ? 140 : 200;
    expect([startOf('.qzNodeConnectorPath2'), connector.element.style.left]).toEqual([left, `${left}px`]);
  },
);

test('a curve that goes round its shape does not cut the corner', async () => {
  const connector = Object.assign(await connect(), { arrowType: 'curve' });
  // The shape now spans 500 to 1100 and 100 to 600, and the connector leaves at its right while
  // the other shape lies to its left. The line has to go round, and its rounded corners could cut
  // through the box.
  Object.assign(first, { x: 500, y: 100, width: 600, height: 500 });
  const line = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  line.setAttribute('d', connector.pathData(connector.points));
  // The curve is sampled at 200 places along its length. The box is taken one unit smaller on each
  // side, so a line that runs along the edge does not count as inside.
  const along = Array.from({ length: 200 }, (_, step) => line.getPointAtLength((line.getTotalLength() * step) / 200));
  expect(along.filter(({ x, y }) => x > 501 && x < 1099 && y > 101 && y < 599)).toHaveLength(0);
});

test('a connector is drawn from a side to a shape as one step, and follows it without a step of its own', async () => {
  const connector = await connect();
  // The bend lies halfway between the two sides, at (200 + 400) / 2 = 300. The pointer was deep in
  // the second shape, so the end went to the side that faces the start.
  expect([course(connector), connector.endComp]).toEqual([
    '200 150, 300 150, 300 350, 400 350',
    { compid: second.cid, GROUP: false, side: 'left' },
  ]);
  await canvas.drag(at(450, 350), at(453, 350), at(550, 350));
  // The second shape moved by 100, so its left side is at 500 and the bend at 350. There are two
  // undo steps, the drawing and the move; the new course of the connector adds none.
  expect(course(connector)).toBe('200 150, 350 150, 350 350, 500 350');
  expect([connector.element.style.width, canvas.page.undo.length]).toEqual(['300px', 2]);
  QZ_ChangeManager.edit([second], () => Object.assign(second, { angle: 90 }));
  // The connector stays on the side named left, which a turn by 90 degrees brings to the top of
  // the shape, at 550, 300.
  expect(course(connector)).toBe('200 150, 550 150, 550 300');
  await expectTheSameForCoEditors();
});

test.each(['QZ_Circle2', 'QZ_Triangle2'])('a connector ends at the line of a %s, which does not fill its box', async (kind) => {
  const shape = await canvas.add(kind, at(500, 100));
  shape.esize = { width: 200, height: 100 };
  const { points } = await connect(at(600, 150));
  // The box spans 500 to 700, but the end is expected at 550. Halfway up, the slanted side of the
  // triangle is there, and so is the edge of a circle 100 across in the middle of the box.
  expect(points.at(-1)).toEqual(at(550, 150));
});

test('released over nothing, a new connector leaves nothing, and an end goes back', async () => {
  // The point is 100 to the right of the second shape's edge and above it, well out of reach of
  // any side.
  await connect(at(600, 100));
  expect([all().length, canvas.page.undo.length, canvas.sent.length]).toEqual([0, 0, 0]);
  const connector = await connect();
  await canvas.drag(at(400, 350), at(600, 100));
  // The one undo step is the drawing; the failed move of the end must not add another.
  expect([connector.endComp.compid, canvas.page.undo.length]).toEqual([second.cid, 1]);
});

test('an end goes to a place on the side of another shape, and follows only that', async () => {
  const connector = await connect();
  await canvas.drag(at(400, 350), at(300, 400), at(202, 475));
  // The release is 2 outside the right side of the third shape, so it counts as a place on that
  // side. It lies 25 above the middle of a side 100 long, which gives 50 - 25 = 25%.
  expect(connector.endComp).toMatchObject({ compid: third.cid, side: 'right_25%' });
  // The second shape is no longer joined, so deleting it must leave the connector. Both ends now
  // leave to the right, and the line turns back 20 units out.
  canvas.editor.editManager.deleteComponent([second]);
  expect(course(connector)).toBe('200 150, 220 150, 220 475, 200 475');
  await expectTheSameForCoEditors();
});

test('a bend stays when one shape moves, goes along with both, and is given up by a redraw', async () => {
  const connector = await connect();
  // Takes the handle in the middle of the upright piece, which runs from 150 to 350 at x 300, and
  // moves that piece to x 250.
  await canvas.drag(at(300, 250), at(250, 250));
  QZ_ChangeManager.edit([second], (shape) => shape.moveBy(100, 20));
  expect(course(connector)).toBe('200 150, 250 150, 250 370, 500 370');
  QZ_ChangeManager.edit([first, second], (shape) => shape.moveBy(30, 0));
  // Both shapes move by 30, and so does the bend, from 250 to 280. In the step before, only the
  // far shape moved and the bend stayed at 250.
  expect(course(connector)).toBe('230 150, 280 150, 280 370, 530 370');
  await expectTheSameForCoEditors();
  // A record of type redrawConnector must be translated into a plain change of a property, which
  // is how this model expresses a redraw.
  const fromAnotherVersion = spellOut(theirs, { type: 'redrawConnector', cid: connector.cid });
  expect(fromAnotherVersion).toMatchObject([{ propName: 'checkIsArrowDirectionProper', propValue: true }]);
  await panel.getByRole('button', { name: 'Redraw' }).click();
  // The bend is back in the middle, at (230 + 530) / 2 = 380.
  expect(course(connector)).toBe('230 150, 380 150, 380 370, 530 370');
  await expectTheSameForCoEditors();
});

test('dragging a connector by its line changes nothing', async () => {
  const connector = await connect();
  // Presses on the line itself, away from the handle at 300, 250.
  await canvas.drag(at(300, 200), at(340, 220));
  expect([course(connector), canvas.page.undo.length]).toEqual(['200 150, 300 150, 300 350, 400 350', 1]);
});

/**
 * Kept as functions because the canvas does not exist yet when this table is made. The last two
 * work on the selection, which the test sets to the group beforehand.
 */
const removals: [string, () => void][] = [
  ['deleting a shape', () => canvas.editor.editManager.deleteComponent([first])],
  ['deleting a group', () => canvas.editor.editManager.deleteComponent()],
  ['dissolving a group', () => ungroupComponents(canvas.editor.editManager)],
];

test.each(removals)('%s removes its connector, and one undo brings both back', async (_, remove) => {
  canvas.editor.selectItems([second, third]);
  groupComponents(canvas.editor.editManager);
  // Kept aside because drawing the connector selects other things.
  const group = canvas.editor.selectedItems;
  const connector = await connect();
  expect(connector.endComp).toMatchObject({ compid: second.GROUPID, GROUP: true });
  canvas.editor.selectItems(group);
  remove();
  expect(all()).toEqual([]);
  await expectTheSameForCoEditors();
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.edit([second], (shape) => shape.moveBy(0, 20));
  await nextFrame();
  // The group spans x 100 to 500 with its top at 300, so the connector ends at 300, 300. Moving
  // the second shape down by 20 brings the top to 320, and the connector, which starts at 150,
  // becomes 170 high. This shows that the restored connector follows its group again.
  expect([all().length, connector.points.at(-1), connector.element.style.height]).toEqual([1, at(300, 320), '170px']);
  await expectTheSameForCoEditors();
});

test('two joined shapes are copied with their connector, which joins the copies', async () => {
  await connect();
  await connect(at(150, 500));
  canvas.editor.selectItems([first, second]);
  await canvas.editor.editManager.duplicateComponent();
  // The copies lie 10 further right and down. There is just one new connector: the one to the
  // third shape is not copied, since that shape was not selected.
  expect(all().slice(2).map(course)).toEqual(['210 160, 310 160, 310 360, 410 360']);
});

test('in an instance of a symbol a connector goes on joining the shapes of that instance', async () => {
  const { editor, page } = canvas;
  editor.selectItems([first, second, await connect()]);
  groupComponents(editor.editManager);
  const master = await readCopy(formSymbol(editor.selectedItems[0] as QZ_Group, 'symbol', page));
  await editor.editManager.duplicateComponent();
  updateInstances('symbol', master as Copy, page);
  // The update replaces the contents of both instances. Each connector must still run between its
  // own pair, so the second course stays 10 away from the first.
  expect(all().map(course)).toEqual(['200 150, 300 150, 300 350, 400 350', '210 160, 310 160, 310 360, 410 360']);
});

test('when a co-editor has deleted one shape, the connector follows the other and can be joined anew', async () => {
  const connector = await connect();
  // Removed directly from the page instead of through the edit manager, which would have removed
  // the connector too. The loose end stays where it was, at 400, 350, and can be gripped there.
  canvas.page.removeComponent(second.eid);
  first.moveBy(0, 20);
  expect(course(connector)).toBe('200 170, 300 170, 300 350, 400 350');
  await canvas.drag(at(400, 350), at(150, 500));
  expect(connector.endComp.compid).toBe(third.cid);
});

test('the look reaches co-editors with its seed, and the next connector starts with it', async () => {
  const connector = await connect();
  const clean = connector.element.querySelector('path')?.getAttribute('d');
  await screen.getByRole('toolbar').getByRole('button', { name: 'Hand-drawn' }).click();
  await panel.getByRole('button', { name: 'End head' }).click();
  await screen.getByRole('button', { name: 'Diamond', exact: true }).click();
  // A plain connector has straight pieces, and a hand-drawn one has curves, so the letter C in the
  // path data shows that the new drawing has arrived. It may take a while, hence the long wait.
  await vi.waitUntil(() => connector.element.querySelector('path')?.getAttribute('d')?.includes('C'), 30_000);
  expect([clean?.includes('C'), connector.seed > 0]).toEqual([false, true]);
  const { sketchy, arrowHeadEnd } = await connect(at(150, 500));
  expect([sketchy, arrowHeadEnd]).toEqual([true, 'diamondRight']);
  await expectTheSameForCoEditors();
});

test('with the sketchy kit a connector is drawn by hand, until the user chooses otherwise', async () => {
  takeFidelityType(canvas.editor, 'sketch');
  const { sketchy, seed, fontType } = await connect();
  expect([sketchy, seed > 0, fontType]).toEqual([true, true, 'architectsdaughter']);
  await screen.getByRole('toolbar').getByRole('button', { name: 'Hand-drawn' }).click();
  // The kit is still the sketchy one, so this shows that the remembered choice overrules it in
  // newConnector.
  expect((await connect(at(150, 500))).sketchy).toBe(false);
  await expectTheSameForCoEditors();
});

test('tracing needs dashes: choosing it or a solid line changes both as one step', async () => {
  const connector = await connect();
  const look = () => [connector.arrowStyle, connector.arrowAnim];
  await panel.getByLabelText('Animation').selectOptions('pathtracing-anim');
  expect(look()).toEqual(['dashed', 'pathtracing-anim']);
  await panel.getByLabelText('Line style').selectOptions('solid');
  expect(look()).toEqual(['solid', 'none']);
  // A single undo must bring back both properties, although the user changed just the line style.
  QZ_ChangeManager.execUndo();
  expect(look()).toEqual(['dashed', 'pathtracing-anim']);
});

test('among several connectors each solid one gets dashes for tracing, and none keeps it on a solid line', async () => {
  const [solid, dotted] = [await connect(), await connect(at(150, 500))];
  // Set directly, so that one of the two lines already has gaps. It may keep its dots, while the
  // solid one has to change to dashes.
  dotted.arrowStyle = 'dotted';
  const looks = () => [solid, dotted].map(({ arrowStyle, arrowAnim }) => `${arrowStyle} ${arrowAnim}`);
  canvas.editor.selectItems([solid, dotted]);
  await panel.getByLabelText('Animation').selectOptions('pathtracing-anim');
  expect(looks()).toEqual(['dashed pathtracing-anim', 'dotted pathtracing-anim']);
  solid.arrowAnim = 'dot-anim';
  await panel.getByLabelText('Line style').selectOptions('solid');
  // Only tracing depends on gaps in the line: the other animation survives the change to solid,
  // and the tracing of the second connector ends.
  expect(looks()).toEqual(['solid dot-anim', 'solid none']);
});

test('a label is written where the line is double-clicked, slides along it, and goes without its text', async () => {
  const connector = await connect();
  connector.arrowType = 'line';
  const labels = () => connector.labelCollectionJSON.map(({ text, percent }) => [text, percent]);
  // The course is 100 + 200 + 100 = 400 long, and this point lies 40 down the upright piece: (100
  // + 40) / 400 = 35%.
  await canvas.doubleClick(at(300, 190));
  // The tag must stay plain text, and the Tab in the middle must neither leave the field nor add a
  // character.
  await userEvent.keyboard('<b>Ye{Tab}s{Enter}');
  await nextFrame();
  expect([labels(), connector.element.textContent.trim(), canvas.page.undo.length]).toEqual([[['<b>Yes', 35]], '<b>Yes', 2]);
  expect(canvas.sent.at(-1)).toMatchObject({ type: 'updateConnectorLabel', cid: connector.cid });
  // Height 310 on the upright piece is 160 below its top, so the label goes to (100 + 160) / 400 =
  // 65%. The pointer is 20 beside the line, which does not matter.
  await canvas.drag(at(305, 190), at(320, 310));
  expect(labels()).toEqual([['<b>Yes', 65]]);
  await canvas.doubleClick(at(305, 310));
  // The text is selected when the field opens, so one Delete empties it. Escape closes the field
  // and keeps the change, which removes the label but not the connector.
  await userEvent.keyboard('{Delete}{Escape}');
  expect([labels(), all().length]).toEqual([[], 1]);
});

test.each([
  ['Yes', 'on the line'],
  ['If the customer is signed in and has paid', 'beneath them'],
])('the handle in the middle of a selected connector leaves its words “%s” free: it lies %s', async (text, where) => {
  // Leaves a gap of 120 between the shapes, from 200 to 320: room for a short word and the handle
  // side by side, but not for the long sentence.
  Object.assign(second, { x: 320, y: 100 });
  const connector = await connect(at(370, 150));
  connector.setLabel({ id: 'a', cid: 'a', text, percent: 50 });
  await nextFrame();
  // A missing element gives an empty box, which would overlap nothing; the check of the handle's
  // width below keeps that from passing.
  const boxOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect() ?? new DOMRect();
  const [words, handle] = [boxOf('.qzConnectorPathLabel'), boxOf('.qz-handle.is-middle')];
  const isOnLine = Math.abs(words.y + words.height / 2 - handle.y - handle.height / 2) < 1;
  expect([areOverlapping(words, handle), handle.width > 0, isOnLine]).toEqual([false, true, where === 'on the line']);
});

test('two people who label one connector at once get both labels', async () => {
  const connector = await connect();
  // Empties the collection first, so each result is what one person would have made from the same
  // empty start.
  const written = (cid: string) => {
    connector.labelCollection = '[]';
    connector.setLabel({ id: cid, cid, text: cid, percent: 50 });
    return connector.labelCollection;
  };
  connector.labelCollection = mergeProperty(connector, 'labelCollection', '[]', written('one'), written('two'));
  // Sorted, because the order in which the two labels are merged does not matter here.
  expect(connector.labelCollectionJSON.map(({ text }) => text).sort()).toEqual(['one', 'two']);
});

test('the canvas answers again when a path is deleted while its label is written', async () => {
  const connector = await connect();
  await canvas.doubleClick(at(300, 190));
  canvas.page.removeComponent(connector.eid);
  // The path and its field are gone, so no blur can be counted on. This press has to close the
  // writing and still select the third shape, and nothing may be written to the deleted path.
  await canvas.drag(at(150, 500));
  expect([canvas.editor.selectedItems[0] === third, connector.labelCollection]).toEqual([true, '[]']);
});

test('a free path gets and loses bends by its handles, and its copy has the same shape', async () => {
  const path = await canvas.add<QZ_ArrowPath>('QZ_ArrowPath', { ecoordinates: { startX: 300, startY: 100, endX: 500, endY: 100 } });
  canvas.editor.selectItems([path]);
  // The handle in the middle of the only piece becomes a new bend where it is released; the double
  // click on that bend further down removes it.
  await canvas.drag(at(400, 100), at(420, 200));
  expect(course(path)).toBe('300 100, 420 200, 500 100');
  await canvas.editor.editManager.duplicateComponent();
  expect(course(canvas.editor.selectedItems[0] as QZ_ArrowPath)).toBe('310 110, 430 210, 510 110');
  canvas.editor.selectItems([path]);
  await canvas.doubleClick(at(420, 200));
  expect(course(path)).toBe('300 100, 500 100');
});

test("a connector that a co-editor's change interrupts is not made", async () => {
  canvas.editor.selectItems([first]);
  await nextFrame();
  // The events are sent singly and without a release, so the gesture is still open for the checks
  // below. The first point, with index 0, is the press.
  for (const [index, point] of [at(222, 150), at(260, 200), at(450, 350)].entries())
    canvas.send(index ? 'pointermove' : 'pointerdown', point, { buttons: 1 });
  expect(canvas.editor.draggedComponents).toEqual([first]);
  releaseGesture();
  // The late release must find no gesture any more, or it would still make the connector.
  canvas.send('pointerup', at(450, 350));
  expect([all(), canvas.editor.draggedComponents]).toEqual([[], []]);
});

test('by keys a shape is connected from its menu, and one hears so and what the connector joins', async () => {
  const { editor } = canvas;
  Object.assign(first, { text: 'Plan' });
  Object.assign(second, { text: 'Build' });
  editor.selectItems([first]);
  const said = () => [...document.querySelectorAll('[role=status]')].map((region) => region.textContent?.trim()).join('');
  const connectTo = async (keys: string) => {
    editor.selectItems([first]);
    editor.showComponentMenu(new MouseEvent('contextmenu', { clientX: 200, clientY: 200 }));
    await screen.getByRole('menuitem', { name: 'Connect to another shape' }).click();
    // The keys may be sent only once the editor is waiting for a pick; earlier they would go
    // elsewhere.
    await expect.poll(() => editor.SELECTMODE).toBe(true);
    await userEvent.keyboard(keys);
  };
  await connectTo('{Alt>}{ArrowRight}{/Alt}{Enter}');
  await expect.poll(said).toContain('Connected Plan to Build');
  expect([...all(), first, second, third].map((each) => toldOwner(each).words)).toEqual([
    'Connector, from Plan to Build',
    'Plan, connected to Build',
    'Build, connected to Plan',
    'Rectangle',
  ]);
  // Enter without moving on picks the starting shape itself, which is refused with a message, and
  // the number of connectors stays at one.
  await connectTo('{Enter}');
  await expect.poll(said).toContain('A connector joins two shapes');
  expect(all()).toHaveLength(1);
});

test('shapes leave with their connectors without a search of the whole page for each, and an undo joins them again', async () => {
  const { editor, page } = canvas;
  const connector = await connect();
  (await connect()).attach('endComp', { compid: third.cid, GROUP: false, side: 'top' });
  // Both connectors start at the first shape, and the second of them has been moved to the third,
  // hence 2, 1 and 1.
  expect([first, second, third].map(({ cid }) => page.connections.joinedTo(cid).length)).toEqual([2, 1, 1]);
  // Counts walks over the page's components while the three shapes are removed. The joined
  // connectors must be found through page.connections instead, so no call is expected.
  const search = vi.spyOn(page.childComponents, Symbol.iterator);
  QZ_ChangeManager.edit([first, second, third], (component) => editor.removeComponent(component));
  expect([all().length, page.connections.joinedTo(first.cid).length, search.mock.calls.length]).toEqual([0, 0, 0]);
  QZ_ChangeManager.execUndo();
  // After the undo the lookup works again, and the second shape has just the connector that was
  // not moved away.
  expect([all().length, page.connections.joinedTo(second.cid)]).toEqual([2, [connector]]);
});
