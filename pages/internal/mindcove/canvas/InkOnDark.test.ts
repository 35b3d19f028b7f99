/*
 * Opens real boards in a browser and checks which components turn light on a dark ground, which
 * keep their colours, and that their pictures stay true. A test sets the theme or the board's own
 * colour, adds components and then reads the outcome from computed styles, or from a screenshot
 * where only painted pixels can tell. Marking runs by observers and timers after the change, so
 * outcomes are mostly polled; where a test reads at once, the moment itself is what it checks.
 * Theme, clock and stage are put back when a test ends, since they outlive the board.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import '#styles/index.css';
import { encodeDocument } from '#contract/powerups/document.ts';
import { withOps } from '#contract/powerups/rich-text.ts';
import { SheetStage } from '#editor/canvas/sheets/SheetStage.ts';
import { pageSheet } from '#editor/canvas/sheets/sheets.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { loadPage } from '#editor/model/saved/load-page.ts';
import { openTestBoard, storedNote } from '../testing/openTestBoard.ts';

/**
 * The colour stands only inside the encoded picture, not in a property of the component, so the
 * '#333' and '#fd6' cases below differ in nothing but the drawing itself.
 */
const stroke = (color: string) => ({
  dataUrl: `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" width="99" height="99"><path d="M0 0L99 99" stroke-width="3" stroke="${color}"/></svg>`)}`,
});
/**
 * A component that was not made stays null here, which equals neither true nor false, so the
 * comparison fails instead of a style being read from nothing.
 */
const isLightened = (component: QZ_Component | null) => component && isLight(component.element);
/** By a filter, or by the second colours of its drawing. */
const isLight = (element: Element) =>
  getComputedStyle(element).filter !== 'none' || [...element.children].some((drawing) => getComputedStyle(drawing).colorScheme === 'dark');

/**
 * The attribute on the body is one that InkOnDark observes, so setting it on an open board also
 * sets off a new reading of the board. It must be called while a test runs, as the clean-up is
 * tied to that test.
 */
function showTheme(theme: string): void {
  document.body.dataset.theme = theme;
  onTestFinished(() => document.body.removeAttribute('data-theme'));
}

test('on a dark board what has a colour of its own keeps it, all else follows the board, and nothing of that is stored', async () => {
  // Each case has a type, its x, its values and whether it should turn light. The note lies at 0,
  // so the text at 10 is on it and keeps its dark ink, while the same text at 300 is on the bare
  // board and follows.
  const cases = [
    ['QZ_Text', 300, {}, true],
    ['QZ_Text', 10, {}, false],
    ['QZ_Text', 300, { fontColor: '#FFD966' }, false],
    ['QZ_Arrowa', 300, {}, true],
    ['QZ_Rectangle2', 300, { fillType: 'none' }, true],
    ['QZ_Draw', 300, stroke('#333'), true],
    ['QZ_Draw', 300, stroke('#fd6'), false],
    ['QZ_Rectangle2', -300, { fillColors: ['#000000', '#000000'] }, false],
    ...['QZ_ImageComp', 'QZ_BYOC'].map((type) => [type, -300, { fillType: 'none' }, false] as const),
    ['QZ_Embed', 2000, {}, true],
    ['QZ_Note', -300, {}, false],
    ['QZ_AdvancedDataGrid', -1400, {}, true],
    ['QZ_PieChart2', -900, {}, true],
    ['QZ_PieChart2', -900, { fillColors: ['#FFF2CC', '#FFF2CC'] }, false],
    ['QZ_Kanban_ID', 800, {}, true],
    ['QZ_CheckList_ID', 800, {}, true],
    ['QZ_GanttChart_ID', 800, {}, true],
    ['QZ_StepNav', 800, {}, true],
    ['QZ_SketchCheckBox', 800, {}, true],
    ['QZ_Kanban_ID', 800, { kanbanTheme: 'dark' }, false],
  ] as const;
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0));
  const added: (QZ_Component | null)[] = [];
  // Added one after another, so that the results stand in the order of the cases and can be
  // compared by index.
  for (const [type, x, values] of cases) added.push(await editor.invokeComponent(type, 'new', x, 10, { values, noselectcomp: true }));
  // Taken while the board is still light. The same XML after everything has been marked shows that
  // marking leaves the document alone.
  const stored = page.formXML();
  showTheme('dark');
  await expect.poll(() => added.map(isLightened)).toEqual(cases.map((each) => each[3]));
  expect([getComputedStyle(editor.canvas.holder).backgroundColor, page.formXML()]).toEqual(['rgb(29, 32, 31)', stored]);

  // Only the note moves, from 0 to 290, so the text at 300 now lies on it and the one at 10 is
  // bare. Both answers swap, although neither text was touched: a change beneath a component must
  // lead to a new look at it.
  editor.getComponentById('a')?.moveBy(290, 0);
  await expect.poll(() => added.slice(0, 2).map(isLightened)).toEqual([false, true]);
});

// One expected value serves both the ground and the text on it. A ground without a colour of its
// own turns dark with the board, so its text must turn light; a ground that keeps its colour must
// keep dark text too, or the text would fade on it.
test.each([
  ['QZ_Rectangle2', {}, true],
  ['QZ_Rectangle2', { fillColors: ['#FFE976', '#FFE976'] }, false],
  ['QZ_SketchRectangle', {}, true],
  ['QZ_SketchRectangle', { fillColor: '#FFE976' }, false],
  ['QZ_Section', {}, true],
  ['QZ_MindMap_ID', {}, true],
  ['QZ_MindMap_ID', { mindmapTheme: 'dark' }, false],
  ['QZ_Document_ID', {}, true],
  ['QZ_BoardTable_ID', {}, true],
  ['QZ_Spreadsheet_ID', {}, true],
  ['QZ_KnowledgeGraph_ID', {}, true],
  ['QZ_CodeBlock_ID', { codeTheme: 'monokai' }, false],
  ['QZ_Wireframe_ID', {}, true],
  ['QZ_Wireframe_ID', { wireframeData: '{"version":1,"nodes":[],"device":"phone"}' }, false],
])('%s with %j and a text on it follow a dark board: %s', async (type, values, follows) => {
  showTheme('dark');
  const { editor } = await openTestBoard();
  const ground = await editor.invokeComponent(type, 'new', 5000, 5000, { values: { ...values, esize: { width: 200, height: 100 } } });
  // From 5020 to 5060 across and 5040 to 5060 down, the text lies wholly within the ground, which
  // reaches from 5000 to 5200 and to 5100.
  const text = await editor.invokeComponent('QZ_Text', 'new', 5020, 5040, { values: { esize: { width: 40, height: 20 } } });
  await expect.poll(() => [ground, text].map(isLightened)).toEqual([follows, follows]);
});

test('on a dark board, what comes with each frame is light at once where looking over the board costs little', async () => {
  showTheme('dark');
  const { editor } = await openTestBoard();
  // Frames last as long as on a quiet machine, and what happens between two readings of the clock takes next to nothing.
  let now = performance.now();
  // The pause after a look is twenty times what the look took, by this clock. If a look spans two
  // readings it seems to take 0.02 ms, which gives a pause of 0.4 ms, so it is over well before
  // the next frame 16 ms later.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 0.01));
  onTestFinished(() => void vi.restoreAllMocks());
  const seen: unknown[] = [];
  for (let frame = 0; frame < 12; frame++) {
    now += 16;
    const text = await editor.createComponent('QZ_Text', 5000, 5000 + frame * 50);
    // Exactly one frame is awaited and nothing is polled. Polling would also succeed when the text
    // turned light only after the longest pause of 120 ms, as a visible flash of dark ink.
    await new Promise(requestAnimationFrame);
    seen.push(isLightened(text));
  }
  expect(seen).toEqual(seen.map(() => true));
});

test('looking over a dark board draws nothing of a page that is on its way', async () => {
  const { editor } = await openTestBoard();
  showTheme('dark');
  const coming = new QZ_Page();
  const texts = ['a', 'b'].map((id) => `<component type="QZ_Text" eid="${id}" cid="${id}"><settings></settings></component>`);
  // The page is loaded into an object of its own and never shown, so its components need no
  // elements yet.
  await loadPage(coming, `<component type="Page"><settings></settings><children>${texts.join('')}</children></component>`);
  const [drawn, other] = coming.childComponents.data;
  // Reading the element gives the first text one, while the second is left alone. The class is
  // taken off in case it was set as the element was made, so that its return can only come from a
  // later look.
  drawn?.element.classList.remove('is-lightened');
  // Marking takes its page from the editor, so this makes the loaded page the one that is looked
  // over.
  Object.assign(editor, { page: coming });
  // An added child is what the observer of the pages waits for; it stands in for any change and
  // starts the look.
  editor.canvas.pages.append(document.createElement('i'));
  await expect.poll(() => drawn?.element.classList.contains('is-lightened')).toBe(true);
  // Read only after the first text has been marked, since before that the look might not have
  // happened and the check would say nothing.
  expect(other?.hasElement).toBe(false);
});

test('a board is known to be dark before its page shows, for what is drawn of that ahead', async () => {
  const { editor } = await openTestBoard();
  showTheme('dark');
  // This reads the board directly. Nothing is awaited between the change of theme and the check,
  // so the observers, which are called back later, cannot have set the class.
  editor.changeBackgroundColor();
  expect(document.body.classList.contains('has-dark-board')).toBe(true);
});

test.each(['dark', 'light'])('in the %s theme the ground under all things is the board’s', async (theme) => {
  showTheme(theme);
  const { holder, pages } = (await openTestBoard()).editor.canvas;
  // The two colours are compared with each other, not with fixed values, so the test holds for
  // both themes and for later changes of their colours.
  expect(getComputedStyle(pages, '::before').backgroundColor).toBe(getComputedStyle(holder).backgroundColor);
});

test('the sections of a template are dark with the board from the first moment, as white ones are', async () => {
  showTheme('dark');
  const section = (theme: string) =>
    `<component type="QZ_Section" eid="${theme}" cid="${theme}" x="0" y="0" w="600" h="400"><settings><property name="theme" type="String">${theme}</property></settings></component>`;
  // The theme is dark before the board opens, so the sections are marked as they load and not by a
  // later change. The one in 'ink' is the exception that stays as it is.
  const { page } = await openTestBoard(section('white') + section('mint') + section('ink'));
  await expect.poll(() => page.childComponents.data.map(isLightened)).toEqual([true, true, false]);
});

test.each([
  ['dark', '#fbf6e9', false],
  ['light', '#2b302e', true],
])('in the %s theme a board of the colour %s keeps it', async (theme, color, isLight) => {
  showTheme(theme);
  const { editor } = await openTestBoard();
  const text = await editor.createComponent('QZ_Text', 5000, 5000);
  // The text first follows the theme. Waiting for that makes the next check one of a real change:
  // from light to dark ink in the dark theme, and the other way round in the light one.
  await expect.poll(() => isLightened(text)).toBe(theme === 'dark');
  (await editor.use('gridController'))?.setBackground(color);
  await expect.poll(() => isLightened(text)).toBe(isLight);
});

test.each([
  ['#2b302e', 'IDEAMODE', [true, false]],
  ['#fbf6e9', 'IDEAMODE', [false, false]],
  ['#2b302e', 'wireframe', [false, false]],
])('on a picture of a page of the colour %s (%s) a text and one on a note are light: %j', async (color, kind, areLight) => {
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0));
  // The text at 300 lies beside the note and the one at 10 on it, in the order of the two expected
  // values.
  for (const x of [300, 10]) await editor.invokeComponent('QZ_Text', 'new', x, 10, { noselectcomp: true });
  (await editor.use('gridController'))?.setBackground(color);
  qz_main.IDEAMODE = kind === 'IDEAMODE';
  // Made after the colour and the mode are set, because the picture is read once below, without
  // polling.
  const stage = new SheetStage(editor, await pageSheet(editor, page));
  await stage.show(document.body);
  onTestFinished(() => stage.remove());
  // The note was there first and so comes first among the elements; without it the two texts
  // remain, in the order they were added.
  const texts = [...stage.element.querySelectorAll('.qzWFCompCls')].slice(1);
  expect(texts.map(isLight)).toEqual(areLight);
});

test.each([
  ['#FFE976', false],
  ['#FFFFFF', true],
])('the stroke of a co-editor shows light while it is drawn; one that leads out of a section in %s: %s', async (color, isLight) => {
  showTheme('dark');
  const { editor, page } = await openTestBoard('<component type="QZ_Section" eid="s" cid="s" x="0" y="0" w="600" h="400"></component>');
  // Both colours are set alike, so the section has one plain ground. White follows the dark board,
  // while '#FFE976' is a colour of its own.
  QZ_ChangeManager.edit(page.childComponents.data, (section) => Object.assign(section, { fillColors: [color, color] }));
  // A dark stroke, as '#333' is, that begins left of the section. While it is being drawn only its
  // own colour counts and not what lies below, so it is expected to be light in both cases.
  const drawn = { type: 'updateDraw', event: 'mousedown', x: -50, y: 0, strokeStyle: 'rgba(51,51,51,1)', lineWidth: 3 };
  (await editor.use('drawController'))?.others.show(drawn as never, page.eid, 'grace');
  await expect.poll(() => getComputedStyle(document.querySelector('.editor-stroke') as Element).filter).not.toBe('none');
  const add = (x: number) => editor.invokeComponent('QZ_Draw', 'new', x, 100, { values: stroke('#333'), noselectcomp: true });
  // The first stroke begins at 540, inside the section that ends at 600, and so depends on the
  // section's colour. The second, at 700, lies on the bare board and is light either way.
  const added = [await add(540), await add(700)];
  await expect.poll(() => added.map(isLightened)).toEqual([isLight, true]);
});

test('on the print of a dark board long documents stay light, as the browser takes minutes for their filter, and so does what lies on them', async () => {
  const { editor } = await openTestBoard();
  (await editor.use('gridController'))?.setBackground('#2b302e');
  const doctext = JSON.stringify(withOps({}, [{ insert: 'A paragraph\n'.repeat(1500) }]));
  // The first text lies on the document and the second, at 4700, to the left of it. Only what lies
  // on the document should share its fate on paper.
  const items = [
    await editor.invokeComponent('QZ_Document_ID', 'new', 5000, 5000, { values: { doctext }, noselectcomp: true }),
    await editor.invokeComponent('QZ_Text', 'new', 5100, 5200, { noselectcomp: true }),
    await editor.invokeComponent('QZ_Text', 'new', 4700, 5200, { noselectcomp: true }),
  ];
  // The document must be long enough to be cut, and all three must be light on the screen, before
  // the print begins; otherwise the dark ink found later would prove nothing.
  await expect.poll(() => [items[0]?.isCut, ...items.map(isLightened)]).toEqual([true, true, true, true]);
  // While the editor is printing, a wanted look is only put off by 120 ms each time, so the marks
  // made for the print must outlast the frame awaited next.
  dispatchEvent(new Event('beforeprint'));
  // The board would be looked over again by now.
  await new Promise(requestAnimationFrame);
  // Kept in a variable because the styles are live, and the end of the print changes them back at
  // once.
  const printed = items.map(isLightened);
  dispatchEvent(new Event('afterprint'));
  expect([printed, items.map(isLightened)]).toEqual([
    [false, false, true],
    [true, true, true],
  ]);
});

test('a long document without a fill can be read on paper, whatever colour its words have for a dark board', async () => {
  const { editor } = await openTestBoard();
  (await editor.use('gridController'))?.setBackground('#2b302e');
  const doctext = JSON.stringify(withOps({}, [{ insert: 'A paragraph\n'.repeat(1500) }]));
  const add = (fontColor: string) =>
    editor.invokeComponent('QZ_Document_ID', 'new', 5000, 5000, { values: { doctext, fontColor, fillType: 'none' }, noselectcomp: true });
  // On this dark board the words in '#333333' have to be lightened, while white ones already show
  // well and are left alone. Without a fill neither document has a ground of its own that could
  // carry its words on paper.
  const documents = [await add('#333333'), await add('#ffffff')];
  await expect
    .poll(() => documents.map((each) => [each?.isCut, isLightened(each)]))
    .toEqual([
      [true, true],
      [true, false],
    ]);
  const grounds = (elements: Iterable<Element | undefined>) =>
    Array.from(elements, (element) => element && getComputedStyle(element).backgroundColor);
  const onBoard = () => grounds(documents.map((each) => each?.element));
  dispatchEvent(new Event('beforeprint'));
  // Both readings belong to the time of the print. The document with dark words gets a white
  // ground on the board, and the one with white words a dark ground on its sheet; afterwards both
  // are without one again.
  const printed = [onBoard(), grounds(document.querySelectorAll('.sheet-pages > *'))];
  dispatchEvent(new Event('afterprint'));
  const none = 'rgba(0, 0, 0, 0)';
  expect([...printed, onBoard()]).toEqual([
    ['rgb(255, 255, 255)', none],
    [none, 'rgb(31, 41, 37)'],
    [none, none],
  ]);
});

/**
 * The drawing is percent-encoded as a whole, so no character in it can end the address early, and
 * a fragment can still be added behind it.
 */
const square = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="60" height="60"><path fill="${color}" d="M0 0h60v60H0"/></svg>`)}`;
const blue = square('blue');
const card = { id: 'a', title: 'A', coverType: 'image', coverFileID: 'a.png' };
const task = { id: 'a', title: 'A', startDate: '2027-01-01', dueDate: '2027-01-05', assignees: [{ id: 'ada@example.com', name: 'Ada' }] };
const table = {
  v: 1,
  cols: [{ id: 'a', name: 'A', type: 'icon', width: 160 }],
  rows: [{ id: 'r', cells: { a: blue } }],
  style: { theme: 'clean', header: null, band: false, borders: 'rows', dense: false, scroll: true },
};

test.each([
  ['QZ_Markdown2_ID', { markdowntext: 'One\n\n![A](a.png)\n\nTwo' }],
  ['QZ_Markdown2_ID', { markdowntext: '- [x] ![A](a.png)' }],
  ['QZ_Poll_ID', { pollOptions: [{ text: 'A', image: blue }] }],
  ['QZ_BoardTable_ID', { tableData: JSON.stringify(table) }],
  ['QZ_GanttChart_ID', { ganttData: encodeDocument({ columns: [{ id: 'a', title: 'A', cards: [task] }], settings: {} }) }],
  ['QZ_Kanban_ID', { kanbanData: encodeDocument({ columns: [{ id: 'a', title: 'A', cards: [card] }], settings: {} }) }],
  [
    'QZ_TreeDiagram_ID',
    {
      treeData: encodeDocument({
        treeData: { nodeData: { id: 'a', name: 'A', root: true, children: [], image: blue, imageType: 'image' }, theme: 'default' },
      }),
    },
  ],
])('on a dark board a picture in %s is as blue as it was', async (type, values) => {
  showTheme('dark');
  const { editor } = await openTestBoard();
  const component = await editor.invokeComponent(type, 'new', 5000, 5000, { values: { ...values, esize: { width: 600, height: 300 } } });
  // The component as a whole has to be light first. Otherwise the picture would be blue merely
  // because nothing had been changed yet.
  await expect.poll(() => isLightened(component)).toBe(true);
  // A face without a photo gets one.
  const face = () => component?.element.querySelector('.gantt-people > .qz-avatar');
  // Takes the first image of the component. The people of a Gantt chart may show none, so there
  // one is put into the avatar, where a photo would stand.
  const picture = () => (component?.element.querySelector('img') ?? face()?.appendChild(new Image()) ?? null) as HTMLImageElement;
  await expect.poll(picture).not.toBeNull();
  // Whatever the component was loading, such as 'a.png', gives way to the blue square, so the
  // expected colour is known for every type.
  Object.assign(picture(), { src: blue, hidden: false });
  await expect.poll(() => colorOf(picture())).toEqual([0, 0, 255]);
});

test('on a dark board an icon in one colour is as light as the words beside it', async () => {
  showTheme('dark');
  const { editor } = await openTestBoard();
  // The fragment names an icon file without changing what is painted. The plain blue square of the
  // test above, which has no such name, keeps its colour; this black one should come out fully
  // white.
  const icon = `${square('black')}#/svg/default/home.svg`;
  const values = { tableData: JSON.stringify({ ...table, rows: [{ id: 'r', cells: { a: icon } }] }), esize: { width: 600, height: 300 } };
  const component = await editor.invokeComponent('QZ_BoardTable_ID', 'new', 5000, 5000, { values });
  const picture = () => component?.element.querySelector('img') as HTMLImageElement;
  await expect.poll(picture).not.toBeNull();
  picture().src = icon;
  await expect.poll(() => colorOf(picture())).toEqual([255, 255, 255]);
});

