/*
 * Checks how a board's text is read, searched and told, and how its components are moved, from
 * single functions up to the calls on `queries`. Most tests describe components as `Placed`
 * records; `stored` turns these into page XML, and `open` loads them into a test editor and looks
 * them up again by cid. Reading tests compare lines, labels and outlines, while arranging tests
 * compare positions before and after. Some also undo the change and compare the page's XML, so
 * they take their snapshot after the setup edits and before the arranging.
 */
import { expect, test } from 'vitest';
import { htmlEncode } from '#common/utils/escaping.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { groupComponents } from '../../canvas/edit/grouping.ts';
import type { QZ_Section } from '../../components/sections/QZ_Section.ts';
import { outerBox, uprightBox } from '../../model/box-around.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { randomNumbers } from '../../testing/random-edits.ts';
import { queries } from '../queries.ts';
import { arrangeBoard } from './arrange.ts';
import { linesOf, sliceLines } from './lines.ts';
import { plainTextFromRich } from './plain-text.ts';
import { boardScan, makeTypeMatch } from './scan.ts';
import { grepBoard, searchBoardComponents } from './search.ts';

/**
 * Where `at` has no size, `stored` takes 100 by 80, the size that many expected gaps and overlaps
 * below count on. A `text` left out becomes the id, so a component can be searched for by its id.
 */
interface Placed {
  readonly type?: string;
  readonly id: string;
  readonly at: readonly [x: number, y: number, width?: number, height?: number];
  readonly text?: string;
  readonly more?: Readonly<Record<string, string>>;
}

/**
 * Values go into the XML as they are, so a caller must encode any `<` or `&` in them first. `more`
 * is spread last and would replace `text` if it had an entry of that name.
 */
const stored = ({ type = 'QZ_Note2', id, at: [x, y, w = 100, h = 80], text = id, more = {} }: Placed) => {
  const properties = Object.entries({ text, ...more }).map(([name, value]) => `<property name="${name}" type="String">${value}</property>`);
  return `<component type="${type}" eid="${id}" cid="${id}" x="${x}" y="${y}" w="${w}" h="${h}"><settings>${properties.join('')}</settings></component>`;
};

/**
 * Everything becomes a direct child of one page, in the order given, so belonging to a section
 * follows from position and not from nesting. The cast in `find` hides a missing cid from the type
 * checker.
 */
async function open(...things: Placed[]) {
  const page = `<component type="Page" w="800" h="600"><settings/><children>${things.map(stored).join('')}</children></component>`;
  const { editor, pageOf } = await openTestEditor({ one: page });
  const one = pageOf('one');
  return { editor, page: one, find: (cid: string) => one.getComponentByCID(cid) as QZ_Component };
}

// Tags leave a space behind, and a script goes with its content. Number codes for a control
// character (8) or beyond the range of Unicode (99999999) stay as written, as does `&copy;`. Text
// that was encoded twice is decoded twice, and the `<b>` that comes out is kept as words, not
// removed as a tag.
test.each([
  ['a\u00a0b', 'a\u00a0b'],
  ['a&nbsp;<b>c</b>', 'a  c '],
  ['<script>alert(1)</script>a', ' a'],
  ['&#x1F600; &#8; &#99999999; &copy;', '😀 &#8; &#99999999; &copy;'],
  ['&amp;lt;b&amp;gt;', '<b>'],
])('the words of %j', (rich, plain) => expect(plainTextFromRich(rich)).toBe(plain));

test('a long text comes in pages', () => {
  const lines = Array.from({ length: 450 }, (_, index) => `${index + 1}`);
  // Boils a page down to the number of its first line, how many lines came, and whether more
  // follow. An empty page has no first line, hence the `?.` below.
  const told = (options?: object) => {
    const {
      lines: [first],
      returned,
      hasMore,
    } = sliceLines(lines, options);
    return [first?.n, returned, hasMore];
  };
  // With 450 lines, offset 401 leaves 50 and ends the text. A limit of 0 returns nothing but still
  // reports more, as 0 + 0 < 450; offset 900 lies past the end, so nothing follows.
  expect([told(), told({ offset: 401 }), told({ limit: 0 }), told({ offset: 900 })]).toEqual([
    [1, 200, true],
    [401, 50, false],
    [undefined, 0, true],
    [undefined, 0, false],
  ]);
  // The cut comes after 2000 characters and the ellipsis is added to them, so the line told is
  // 2001 long.
  expect(sliceLines(['a'.repeat(2500)]).lines[0]?.text).toBe(`${'a'.repeat(2000)}…`);
});

