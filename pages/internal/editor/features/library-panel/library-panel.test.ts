/*
 * These tests work from the inside out. The first ones drive the browser of the library against a
 * shop whose answers the test gives by hand, so the order in which listings arrive is chosen and
 * not left to chance. Others check the usage records in local storage, then the whole panel with
 * frames in an opened editor, and last the moving tiles on plain elements. Waiting follows the
 * same split: the hand-fed tests let pending promises run after each answer, while those in the
 * editor await the calls of the panel or poll.
 */
import '#styles/index.css';
import { render } from 'lit';
import { beforeEach, expect, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { QZ_FramePaletteTemplates } from '../../canvas/project/frame-templates/FrameTemplates.ts';
import type { LibraryItem, LibraryPage, LibraryTab } from '../../components/library/LibraryProvider.ts';
import type { QZ_WireframeLite_ID } from '../../components/sections/designs/QZ_WireframeLite_ID.ts';
import type { QZ_Wireframe_ID } from '../../powerups/wireframe/QZ_Wireframe_ID.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { openPowerUp, storedPowerUp } from '../../testing/open-power-up.ts';
import { icons } from '../artwork/feature.ts';
import { palette } from '../palette/feature.ts';
import { libraryPanel } from './feature.ts';
import { LibraryBrowser } from './LibraryBrowser.ts';
import { drawnPicture, followMotion } from './motion.ts';
import { recordUse, usedItems, withUsed } from './usage.ts';

/**
 * The label is the payload's key too, so two items with the same label count as one thing in the
 * usage records, whatever their group or picture.
 */
const item = (label: string, group = '', thumb = ''): LibraryItem => ({ label, group, thumb, payload: { key: label } });
/**
 * The extra fields are spread last, so they can replace even the packs and the tile that are built
 * here.
 */
const tab = (id: string, packs: string[], more: Partial<LibraryTab> = {}): LibraryTab => ({
  id,
  label: id,
  packs: packs.map((id) => ({ id, name: id })),
  tile: { size: [80, 80], hasCaption: true },
  ...more,
});

/** A shop that answers when it is told to. */
function openBrowser() {
  // Requests stay in the order in which they were made, and their index is how a test says which
  // one it answers.
  const asked: { request: object; answer: (page: LibraryPage | Error) => void }[] = [];
  const shop = {
    list: (request: object) =>
      new Promise<LibraryPage>((resolve, reject) => {
        asked.push({ request, answer: (page) => (page instanceof Error ? reject(page) : resolve(page)) });
      }),
    take: vi.fn(),
    tabChosen: vi.fn(),
    packChosen: vi.fn(),
    redraw: () => {},
  };
  const browser = new LibraryBrowser(shop);
  // The timeout lets the promise callbacks of the browser run before the test looks at it. An
  // index that was not asked for is passed over silently.
  const answer = async (index: number, page: LibraryPage | Error) => {
    asked[index]?.answer(page);
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { browser, shop, asked, answer };
}

// Usage is kept in local storage, so records of one test would otherwise change the order of items
// in the next.
beforeEach(() => localStorage.clear());

// In the first case pack d lies in tab two, which outweighs the saved tab one. In the last, no tab
// has the pack "gone", so tab two falls back to its own saved pack c.
test.each([
  ['a pack opens the tab that has it', 'one', 'd', ['two', 'd']],
  ['an unknown tab gives way to the first', 'none', '', ['one', 'a']],
  ['a tab opens at its own saved pack', 'two', 'gone', ['two', 'c']],
])('%s', (_name, savedTab, savedPack, shown) => {
  const { browser } = openBrowser();
  browser.start([tab('one', ['a', 'b']), tab('two', ['c', 'd'], { savedPack: 'c' })], savedTab, savedPack);
  expect([browser.tab.id, browser.pack]).toEqual(shown);
});

test('only the answer to the last search shows, and Enter waits for it', async () => {
  const { browser, shop, answer, asked } = openBrowser();
  browser.start([tab('one', ['a'], { searchServer: 'all' })]);
  // Request 0 is the listing at the start and stays unanswered. The two texts make requests 1 and
  // 2, each with an Enter while its answer is still pending.
  for (const text of ['ma', 'map']) {
    browser.type(text);
    browser.takeFirst();
  }
  // The newer answer comes first, so the stale one for "ma" arrives when Map already shows and
  // must not replace it.
  await answer(2, { items: [item('Map')] });
  await answer(1, { items: [item('Mast')] });
  expect(asked.map(({ request }) => request)).toMatchObject([{ query: '' }, { query: 'ma', allPacks: true }, { query: 'map' }]);
  expect(browser.items?.map(({ label }) => label)).toEqual(['Map']);
  // Enter was pressed twice but takes one item: the press that waited for "ma" must not take Mast,
  // nor Map a second time.
  expect(shop.take.mock.calls).toEqual([[expect.objectContaining({ label: 'Map' })]]);
});

test('what is found in all packs does not show in the small tiles of the open one', () => {
  const { browser } = openBrowser();
  const [large, small] = [
    { size: [112, 114] as const, hasCaption: true },
    { size: [48, 44] as const, hasCaption: false },
  ];
  // The open pack has a small tile of its own, which goes before that of the tab. In a search of
  // all packs the tile of the tab counts instead.
  browser.start([tab('one', ['icons'], { searchServer: 'all', tile: large, packs: [{ id: 'icons', name: 'Icons', tile: small }] })]);
  expect(browser.tile).toBe(small);
  browser.type('map');
  browser.takeFirst();
  expect(browser.tile).toBe(large);
});

test('a listing that failed can be tried again, and goes on where its next page failed', async () => {
  const { browser, answer, asked } = openBrowser();
  browser.start([tab('one', ['a'])]);
  await answer(0, new Error('no'));
  expect(browser.problem?.message).toBe('no');
  browser.retry();
  await answer(1, { items: [item('First')], next: '2' });
  // Not awaited here, because the page it asks for is only answered by the next line.
  void browser.fetchMore();
  await answer(2, new Error('no'));
  // While the problem stands, asking for more sends no request, so the count stays at three. Only
  // a retry asks again, and what it brings is added behind the first page.
  await browser.fetchMore();
  expect(asked).toHaveLength(3);
  browser.retry();
  await answer(3, { items: [item('Second')] });
  expect([browser.items?.map(({ label }) => label), browser.problem]).toEqual([['First', 'Second'], undefined]);
});

// Card is used at 1 and 3, which gives it a count of 2 and puts it first. List and Text have one
// use each, so the later time, 4 against 2, puts Text ahead. The second use of Card brings no
// picture, and the record keeps the one from the first.
test('what is used most comes first, as its provider draws it now', () => {
  const use = (label: string, now: number, thumb = '') => recordUse('wireframe', item(label, '', thumb), now);
  use('Card', 1, '<svg/>');
  use('List', 2);
  use('Card', 3);
  use('Text', 4);
  expect(usedItems('wireframe').map(({ label, n, t }) => [label, n, t])).toEqual([
    ['Card', 2, 3],
    ['Text', 1, 4],
    ['List', 1, 2],
  ]);
  // Kept markup would be run by whoever can write to the storage.
  expect(usedItems('wireframe')[0]?.thumb).toBe('data:image/svg+xml;charset=utf-8,%3Csvg%2F%3E');
  // Card and Text are not among these items and come from their records. List is, so its current
  // picture shows, and Box follows as unused. The strings would end in "Basic" if a group were
  // left.
  const common = [item('Box', 'Basic'), item('List', 'Basic', 'new.png')];
  expect(withUsed('wireframe', common).map(({ label, thumb, group }) => `${label} ${thumb}${group}`)).toEqual([
    expect.stringContaining('Card data:'),
    'Text ',
    'List new.png',
    'Box ',
  ]);
  // Standing alone drops Box, and the drawn Card now goes before the picture in its record.
  expect(withUsed('wireframe', common, { isAlone: true, drawn: [item('Card', '', 'now.png')] }).map(({ thumb }) => thumb)).toEqual([
    'now.png',
    '',
    'new.png',
  ]);
});

test('the panel follows its frame: it closes when a co-editor deletes it, and a late provider opens nothing', async () => {
  const data = encodeDocument({ version: 1, nodes: [], device: 'none', frame: { w: 400, h: 300 } });
  const other = storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data, { eid: 'l', x: 700 });
  const { editor, powerUp } = await openPowerUp<QZ_Wireframe_ID>(storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data) + other);
  Object.assign(editor, { features: [libraryPanel] });
  const library = await editor.use('framePaletteController');
  const second = editor.page?.getComponentByCID('l') as QZ_Wireframe_ID;
  // The second frame is asked for before the first has what it needs.
  await Promise.all([library?.open(powerUp), library?.open(second)]);
  // The frame that was asked for last has the panel, in whatever order the two calls finish.
  expect(library?.comp).toBe(second);
  const late = library?.open(powerUp);
  // Closing comes while the opening is still under way, and that opening must notice it when it
  // goes on.
  library?.close();
  await late;
  expect(library?.isOpen()).toBe(false);
  await library?.open(second);
  // A selected tool gives way.
  await editor.drawThisComp('QZ_Rectangle2');
  // The call is not awaited: the node has to be in the document as soon as it returns.
  void library?.take({ label: 'Button', thumb: '', payload: { key: 'button' } });
  expect(second.document?.nodes).toHaveLength(1);
  editor.removeComponent(second);
  library?.part();
  await expect.poll(() => library?.isOpen()).toBe(false);
});

