/*
 * Lays out the planning and strategy boards as coloured areas or bands with notes in them, and
 * exports them as a list of templates marked as boards. Each builder hands sheet a title, a line
 * of advice and then its groups of pieces. Story map and customer journey share lane for their
 * rows, while the matrix, the analysis and the business model are fixed grids of areas. The texts
 * are matched to columns by their position alone, so lists that belong together must keep the same
 * length and order.
 */
import { area, bubblePiece, connectorPiece, kit, notePiece, noteStep, type PaperTheme, sectionPiece, sheet } from '../board-kit.ts';
import type { StartingTemplate } from '../index.ts';
import { bold, centredText, right } from '../kit.ts';
import { at, type Pieces, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * The map adds the mark to every entry, so a new board needs no flag of its own. A board of
 * several types names them in one string, parted by commas without spaces.
 */
export default [
  {
    id: 'board-story-map',
    name: 'Story map',
    type: 'planning',
    pieces: storyMap,
    description: 'What users do from left to right, and beneath each step the user stories, sliced into releases.',
  },
  {
    id: 'board-roadmap',
    name: 'Roadmap',
    type: 'planning,strategy',
    pieces: roadmap,
    description: 'Now, next and later for each of your goals: a direction without false dates.',
  },
  {
    id: 'board-impact-effort',
    name: 'Impact and effort',
    type: 'planning,brainstorm',
    pieces: matrix,
    description: 'A matrix to prioritise ideas: quick wins first, big bets planned, the rest left.',
  },
  {
    id: 'board-swot',
    name: 'SWOT analysis',
    type: 'strategy',
    pieces: swot,
    description: 'Strengths, weaknesses, opportunities and threats, and the moves that follow from them.',
  },
  {
    id: 'board-business-model',
    name: 'Business model',
    type: 'strategy',
    pieces: businessModel,
    description: 'A business on one canvas: the problem, the customers, the offer, and how the money comes and goes.',
  },
  {
    id: 'board-journey-map',
    name: 'Customer journey',
    type: 'research,planning',
    pieces: journey,
    description: 'A journey map, stage by stage: what a customer does and feels, where it hurts, and what you could do.',
  },
].map((template) => ({ ...template, isBoard: true })) satisfies StartingTemplate[];

/** A band across the board, with a note in each column that has a text. */
function lane(title: string, theme: PaperTheme, width: number, step: number, texts: readonly (string | null)[]): Pieces {
  // Only null leaves a column free; an empty string still gives a blank note to write on. The
  // empty array keeps its place in the list, so with [null, 'A'] the note A stays in the second
  // column. The notes begin at 64 and are 104 high, which ends them at 168, inside the band of
  // 184.
  const notes = spreadAcross(step, texts, (text) => (text === null ? [] : notePiece(text, 0, 0, theme, 104)));
  return [sectionPiece(title, [0, 0, width, 184], theme), at(20, 64, notes)];
}

function storyMap(): Pieces {
  // Each activity covers two steps, since 360 is twice the 180 between steps: 'Decide' stands over
  // 'Read details' and 'Compare'. An added activity needs two more steps.
  const activities = ['Find a product', 'Decide', 'Buy', 'Receive'];
  const steps = ['Search', 'Browse', 'Read details', 'Compare', 'Fill the basket', 'Pay', 'Track', 'Return'];
  // Every release has eight entries, one for each step in the same order. In the first release the
  // null in fourth place leaves the column of 'Compare' free.
  const releases: [string, PaperTheme, (string | null)[]][] = [
    [
      'First release',
      'mint',
      ['Search by name', 'List by category', 'Photos and price', null, 'Add and remove', 'Pay by card', 'Confirm by mail', null],
    ],
    [
      'Next release',
      'sunny',
      ['Filter by price', null, 'Reviews', 'Side by side', null, 'Saved addresses', 'Parcel status', 'Print a label'],
    ],
    ['Later', 'ash', ['Suggestions', '', null, null, 'Wish list', 'Gift cards', null, '']],
  ];
  // Bubbles, steps and the notes in the bands all begin at 20, which keeps the columns in line.
  // The last bubble ends at 20 + 3 * 360 + 330 = 1430, 20 before the edge of the bands, and bands
  // of 184 at a step of 204 leave 20 between them.
  return sheet(
    'Story map',
    'Tell the story of a user from left to right. Put stories beneath each step, and move them up until the first release just works.',
    at(
      20,
      0,
      spreadAcross(360, activities, (text, index) => bubblePiece(`activity${index}`, text, [0, 0, 330, 60], 'orchid', 20)),
    ),
    at(
      20,
      74,
      spreadAcross(180, steps, (text) => notePiece(text, 0, 0, 'quazel', 72)),
    ),
    at(
      0,
      170,
      spreadDown(204, releases, ([title, theme, stories]) => lane(title, theme, 1450, 180, stories)),
    ),
  );
}

function roadmap(): Pieces {
  const times = [
    ['Now', 'We are building it'],
    ['Next', 'We are finding out how'],
    ['Later', 'We believe it matters'],
  ];
  // The inner arrays follow the order of the times: the first holds the notes for 'Now', the
  // second for 'Next', the third for 'Later'. Each may hold a different number of notes.
  const goals: [string, PaperTheme, string[][]][] = [
    [
      'Goal: more users finish their first project',
      'quazel',
      [['Shorter sign-up', 'Sample content'], ['Guided tour', ''], ['Import from files']],
    ],
    ['Goal: teams come back every week', 'mint', [['Mentions'], ['Weekly summary', 'Shared templates'], ['Calendar sync', '']]],
    ['Goal: fewer questions for support', 'citrus', [['Clearer errors', ''], ['Help in the app'], ['']]],
  ];
  const head = ([title = '', meaning = '']: string[]) => [kit.text(title, [0, 0, 400], 28, bold), kit.text(meaning, [0, 38, 400], 16)];
  // Two spreads are nested: the outer one sets the three times 466 apart, the inner one sets the
  // notes of one time side by side. Two notes fit into a column at most here; more would push into
  // the next time.
  const goal = ([title, theme, groups]: (typeof goals)[number]) => [
    sectionPiece(title, [0, 0, 1400, 204], theme),
    at(
      20,
      68,
      spreadAcross(466, groups, (texts) => spreadAcross(noteStep, texts, (text) => notePiece(text, 0, 0, theme, 116))),
    ),
  ];
  // The headings use the same start of 20 and step of 466 as the notes within the goals; change
  // one without the other and the notes no longer stand under their time.
  return sheet(
    'Roadmap',
    'Give each goal a row. Keep “Now” short, and move notes to the left as you learn more.',
    at(20, 0, spreadAcross(466, times, head)),
    at(0, 76, spreadDown(224, goals, goal)),
  );
}

function matrix(): Pieces {
  const axis = { ...bold, fontSize: 16 };
  // Both arrows start in the lower left corner at 470, 684. A negative height draws one upwards to
  // 0, and the other runs right by 1088 to 1558, the right edge of the areas (1036 + 522). Two
  // areas of 320 with a gap of 24 make the 664 of the ideas column.
  return sheet(
    'Impact and effort',
    'Collect ideas on the left. Place each by how much it helps and by what it costs, compared with the others.',
    area('Ideas', 'Not placed yet', [0, 0, 356, 664], 'white', ['Dark mode', 'Weekly summary', '', '', '', '']),
    [
      kit.text('High<br>impact', [380, 0, 70], 16, { ...axis, ...right }),
      kit.text('Low<br>impact', [380, 622, 70], 16, { ...axis, ...right }),
    ],
    [kit.arrow([470, 684, 0, -684]), kit.arrow([470, 684, 1088, 0])],
    [kit.text('Low effort', [490, 698, 200], 16, axis), kit.text('High effort', [1358, 698, 200], 16, { ...axis, ...right })],
    area('Quick wins', 'Do these first', [490, 0, 522, 320], 'mint', ['Remember the last filter']),
    area('Big bets', 'Plan them, one at a time', [1036, 0, 522, 320], 'quazel', ['Work offline']),
    area('Fill-ins', 'When there is time to spare', [490, 344, 522, 320], 'sunny', ['New icons']),
    area('Time sinks', 'Leave them', [1036, 344, 522, 320], 'cherry', ['Rewrite the old reports']),
  );
}

function swot(): Pieces {
  // Gaps are 24 throughout: the second column starts at 522 + 24 = 546, the moves at 1068 + 24 =
  // 1092. The moves are 684 high to match two rows, 330 + 24 + 330, so a change to one row changes
  // that too.
  return sheet(
    'SWOT analysis',
    'The upper row is about you, the lower one about the world around you. Be specific, then turn what you found into moves.',
    area('Strengths', 'What do we do better than others?', [0, 0, 522, 330], 'mint', [
      'Customers stay for years',
      'We release every week',
      '',
    ]),
    area('Weaknesses', 'Where do we fall short?', [546, 0, 522, 330], 'citrus', ['Few people know us', '']),
    area('Opportunities', 'Which changes could we use?', [0, 354, 522, 330], 'quazel', ['More teams work remotely', '']),
    area('Threats', 'What could harm us?', [546, 354, 522, 330], 'cherry', ['Cheaper rivals', 'Stricter rules on data', '']),
    area('Our moves', 'What follows from this?', [1092, 0, 356, 684], 'white', [
      'Use a strength to take an opportunity',
      '',
      'Use a strength against a threat',
      '',
      'Mend a weakness that holds us back',
      '',
    ]),
  );
}

function businessModel(): Pieces {
  // The numbers in the titles give the order of filling in, not the place: 4 lies beneath 2, and 3
  // stands to their right. Half areas of 270 with a gap of 24 add up to the full 564, and the two
  // at the bottom span two columns each, 356 + 24 + 356 = 736.
  return sheet(
    'Business model',
    'Begin with the customers and their problem. Every note is a guess until you have tested it: test the riskiest one first.',
    area('1. Customers', 'Who has the problem most?', [0, 0, 356, 564], 'quazel', ['Small bakeries', 'Cafés that bake', '']),
    area('2. Problem', 'What hurts, and how do they cope today?', [380, 0, 356, 270], 'cherry', ['Ordering by phone takes hours', '']),
    area('4. Solution', 'The least that would help', [380, 294, 356, 270], 'mint', ['Repeat an order with one tap', '']),
    area('3. Promise', 'Why would they choose us?', [760, 0, 356, 564], 'sunny', ['The order of the week in two minutes', '']),
    area('5. Channels', 'How do they find us?', [1140, 0, 356, 270], 'teal', ['Through the mills', '']),
    area('6. Measures', 'Which numbers show that it works?', [1140, 294, 356, 270], 'orchid', ['Orders each week', '']),
    area('7. Income', 'Who pays, for what, and how much?', [0, 588, 736, 270], 'mint', ['A share of each order', '']),
    area('8. Costs', 'What does it take to build and run?', [760, 588, 736, 270], 'citrus', ['Two developers', 'Visits to suppliers', '']),
  );
}

function journey(): Pieces {
  const stages = ['Discover', 'Compare', 'Sign up', 'First use', 'Come back'];
  // Read by the index of the stage. A stage without a mood would show 'Feels: undefined', and each
  // lane below needs an entry for it as well.
  const moods = ['Curious', 'Unsure', 'Impatient', 'Relieved', 'At home'];
  const lanes: [string, PaperTheme, (string | null)[]][] = [
    [
      'What they do',
      'quazel',
      ['Hears of us from a friend', 'Reads the prices', 'Fills in the form', 'Makes a first project', 'Invites the team'],
    ],
    ['Where it hurts', 'cherry', [null, 'The plans look alike', 'Too many fields', 'An empty screen', '']],
    ['What we could do', 'mint', ['', 'Recommend one plan', 'Ask only for the mail', 'Offer templates', '']],
  ];
  // The index goes into the name of the bubble, because the connectors look for stage0, stage1 and
  // so on.
  const stage = (text: string, index: number) => [
    bubblePiece(`stage${index}`, text, [0, 0, 230, 60], 'orchid', 20),
    kit.text(`Feels: ${moods[index]}`, [0, 70, 230], 16, centredText),
  ];
  // Five stages need four connectors: slice(1) drops one entry, and index 0 to 3 joins stage0 to
  // stage1 up to stage3 to stage4. The last bubble ends at 20 + 4 * 290 + 230 = 1410, 20 before
  // the edge of the bands.
  return sheet(
    'Customer journey',
    'Follow one kind of customer towards one goal. Fill the rows from the top, with what you know from research.',
    at(20, 0, spreadAcross(290, stages, stage)),
    stages.slice(1).map((_, index) => connectorPiece(`stage${index}`, 'right', `stage${index + 1}`)),
    at(
      0,
      112,
      spreadDown(204, lanes, ([title, theme, texts]) => lane(title, theme, 1430, 290, texts)),
    ),
  );
}