test('sections lie in larger ones, and two alike in neither; kinds are found by any of their names', async () => {
  const section = (id: string, at: Placed['at']) => ({ type: 'QZ_Section', id, at });
  const { page, find } = await open(
    section('outer', [0, 0, 900, 900]),
    section('one', [50, 50, 300, 300]),
    section('twin', [50, 50, 300, 300]),
    { id: 'note', at: [100, 120] },
    { type: 'QZ_DiagramFrame', id: 'flow', at: [500, 500, 200, 200], more: { designType: 'flow' } },
  );
  const { parentOf } = boardScan(page);
  // `one` and `twin` have the same box, so neither may be the parent of the other, and both belong
  // to `outer`. The note lies in both of them; the one that comes first on the page is expected.
  expect(['outer', 'one', 'twin', 'note'].map((cid) => parentOf(find(cid))?.cid)).toEqual([undefined, 'outer', 'outer', 'one']);
  const isKind = (name: string, cid: string) => makeTypeMatch(name)?.(find(cid));
  // The frame answers to its general kind and to the one its `designType` gives it. `chart` must
  // not reach a note.
  expect([isKind('flowchart', 'flow'), isKind('Diagram', 'flow'), isKind('sticky note', 'note'), isKind('chart', 'note')]).toEqual([
    true,
    true,
    true,
    false,
  ]);
  // Spaces and dashes alone leave no name to compare, and the result is then no matcher at all,
  // which callers have to check for.
  expect(makeTypeMatch(' - ')).toBeUndefined();
});

test('a pattern is found in what components say, as an expression or as it is written', async () => {
  const { page } = await open(
    { id: 'a', at: [0, 0], text: 'Trip to Oslo\nTickets\nHotel in Oslo' },
    { id: 'b', at: [200, 0], text: 'What (really?' },
    { id: 'c', at: [400, 0], text: 'oslo' },
  );
  // Keeps only the cids and line numbers of the hits, beside the three values that describe the
  // search as a whole.
  const found = (search: Record<string, unknown>) => {
    const { components, totalMatches, isRegex, truncated } = grepBoard(page, search);
    return [components.map(({ cid, lines }) => [cid, lines?.map(({ n }) => n)]), totalMatches, isRegex, truncated];
  };
  expect(found({ pattern: 'oslo$' })).toEqual([
    [
      ['a', [1, 3]],
      ['c', [1]],
    ],
    3,
    true,
    false,
  ]);
  expect(found({ pattern: 'oslo', caseSensitive: true })).toEqual([[['c', [1]]], 1, true, false]);
  // An unclosed bracket is no valid expression, so the pattern is looked for literally and
  // `isRegex` tells the caller so.
  expect(found({ pattern: '(really' })).toEqual([[['b', [1]]], 1, false, false]);
  expect(found({ pattern: 'oslo', headLimit: 1, contextLines: 1 })).toEqual([[['a', [1, 2]]], 3, true, true]);
  // One that would take for ever elsewhere.
  expect(found({ pattern: '(\\S+\\s?)+$$$x' })[1]).toBe(0);
});

