/*
 * Checks the text exports of a storyboard, and the reading of screenplays, in two ways. The first
 * tests write one fixed board and compare the result with text spelled out here. The later ones
 * put together random scripts from a seed and let fountain-js and readFountain read the same text,
 * so that each serves as a measure for the other. A change to the writer, to readFountain or to
 * the rule for plain actions can therefore fail here.
 */
import { Fountain } from 'fountain-js';
import { expect, test } from 'vitest';
import { readStoryboard } from '#contract/powerups/storyboard.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { readFountain } from '../scripts/fountain.ts';
import type { Speech, Token } from '../scripts/screenplay.ts';
import { quickFormats } from './formats.ts';
import { textFormats } from './texts.ts';

/**
 * Holds the awkward cases on purpose: quotes, a line break within a description, a label without
 * text, a scene and a frame without titles, a title that begins like a formula, and two fields
 * that share a name but not an id.
 */
const board = readStoryboard({
  scenes: [
    {
      id: 's',
      frames: [
        {
          id: 'a',
          title: 'A "key"',
          description: 'Rain,\nwind',
          labels: [{ text: 'Night' }, { text: '', color: '#0079bf' }],
          assignees: [{ email: 'a@x.org' }],
        },
        { id: 'b', metadata: { seconds: 5 }, dueDate: '2026-03-05', priority: 'high' },
      ],
    },
    { id: 't', title: 'Attic', frames: [{ id: 'c', title: '=1+1' }] },
  ],
  settings: {
    boardTitle: 'Storm',
    storyboardSettings: {
      frameNumber: { format: 'padded', prefix: 'Shot' },
      customFields: [
        { id: 'seconds', name: 'Seconds, or so' },
        { id: 'other', name: 'Seconds, or so' },
      ],
    },
  },
});

// The number here is the one on the card, with prefix and padding. It starts again in each scene,
// so the first frame of Attic is "Shot 001" once more.
test('at once it leaves with the numbers of its cards', () => {
  // Rows end in \r\n while the description holds a bare \n, so splitting at \r\n keeps the quoted
  // cell in one piece. The title =1+1 gets an apostrophe in front, which keeps a spreadsheet from
  // computing it.
  expect(quickFormats.csv(board).split('\r\n')).toEqual([
    'Frame Number,Title,Description,Scene,Priority,Assignees,Labels,Due Date,Created At',
    'Shot 001,"A ""key""","Rain,\nwind",Untitled Scene,medium,a@x.org,"Night; ",,',
    'Shot 002,,,Untitled Scene,high,,,2026-03-05,',
    "Shot 001,'=1+1,,Attic,medium,,,,",
  ]);
});

// Only as much of the output is compared as the expected text is long, so an expectation may stop
// before the last frame. In the CSV both fields named "Seconds, or so" keep a column, and the 5
// stands in the first, whose id it belongs to.
test.each([
  [
    'csv',
    'Frame #,Title,Description,Scene,"Seconds, or so","Seconds, or so"\n1,"A ""key""","Rain,\nwind",Main Story,,\n2,,,Main Story,5,\n',
  ],
  ['txt', 'STORM\n=====\n\n--- Main Story ---\n\n[Frame 1] A "key"\nRain,\nwind\n\n[Frame 2] Untitled\n\n--- Attic ---'],
  ['markdown', '# Storm\n\n## Main Story\n\n### Frame 1: A "key"\n\nRain,\nwind\n\n### Frame 2: Untitled\n\n- **Seconds, or so:** 5\n\n'],
] as const)('its %s has all frames', (format, expected) =>
  expect(textFormats[format].write(board).slice(0, expected.length)).toBe(expected),
);

/**
 * Nearly all of these mean something in Fountain, or look as if they did: transitions, names,
 * forced headings, centred text, notes, comments, page breaks. In a description they must come out
 * as plain action.
 */
const lines = [
  'Rain falls.',
  'CUT TO:',
  'ANNA',
  'INT. BAR - DAY',
  'est. 1912',
  '.5 miles',
  '> right',
  '>mid<',
  '@home',
  '# One',
  '= sum',
  '===',
  '~song',
  '!loud',
  '*** ',
  'He goes TO:',
  'Привет',
  '12:30',
  '(softly)',
  '[[x',
  'a /* b',
  '*/',
  'I/E night',
  '**INT. X**',
  'Title: no',
  '- item',
];

