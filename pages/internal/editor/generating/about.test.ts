/*
 * Puts real components on a test canvas and checks what the helpers tell the AI, or a word search,
 * about them: the style in use, the components meant, the short form for changes, and the words.
 * In each test `canvasAtHand` comes first, since its `add` makes the components. Positions and
 * sizes are part of the input, because reading order, headings and what lies on a frame are worked
 * out from them. The `as never` casts let properties of the particular kinds through the types.
 */
import { expect, test } from 'vitest';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { changeTarget, clusterOf, componentsIn, pageWords, phrasesOf, referenceOf, summaryOf, usedStyle } from './about.ts';

test('the colours and fonts that are used most, without white, black and what is no colour', async () => {
  const { add } = await canvasAtHand();
  // `#abc` doubles to `#AABBCC` and so counts with the second fill. The last one counts only
  // because it is trimmed first.
  const fills = ['#abc', '#AABBCC', '#fff', '#000000', 'rgb(1, 2, 3)', 'transparent', ' #a0b0c0 '];
  const shapes = await Promise.all(
    fills.map((fill) => add('QZ_Rectangle2', { fillColors: [fill], borderColors: ['#FFFFFF'], fontColor: '#000000' } as never)),
  );
  await Promise.all(shapes.slice(0, 3).map((shape) => Object.assign(shape, { fontType: 'Lobster', isGoogleFontUsed: true, fontSize: 20 })));
  const { colors, fonts } = usedStyle(shapes);
  expect(colors).toEqual([
    { hex: '#AABBCC', count: 2 },
    { hex: '#A0B0C0', count: 1 },
  ]);
  // The other four shapes may bring fonts of their own, so the list is only searched for this
  // entry.
  expect(fonts).toContainEqual({ fontType: 'Lobster', isGoogleFont: true, fontSize: 20, count: 3 });
  // Eleven colours, `#101010` to `#10101A`, are used once each. The sort keeps ties in the order
  // they were met, so the cut at ten drops the last one.
  const many = await Promise.all(
    Array.from({ length: 11 }, (_, index) =>
      add('QZ_Rectangle2', { fillColors: [`#10101${index.toString(16)}`], borderColors: [], fontColor: '' } as never),
    ),
  );
  expect(usedStyle(many).colors.map(({ hex }) => hex)).toEqual(
    Array.from({ length: 10 }, (_, index) => `#10101${index.toString(16).toUpperCase()}`),
  );
});

test('a selection brings its groups and what lies on its frames, each once; the first that the AI can change is meant', async () => {
  const { add, page } = await canvasAtHand();
  // The section spans 400 to 700 both ways, so the text at 450, 500 lies on it.
  const [one, two, list, frame, inside] = [
    await add('QZ_Text', { text: 'Pay <b>now</b>' } as never),
    await add('QZ_Text', { text: 'Later' } as never),
    await add('QZ_CheckList_ID', { text: 'Trip' } as never),
    await add('QZ_Section', { ecoordinates: { x: 400, y: 400 }, esize: { width: 300, height: 300 } } as never),
    await add('QZ_Text', { text: 'Inside', ecoordinates: { x: 450, y: 500 } } as never),
  ] as const;
  QZ_ChangeManager.edit([one, two], () => page.groupManager.join([one, two]));
  // `one` brings `two` through their group and `frame` brings `inside`, which is also selected
  // itself. A repeated component keeps its first place.
  expect(componentsIn([one, frame, inside])).toEqual([one, two, frame, inside]);
  expect(componentsIn([one], { withGroupsAround: false })).toEqual([one]);
  expect(summaryOf([list, one]).map(({ canModify }) => canModify)).toEqual([true, false]);
  // The text comes first but can be neither changed nor converted, so the checklist is taken. With
  // texts alone there is no target.
  expect([changeTarget([one, list])?.componentCid, changeTarget([one, two])]).toEqual([list.cid, undefined]);
  // The order comes from the places on the page, not from the list. The frame is not among the
  // components given, so `Inside` is not set in.
  expect(pageWords([inside, one])).toBe('Text: Pay now\nText: Inside');
});