// Thick borders, large blocks as letters and plain fills see to it that the middle of each
// drawing, the one point that is sampled, shows the colour in question.
test.each([
  ['QZ_Rectangle2', { fillColors: ['#FFFFFF', '#FFFFFF'] }],
  ['QZ_Rectangle2', { text: '█████████', fontSize: 60, fontColor: '#102040' }],
  ['QZ_Text', { text: '<b>█████████</b>', fontSize: 60, fontColor: '#7A0019' }],
  ['QZ_Text', { text: '<span style="font-weight: bold; color: rgb(122, 0, 25);">█████████</span>', fontSize: 60 }],
  ['QZ_Ellipse2', { fillType: 'linear-vertical', fillColors: ['#FFFFFF', '#FFFFFF'] }],
  ['QZ_Triangle', { borderWidth: 60, borderColor: '#004400' }],
  ['QZ_HRuler2', { borderWidth: 60, borderColor: '#0000FF' }],
  ['QZ_ArrowPath', { arrowThickness: 60, arrowColor: '#333' }],
])('%s with %j has the colours on a dark board that a filter would give it', async (type, values) => {
  showTheme('dark');
  const { editor } = await openTestBoard();
  const component = await editor.invokeComponent(type, 'new', 5000, 5000, { values, noselectcomp: true });
  await expect.poll(() => isLightened(component)).toBe(true);
  const drawing = component?.element.querySelector('[data-toned]') as Element;
  const own = await colorOf(drawing);
  // Without this mark the drawing loses its second colours and the component falls back to the
  // filter, so the same point can be sampled both ways.
  drawing.removeAttribute('data-toned');
  expect(getComputedStyle(component?.element as Element).filter).not.toBe('none');
  const filtered = await colorOf(drawing);
  // Each channel may differ by up to 2, which leaves room for rounding: 200 beside 202 passes, 203
  // does not. The message shows both colours, as the three truth values alone would not.
  expect(
    own.map((channel, index) => Math.abs(channel - (filtered[index] ?? 0)) < 3),
    `${own} and ${filtered}`,
  ).toEqual([true, true, true]);
});