test.each([1, 2, 3, 4, 5, 6, 7, 8])('another program reads in its screenplay the same headings, notes and actions (%i)', (seed) => {
  const { next, pick } = randomNumbers(seed);
  for (let round = 0; round < 50; round++) {
    const text = (most: number) => Array.from({ length: next(most + 1) }, () => pick(lines)).join(pick(['\n', '\n\n', '\r\n', ' ']));
    const frames = () => Array.from({ length: next(4) }, (_, index) => ({ id: `${index}`, title: text(2), description: text(5) }));
    // Each title tries one rule for headings. "Cut to:" must not turn into a transition, and "..."
    // has nothing left once its dots are removed, so it becomes MAIN STORY.
    const scenes = ['Harbor', 'int. attic', 'Cut to:', '...'].map((title, index) => ({ id: `s${index}`, title, frames: frames() }));
    const random = readStoryboard({ scenes, settings: { boardTitle: pick(lines) } });
    const written = textFormats.fountain.write(random);
    const tokens = new Fountain().parse(written, true).tokens ?? [];
    const textsOf = (type: string) => tokens.filter((token) => token.type === type).map((token) => token.text);
    const own = readFountain(written);
    // Line breaks and runs of spaces are folded before comparing, because the two sides divide the
    // same words into lines and tokens differently.
    const plain = (text = '') => text.replace(/\s+/g, ' ').trim();

    const headings = ['HARBOR', 'INT. ATTIC', 'CUT TO:', 'MAIN STORY'];
    expect(textsOf('scene_heading')).toEqual(headings);
    expect(own.frames.map(({ title }) => title)).toEqual(headings);
    expect(own.notes).toEqual(textsOf('note'));
    // One note for each frame, although titles may contain "[[x" themselves: a bracket in a title
    // must neither open nor close a note.
    expect(own.notes).toHaveLength(random.scenes.flatMap(({ frames }) => frames).length);
    // The expected action is made from the board, not from the written script: all descriptions in
    // order, with the same openings of comments and notes broken up as the writer does.
    const actions = random.scenes.map(({ frames }) => plain(frames.map(({ description }) => description).join(' ')));
    const visible = (text: string) => plain(text.replaceAll('/*', '/ *').replaceAll('[[', '[ ['));
    // The parser takes a title page for action from the first key without a value, and "!CUT TO:" for a transition.
    const [, ...read] = tokens.filter(({ type }) => type === 'action' || type === 'transition');
    expect(plain(read.map(({ type, text = '' }) => (type === 'action' ? text : text.replace('!', ''))).join(' '))).toBe(
      visible(actions.join(' ')),
    );
    // A line such as ANNA followed by another line would be a speaker with a speech if the writer
    // did not mark it. Neither reader may find one.
    expect(new Set(tokens.map(({ type }) => type)).has('dialogue')).toBe(false);
    expect(own.frames.every(({ character }) => character === null)).toBe(true);
  }
});

// Here the script is put together directly, without a board, to test the reading alone.
test.each([1, 2, 3, 4])('in a screenplay another program finds the same speakers and speeches (%i)', (seed) => {
  const { next, pick } = randomNumbers(seed);
  const speech = () =>
    `${pick(['ANNA', 'OLD MAN', 'R2D2', '@McAvoy', "BOB'S DAD (V.O.)"])}\n${pick(['', '(softly)\n'])}${pick(['Hello there.', 'Yes.\nAnd no.', '(to Bob)\nYou?', 'what... NOW?', 'STOP!\nYou are late.'])}`;
  const block = () =>
    pick([
      speech,
      speech,
      () => 'Rain falls.\nIt stops.',
      () => 'INT. BAR - DAY',
      () => '> FADE OUT.',
      () => '[[a note]]',
      () => '# Act',
    ])();
  for (let round = 0; round < 50; round++) {
    // The empty line between blocks matters: it ends a speech and lets the next name count as a
    // name. At least one block is drawn.
    const text = Array.from({ length: next(20) + 1 }, block).join('\n\n');
    const tokens = new Fountain().parse(text, true).tokens ?? [];
    const spoken = (readFountain(text).tokens as Token[]).filter((token) => token.type === 'dialogue');
    // readFountain splits "BOB'S DAD (V.O.)" into name and extension, while fountain-js keeps both
    // in one text, so they are joined again.
    const name = ({ character, extension }: Speech) => [character, extension].filter(Boolean).join(' ');
    expect(spoken.map(name)).toEqual(tokens.filter(({ type }) => type === 'character').map((token) => token.text));
    // Compared line by line, so that it does not matter how many lines either reader puts into one
    // token.
    expect(spoken.flatMap(({ dialogue }) => dialogue.split('\n'))).toEqual(
      tokens.filter(({ type }) => type === 'dialogue').flatMap((token) => (token.text ?? '').split('\n')),
    );
  }
});