test('a frame opens on the tab and the pack where it was left, and a pack that is asked for opens its own tab', async () => {
  const data = encodeDocument({ version: 1, nodes: [], device: 'none', frame: { w: 400, h: 300 } });
  const lite = `<component type="QZ_WireframeLite_ID" eid="lite" cid="lite" x="700" y="60" w="300" h="300"><settings></settings></component>`;
  const { editor } = await openPowerUp<QZ_Wireframe_ID>(storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data) + lite);
  Object.assign(editor, { features: [libraryPanel] });
  const library = await editor.use('framePaletteController');
  const frame = editor.page?.getComponentByCID('lite') as never;
  const shown = () => [library?.browser.tab.id, library?.browser.pack];
  // The length is taken before the first opening, so that neither opening nor choosing can add a
  // step unnoticed.
  const undone = editor.page?.undo.length;
  await library?.open(frame);
  expect(shown()).toEqual(['components', 'featured']);
  library?.browser.choosePack('elements');
  library?.browser.chooseTab('icons');
  library?.browser.choosePack('phosphor');
  library?.close();
  await library?.open(frame);
  expect(shown()).toEqual(['icons', 'phosphor']);
  // Each tab remembers its own pack: going back to the components finds "elements", though
  // "phosphor" was chosen since.
  library?.browser.chooseTab('components');
  expect(shown()).toEqual(['components', 'elements']);
  await library?.open(frame, 'bootstrap5');
  expect(shown()).toEqual(['icons', 'bootstrap5']);
  // Looking around is nothing that one could take back.
  expect(editor.page?.undo.length).toBe(undone);
});