// Each row holds a type, its document, the property that stores it and the lines expected. Values
// are told as a reader would see them: a room of 4 by 6 units is 2 × 3 m, a video page without a
// duration counts as 4 s, `all-classes.html` becomes "all classes", and the asterisks of bold text
// are dropped.
test.each([
  [
    'QZ_VideoMaker_ID',
    { pages: [{ w: 100, h: 100, dur: 2, vo: { text: 'Hello', at: 0 }, els: [{ type: 'text', text: '**Welcome** aboard' }] }, { els: [] }] },
    'videoData',
    ['Scene 1, 2 s | Welcome aboard | Narrator: Hello', 'Scene 2, 4 s'],
  ],
  [
    'QZ_StoryBoard_ID',
    { scenes: [{ title: 'Act', frames: [{ title: 'Lost', coverFileID: 'a' }] }], settings: { boardTitle: 'Key' } },
    'storyboardData',
    ['Key', 'Lost'],
  ],
  ['QZ_FloorPlan_ID', { rooms: [{ id: 'a', label: 'Bath', x: 0, y: 0, w: 4, h: 6 }] }, 'floorPlanData', ['Bath 2 × 3 m']],
  ['QZ_PrototypeLite_ID', { pointer: { screens: ['start.html', 'all-classes.html'] } }, 'prototypeData', ['Screens: start, all classes']],
  [
    'QZ_ClaudeCodeSession_ID',
    {
      items: [
        { id: 'a', k: 'prompt', by: { name: 'Ada' }, text: 'Test the cart' },
        { id: 'b', k: 'text', text: 'It passes' },
      ],
    },
    'sessionData',
    ['Ada: Test the cart', 'It passes'],
  ],
  [
    'QZ_GanttChart_ID',
    {
      columns: [{ title: 'Old', cards: [{ title: 'Walls', startDate: '2027-03-01', endDate: '2027-03-03' }] }],
      settings: { boardTitle: 'Flat' },
    },
    'ganttData',
    ['Flat', 'Old', 'Walls, start date: 1 March 2027, end date: 3 March 2027'],
  ],
  [
    'QZ_CustomerJourney_ID',
    htmlEncode(
      JSON.stringify({
        stageName: 'Bike',
        stages: [{ id: 'f', stage: 'Find' }],
        sections: [{ id: 's', name: 'Does', type: 'text', items: { f: { id: 'c', section: 's', content: '%3Cp%3ELooks%3C%2Fp%3E' } } }],
      }),
    ),
    'cjmtext',
    ['Bike | Find', 'Does | Looks'],
  ],
  ['QZ_Spreadsheet_ID', { data: { A1: 'Rent', B1: '900', A2: 'Food', B2: '300' } }, 'spreadsheetData', ['Rent | 900', 'Food | 300']],
  [
    'QZ_Design_ID',
    { pages: [{ id: 'p', w: 100, h: 100, els: [{ id: 't', type: 'text', text: '**Summer** party', x: 5, size: 12 }] }] },
    'designData',
    ['Design', 'Summer party'],
  ],
])('the AI reads a %s in words', async (type, document, property, lines) => {
  // A document given as a string is already in its stored form, like the encoded JSON of the
  // journey; the others pass through `encodeDocument` first.
  const { find } = await open({
    type,
    id: 'a',
    at: [0, 0, 400, 400],
    text: '',
    more: { [property]: typeof document === 'string' ? document : encodeDocument(document) },
  });
  expect(linesOf(find('a'))).toEqual(lines);
});