test('on a dark board emoji keep their colours beside links and coloured words, which a filter changes only where it must', async () => {
  showTheme('dark');
  const { editor } = await openTestBoard();
  const add = (text: string) => editor.invokeComponent('QZ_Text', 'new', 5000, 5000, { values: { text }, noselectcomp: true });
  // The second value tells whether a filter is expected. Links and simple colours can be toned one
  // by one, which spares the emoji; a named colour, a border, a mark or an image in the text calls
  // for the filter on the whole.
  const cases = [
    ['<b>Done</b> 🎉 ❤️', false],
    ['<a href="https://example.com" target="_blank">Plan</a> 🎉', false],
    ['<div style="text-align: center;"><span style="color: #c00; background-color: initial;">Done</span> 🎉</div>', false],
    ['<span style="color: crimson">Done</span> 🎉', true],
    ['<span style="font-size: 20px; border: 1px solid red">Done</span>', true],
    ['<mark>Done</mark>', true],
    ['<img src="a.png">', true],
  ] as const;
  const texts: (QZ_Component | null)[] = [];
  for (const [text] of cases) texts.push(await add(text));
  await expect.poll(() => texts.map(isLightened)).toEqual(cases.map(() => true));
  // The poll before accepts either way of lightening, so this separates them: a filter for some
  // texts, second colours for the others.
  expect(texts.map((text) => text && getComputedStyle(text.element).filter !== 'none')).toEqual(cases.map(([, isFiltered]) => isFiltered));
});