test('what is changed together travels in the short form; a device alone is no part of a screen', async () => {
  const { add } = await canvasAtHand();
  const [text, phone] = [await add('QZ_Text', { text: 'Pay' } as never), await add('QZ_iPhone14')];
  const cluster = clusterOf([text, phone]);
  // The phone is left out of the count, and the real id gives way to `i0`, which `idMappings`
  // leads back from.
  expect(cluster).toMatchObject({ count: 1, compdata: expect.stringContaining('"id":"i0"') });
  expect([clusterOf([phone]), clusterOf([])]).toEqual([undefined, undefined]);
  Object.assign(phone, { ecoordinates: { x: 300, y: 200 } });
  Object.assign(text, { ecoordinates: { x: 340, y: 260 } });
  const { componentData = '', ...reference } = referenceOf([text, phone]) ?? {};
  // Places are measured from the corner of the device: 340 - 300 = 40 and 260 - 200 = 60.
  expect(JSON.parse(componentData)).toMatchObject({ c: [{ id: 'i0', t: 'QZ_Text', x: 40, y: 60, text: 'Pay' }] });
  expect(reference).toMatchObject({ words: 'Text: Pay', refWidth: phone.width, refHeight: phone.height, deviceType: 'iPhone 14' });
  // The text alone reaches the limit of 150,000, and the JSON around it takes the size over.
  Object.assign(text, { text: 'a'.repeat(150_000) });
  expect(clusterOf([text])).toMatchObject({ tooLarge: true });
});

test('what is told says what lies on which section and below which heading, names its values, and writes dates as people do', async () => {
  const { add } = await canvasAtHand();
  const at = (x: number, y: number, text: string) => ({ ecoordinates: { x, y }, esize: { width: 120, height: 60 }, text }) as never;
  // The first note is set in because it lies on the section. `Pairing` is set in because `Start`
  // ends at 60, above its top at 100, and overlaps it sideways.
  const all = [
    await add('QZ_Section', { text: 'Stop', ecoordinates: { x: 0, y: 0 }, esize: { width: 300, height: 300 } } as never),
    await add('QZ_Note2', at(20, 100, 'Late releases')),
    await add('QZ_Text', at(400, 0, 'Start')),
    await add('QZ_Note2', at(400, 100, 'Pairing')),
    await add('QZ_Kanban_ID', { ecoordinates: { x: 0, y: 900 } } as never),
  ];
  // Shadows the board's own content with fixed values. Midnight counts as a day without a time, so
  // the date is the same in every time zone.
  Object.defineProperty(all[4], 'getSaidContent', {
    value: () => [{ title: 'Launch', dueDate: '2027-01-16T00:00:00.000Z', cards: [{ text: 'Invite', assignee: 'Ada', since: '2026-12' }] }],
  });
  expect(pageWords(all)).toBe(
    [
      'Section: Stop',
      '- Note: Late releases',
      'Text: Start',
      '- Note: Pairing',
      'Kanban board: Launch, due date: 16 January 2027, Invite, assignee: Ada, since: December 2026',
    ].join('\n'),
  );
});

test('who looks for words meets what stands in a component, not how a model is told of it', async () => {
  const { add } = await canvasAtHand();
  // The id and the `true` yield no phrase, and field names such as `creatorName` are not told
  // either.
  const poll = Object.assign(await add('QZ_Text'), {
    getSaidContent: () => ({
      id: 'q1',
      ideas: [{ title: 'No Friday deploys', creatorName: 'Lin', done: true, description: '**Monday** suits [us](https://example.org)' }],
    }),
  });
  // A plain string without `getSaidContent` is read as markdown and then split into lines.
  const minutes = Object.assign(await add('QZ_Text'), { generatedContent: '# The **road** ahead\n\n- [Turn](https://example.org) at `5`' });
  const text = await add('QZ_Text', { text: 'Pay <b>now</b>' } as never);
  expect([poll, minutes, await add('QZ_PieChart2'), text].map(phrasesOf)).toEqual([
    ['No Friday deploys', 'Lin', 'Monday suits us'],
    ['The road ahead', 'Turn at 5'],
    ['Visits by source', 'Search', 'Direct', 'Social', 'Email', '42', '27', '19', '12'],
    ['Pay now'],
  ]);
});