test('a model reads what a board shows: shapes by their form, arrows by their labels and ends, lanes, choices, and who a lifeline is of', async () => {
  const label = JSON.stringify([{ id: 'l', text: 'yes', percent: 50 }]);
  // Two lanes of 100 each: `ask` spans 20 to 100 and so lies in the first, `pack` spans 120 to 180
  // and lies in the second.
  const lanes = {
    swimlaneData: encodeDocument({
      rows: [
        { title: 'Shop', height: 100 },
        { title: 'Storage', height: 100 },
      ],
      settings: {},
    }),
  };
  const { editor, page, find } = await open(
    { type: 'QZ_Swimlane_ID', id: 'lanes', at: [0, 0, 600, 200], text: '', more: lanes },
    {
      type: 'QZ_ImageComp',
      id: 'ask',
      at: [50, 20],
      text: 'Damaged?',
      more: { imageID: '/shapes/general/decision.svg', showAltText: 'true' },
    },
    { id: 'pack', at: [300, 120, 100, 60], text: 'Refund' },
    { type: 'QZ_ConnectorPath', id: 'arrow', at: [0, 0], text: 'Label', more: { labelCollection: label } },
    { type: 'QZ_RadioGroup', id: 'size', at: [700, 0], text: 'Small\nLarge', more: { selectedIndex: '1' } },
    { id: 'head', at: [900, 0], text: 'Server' },
    { type: 'QZ_Rectangle2', id: 'line', at: [940, 100, 10, 300], text: '' },
  );
  // `partOf` is told of things that are joined, so the narrow line has to share a group with its
  // head. Standing below it is not what this test relies on.
  QZ_ChangeManager.edit([page], () => page.groupManager.join([find('head'), find('line')]));
  // The ends are objects, which `stored` cannot write as text properties, so they are set on the
  // loaded connector.
  Object.assign(find('arrow'), { startComp: { compid: 'ask', side: 'right' }, endComp: { compid: 'pack', side: 'left' } });
  const components = Object(await queries.boardsearch(editor, { isWhole: true })).components as { cid: string }[];
  const told = (cid: string) => components.find((each) => each.cid === cid);
  // The form `decision` matches the file name in the shape's `imageID`. The lane is told beside
  // the section, as the swimlane itself counts as the section here.
  expect(told('ask')).toMatchObject({ label: 'Shape', shows: 'decision', text: 'Damaged?', section: 'lanes', lane: 'Shop' });
  expect(told('pack')).toMatchObject({ lane: 'Storage' });
  // The label in `labelCollection` is told, not the connector's own text "Label".
  expect(told('arrow')).toMatchObject({ text: 'yes', ends: ['ask', 'pack'] });
  // `selectedIndex` counts from 0, so 1 is the second line, "Large".
  expect(told('size')).toMatchObject({ state: 'chosen: Large' });
  expect(told('line')).toMatchObject({ text: '', partOf: 'head' });
});

test('the outline names sections by their titles or the largest text at their top, and says what is joined', async () => {
  const { page } = await open(
    { type: 'QZ_Section', id: 's', at: [0, 0, 500, 500], text: 'Prices' },
    { id: 'a', at: [20, 100], text: 'Too high' },
    { type: 'QZ_Section', id: 'empty', at: [600, 0, 300, 300], text: '' },
    { type: 'QZ_Text', id: 'head', at: [620, 50, 200, 30], text: 'Ideas', more: { fontSize: '30' } },
    { id: 'b', at: [620, 150], text: 'Cheaper' },
  );
  const { structure, total } = searchBoardComponents(page, {});
  // The second section has no title, so the text in size 30 near its top names it, and the outline
  // says where the name came from. That text is still counted as "1 Text" but not listed again
  // below. The total of 5 includes the sections themselves.
  expect([total, structure?.outline.split('\n')]).toEqual([
    5,
    [
      'Section "Prices": 1 Note',
      '  - Note: "Too high"',
      'Section "Ideas" (heading read from a text inside it): 1 Text, 1 Note',
      '  - Note: "Cheaper"',
    ],
  ]);
  // An unknown cid is answered with `ok: false`, not with an exception.
  expect(searchBoardComponents(page, { cid: 'gone' }).ok).toBe(false);
});

test('an id that does not show the name is corrected when only one thing shows it; what is locked or held stays', async () => {
  const { page, find } = await open(
    ...['Milk', 'Bread', 'Tom', 'Tom'].map((text, index) => ({ id: `${index}`, text, at: [index * 300, 0] as const })),
    { id: 'locked', at: [0, 500], more: { transformLock: 'true' } },
  );
  QZ_ChangeManager.edit([find('locked')], (component) => Object.assign(component, { transformLock: true }));
  const named = (cid: string, name: string) => ({ cid, name });
  const items = [named('0', 'bread'), named('0', 'Milk'), named('0', 'Tom'), 'locked', '2'];
  // "bread" is shown only by 1, so the wrong id 0 is corrected, whatever the case of the letters.
  // "Tom" is shown by two, so that entry keeps id 0, which is already listed and moves once.
  // `locked` stays for its lock, and 2 because it is passed as held.
  expect(arrangeBoard(page, { groups: [{ items }] }, [find('2')])).toEqual({
    ok: true,
    corrected: 1,
    moved: ['1', '0'],
    stays: ['locked', '2'],
  });
});

