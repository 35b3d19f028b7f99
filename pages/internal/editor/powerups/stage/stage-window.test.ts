/*
 * Drives the design editor in a real browser page: each test that opens a design puts one on a
 * board, steps inside it, then presses, types and drags as a user would. The setup function builds
 * the board and hands back helpers that turn places of the drawing into places to press and read
 * the document afterwards. Results are checked both in the document and in the page, with polling
 * where the page follows later. The locators for the tools, layers and properties are shared by
 * all tests, so the accessible names they search for must stay as they are.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { getDockedBar } from '#common/utils/canvas-layout.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { workKeepingOperations } from '#editor/room/keeping.ts';
import { roleOperations } from '#editor/room/roles.ts';
import { setBackOperations } from '#editor/room/set-back.ts';
import { canvasAtHand, nextFrame } from '#editor/testing/canvas-at-hand.ts';
import type { QZ_Design_ID } from '../design/QZ_Design_ID.ts';

/**
 * Places and sizes are in units of the page, which is 1080 by 1080. The later entries of the list
 * are drawn in front, and the tests on layers count on that order.
 */
const box = (id: string, x: number, y: number, more: object = {}) => ({ id, type: 'shape', x, y, w: 100, h: 80, ...more });
const els = [
  box('a', 60, 60),
  box('b', 300, 60),
  box('c', 60, 300, { g: 'g' }),
  box('d', 200, 320, { g: 'g', name: 'Sun' }),
  { id: 't', type: 'text', text: 'Hello there', x: 300, y: 500, w: 400, size: 60 },
];

/** Somebody works inside a design; places are those of its drawing. On a board, which has no panel at the right, the properties float. */
async function openDesign({ hasPanel = false } = {}) {
  // The fixed size of the window matters, because the tests press at computed places and check on
  // which side of a selection the bar finds room.
  await screen.viewport(1280, 800);
  const { editor, page, add, doubleClick, drag, send } = await canvasAtHand();
  editor.opensFullPanel = hasPanel;
  const design = await add<QZ_Design_ID>('QZ_Design_ID', {
    ecoordinates: { x: 300, y: 60 },
    designData: encodeDocument({ pages: [{ w: 1080, h: 1080, els }] }),
  } as never);
  // The new design has to be drawn before the view moves and the double click looks for it.
  await nextFrame();
  editor.showBox({ x: 0, y: 0, width: 900, height: 640 });
  // The page is drawn at half size with its corner at 300, 88. The middle of box a, at 110, 100,
  // is therefore pressed at 355, 138.
  const at = (x: number, y: number) => ({ x: 300 + x / 2, y: 88 + y / 2 });
  // Nothing of the drawing lies at 900, 900, so this steps inside without picking an element. The
  // stage appears later, hence the poll.
  await doubleClick(at(900, 900));
  await expect.poll(() => design.stage).toBeTruthy();
  await nextFrame();
  // Looks the element up anew in the first page at each call, so that a test sees the present
  // state and not an object from before a change.
  const element = (id: string) => design.document?.pages[0]?.els.find((each) => each.id === id);
  return { editor, page, design, at, drag, send, doubleClick, element, selected: () => design.stage?.selection.ids };
}

/**
 * Locators search when they are used, not when they are made. That is why these can stand here
 * before any design is open.
 */
const tools = screen.getByRole('toolbar', { name: 'Design tools' });
const layers = screen.getByRole('region', { name: 'Layers' });
const properties = screen.getByRole('region', { name: 'Properties' });
/**
 * The exact match keeps a short name from also finding rows whose names merely contain it.
 */
const row = (name: string) => layers.getByRole('treeitem', { name, exact: true });

