/*
 * Checks the way from a written script to its frames: which kind a text is taken for, how Fountain
 * and Final Draft are cut into frames, which layout a plain text is given, and that long,
 * repetitive texts are read in time. Many cases go through readScript and so cover the loading of
 * the readers too; a few call the Fountain functions directly. Several tables write a frame as
 * "title/description" to keep their rows short.
 */
import { expect, test } from 'vitest';
import { parseCharacterDialogue, readFountain, stripFormatting } from './fountain.ts';
import { detectFormat, readScript } from './read-script.ts';
import { samples } from './samples.ts';

const repeat = (line: string, times: number) => Array.from({ length: times }, () => line).join('\n');

test.each([
  ['INT. HARBOR - DAY', undefined, 'fountain'],
  ['Title: A lost key', undefined, 'plaintext'],
  ['Title: A lost key\nAuthor: Ada', undefined, 'fountain'],
  [`${repeat('And then', 100)}\nINT. HARBOR`, undefined, 'plaintext'],
  ['CUT TO:\n> CUT TO:', undefined, 'fountain'],
  ['>The end<\n>The end<\n>The end<', undefined, 'plaintext'],
  ['\n  <?xml version="1.0"?><a/>', undefined, 'fdx'],
  ['<finaldraft>', undefined, 'plaintext'],
  ['INT. HARBOR', 'NOTES.TXT', 'plaintext'],
  ['INT. HARBOR', 'fountain', 'fountain'],
])('%j in %s is %s', (text, filename, kind) => expect(detectFormat(text, filename)).toBe(kind));

test('a format that there is not is told', async () => {
  await expect(readScript('INT. HARBOR', 'FDX')).rejects.toThrow('Unknown parser type: FDX');
});

test.each([
  ['scene', ['EXT. HARBOR - DAY/Rain.\n\nShe runs.\n\nMARA:\nWait!', 'INT. FERRY/OTTO (O.S.):\nYou?\n\nMARA:\nMe.']],
  ['action', ['EXT. HARBOR - DAY/Rain.\n\nMARA:\nWait!', 'EXT. HARBOR - DAY/She runs.', 'INT. FERRY/OTTO (O.S.):\nYou?\n\nMARA:\nMe.']],
  [
    'dialogue',
    ['EXT. HARBOR - DAY/Rain.\n\nMARA:\nWait!', 'EXT. HARBOR - DAY/She runs.', 'INT. FERRY/OTTO (O.S.):\nYou?', 'INT. FERRY/MARA:\nMe.'],
  ],
] as const)('a screenplay gives a frame for each %s', async (frameMode, expected) => {
  // "FADE IN:" and "CUT TO:" must leave no frame, the dot before "INT. FERRY" must not reach the
  // title, nor "(loud)" the description.
  const text =
    'FADE IN:\n\nEXT. HARBOR - DAY #1#\n\nRain.\n\nMARA\n(loud)\nWait!\n\nShe runs.\n\nCUT TO:\n\n.INT. FERRY\n\nOTTO (O.S.)\nYou?\n\nMARA ^\nMe.';
  const { frames } = await readScript(text, 'auto', { frameMode });
  expect(frames.map(({ title, description }) => `${title}/${description}`)).toEqual(expected);
  expect(frames.map(({ sequence }) => sequence)).toEqual(frames.map((_, index) => index + 1));
  // The action is matched only in part, because it is "Rain." in two of the modes but also holds
  // "She runs." when the whole scene is one frame.
  expect(frames[0]).toMatchObject({
    id: null,
    type: 'scene',
    sceneNumber: '1',
    character: 'MARA',
    dialogue: 'Wait!',
    action: expect.stringMatching('Rain'),
  });
});

test('a shooting script gives a frame for each scene, with its number', async () => {
  // "12 INTERNS RUN" looks like a numbered heading, but INT needs a dot, a space or a slash behind
  // it. The second number and the star must vanish from the title.
  const { frames } = await readScript(
    '1    INT. KITCHEN - DAY    1\n\nAda cooks.\n\n2A   EXT. GARDEN   2A  *\n\n12 INTERNS RUN\n\nRain.\n\nA3 INT. HALL A3',
  );
  expect(frames.map(({ title, sceneNumber }) => `${sceneNumber} ${title}`)).toEqual([
    '1 INT. KITCHEN - DAY',
    '2A EXT. GARDEN',
    'A3 INT. HALL',
  ]);
});

test.each([
  ['BOB (V.O.) ^', { character: 'BOB', extension: '(V.O.)', isDual: true }],
  ['A (V.O.)', { character: 'A', extension: '(V.O.)' }],
  ['A', { character: 'A', extension: '' }],
  ['@McAvoy (V.O.)', { character: 'McAvoy (V.O.)', extension: '' }],
  ['JOSÉ ^', { character: 'JOSÉ', isDual: true }],
])('%s speaks', (line, expected) => {
  const lines = [line, 'First', '(softly)', 'then', 'INT. HALL', ''];
  expect(parseCharacterDialogue(line, lines, 0)).toMatchObject({
    token: { ...expected, dialogue: 'First\nthen', parentheticals: ['softly'] },
    nextIndex: 4,
  });
});