test('a search of all sets offers the twelve icons that fit best, and the icons at the side are of the set of the frame', async () => {
  // The twelve worse matches come first in the answer, so taking its first twelve would give the
  // wrong set. Labels that begin with "home" have to win over "go home".
  const homes = (setid: string, label: string) => Array.from({ length: 12 }, (_, at) => ({ setid, l: label + at, n: `${at}.svg`, c: '' }));
  const found = [...homes('default', 'go home '), ...homes('phosphor', 'home ')];
  fakeService({ listArtwork: (_text: string, _kind: string, all?: boolean) => (all ? found : [{ l: 'sun', n: 'sun.svg', c: '' }]) });
  const { editor, add } = await canvasAtHand(palette, icons, libraryPanel);
  // On a board both show at once.
  qz_main.IDEAMODE = true;
  await editor.use('componentList');
  const frame = await add<QZ_WireframeLite_ID>('QZ_WireframeLite_ID');
  editor.selectItems([frame]);
  const library = await editor.use('framePaletteController');
  await library?.open(frame, 'phosphor');
  editor.openNavBarContent('qzNavIconsBtn');
  const side = () => document.querySelector('.artwork-pack')?.textContent?.trim();
  // Opening the library at "phosphor" leaves the side at Tabler, while choosing a pack afterwards
  // changes it. The side is drawn later, hence the polling.
  await expect.poll(side).toBe('Tabler');
  library?.browser.choosePack('bootstrap5');
  await expect.poll(side).toBe('Bootstrap');

  library?.browser.searchAll(true);
  library?.browser.type('home');
  await expect.poll(() => library?.browser.items?.map(({ group }) => group)).toEqual(Array(12).fill('Phosphor'));
});

test('who asks for templates gets them, however late their categories come', async () => {
  // Without a user who is signed in, no templates tab is made and the categories are not even
  // asked for.
  QZ_UserSession.setUser({ username: 'ada@example.com' } as never);
  // This promise never settles, so only the time limit can end the wait for categories.
  const late = vi.spyOn(QZ_FramePaletteTemplates, 'categories').mockReturnValue(new Promise(() => {}));
  vi.spyOn(QZ_FramePaletteTemplates, 'list').mockResolvedValue({ cards: [] });
  const data = encodeDocument({ version: 1, nodes: [], device: 'none', frame: { w: 400, h: 300 } });
  const { editor, powerUp } = await openPowerUp<QZ_Wireframe_ID>(storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data));
  Object.assign(editor, { features: [libraryPanel] });
  const library = await editor.use('framePaletteController');
  await library?.open(powerUp);
  expect(library?.browser.tabs).toHaveLength(1);
  await library?.open(powerUp, 'templates-all');
  expect([library?.browser.tab.id, library?.browser.pack]).toEqual(['templates', 'templates-all']);
  late.mockRestore();
});

test('a drawn tile moves while the pointer rests on it, and is still again afterwards', () => {
  const grid = document.createElement('div');
  // An empty motion stands for a tile that has a drawing function but nothing to play.
  const tileWith = (motion: string) => {
    const tile = Object.assign(document.createElement('button'), { className: 'qz-tile' });
    render(
      drawnPicture('<svg class="still"></svg>', () => motion),
      tile,
    );
    return tile;
  };
  const [moving, still] = [tileWith('<svg class="moving"></svg>'), tileWith('')];
  grid.append(moving, still);
  followMotion(grid);
  // The listener sits on the grid, so the event has to bubble up from the tile.
  const point = (tile: HTMLElement) => tile.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));
  point(moving);
  expect([moving.querySelector('.moving'), moving.querySelector<SVGElement>('.still')?.style.display]).toEqual([expect.anything(), 'none']);
  // Going to a tile without motion must still end the one before: its moving picture is removed
  // and the still one shows again.
  point(still);
  expect([grid.querySelector('.moving'), moving.querySelector<SVGElement>('.still')?.style.display]).toEqual([null, '']);
});