test('on a screen, things that are laid together stay on it', async () => {
  const menu = ['Home', 'Prices', 'Contact'].map((text, index) => ({ id: text, text, at: [20 + index * 140, 20, 120, 40] as const }));
  const { page, find } = await open(...menu, { id: 'picture', at: [20, 100, 300, 200] });
  const screen = { x: 0, y: 0, width: 600, height: 800 };
  // "Prices" stands between the two and is not part of the group, so the row cannot simply close
  // up where it is. The last argument is the area to stay on.
  arrangeBoard(page, { groups: [{ items: ['Home', 'Contact'], form: 'row' }] }, [], new Map(), screen);
  // Overlapping the screen is enough here; the boxes need not lie wholly inside it.
  expect([find('Home'), find('Contact')].map((each) => areOverlapping(outerBox(each as QZ_Component), screen))).toEqual([true, true]);
  expect(find('Home')?.y).toBeGreaterThanOrEqual(0);
});

test('on random boards no two units come to overlap, what belongs to one moves by the same way, and one undo brings all back', async () => {
  // Fixed seeds make a failing board repeatable, and the expectations below carry the seed so that
  // a failure names it.
  for (let seed = 1; seed <= 40; seed++) {
    const { next } = randomNumbers(seed);
    const at = () => [next(2000), next(2000), 40 + next(200), 40 + next(200)] as const;
    const notes = Array.from({ length: 5 + next(20) }, (_, index) => ({ id: `n${index}`, at: at() }));
    const sections = Array.from({ length: next(4) }, (_, index) => ({
      type: 'QZ_Section',
      id: `s${index}`,
      at: [next(2000), next(2000), 500, 400] as const,
    }));
    const { page } = await open(...sections, ...notes);
    const all = page.childComponents.data;
    // Sections are kept out of the random group, which is made only if at least two components
    // were drawn.
    const grouped = all.filter(({ SECTION }) => !SECTION && next(3) === 0);
    if (grouped.length > 1) QZ_ChangeManager.edit([page], () => page.groupManager.join(grouped));
    // Taken after the grouping, so the undo at the end has to bring back the grouped board, not
    // the one first loaded.
    const before = page.formXML();
    // Coordinates are copied as numbers, since arranging changes the components themselves.
    const places = new Map(all.map((each) => [each, { x: each.x, y: each.y }]));
    // The three lists are drawn separately, so one component may be named in several of them or in
    // none, and sections may be named too.
    const groups = [0, 1, 2].map(() => ({ items: all.filter(() => next(3) === 0).map(({ cid }) => cid) }));
    const { moved, ok } = arrangeBoard(page, { groups });
    if (!ok) continue;
    // The way moved, as text such as "40 -20", so that a `Set` can compare two of them by value.
    const wayOf = (each: QZ_Component) => `${each.x - (places.get(each)?.x ?? 0)} ${each.y - (places.get(each)?.y ?? 0)}`;
    // A grouped component stands for its whole group, once. Members may overlap each other from
    // the start, and that must not count as a fault of the arranging.
    const units = new Set(
      moved.map((cid) => {
        const component = page.getComponentByCID(cid) as QZ_Component;
        return page.groupManager.getGroupByID(component.GROUPID) ?? component;
      }),
    );
    const boxes = [...units].map(outerBox);
    // Each box is compared only with those after it, so a pair is tested once and no box against
    // itself.
    const overlaps = boxes.flatMap((box, index) => boxes.slice(index + 1).filter((other) => areOverlapping(box, other)));
    expect([seed, overlaps]).toEqual([seed, []]);
    // A group has to move as one piece, so its members share a single way; with nobody grouped the
    // set is empty.
    expect([seed, new Set(grouped.map(wayOf)).size <= 1]).toEqual([seed, true]);
    // Without a change there is no step of the arranging to undo, and an undo would reach back to
    // an earlier edit such as the grouping.
    if (page.formXML() !== before) QZ_ChangeManager.execUndo();
    expect([seed, page.formXML() === before]).toEqual([seed, true]);
  }
});