test('what is cut or noted in a screenplay is no part of the story', () => {
  // The note inside the comment goes with it and is not listed, while "[[open" stays as text since
  // nothing closes it. The indented line below "Title:" is its value.
  const { frames, notes, title, metadata } = readFountain(
    'Series: Doors\r\nTitle:\r\n    _**The Key**_\r\nCredit: by Ada\r\n\r\n/* INT. OLD\r\n[[gone]] */\r\n# Act\r\n\r\n===\r\n\r\nINT. NEW\r\n\r\nANNA\r\nOne [[a\r\nnote]]two\r\n[[alone]]\r\nthree\r\n\r\n[[open\r\n\r\n*Rain* on 2*2 snake_case_names, [[last]]end.',
  );
  expect([title, metadata.credit, notes]).toEqual(['The Key', 'by Ada', ['a\nnote', 'alone', 'last']]);
  // Both actions are written after the speech but come before it here, since a frame puts its
  // actions first.
  expect(frames.map(({ description }) => description)).toEqual(['[[open\n\nRain on 2*2 snake_case_names, end.\n\nANNA:\nOne two\nthree']);
});

test.each([
  ['_***all***_ and ***_all_***', 'all and all'],
  ['**bold *and* more**, *it*, _line_, _**two**_', 'bold and more, it, line, two'],
  ['call *69 and *70', 'call *69 and *70'],
])('%s is %s without its marks', (text, plain) => expect(stripFormatting(text)).toBe(plain));

const paragraph = (type: string, ...texts: string[]) =>
  `<Paragraph Type="${type}">${texts.map((text) => `<Text>${text}</Text>`).join('')}</Paragraph>`;
const finalDraft = (body: string, title = '') =>
  `\n<?xml version="1.0"?><FinalDraft><Content>${body}</Content>${title && `<TitlePage><Content>${title}</Content></TitlePage>`}</FinalDraft>`;

test('a file of Final Draft gives its scenes, its speakers and its title', async () => {
  const dual = `<Paragraph><DualDialogue>${paragraph('Character', "BOB (CONT'D)")}${paragraph('Dialogue', 'Now!')}</DualDialogue></Paragraph>`;
  const note = `<Paragraph Type="Action"><ScriptNote>${paragraph('', 'secret')}</ScriptNote><Text>Ra</Text><Text>in.</Text></Paragraph>`;
  const speech = paragraph('Character', 'BOB (V.O.)') + paragraph('Parenthetical', '(low)') + paragraph('Dialogue', 'Hi.');
  const heading = '<Paragraph Type="Scene Heading" Number="7"><Text>INT. BAR</Text></Paragraph>';
  const title = paragraph('Author', 'Ada') + paragraph('Title Page', 'x'.repeat(100)) + paragraph('', 'The ', 'Bar');
  const script = await readScript(finalDraft(paragraph('Action', 'FADE IN:') + heading + note + speech + dual, title));
  expect(script).toMatchObject({ title: 'The Bar', metadata: { characters: ['BOB'], author: '' }, warnings: [] });
  // One entry means exactly one frame, as toMatchObject also compares the length of arrays. So
  // "FADE IN:" must give none, although it is marked as action.
  expect(script.frames).toMatchObject([
    { title: 'INT. BAR', sceneNumber: '7', description: "Rain.\n\nBOB (V.O.)\n(low)\nHi.\n\nBOB (CONT'D):\nNow!" },
  ]);
  // A broken file does not reject: it resolves to a script with a warning and no frames.
  const broken = await readScript('<?xml version="1.0"?><FinalDraft><Content>');
  expect(broken).toMatchObject({
    title: 'Parse Error',
    frames: [],
    warnings: [expect.stringMatching(/^XML parsing error: error on line 1/)],
  });
});

/**
 * Good for up to 10 lines: the eleventh would be "0:010", which is not read as a time.
 */
const times = (count: number) => Array.from({ length: count }, (_, index) => `0:0${index} Rain`);
/**
 * Fits none of the patterns, so it only adds to the lines of which the shares are taken.
 */
const words = (count: number) => Array.from({ length: count }, () => 'and then it rained');

