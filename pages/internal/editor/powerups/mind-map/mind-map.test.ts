/*
 * Runs the mind map in a browser and checks what keys, clicks and direct calls make of its tree,
 * its stored text and its place on the page. The tests that need a plain map go through `open`,
 * which stores a small tree, opens the power-up on it and hands back `written`, a short spelling
 * of the tree as it is at that moment. The rest store their text themselves, because they need
 * broken data, a frame or two maps. Where a result comes only after measuring or loading, the
 * check polls for it instead of reading it once.
 */
import '#styles/index.css';
// A board may hold both.
import '../map/map.css';
import lateFont from '@fontsource/pacifico/files/pacifico-latin-400-normal.woff2?url';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ListItem } from '#common/utils/pasted-items.ts';
import { mindMapChanges, mindMapForm, readMap, type TopicSeed } from '#contract/powerups/mind-map.ts';
import { findNodeById } from '#contract/powerups/tree.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { getImageDimensions } from './pick-topic-picture.ts';
import type { QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

/**
 * The id is the title, so a test can select a topic by its name. A topic that is typed in later
 * gets no such id.
 */
const topic = (id: string, ...children: TopicSeed[]): TopicSeed => ({ id, topic: id, children });
/**
 * Without stored sides, Honey and Queen come to stand left (0) and Hive right (1), on which the
 * tests of keys and sides rely.
 */
const bees = topic('Bees', topic('Honey', topic('Jar'), topic('Comb'), topic('Wax')), topic('Hive'), topic('Queen'));

/**
 * With `null` as root the stored text is empty, as on a map that nobody has edited. `more` adds
 * fields beside the tree.
 */
async function open(root: object | null = bees, { role, more = {} }: { role?: 'Reviewer'; more?: object } = {}) {
  const stored = root ? mindMapForm.write({ nodeData: root, ...more }) : '';
  const opened = await openPowerUp<QZ_MindMap_ID>(storedPowerUp('QZ_MindMap_ID', 'mindmapData', stored, { x: 300 }), role);
  const map = opened.powerUp;
  map.openEditor();
  // Children follow in brackets, parted by spaces: a Hive that holds Roof is written "Hive(Roof)",
  // and a topic without children has no brackets.
  const shape = ({ topic, children }: { topic: string; children: readonly never[] }): string =>
    topic + (children.length > 0 ? `(${children.map(shape).join(' ')})` : '');
  return { ...opened, map, written: () => shape(map.tree as never) };
}

test('whoever opens a map changes nothing; whoever edits it writes down the sides', async () => {
  const { map, editor } = await open(null);
  const sides = () => map.tree?.children.map(({ direction }) => direction);
  // The tree already shows three main branches here, yet the stored text is empty, there is no
  // step to undo and no branch has a side.
  expect([map.mindmapData, editor.page?.undo.length, sides()]).toEqual(['', 0, [undefined, undefined, undefined]]);
  await userEvent.keyboard('{ArrowDown}{F2}Bees{Enter}');
  expect([map.tree?.topic, map.getLayerLabel(), sides()]).toEqual(['Bees', 'Bees', [0, 1, 0]]);
});

test('the first words on a new map are what it is about; Enter or two stand between topics, and letters on a selected one go on with it', async () => {
  const { map } = await open(null);
  map.beginWriting();
  // The first Enter ends the title of the root. After that one Enter is enough between Ads and
  // Sales, and the second one before Shop makes no empty topic. `slice(3)` below passes over the
  // branches that a new map begins with.
  await userEvent.keyboard('Launch{Enter}Ads{Enter}Sales{Enter}{Enter}Shop{Enter}');
  // Letters typed right after Enter would begin another topic. Selecting the same topic again ends
  // that, so the "s" turns Shop into Shops.
  map.selectNode(map.selectedId);
  await userEvent.keyboard('s{Enter}');
  expect([map.tree?.topic, map.tree?.children.slice(3).map(({ topic }) => topic)]).toEqual(['Launch', ['Ads', 'Sales', 'Shops']]);
});

test('topics are added, moved and left by the keys of the side on which they stand', async () => {
  const { map, written } = await open();
  map.selectNode('Bees');
  // Honey and Queen stand left, Hive right.
  await userEvent.keyboard('{ArrowRight}{Tab}Roof{Enter}{Enter}Floor{Enter}{Alt>}{ArrowUp}{/Alt}');
  // Tab put Roof below Hive, the second of the two Enters put Floor after it, and Alt with the
  // arrow moved Floor up before Roof.
  expect(written()).toBe('Bees(Honey(Jar Comb Wax) Hive(Floor Roof) Queen)');
  // Tab goes on below from a title that is still being written, and Escape loses nothing.
  await userEvent.keyboard('{F2}Ground{Tab}Mat{Escape}');
  expect(written()).toBe('Bees(Honey(Jar Comb Wax) Hive(Ground(Mat) Roof) Queen)');
  await userEvent.keyboard('{Delete}');
  // From the right side, left leads inwards over Hive to the root and then out to the left side.
  // Down ends at Queen there, although Hive stands between Honey and Queen in the stored order.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowDown}');
  expect(map.selectedId).toBe('Queen');
});

test('a new main branch comes on the side of the one that it follows, or where there are fewer, and the others stay; after Delete comes a neighbour', async () => {
  const { map, written } = await open();
  const sides = () => map.tree?.children.map(({ topic, direction }) => `${topic} ${direction}`);
  map.selectNode('Honey');
  // Drone takes side 0 from Honey, which it follows, and Hive and Queen keep theirs although their
  // places in the row have shifted.
  await userEvent.keyboard('{Enter}Drone{Enter}');
  expect(sides()).toEqual(['Honey 0', 'Drone 0', 'Hive 1', 'Queen 0']);
  map.selectNode('Bees');
  // Three branches stand left and one right by now, so Egg goes right. Larva follows Egg and takes
  // its side.
  await userEvent.keyboard('{Tab}Egg{Enter}{Enter}Larva{Enter}');
  expect(sides()).toEqual(['Honey 0', 'Drone 0', 'Hive 1', 'Queen 0', 'Egg 1', 'Larva 1']);
  map.selectNode('Comb');
  await userEvent.keyboard('{Delete}');
  expect(map.selectedId).toBe('Wax');
  // After Comb the selection went on to the next topic, Wax. Wax is the last, so it goes back to
  // Jar, and after Jar, with no neighbour left, to the parent.
  await userEvent.keyboard('{Delete}{Delete}');
  expect([map.selectedId, written()]).toEqual(['Honey', 'Bees(Honey Drone Hive Queen Egg Larva)']);
  await userEvent.keyboard('{Delete}');
  // Drone was typed in, so it has to be looked up by the selected id to learn its title.
  expect(map.tree?.children.find(({ id }) => id === map.selectedId)?.topic).toBe('Drone');
});

test('the lines of a list that is pasted into a main branch stay on its side', async () => {
  const { map } = await open();
  const [, hive] = map.tree?.children ?? [];
  const item = (text: string, ...items: ListItem[]): ListItem => ({ text, items });
  // The first line takes the place of Hive, and the other two follow as main branches before
  // Queen.
  map.writeList(String(hive?.id), [item('Wax'), item('Frames'), item('Smoke', item('Pipe'))]);
  const sides = map.tree?.children.map(({ topic, direction }) => `${topic} ${direction}`);
  expect(sides).toEqual(['Honey 0', 'Wax 1', 'Frames 1', 'Smoke 1', 'Queen 0']);
  // Pipe lies below Smoke and has no side of its own: only main branches bear one.
  expect(map.tree?.children[3]?.children.map(({ direction }) => direction)).toEqual([undefined]);
});

test('Delete takes all that is selected but the root, and says so', async () => {
  const { map, written } = await open();
  // The wait begins before the keys are pressed, so that a message which stays only briefly is not
  // missed.
  const told = expect.element(page.getByText('Root node cannot be deleted')).toBeVisible();
  await Promise.all([told, userEvent.keyboard('{Control>}a{/Control}{Delete}')]);
  expect(written()).toBe('Bees');
  // One step brings back all six topics, so the whole deletion counts as a single change.
  QZ_ChangeManager.execUndo();
  expect(written()).toBe('Bees(Honey(Jar Comb Wax) Hive Queen)');
  map.selectNode('Bees');
  await userEvent.keyboard('{Delete}');
  expect(written()).toBe('Bees(Honey(Jar Comb Wax) Hive Queen)');
});

test('two topics are joined by an arrow, which goes and comes back with them', async () => {
  const { map, inside } = await open();
  await inside.getByText('Hive').click();
  await inside.getByRole('button', { name: 'More' }).click();
  await page.getByText('Link to another topic').click();
  await inside.getByText('Jar').click();
  // The label can be typed at once after the click on the second topic, with no further key to
  // begin.
  await userEvent.keyboard('holds{Enter}');
  expect(map.document?.arrows).toMatchObject([{ from: 'Hive', to: 'Jar', label: 'holds' }]);
  // Jar goes with its parent Honey, and the arrow must not outlive the topic at its end.
  map.selectNode('Honey');
  await userEvent.keyboard('{Delete}');
  expect(map.document?.arrows).toEqual([]);
  QZ_ChangeManager.execUndo();
  // A click on the label selects the arrow itself, so Delete takes the arrow and leaves Jar.
  await inside.getByText('holds').click();
  await userEvent.keyboard('{Delete}');
  expect([map.document?.arrows, findNodeById(map.tree, 'Jar')?.id]).toEqual([[], 'Jar']);
});

test('what a style holds besides a look has no effect', async () => {
  // `topicLook` drops each of the others for its own reason: `position` and `inset` are no part of
  // a look, the background would load something, and the font size is no valid CSS value.
  const style = {
    color: 'red',
    position: 'fixed',
    inset: '0',
    background: 'url(https://example.com/a.png)',
    fontSize: '20px;position:fixed',
  };
  const { all } = await open({ ...bees, style });
  expect(all('.map-topic[aria-level="1"] > .topic-card')[0]?.getAttribute('style')).toMatch(/^color: ?red;$/);
});

test('a text that holds no map says why', async () => {
  // The text is stored as it stands, without `mindMapForm.write`, which would make a readable map
  // of it.
  const { inside } = await openPowerUp<QZ_MindMap_ID>(storedPowerUp('QZ_MindMap_ID', 'mindmapData', '%7Bhalf'));
  await expect.element(inside.getByText(/^Error: .*JSON/)).toBeVisible();
});

test('a Reviewer folds a branch for themselves, and changes nothing', async () => {
  const { map, inside } = await open(bees, { role: 'Reviewer' });
  const before = map.mindmapData;
  map.toggleFold('Honey');
  await expect.element(inside.getByText('Jar')).not.toBeInTheDocument();
  map.selectNode('Honey');
  await userEvent.keyboard('{Tab}{Enter}{Delete}');
  expect(map.mindmapData).toBe(before);
});

test('the root stays where it is on the page when the map grows to the left, and goes back with an undo', async () => {
  const { map } = await open();
  const place = () => {
    // The elements must be drawn from the present tree before they are measured, or the old place
    // would be compared.
    map.redrawNow();
    const { x = 0, y = 0 } = map.nodeElement('Bees')?.getBoundingClientRect() ?? {};
    return [Math.round(x), Math.round(y)];
  };
  await expect.poll(() => map.width).toBeGreaterThan(300);
  const [before, { x }] = [place(), map];
  // Both topics stand on the left, so their children widen the map there. Its `x` has to shrink by
  // as much as the root moves within it.
  for (const id of ['Jar', 'Comb']) map.addChildNode(id);
  expect(map.x).toBeLessThan(x);
  expect(place()).toEqual(before);
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  await expect.poll(() => map.x).toBe(x);
});

test('a branch that another folds stays open while a topic in it is written', async () => {
  const { map, written } = await open();
  map.selectNode('Jar');
  await userEvent.keyboard('{F2}Glass');
  const folded = readMap(mindMapForm.read(map.mindmapData));
  mindMapChanges.setexpanded(folded, { id: 'Honey', expanded: false });
  // Writing the stored text directly plays the part of the co-editor, while the title is still
  // open for typing.
  map.mindmapData = mindMapForm.write(folded);
  await userEvent.keyboard(' jar{Enter}');
  expect([written(), map.folded.has('Honey')]).toEqual(['Bees(Honey(Glass jar Comb Wax) Hive Queen)', true]);
});

test('a map that grows to the left stops at the edge of its frame', async () => {
  // The frame begins at 280 and the map at 300, which leaves 20 to the left, less than the new
  // topics need.
  const frame = '<component type="QZ_DiagramFrame" eid="f" cid="f" x="280" y="20" w="900" h="500"><settings></settings></component>';
  const stored = storedPowerUp('QZ_MindMap_ID', 'mindmapData', mindMapForm.write({ nodeData: bees }), { x: 300 });
  const { powerUp: map } = await openPowerUp<QZ_MindMap_ID>(frame + stored);
  await expect.poll(() => map.width).toBeGreaterThan(300);
  map.openEditor();
  for (const id of ['Jar', 'Comb']) map.addChildNode(id);
  expect(map.x).toBe(280);
});

// For 150 × 100 the share is 100 / 150, which gives 100 × 66.7, rounded to 67. The last picture is
// small enough to keep its size.
test.each([
  [400, 200, 100, 50],
  [150, 100, 100, 67],
  [101, 101, 100, 100],
  [50, 30, 50, 30],
])('a picture of %i × %i has %i × %i on a topic', async (width, height, ...shown) => {
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`;
  expect(Object.values(await getImageDimensions(`data:image/svg+xml,${encodeURIComponent(picture)}`))).toEqual(shown);
});

test('two maps turn top-down at once, and back with one undo', async () => {
  const components = ['k', 'l'].map((eid, index) => storedPowerUp('QZ_MindMap_ID', 'mindmapData', '', { eid, x: 20 + 460 * index }));
  const { editor } = await openPowerUp<QZ_MindMap_ID>(components.join(''));
  const maps = [...(editor.page?.childComponents ?? [])] as unknown as QZ_MindMap_ID[];
  const directions = () => maps.map(({ direction }) => direction);
  editor.selectItems(maps);
  await page.getByRole('toolbar', { name: 'Quick settings' }).getByRole('button', { name: 'Direction' }).click();
  await page.getByText('Downwards').click();
  // Turning several maps also clears the selection, see `turn` in panels.ts.
  expect([directions(), editor.selectedItems]).toEqual([['top', 'top'], []]);
  QZ_ChangeManager.execUndo();
  expect(directions()).toEqual(['center', 'center']);
});

test('the map is placed anew when its letters have come', async () => {
  const { map } = await open();
  document.fonts.add(new FontFace('Late', `url("${lateFont}")`));
  const sheet = Object.assign(document.createElement('style'), { textContent: '.topic-card { font-family: Late !important; }' });
  document.head.append(sheet);
  onTestFinished(() => sheet.remove());
  // Only text that is drawn in the new font makes the browser fetch it.
  map.change('settopic', { id: 'Bees', topic: 'Bees of the whole garden' });
  await expect.poll(() => document.fonts.check('16px Late')).toBe(true);
  // The expected width is read just once, when this line begins, so the font must have come
  // before.
  await expect.poll(() => map.placed?.topics.get('Bees')?.width).toBe(map.nodeElement('Bees')?.offsetWidth);
});

test('a width that a co-editor has found for their own words gives way to that of all words', async () => {
  const { map } = await open();
  const { esize } = map;
  // Theirs comes after the words themselves, and no step of the user takes it along.
  map.esize = { ...esize, width: esize.width + 124 };
  await expect.poll(() => map.esize).toEqual(esize);
});