test('the service hears of the board through this window, and leaves alone what others hold or this user may only look at', async () => {
  const { editor, find } = await open({ id: 'a', at: [0, 0] }, { id: 'b', at: [900, 0] }, { id: 'c', at: [900, 600] });
  // Stands in for the live connection, so that edits can be made while nothing is sent.
  const unheard = { changeSync: () => {}, siteMapSync: () => {}, editorSync: () => {}, settled: async () => {}, isKept: () => false };
  // The map leads from a user to the cids that user holds, here `b`.
  Object.assign(qz_main, { rtc: { ...unheard, lockedComponents: new Map([['Grace', ['b']]]) } });
  // An item may be a cid or an object with one. The number 7 is neither, and turns up in neither
  // list of the answer.
  const groups = [{ items: ['a', { cid: 'b' }, 'c', 7] }];
  expect(await queries.arrange(editor, { groups })).toMatchObject({ ok: true, moved: ['a', 'c'], stays: ['b'] });
  expect(find('b')).toMatchObject({ x: 900, y: 0 });
  // Without editing rights arranging is refused with a reason, while the searches below go on
  // working.
  Object.assign(editor, { EDITOR: false });
  expect(await queries.arrange(editor, { groups })).toMatchObject({ ok: false, problem: expect.stringContaining('only look') });
  expect(await queries.boardsearch(editor, { query: 'c' })).toMatchObject({
    ok: true,
    total: 3,
    totalMatches: 1,
    components: [{ cid: 'c' }],
  });
  // A cid given with a pattern decides alone: `a` is returned although its text has no "c" in it.
  expect(await queries.boardsearch(editor, { pattern: 'c', cid: 'a' })).toMatchObject({
    total: 1,
    components: [{ cid: 'a', totalLines: 1 }],
  });
  expect(await queries.modifydata(editor, { cid: 'gone' })).toEqual({ ok: false, cid: 'gone' });
  Object.assign(editor, { EDITOR: true });
  editor.selectItems(['a', 'c'].map(find));
  groupComponents(editor.editManager);
  // One of a group is meant alone.
  expect(await queries.modifycluster(editor, { cids: ['a'] })).toMatchObject({ ok: true, count: 1 });
});

test('what is put into a column stays in its section, which grows', async () => {
  const { editor, find } = await open(
    { type: 'QZ_Section', id: 's', at: [0, 0, 400, 240] },
    ...['a', 'b', 'c'].map((id, index) => ({ id, text: id, at: [20 + index * 120, 100, 100, 100] as const })),
  );
  // Three notes of 100 each need at least 300 in height, more than the 240 of the section, so the
  // column fits only if the section grows.
  expect(await queries.arrange(editor, { groups: [{ items: ['a', 'b', 'c'], form: 'column' }] })).toMatchObject({ ok: true });
  const [section, ...notes] = ['s', 'a', 'b', 'c'].map(find);
  expect(new Set(notes.map(({ x }) => x)).size).toBe(1);
  // Compares the order as well: the section must hold just these three, from `a` to `c`.
  expect((section as QZ_Section).contents).toEqual(notes);
});

test('a column that is put in order stays below its heading, in line with the next one', async () => {
  const notes = ['a', 'b', 'c'].map((id, index): Placed => ({ id, at: [100, 100 + index * 100] }));
  // Both neighbours are close, the heading ending 6 above the column and `beside` starting 5 to
  // its right, so any wish for wider gaps would push the column away.
  const { editor, find } = await open({ type: 'QZ_Text', id: 'Next', at: [100, 70, 100, 24] }, ...notes, { id: 'beside', at: [205, 100] });
  await queries.arrange(editor, { groups: [{ items: ['c', 'a', 'b'], form: 'column' }] });
  // The three places at y 100, 200 and 300 are kept and only handed out anew, `c` getting the
  // first.
  expect(['c', 'a', 'b'].map((id) => [find(id).x, find(id).y])).toEqual([100, 200, 300].map((y) => [100, y]));
});

test.each([
  ['row', [0, 1, 2], [2, 0, 1]],
  [undefined, [0, 1, 2], [1, 2, 0]],
  ['block', [0, 1, 2, 3, 4, 5], [5, 4, 3, 2, 1, 0]],
] as const)('what is sorted in an even %s takes the places of the others there', async (form, all, order) => {
  // Three to a line, 135 apart across and 95 down: index 4 lies at 235, 195.
  const placeOf = (index: number) => [100 + (index % 3) * 135, 100 + Math.floor(index / 3) * 95] as const;
  const { editor, find } = await open(...all.map((index): Placed => ({ id: `n${index}`, at: placeOf(index) })));
  // `form` is left out entirely when undefined, to test how the existing layout is kept without
  // one.
  await queries.arrange(editor, { groups: [{ items: order.map((index) => `n${index}`), ...(form && { form }) }] });
  expect(order.map((index) => [find(`n${index}`).x, find(`n${index}`).y])).toEqual(all.map(placeOf));
});

