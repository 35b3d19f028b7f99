/*
 * Builds six boards for workshops, each returned by sheet from a title, an instruction for the
 * group and the pieces of the board. Most of a board consists of areas with notes or plain
 * sections with something laid on top, set on a grid with gaps of 24. Where arrows are needed,
 * pieces are given names and connectors refer to those names, so both have to be built from the
 * same string. Unlike the templates that make a Kit of their own, these share the one kit of the
 * board kit. Lists of follow-up work go through the helper actions.
 */
import {
  area,
  bubblePiece,
  connectorPiece,
  kit,
  namedPiece,
  notePiece,
  noteStep,
  type PaperTheme,
  sectionPiece,
  sheet,
} from '../board-kit.ts';
import type { StartingTemplate } from '../index.ts';
import { bold } from '../kit.ts';
import { at, type Pieces, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * The entries leave out isBoard, and the map at the end adds it to each of them, so a new entry
 * gets it without further work. A type may hold several kinds with commas between them. Only
 * references to the functions are stored, so actions, a const further down, is ready by the time
 * one of them is called.
 */
export default [
  {
    id: 'board-retrospective',
    name: 'Retrospective',
    type: 'retro,meetings',
    pieces: retrospective,
    description: 'Start, stop, continue: look back on a sprint together, and leave with actions that have an owner.',
  },
  {
    id: 'board-incident-review',
    name: 'Incident review',
    type: 'retro',
    pieces: incident,
    description: 'A post-mortem without blame: what happened when, five whys, and what keeps it from happening again.',
  },
  {
    id: 'board-brainstorm',
    name: 'Brainstorm',
    type: 'brainstorm,meetings',
    pieces: brainstorm,
    description: 'One question, ideas written in silence, grouped by theme, and the three best to try.',
  },
  {
    id: 'board-mind-map',
    name: 'Mind map',
    type: 'brainstorm',
    pieces: mindMap,
    description: 'A topic in the middle and branches around it. The connectors follow when you move a branch.',
  },
  {
    id: 'board-weekly',
    name: 'Weekly team meeting',
    type: 'meetings,planning',
    pieces: weekly,
    description: 'A stand-up row for each person, topics to discuss, and the decisions that were made.',
  },
  {
    id: 'board-empathy-map',
    name: 'Empathy map',
    type: 'research',
    pieces: empathy,
    description: 'What one user says, thinks, does and feels, with their pains and gains. Fill it from interviews.',
  },
].map((template) => ({ ...template, isBoard: true })) satisfies StartingTemplate[];

/** Lines to write down who does what by when: rows to tick, 40 apart. */
const actions = (x: number, y: number, width: number, rows: readonly string[]) =>
  at(
    x,
    y,
    spreadDown(40, rows, (text) => {
      // The piece and its values are copied and only the font size is replaced, so the object that
      // kit returned stays as it was. The new size has to come after the spread, otherwise a
      // fontSize among the copied values would win.
      const check = kit.check(text, 0, 0, false, width);
      return { ...check, values: { ...check.values, fontSize: 16 } };
    }),
  );

function retrospective(): Pieces {
  // Three columns of 522 with gaps of 24 start at 0, 546 and 1092 and end at 1614. The section for
  // actions spans the last two: 546 + 1068 = 1614. The rows to tick are no part of that section
  // but are laid over it, 24 from its left and 74 from its top, so moving one means moving the
  // other.
  return sheet(
    'Retrospective',
    'Write in silence for five minutes, one thought on each note. Read them out, group them, and agree on up to three actions.',
    area('Start', 'What should we try?', [0, 0, 522, 450], 'mint', [
      'Demo to support before each release',
      'Pair on the risky changes',
      '',
      '',
    ]),
    area('Stop', 'What gets in our way?', [546, 0, 522, 450], 'cherry', [
      'Adding work in the middle of a sprint',
      'Meetings without an agenda',
      '',
    ]),
    area('Continue', 'What has worked well?', [1092, 0, 522, 450], 'quazel', [
      'Small reviews on the same day',
      'Friday without meetings',
      '',
      '',
      '',
    ]),
    area('Thanks', 'Who has helped you?', [0, 474, 522, 270], 'sunny', ['Ada, for staying with the failed build', '']),
    sectionPiece('Actions', [546, 474, 1068, 270], 'white'),
    actions(570, 548, 900, ['Invite support to the next demo · Maya · Thursday', 'What · who · by when', 'What · who · by when']),
  );
}

function incident(): Pieces {
  // The times have to agree with the impact below: from the first failures at 09:20 until all is
  // well at 10:05 are the 45 minutes named there.
  const events = [
    '09:12<br>The release goes out',
    '09:20<br>Payments start to fail',
    '09:41<br>A customer writes in',
    '09:55<br>We roll back',
    '10:05<br>All is well again',
  ];
  const whys = ['Why did it fail?', 'Why was that so?', 'And why that?', 'And why that?', 'The root cause'];
  // Draws a row of notes and the arrows between them. Notes are named by prefix and index, and
  // each arrow leaves the right side of one note for the next: slice(1) drops one text, so five
  // notes get four arrows, from event0 to event1 up to event3 to event4. A single text gets none.
  // The two chains on this board need different prefixes, or their names would clash. The theme is
  // a function, so that a note can be coloured by its place.
  const chain = (name: string, texts: readonly string[], theme: (index: number) => PaperTheme) => [
    spreadAcross(216, texts, (text, index) => namedPiece(`${name}${index}`, notePiece(text, 0, 0, theme(index), 120))),
    texts.slice(1).map((_, index) => connectorPiece(`${name}${index}`, 'right', `${name}${index + 1}`)),
  ];
  // Index 4 is the last of the five whys, the root cause, and gets a colour of its own. The number
  // is fixed, so with more or fewer questions it has to move along. Timeline and whys, each 220
  // high with 24 between them, are together as high as the impact at their left: 464.
  return sheet(
    'Incident review',
    'Ask how the system let it happen, never who did it. Agree on the timeline first, then ask why until you reach something you can change.',
    area('Impact', 'Who was hit, how badly, and for how long?', [0, 0, 356, 464], 'cherry', [
      'One in five payments failed',
      'It lasted 45 minutes',
      '',
    ]),
    sectionPiece('Timeline', [380, 0, 1062, 220], 'quazel'),
    at(
      404,
      74,
      chain('event', events, () => 'quazel'),
    ),
    sectionPiece('Five whys', [380, 244, 1062, 220], 'sunny'),
    at(
      404,
      318,
      chain('why', whys, (index) => (index === 4 ? 'citrus' : 'sunny')),
    ),
    area('What helped', 'What went well, and where were we lucky?', [0, 488, 688, 270], 'mint', ['The rollback took one click', '', '']),
    sectionPiece('Actions', [712, 488, 730, 270], 'white'),
    actions(736, 562, 660, [
      'Detect: alert on failed payments · who · by when',
      'Prevent: what · who · by when',
      'Recover: what · who · by when',
    ]),
  );
}

function brainstorm(): Pieces {
  // The type is written out because a plain literal would widen the theme to string, which area
  // would not take.
  const people: [string, PaperTheme, string][] = [
    ['Maya', 'sunny', 'Start with a sample project'],
    ['Jon', 'quazel', 'A tour of one minute'],
    ['Name', 'orchid', ''],
    ['Name', 'teal', ''],
  ];
  // Four columns of 356, set 380 apart, end at 1140 + 356 = 1496, the width of the question above.
  // The lower row ends there as well: 950 + 24 + 522.
  return sheet(
    'Brainstorm',
    'Go for many ideas and judge them later. Fill your own column in five minutes, drag similar notes together, then pick three.',
    bubblePiece('question', 'How might we help new users succeed on their first day?', [0, 0, 1496, 80], 'citrus', 28),
    at(
      0,
      104,
      spreadAcross(380, people, ([name, theme, idea]) => area(name, 'One idea on each note', [0, 0, 356, 436], theme, [idea, '', '', ''])),
    ),
    area('Themes', 'Drag ideas that belong together here, and name each group', [0, 564, 950, 270], 'white', []),
    area('Worth a try', 'The three that we take further', [974, 564, 522, 270], 'mint', ['1.', '2.', '3.']),
  );
}

function mindMap(): Pieces {
  // The first three branches go to the left of the topic and the other three to the right, each
  // side from top to bottom, so the order here decides the place. There is room for six: a seventh
  // would get the same place as the fourth.
  const branches: [string, PaperTheme, string[]][] = [
    ['Audience', 'quazel', ['Small teams', 'Agencies']],
    ['Message', 'mint', ['The problem', 'Our promise']],
    ['Channels', 'orchid', ['Newsletter', 'Partners']],
    ['Timing', 'citrus', ['Beta', 'Launch day']],
    ['Risks', 'cherry', ['Support load', 'A late release']],
    ['Success', 'teal', ['Sign-ups', 'Returning users']],
  ];
  // Shared by all connectors of the map, between topic and branch as well as between branch and
  // leaf, so that they look alike.
  const line = { arrowType: 'curve', arrowHeadEnd: 'noArrowRight', arrowThickness: 3 };
  const branch = ([name, theme, leaves]: (typeof branches)[number], index: number) => {
    // The two sides mirror each other around the topic, which spans 580 to 820. A left branch ends
    // at 280 + 180 = 460 and a right one starts at 940, both 120 away; the leaves are another 100
    // further out.
    const [side, x, leafX] = index < 3 ? (['left', 280, 0] as const) : (['right', 940, 1220] as const);
    // The id is used for the branch and as the start of its leaves' names, such as branch4leaf1.
    // Index 4 stands on the right in the second row: 4 % 3 = 1, so y is 220.
    const [id, y] = [`branch${index}`, (index % 3) * 220];
    // Two leaves, 52 high and 90 apart, span 142, so their middle is y + 71. That is also the
    // middle of the branch (39 + 32), and in the second row, at 220 + 71 = 291, that of the topic.
    // A third leaf would reach to y + 232 and touch the next branch's leaves, which start at y +
    // 220.
    const leaf = (text: string, place: number) => [
      bubblePiece(`${id}leaf${place}`, text, [leafX, y + place * 90, 180, 52], theme, 16),
      connectorPiece(id, side, `${id}leaf${place}`, line),
    ];
    // The same side serves both connectors: the line leaves the topic on the side where the branch
    // lies, and goes on from the branch in the same direction to the leaves.
    return [bubblePiece(id, name, [x, y + 39, 180, 64], theme, 20), connectorPiece('topic', side, id, line), leaves.map(leaf)];
  };
  return sheet(
    'Mind map',
    'Put your topic in the middle. For a new branch copy a bubble, then join it by dragging from one of the dots at its sides.',
    at(0, 24, bubblePiece('topic', 'Product launch', [580, 241, 240, 100], 'sunny', 26), branches.map(branch)),
  );
}

function weekly(): Pieces {
  // Used twice, for the headings and for the notes in each person's row. Both step by noteStep, so
  // a column added here appears in both.
  const columns: [string, PaperTheme][] = [
    ['Done', 'mint'],
    ['Next', 'quazel'],
    ['Blocked', 'cherry'],
  ];
  const rows = [
    ['Maya Okafor', 'Interviewed five customers', 'Share the findings', ''],
    ['Jon Berg', 'Released the new search', 'Speed up the import', 'Waiting for test data'],
    ['Your Name', '', '', ''],
    ['Your Name', '', '', ''],
  ];
  // The first entry is the name, and the rest are matched to the columns by position, so they have
  // to follow the order done, next, blocked. A missing text becomes an empty note.
  const row = ([name = '', ...texts]: string[]) => [
    [kit.rule(0, 0, 700), kit.avatar(name, 0, 50, 44), kit.text(name, [54, 61, 130], 17, bold)],
    at(
      200,
      14,
      spreadAcross(noteStep, columns, ([, theme], index) => notePiece(texts[index] ?? '', 0, 0, theme, 116)),
    ),
  ];
  // Headings start at 224 and the notes of a row at 24 + 200, so they line up; shifting one
  // without the other breaks the table. Rows are 144 high from 104 down, so four of them end at
  // 680 inside the 700 of the section, and a fifth would need a higher one.
  return sheet(
    'Weekly team meeting',
    'Fill your row before we meet. We talk only about what is blocked and about the topics, and write down what we decide.',
    sectionPiece('Check-in', [0, 0, 748, 700], 'white'),
    at(
      224,
      70,
      spreadAcross(noteStep, columns, ([title]) => kit.text(title, [0, 0, 150], 17, bold)),
    ),
    at(24, 104, spreadDown(144, rows, row)),
    area('Topics', 'What needs all of us? The most urgent first', [772, 0, 688, 270], 'sunny', ['Do we move the release?', '', '']),
    area('Decisions', 'What did we agree on, and why?', [772, 294, 688, 270], 'orchid', ['', '']),
    sectionPiece('Actions', [772, 588, 688, 112], 'white'),
    actions(796, 654, 620, ['What · who · by when']),
  );
}

function empathy(): Pieces {
  // Two areas of 270 and the gap of 24 make 564, the height of the section at the left. Both the
  // upper part and the two wide areas below end at 1392: 870 + 522 and 708 + 684. The person's
  // picture and texts are separate pieces laid over the first section.
  return sheet(
    'Empathy map',
    'Make one map for each kind of user. Write down only what you have heard or seen, then look where words and deeds differ.',
    sectionPiece('Who', [0, 0, 300, 564], 'white'),
    [
      kit.avatar('Lena Fischer', 24, 76, 96),
      kit.text('Lena Fischer', [24, 188, 250], 24, bold),
      kit.note('Runs a bakery with two shops', [24, 224, 250], 16),
    ],
    [kit.text('Her goal', [24, 290, 250], 17, bold), kit.note('Order flour for the week<br>without making a call', [24, 318, 250], 16)],
    area('Says', 'Their own words', [324, 0, 522, 270], 'quazel', ['“I do the orders at night”', '“Just like last week”', '']),
    area('Thinks', 'What is on their mind, but not said?', [870, 0, 522, 270], 'orchid', ['Will it come in time?', '']),
    area('Does', 'What have you seen them do?', [324, 294, 522, 270], 'teal', ['Keeps a list on paper', 'Calls to make sure', '']),
    area('Feels', 'What worries or pleases them?', [870, 294, 522, 270], 'sunny', ['Tired by the end of the day', '']),
    area('Pains', 'What stands in their way?', [0, 588, 684, 270], 'cherry', ['Types the same order each week', '']),
    area('Gains', 'What would success be for them?', [708, 588, 684, 270], 'mint', ['Done in two minutes', '']),
  );
}