test('the tools are there while somebody is inside, and keys right after a click are about the things', async () => {
  const { editor, page, design, at, drag, selected } = await openDesign();
  expect(getDockedBar()).toBe(tools.element());
  await drag(at(110, 100));
  expect(selected()).toEqual(['a']);
  const bar = document.querySelector('.stage-bar');
  // The > holds the key down, and the release comes two steps later. In between, the bar must
  // still be the same element: one that was replaced during the move would no longer be connected.
  await userEvent.keyboard('{ArrowRight>}');
  await nextFrame();
  expect(bar?.isConnected).toBe(true);
  await userEvent.keyboard('{/ArrowRight}{Control>}d{/Control}');
  // Duplicating makes six elements of five, while the board still holds one component. Had the
  // keys gone to the board, the second number would have changed instead.
  expect([design.document?.pages[0]?.els.length, page.childComponents.data.length]).toEqual([6, 1]);
  await userEvent.keyboard('{Delete}{Control>}z{/Control}');
  expect([design.document?.pages[0]?.els.length, page.childComponents.data.length]).toEqual([6, 1]);
  await userEvent.keyboard('{Tab}');
  expect(tools.element().contains(document.activeElement)).toBe(true);
  // Focus goes back from the tools to the drawing first, so that Escape leaves the design. Once
  // outside, the design itself is what is selected.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Escape}');
  expect([editor.inside, editor.selectedItems]).toEqual([null, [design]]);
  await expect.poll(() => [getDockedBar(), document.querySelector('.stage-toolbar, .stage-bar')]).toEqual([undefined, null]);
});

test('the small bar stands above what is selected, or below where something lies above', async () => {
  const { at, drag } = await openDesign();
  const isAboveText = async () => {
    await drag(at(400, 530));
    await nextFrame();
    // Without the element this gives NaN, and a comparison with NaN is false. The answer true
    // therefore needs both the bar and its anchor on the page.
    const topOf = (name: string) => document.querySelector(name)?.getBoundingClientRect().top ?? Number.NaN;
    return topOf('.stage-bar') < topOf('.stage-anchor');
  };
  expect(await isAboveText()).toBe(false);
  // Hits the middle of d, which spans 200 to 300 across and 320 to 400 down and shares the group g
  // with c. Deleting it frees the room over the text, which starts at 500.
  await drag(at(250, 360));
  await userEvent.keyboard('{Delete}');
  expect(await isAboveText()).toBe(true);
});

test('a text is written where it stands, in place of what was drawn there', async () => {
  const { design, at, doubleClick, drag, element } = await openDesign();
  await doubleClick(at(400, 530));
  // While the text is being written its drawn element is gone, or the words would show twice.
  expect(design.canvas.elementOf('t')).toBeNull();
  await userEvent.keyboard('Good day{Enter}to ');
  await tools.getByRole('button', { name: 'Properties' }).click();
  await properties.getByRole('spinbutton', { name: 'W', exact: true }).fill('500');
  await userEvent.keyboard('{Enter}');
  // After a width is confirmed with Enter, the focus has to return to the text, because the next
  // keys are meant to go on with the sentence.
  await expect.poll(() => document.activeElement).toBe(design.stage?.writing.field);
  await userEvent.keyboard('yuo');
  await tools.getByRole('button', { name: 'Properties' }).click();
  // Two letters go from "yuo", which leaves "y", and "ou" completes "you". This shows that
  // pressing the button again did not end the writing or move the caret.
  await userEvent.keyboard('{Backspace}{Backspace}ou');
  await drag(at(900, 900));
  expect(element('t')).toMatchObject({ text: 'Good day\nto you', w: 500 });
  expect(design.canvas.elementOf('t')?.textContent).toContain('Good day');
});

test('what is being written stays on its page when another is added, and is on the copy of that', async () => {
  const { design, at, doubleClick } = await openDesign();
  await doubleClick(at(400, 530));
  await userEvent.keyboard('Good day');
  // The text is still being written when the menu opens, so its words must reach the document
  // before the page is duplicated.
  await tools.getByRole('button', { name: 'Page', exact: true }).click();
  await screen.getByRole('menuitem', { name: 'Duplicate page' }).click();
  await doubleClick(at(400, 530));
  await userEvent.keyboard('Good night');
  await tools.getByRole('button', { name: 'Add page' }).click();
  // Gives one list of texts per page, with the shapes left out. The second page reads differently
  // from the first, so the copy does not share its elements, and the added page is empty.
  const texts = design.document?.pages.map(({ els }) => els.flatMap((element) => (element.type === 'text' ? element.text : [])));
  expect(texts).toEqual([['Good day'], ['Good night'], []]);
});