// The first two rows lie on both sides of a limit: 3 times among 10 lines are not more than 0.3 of
// them, 4 are. The last row has 1 empty line among 13, less than a tenth, so it is not read as
// paragraphs.
test.each([
  ['line', [...times(3), ...words(7)], ['0:00 Rain/0:00 Rain']],
  ['timestamped', [...times(4), ...words(6)], ['0:00/Rain']],
  ['timestamped', ['[00:01:02] - Rain', '1. Wind', '00:02:00 --> 00:03:00', 'more'], ['00:01:02/Rain\n1. Wind', '00:02:00/more']],
  [
    'timestamped',
    ['1', '00:00:01,000 --> 00:00:04,000', 'Rain', 'and wind', '', '2', '00:00:05,000 --> 00:00:06,000', 'Sun', 'and sea'],
    ['00:00:01,000/Rain\nand wind', '00:00:05,000/Sun\nand sea'],
  ],
  ['numbered', ['My shots', '1. Rain', 'on a roof', '', ' 2) Wind'], ['Rain/on a roof', 'Wind/']],
  ['numbered', ['Shot 1: Rain', 'Shot 2: Wind'], ['Rain/', 'Wind/']],
  ['numbered', ['Shot 1 – Wide of the city', 'Rain', 'Shot 2 - A window'], ['Wide of the city/Rain', 'A window/']],
  ['numbered', ['Shot\tSize\tWhat', '1\tWide\tA roof', '2a\tClose\tRain'], ['Wide, A roof/', 'Close, Rain/']],
  ['numbered', ['Nr.;Größe;Bild', '1;Totale;Ein Dach', '2;Nah;Regen'], ['Totale, Ein Dach/', 'Nah, Regen/']],
  [
    'scene',
    ['INNEN. KÜCHE - NACHT', 'Regen', 'AUSSEN. HOF / TAG', 'DACHBODEN – ABENDDÄMMERUNG', 'Innen ist es dunkel', '4 INT. RUE – JOUR'],
    ['INNEN. KÜCHE - NACHT/Regen', 'AUSSEN. HOF / TAG/', 'DACHBODEN – ABENDDÄMMERUNG/Innen ist es dunkel', 'INT. RUE – JOUR/'],
  ],
  ['scene', ['1  INT. BAR - DAY  1', 'Rain', '2  EXT. HARBOR  2', '3A EXT. ROAD'], ['INT. BAR - DAY/Rain', 'EXT. HARBOR/', 'EXT. ROAD/']],
  ['dialogue', ['A bar.', 'Ada: Hi', 'She sits.', 'Old Bob (low): Hello'], ['Opening/A bar.', 'Ada/Hi\nShe sits.', 'Old Bob/Hello']],
  [
    'scene',
    ['Before', 'Scene 1: Bar', 'Rain', 'SCENE 2', 'The harbor - Night', 'Wind'],
    ['Opening/Before', 'Scene 1: Bar/Rain', 'SCENE 2/', 'The harbor - Night/Wind'],
  ],
  ['line', ['Scene 1: Bar', 'Rain', 'Scene 2'], ['Scene 1: Bar/Scene 1: Bar']],
  ['paragraph', ['First', 'rain', '', 'x'.repeat(50)], ['First/rain', `${'x'.repeat(50)}.../`]],
  ['line', [`  ${'x'.repeat(60)}`], [`  ${'x'.repeat(48)}.../${'x'.repeat(60)}`]],
  ['line', [...words(6), '', ...words(6)], ['and then it rained/and then it rained']],
] as const)('a plain text is read as %s: %j', async (format, lines, expected) => {
  for (const end of ['\n', '\r\n', '\r']) {
    const { frames, metadata } = await readScript(lines.join(end), 'plaintext');
    // Counts the lines as written, including the subtitle numbers that are cut out before the
    // layout is chosen.
    expect(metadata).toMatchObject({ format, lineCount: lines.length });
    // Compares only as many frames as the row names, so filler needs no entry; too few frames
    // still fail.
    expect(frames.slice(0, expected.length).map(({ title, description }) => `${title}/${description}`)).toEqual(expected);
  }
});

test.each(Object.entries(samples))('the sample %s shows what its form can do', async (key, { content }) => {
  const { frames, metadata } = await readScript(content);
  expect(frames.length).toBeGreaterThan(2);
  if (key.startsWith('plainText')) expect(key.toLowerCase()).toContain(String(metadata.format).replace(/(ed|red)$/, ''));
});

test('a long text is read at once, whatever it repeats', async () => {
  // Long enough to expose a pattern that starts over at each character: the square of this is 90
  // billion steps, far too many for the limit below.
  const size = 300_000;
  const parts = [
    '/*',
    '[[',
    '[[\n\n',
    '*',
    '**a',
    '_a',
    '***_',
    ' ',
    'A',
    'A ',
    '1',
    '0:00 ',
    '(',
    'A (',
    'INT.\n',
    '>',
    '#',
    '.',
    ': ',
    '\n ',
    '- ',
    'A:\n',
    '= \u2028',
  ];
  const slow: string[] = [];
  // Each part is also tried between an "A" and an "x", so that a match can fail at the very end,
  // after which a regular expression goes back and tries other ways.
  for (const part of parts)
    for (const text of [part.repeat(size / part.length), `A${part.repeat(size / part.length)}x`])
      for (const kind of ['fountain', 'plaintext']) {
        const start = performance.now();
        // With the kind given, the detection is skipped, but the scene numbers are still marked
        // first, so that pattern is timed as well.
        await readScript(text, kind);
        if (performance.now() - start > 15_000) slow.push(`${kind} ${JSON.stringify(part)} ${performance.now() - start}`);
      }
  expect(slow).toEqual([]);
});