test.each(['QZ_Text', 'QZ_Triangle'])(
  'the words of a %s stay light while they are written on a dark board, and bring no colours into the text',
  async (type) => {
    showTheme('dark');
    const { editor } = await openTestBoard();
    const component = await editor.invokeComponent(type, 'new', 5000, 5000, { values: { text: 'One<div>two</div>' } });
    await expect.poll(() => isLightened(component)).toBe(true);
    editor.editText();
    const field = component?.element.querySelector('[contenteditable]') as HTMLElement;
    // The field still computes to '#333333' while the component counts as light, so the lightening
    // does not pass through the colour that an editing command would copy.
    expect([getComputedStyle(field).color, isLightened(component)]).toEqual(['rgb(51, 51, 51)', true]);
    // With the caret at the start of the second line, deleting joins it to the first. Browsers
    // tend to write the computed look into inline styles when they join lines, which is how a
    // colour could slip into the text.
    getSelection()?.collapse(field.lastChild, 0);
    document.execCommand('delete');
    editor.stopEditingText();
    // The colour must follow a quote or a space to count, so 'background-color:' is not taken for
    // it.
    expect(component).toHaveProperty('text', expect.not.stringMatching(/[" ]color:/));
  },
);

/** The colour that the screen shows in the middle of an element. */
async function colorOf(element: Element): Promise<number[]> {
  // Computed styles do not tell what filters on an element and those around it add up to, so the
  // painted pixels are read.
  const base64 = await screen.screenshot({ element, save: false });
  const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
  await picture.decode();
  const pen = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  // Shifted by half its size, the picture has its middle on the single pixel of the canvas: one of
  // 60 by 60 is drawn at -30, -30, so its pixel at 30, 30 is read.
  pen.drawImage(picture, -picture.width / 2, -picture.height / 2);
  return [...pen.getImageData(0, 0, 1, 1).data].slice(0, 3);
}