test('the properties follow the selection, outlast what they open, and close with a press beside the design', async () => {
  const { at, drag, element } = await openDesign();
  await drag(at(110, 100));
  await tools.getByRole('button', { name: 'Properties' }).click();
  const width = properties.getByRole('spinbutton', { name: 'W', exact: true });
  await width.fill('150');
  await userEvent.keyboard('{Enter}');
  expect(element('a')?.w).toBe(150);
  await drag(at(400, 530));
  await expect.element(width).toHaveValue(400);
  await screen.getByRole('toolbar', { name: 'Selection' }).getByRole('button', { name: 'Align' }).click();
  await screen.getByRole('menuitem', { name: 'Align Right' }).click();
  // The right edge of the page is at 1080 and the text is 400 wide, so its left edge comes to 1080
  // - 400 = 680.
  expect(element('t')?.x).toBe(680);
  await expect.element(width).toBeVisible();
  // These are plain places, not those of the drawing: 200 lies left of the design, which starts at
  // 300.
  await drag({ x: 200, y: 680 });
  await expect.poll(() => properties.query()).toBeNull();
});

test('where the window has a panel, that is about what is selected inside, and the name of the design brings its own back', async () => {
  const { editor, at, drag, element } = await openDesign({ hasPanel: true });
  const side = screen.getByRole('complementary', { name: 'Properties' });
  await expect.element(tools.getByRole('button', { name: 'Layers' })).toBeVisible();
  // With a panel at the side the tools offer no button for the properties, and the floating ones
  // must not open either.
  expect(tools.getByRole('button', { name: 'Properties' }).query()).toBeNull();
  await drag(at(110, 100));
  const width = side.getByRole('spinbutton', { name: 'W', exact: true });
  await expect.element(width).toHaveValue(100);
  await width.fill('150');
  await userEvent.keyboard('{Enter}');
  expect(element('a')?.w).toBe(150);
  expect(properties.query()).toBeNull();
  // Shows the settings of the design in the panel while somebody is still inside. The next press
  // on an element turns the panel back to that element.
  await side.getByRole('button', { name: 'Design' }).click();
  await expect.element(side.getByRole('button', { name: 'Focus mode' })).toBeVisible();
  await drag(at(110, 100));
  await expect.element(width).toHaveValue(150);
  await drag(at(400, 530));
  await expect.element(width).toHaveValue(400);
  await userEvent.keyboard('{Escape}{Escape}');
  await expect.poll(() => editor.inside).toBeNull();
  await expect.element(side.getByRole('button', { name: 'Focus mode' })).toBeVisible();
});

test('the bar over a selection does not stick out from behind a panel that covers that', async () => {
  const { design, at, drag } = await openDesign();
  await drag(at(110, 100));
  const bar = screen.getByRole('toolbar', { name: 'Selection' });
  await tools.getByRole('button', { name: 'Layers' }).click();
  await expect.element(bar).toBeVisible();
  const [head, drawing] = [layers.getByRole('heading'), screen.elementLocator(design.canvas.svg)];
  // At half size box a spans about 30 to 80 across and 30 to 70 down from the corner of the page,
  // so a panel dropped here covers it. Dropped at 300, it leaves the box free and the bar returns.
  await head.dropTo(drawing, { targetPosition: { x: 20, y: 5 } });
  await expect.poll(() => bar.query()).toBeNull();
  await head.dropTo(drawing, { targetPosition: { x: 300, y: 5 } });
  await expect.element(bar).toBeVisible();
});