test('a block in a section is no wider than that', async () => {
  const notes = Array.from({ length: 9 }, (_, index): Placed => ({ id: `n${index}`, at: [20 + (index % 2) * 120, 60 + index * 100] }));
  const { editor, find } = await open({ type: 'QZ_Section', id: 's', at: [0, 0, 260, 1100] }, ...notes);
  await queries.arrange(editor, { groups: [{ items: notes.map(({ id }) => id) }] });
  // Two notes fit side by side, as 140 + 100 = 240 is within 260. The third therefore starts the
  // next line at x 20, and the section keeps its width.
  expect([find('s').width, find('n1').x, find('n2').x]).toEqual([260, 140, 20]);
});

test('what is sorted in a section stays there below headings, which are there once, and the section grows', async () => {
  const { editor, page, find } = await open(
    { type: 'QZ_Section', id: 's', at: [0, 0, 400, 300] },
    ...['a', 'b', 'c'].map((id, index) => ({ id, text: id, at: [20 + index * 120, 100, 100, 100] as const })),
  );
  const groups = [
    { title: 'Prices', items: ['a', 'b'] },
    { title: 'Speed', items: ['c'] },
  ];
  // The second run meets the headings of the first and must use them again, or there would be four
  // below.
  for (const _ of [1, 2]) expect(await queries.arrange(editor, { groups })).toMatchObject({ ok: true, moved: ['a', 'b', 'c'] });
  const headings = page.childComponents.data.filter(({ NAME }) => NAME === 'QZ_Text');
  expect(headings.map((each) => Reflect.get(each, 'text'))).toEqual(['Prices', 'Speed']);
  const section = uprightBox(find('s'));
  for (const each of [...headings, ...['a', 'b', 'c'].map(find)]) {
    const { x, y, width, height } = uprightBox(each);
    // The section's box is read after both runs, so everything has to lie strictly inside it at
    // its final size.
    expect([x > section.x, y > section.y, x + width < section.x + section.width, y + height < section.y + section.height]).not.toContain(
      false,
    );
  }
  expect(headings[0]?.y).toBeLessThan(find('a').y);
});

// The text is 24 high and the section ends at 300, so the three cases reach from 270 to 294, from
// 290 to 314 across the edge, and from 310 to 334 outside.
test.each([
  ['at the foot of the section', 270],
  ['on its edge', 290],
  ['below it', 310],
])('a text %s stays below what is sorted', async (_where, y) => {
  const { editor, page, find } = await open(
    { type: 'QZ_Section', id: 's', at: [0, 0, 400, 300] },
    { type: 'QZ_Text', id: 'foot', at: [20, y, 200, 24] },
    ...['a', 'b', 'c', 'd'].map((id, index) => ({ id, at: [10 + index * 95, 100, 90, 100] as const })),
  );
  const before = page.formXML();
  const groups = [
    { title: 'Prices', items: ['a', 'b'] },
    { title: 'Speed', items: ['c', 'd'] },
  ];
  await queries.arrange(editor, { groups });
  const foot = outerBox(find('foot'));
  const above = page.childComponents.data.filter(({ cid }) => !['s', 'foot'].includes(cid)).map(outerBox);
  // Six boxes: the four notes and the two headings that the titles add.
  expect(above.map((box) => box.y + box.height <= foot.y)).toEqual(Array(6).fill(true));
  // The height serves as the lower edge because the section begins at y 0.
  const end = outerBox(find('s')).height;
  // A text that began above the old edge must end up wholly inside, even the one that crossed it;
  // the one outside must stay outside, however far the section grew.
  expect(y < 300 ? foot.y + foot.height < end : foot.y >= end).toBe(true);
  // Headings, moves and growth have to come back in a single step.
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
});
