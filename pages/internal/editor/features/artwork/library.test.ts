/*
 * Runs the artwork panels in a real browser against a fake service that records its calls. Each
 * test opens a panel through the editor and acts as a user would, then checks the tiles, the page
 * or the recorded calls. Together they cover late answers, clicking, dragging, long lists and
 * searching.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { getShapeAIPlaceholder } from '#common/utils/shape-prompts.ts';
import { isShapeCaption } from '#contract/artwork.ts';
import { writeProjectXML } from '../../model/saved/project-xml.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { palette } from '../palette/feature.ts';
import { refineCaptionName } from './ArtworkPacks.ts';
import { icons, shapes } from './feature.ts';

/**
 * The label serves as id and file name too. With no `setid` given, a listed pack fills in its own.
 */
const entry = (l: string, setid = '') => ({ id: l, n: `${l}.svg`, l, c: '', tags: '', setid });
const button = (name: string) => screen.getByRole('button', { name, exact: true });
/**
 * The accessible names of the tiles that exist now, in document order.
 */
const tiles = () => Array.from(document.querySelectorAll('.qz-tile'), ({ ariaLabel }) => ariaLabel);

async function choosePack(name: string) {
  await button('Pack').click();
  await button(name).click();
}

test('a late answer does not displace the pack that was chosen after it, and no pack is fetched twice', async () => {
  // Lets the test hold back the answer for the first pack until another has been shown.
  let answerLate = (_entries: unknown) => {};
  const late = new Promise((resolve) => (answerLate = resolve));
  const calls = fakeService({ listArtwork: (pack: string) => (pack === 'general' ? late : [entry('actor')]) });
  const { editor } = await canvasAtHand(shapes);
  editor.openNavBarContent('qzNavShapesBtn');
  await choosePack('UML');
  await expect.poll(tiles).toEqual(['Actor']);
  answerLate([entry('process')]);
  // Two frames give a wrong redraw the time to appear; polling would pass at once.
  await nextFrame();
  await nextFrame();
  expect(tiles()).toEqual(['Actor']);
  // The choice of pack is written with the project, though nothing was placed on the page.
  expect(writeProjectXML(editor)).toContain('<svgShapePackSettings activepack="uml-general"></svgShapePackSettings>');
  await choosePack('Flowchart and basics');
  await expect.poll(tiles).toEqual(['Process']);
  // Going back to the first pack shows the answer that came late, without a third call.
  expect(calls).toEqual([
    ['listArtwork', 'general', 'shapes'],
    ['listArtwork', 'uml-general', 'shapes'],
  ]);
});

test('a click places a shape in one step, in its own size and with its caption', async () => {
  const file = '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="120"><rect/></svg>';
  fakeService({ listArtwork: () => [entry('sign_in')] }, { 'shapes/weblayouts/sign_in.svg': file });
  const { editor, page } = await canvasAtHand(palette, shapes);
  // Must come before the panel opens, because the library reads its pack from this section when it
  // is made.
  editor.takeSection('svgshapepacksettings', '<svgShapePackSettings activepack="weblayouts"></svgShapePackSettings>');
  editor.openNavBarContent('qzNavShapesBtn');
  await button('Sign in').click();
  // Loading is asynchronous, so the test waits for the one undo step before it looks at the shape.
  await expect.poll(() => page.undo).toHaveLength(1);
  const [shape] = page.childComponents.data;
  expect(shape).toMatchObject({ NAME: 'QZ_ImageComp', shape: true, shapepack: 'weblayouts' });
  // The size comes from the file, 160 by 120, and the caption from the label `sign_in`.
  expect(shape?.e2xml.settings.properties).toMatchObject({
    imageID: '/shapes/weblayouts/sign_in.svg',
    text: 'Sign in',
    showAltText: true,
    caption: true,
    esize: { width: 160, height: 120 },
  });
});