test('rows of the layers select, name and move things, and follow what is selected in the drawing', async () => {
  const { design, at, drag, doubleClick, element, selected } = await openDesign();
  await tools.getByRole('button', { name: 'Layers' }).click();
  // Behind the name a row has buttons beneath the pointer.
  const position = { x: 60, y: 10 };
  await row('Text').click({ position });
  await row('Rectangle')
    .last()
    .click({ modifiers: ['Shift'], position });
  // The rows run from front to back, the reverse of the document. Shift takes everything between
  // the two clicks, and the group counts as one entry, not as c and d.
  expect(selected()).toEqual(['t', 'group:g', 'b', 'a']);
  await row('Text').click({ position });
  // Enter on a row starts naming it, and the spaces around the name are dropped.
  await userEvent.keyboard('{Enter}  Headline {Enter}');
  expect(element('t')?.name).toBe('Headline');
  await row('Headline').dblClick({ position });
  // An emptied name is removed from the element, not kept as an empty string, and the row is
  // called "Text" again.
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Enter}');
  expect(element('t')?.name).toBeUndefined();
  await row('Text').click({ position });
  // One DataTransfer serves both events, so the paste finds what the copy has put there without
  // the clipboard of the system.
  const clipboardData = new DataTransfer();
  for (const type of ['copy', 'paste'])
    document.activeElement?.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  await expect.poll(() => row('Text').all().length).toBe(2);
  await userEvent.keyboard('{Delete}');
  await expect.poll(() => row('Text').all().length).toBe(1);

  await layers.getByRole('button', { name: 'Close all groups' }).click();
  await expect.poll(() => row('Sun').query()).toBeNull();
  const search = layers.getByRole('searchbox');
  // Case and the space in front do not matter. Two rows remain, Sun and the group around it,
  // although the groups were closed before.
  await search.fill(' SUN');
  await expect.poll(() => layers.getByRole('treeitem').all().length).toBe(2);
  await search.fill('');
  await expect.poll(() => row('Sun').query()).toBeNull();
  // A double click reaches the single element within a group, and its row must come into view even
  // though the group was closed.
  await doubleClick(at(250, 360));
  expect(selected()).toEqual(['d']);
  await expect.element(row('Sun')).toHaveAttribute('aria-selected', 'true');

  await row('Text').dropTo(row('Group'));
  expect(design.document?.pages[0]?.els.map(({ id, g }) => `${id}${g ?? ''}`)).toEqual(['a', 'b', 'cg', 'dg', 'tg']);
  const tree = layers.getByRole('tree');
  // Aims at the free space under the last row. Dropping there takes the text out of the group and
  // puts it at the very back, first in the document.
  const below = { x: 60, y: tree.element().clientHeight - 8 };
  await row('Text').dropTo(tree, { targetPosition: below });
  expect(design.document?.pages[0]?.els.map(({ id, g }) => `${id}${g ?? ''}`)).toEqual(['t', 'a', 'b', 'cg', 'dg']);
  await drag(at(900, 900));
  await doubleClick(at(400, 530));
  await userEvent.keyboard('Hello Ada');
  // Locking has to store the words still being written, and not lose them or lock the old text.
  await row('Text').getByRole('button', { name: 'Lock' }).click();
  expect(element('t')).toMatchObject({ text: 'Hello Ada', lock: true });
  await search.fill('hello');
  await expect.poll(() => layers.getByRole('treeitem').all().length).toBe(1);
});

test('while the layers are open, what lies under the pointer is outlined and its row marked', async () => {
  const { at, send } = await openDesign();
  const outlined = () => document.querySelector('.stage-outline.is-hovered') !== null;
  send('pointermove', at(110, 100));
  await nextFrame();
  // The same movement is sent before and after the layers open, so only the open panel can account
  // for the outline.
  expect(outlined()).toBe(false);
  await tools.getByRole('button', { name: 'Layers' }).click();
  send('pointermove', at(110, 100));
  await expect.poll(outlined).toBe(true);
  await expect.poll(() => layers.element().querySelector('.is-hinted')?.getAttribute('data-id')).toBe('a');
});

/**
 * Stands in for a room with just enough for the operation on lost access to run on it. Losing
 * company does nothing here.
 */
const room = { ...workKeepingOperations, ...roleOperations, ...setBackOperations, loseCompany: () => {}, own: { all: [] } };

// Both ways out run through the same body: the first takes away the right to edit, the second
// removes the component that the user is inside of.
test.each([
  ['may only look any more', (editor: EditorController) => roleOperations.loseAccess.call({ ...room, editor } as never, '')],
  ['has lost the design to a co-editor', (editor: EditorController) => editor.page?.removeComponent(editor.inside?.eid ?? '')],
])('whoever %s is outside at once, and can paste what they were writing', async (_who, happen) => {
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const { editor, at, doubleClick, element } = await openDesign();
  await doubleClick(at(400, 530));
  await userEvent.keyboard('Good day');
  happen(editor);
  // There is no waiting before this check, so leaving must happen within the call itself. The
  // document keeps its old text, and the unfinished words go to the clipboard.
  expect([editor.inside, element('t'), copy.mock.lastCall]).toMatchObject([null, { text: 'Hello there' }, ['Good day']]);
  await expect.poll(() => document.querySelector('.stage-toolbar, .stage-bar, .stage-words')).toBeNull();
});

test('the background is a press away, and closed by the next one', async () => {
  const { at, drag } = await openDesign();
  await drag(at(110, 100));
  const background = tools.getByRole('button', { name: 'Background' });
  await background.click();
  // Box a is still selected, yet the heading must speak of the page. The second press on the same
  // button closes what the first one opened.
  await expect.element(properties.getByRole('heading', { name: 'Page 1080 × 1080' })).toBeVisible();
  await background.click();
  await expect.poll(() => properties.query()).toBeNull();
});