test('a shape is dragged from its panel to its place on the page, in one step', async () => {
  const file = '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="120"><rect/></svg>';
  fakeService({ listArtwork: () => [entry('sign_in')] }, { 'shapes/weblayouts/sign_in.svg': file });
  const { editor, page, send } = await canvasAtHand(palette, shapes);
  editor.takeSection('svgshapepacksettings', '<svgShapePackSettings activepack="weblayouts"></svgShapePackSettings>');
  editor.openNavBarContent('qzNavShapesBtn');
  await expect.element(button('Sign in')).toBeVisible();
  const tile = button('Sign in').element();
  const { left, top } = tile.getBoundingClientRect();
  // Sent to the tile by hand, since the press belongs to the panel while the moves that follow
  // belong to the page.
  tile.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, clientX: left + 5, clientY: top + 5 }));
  send('pointermove', { x: 300, y: 200 }, { altKey: true });
  // The shape is still loading when the drag begins, so the test waits for its preview before it
  // moves on.
  await expect.poll(() => document.querySelector('.editor-placing')?.textContent?.trim()).toBe('Sign in');
  send('pointermove', { x: 310, y: 210 }, { altKey: true });
  send('pointerup', { x: 310, y: 210 });
  // The shape is centred on the pointer: 310 less half of 160 is 230, and 210 less half of 120 is
  // 150.
  await expect.poll(() => page.childComponents.data).toMatchObject([{ NAME: 'QZ_ImageComp', x: 230, y: 150, shapepack: 'weblayouts' }]);
  expect([page.undo.length, document.querySelector('.editor-placing')]).toEqual([1, null]);
});

test('of thousands of icons only those in view exist; all packs are searched once typing rests', async () => {
  const pack = Array.from({ length: 5000 }, (_, index) => entry(`icon ${index}`));
  const calls = fakeService({ listArtwork: (_text: string, _kind: string, all?: boolean) => (all ? [entry('home', 'phosphor')] : pack) });
  const { editor } = await canvasAtHand(icons);
  editor.openNavBarContent('qzNavIconsBtn');
  await expect.element(button('Icon 0')).toBeVisible();
  // The grid holds tiles for a small part of the 5000 entries.
  expect(tiles().length).toBeLessThan(200);
  await screen.getByLabelText('Search icons').fill('4999');
  // Found although its tile did not exist before, because the search runs over the entries and not
  // over the tiles.
  await expect.poll(tiles).toEqual(['Icon 4999']);
  await screen.getByLabelText('Search icons').fill('');
  // Ticked while the field is empty, which asks the service nothing.
  await screen.getByLabelText('Search all packs').click();
  // Two keystrokes within the typing pause lead to a single call, for `ho`.
  await userEvent.type(screen.getByLabelText('Search icons'), 'ho');
  await button('Open Phosphor').click();
  await expect.element(button('Pack')).toHaveTextContent('Phosphor');
  // The first call fetched the pack at the start and is left out, as are the method's name and the
  // limit on hits. Opening the found pack ends the search of all, so the last call has no third
  // argument.
  expect(calls.slice(1).map((call) => call.slice(1, 4))).toEqual([
    ['ho', 'icons', true],
    ['phosphor', 'icons'],
  ]);
});

// Only the first underscore becomes a space, and a removed `light-bg` leaves its hyphen and a
// space behind. `constructor` is a name that every plain object inherits, and it must still get
// the general text.
test.each([
  [refineCaptionName, 'load_balancer_two', 'Load balancer_two'],
  [refineCaptionName, 'queue-light-bg', 'Queue- '],
  [getShapeAIPlaceholder, 'uml-general', 'Generate UML diagram for '],
  [getShapeAIPlaceholder, 'constructor', 'Generate diagram for...'],
  [isShapeCaption, 'https://assets.example/shapes/mobilelayouts/feed.svg', true],
  [isShapeCaption, 'feed.svg', false],
])('%o of "%s"', (work, given, answer) => expect(work(given)).toBe(answer));
