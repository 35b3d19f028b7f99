/*
 * Feeds drawing requests to `testWishes`: trees, mind maps, flow and cloud diagrams, charts, maps,
 * storyboards, posters, wireframes, floor plans and videos. A case names the kind of board in
 * `in`, says the wish, and scripts the answer, either as a whole new drawing or as `do` steps that
 * point at numbered lines of the drawing in `has`. Where `first` is present, it pairs an earlier,
 * unusable answer with words from the complaint it draws. `becomes` lists the parts of the result
 * that matter. The constants are both starting point and expectation, so their ids, order and
 * repeated names carry meaning.
 */
import { expect } from 'vitest';
import { journeyOf } from '#contract/powerups/journey-steps.ts';
import { testWishes } from './testWishes.ts';

/**
 * Matches whatever is neither null nor undefined. It holds a place in an expected list, so that
 * the entries after it are compared at the right position: the journey case skips its fourth and
 * fifth rows this way and still checks `Costs` as the sixth.
 */
const any = expect.anything();

/** A diagram as a window tells of it, from "u Users, w Web server" and "u>w HTTPS". */
function diagram(diagramType: string, nodes: readonly object[], links: readonly string[] = []) {
  const linkDataArray = links.map((way) => {
    // "b>c Yes" gives from b, to c and text Yes, while "a>b" gives an empty text. A string that
    // does not match leaves all three undefined instead of throwing. Keys must consist of word
    // characters, so a key with a space such as "new 1" cannot be written in this short form;
    // expected links with such keys are spelled out as objects.
    const [, from, to, text] = /^(\w+)>(\w+) ?(.*)$/.exec(way) ?? [];
    return { from, to, text };
  });
  // The node objects go in as they are, not as copies. A case can therefore spread
  // `paying.nodeDataArray` into its expectation and mean the very nodes it started with.
  return { title: 'Order', diagramType, nodeDataArray: nodes, linkDataArray };
}
/**
 * `more` is spread last, so it can add `figure`, `isGroup` or `group`, and would also win over the
 * key and text given before it.
 */
const node = (key: string, text: string, more = {}) => ({ key, text, ...more });

const paying = diagram(
  'flowchart',
  [node('a', 'Order comes in'), node('b', 'Is it paid?', { figure: 'question' }), node('c', 'Send it')],
  ['a>b', 'b>c Yes', 'b>a No'],
);
const cloud = diagram(
  'aws',
  [
    node('r', 'Region west', { isGroup: true }),
    node('w', 'EC2', { group: 'r' }),
    node('s', 'Region east', { isGroup: true }),
    node('v', 'EC2', { group: 's' }),
  ],
  ['w>v Copies'],
);

/**
 * One director and 13 drivers who share a name, so a result that merged people by name would lose
 * twelve of them. Only role and number differ: index 0 gives "Driver 1" with a number ending in
 * 0110, index 12 gives "Driver 13" with one ending in 0122.
 */
const people = [
  ['Ada Byron', 'Director', '+44 20 7946 0001'],
  ...Array.from({ length: 13 }, (_, index) => ['Sam Lee', `Driver ${index + 1}`, `+44 20 7946 01${10 + index}`]),
];
/**
 * Turns the rows into the objects an answer uses and splits off the first as the root. The
 * defaults keep the fields plain strings for the type checker. `drivers` serves as `below` in the
 * answer and as `children` in the expectation, so number, order and details must all come through.
 */
const [lead, ...drivers] = people.map(([name = '', role = '', note = '']) => ({ name, role, note }));

/**
 * The empty `children` stands before the spread, so a list in `more` replaces it, and a person
 * with nobody below still has a list rather than a missing field.
 */
const branch = (id: string, name: string, more = {}) => ({ id, name, children: [], ...more });
const team = {
  type: 'orgchart',
  title: 'Team',
  tree: branch('ada', 'Ada', {
    role: 'Director',
    children: [branch('lin', 'Lin', { note: 'Room 5\nBack in May', children: [branch('bo', 'Bo')] }), branch('lin2', 'Lin')],
  }),
};

/**
 * The rest parameter gives a topic without children an empty list. Expectations are built with the
 * same helper, so ids are compared as well as words.
 */
const topic = (id: string, words: string, ...children: object[]) => ({ id, topic: words, children });
const hotel = { nodeData: topic('t', 'Trip', topic('f', 'Food', topic('p', 'Pizza')), topic('h', 'Hotel', topic('b', 'Beds'))) };

const bees = {
  nodes: ['Bees', 'Honey', 'Honey'].map((label, index) => ({ id: `n${index}`, label, weight: 5 - index })),
  edges: [1, 2].map((to) => ({ id: `e${to}`, from: 'n0', to: `n${to}`, label: 'make' })),
};

/**
 * Both markers have the same title, so the line decides which one changes. The first description
 * contains "|", the sign that also parts the fields of a line, and the second is 539 characters
 * long; the second marker must come back exactly as it was. Coordinates are longitude first, as in
 * 10.75, 59.91 for Oslo. After the move to Graz the old pair is still expected, next to the new
 * `place`.
 */
const shops = {
  title: 'Shops',
  markers: [
    { id: 'a', title: 'Shop', description: 'In Oslo | North', coordinates: [10.75, 59.91], color: '#123456' },
    { id: 'b', title: 'Shop', description: 'In Rome, '.repeat(60).trim(), coordinates: [12.5, 41.9] },
  ],
};

const way = {
  id: 'w',
  type: 'arrow',
  label: 'Way home',
  color: '#16a34a',
  coordinates: [
    [10, 59],
    [12, 41],
  ] as const,
};
/**
 * Has a single pair where the arrow has a list of them. Its line carries the radius as "1.5 km",
 * which has to be read back into `radiusKm` as 1.5, so that the expectation differs from this
 * object in its colour alone.
 */
const harbour = { id: 'h', type: 'circle', label: 'Harbour', color: '#e5484d', coordinates: [4, 52], radiusKm: 1.5 };

/**
 * What both stages of the journey have in common. As the two are equal but for their name and
 * feeling, an edit that landed in the wrong stage would show in the one that should have stayed
 * the same.
 */
const step = { does: 'Looks 24/7', meets: [{ label: 'Cart', icon: 'cart' }], hinders: 'Rain', idea: 'A roof' };
const journey = journeyOf([
  { ...step, stage: 'Find', feels: 0 },
  { ...step, stage: 'Buy', feels: 3 },
]);
/**
 * Picked by position, so these names hold only while `journeyOf` puts its rows in this order.
 * `does` is expected back whole; the other two lend single cells to the expectation, for the stage
 * that must not change and for the icon that stays in front of Phone.
 */
const [does, meets, feels] = journey.sections;
/**
 * The ids are not part of the input above, so they have to be read from the result. They are the
 * keys under which a row keeps its cells, hence `[buy.id]` in the expectation. The fallbacks are
 * there for the type checker, which allows for a missing element.
 */
const [find = { id: '' }, buy = { id: '' }] = journey.stages;

const story = {
  scenes: [
    {
      id: 's',
      frames: [
        { id: 'a', title: 'One', description: 'Ida\n*waits*', coverFileID: 'photo', metadata: {} },
        { id: 'b', title: 'Two', metadata: {} },
      ],
    },
  ],
  settings: {
    boardTitle: 'Wait',
    storyboardSettings: {
      characters: [{ id: 'ida', name: 'Ida', image: 'face' }],
      customFields: [{ id: 'cam', name: 'Camera', type: 'text' }],
    },
  },
};

/**
 * With x 100 and a width of 800, a text leaves 100 free on either side of the poster's page of
 * 1000. The height of 60 matters to the case that inserts a line, because it decides where free
 * space below a text begins.
 */
const words = (id: string, text: string, y: number, more = {}) => ({
  id,
  type: 'text',
  text,
  x: 100,
  y,
  w: 800,
  h: 60,
  size: 50,
  color: '#111111',
  ...more,
});
const poster = {
  title: 'Concert',
  page: {
    id: 'p',
    w: 1000,
    h: 1000,
    bg: '#ffffff',
    els: [words('t', 'Concert', 200), words('l', 'With Ada | and Bo', 300), words('d', '12 June\n7 pm', 400)],
  },
};

/**
 * The second argument lands in the field `widget`. Without `items` a widget gets an empty list, a
 * new one for each call.
 */
const widget = (id: string, kind: string, text: string, items: string[] = []) => ({ id, widget: kind, text, items });
const screen = {
  title: 'Book',
  accentColor: '#1f2933',
  widgets: [
    widget('bar', 'appbar', 'Book a cut'),
    widget('n', 'input', 'Name', ['Ada Byron']),
    widget('g', 'button', 'Go'),
    widget('h', 'button', 'Go'),
  ],
};

/**
 * The bath lies right below the bedroom, which ends at y 8. Sizes are in cells of which four make
 * a square metre: 8 by 8 cells are 16 m², and the wish for 20 m² is met by 8 by 10. The bath must
 * keep its 8 by 4. The bedroom's label holds a digit and the word bath, neither of which may be
 * taken for its size or type.
 */
const rooms = [
  { id: 'a', label: 'Room 1 with bath', type: 'bedroom', x: 0, y: 0, w: 8, h: 8 },
  { id: 'b', label: 'Bath', type: 'bathroom', x: 0, y: 8, w: 8, h: 4 },
];

const film = {
  title: 'Fair',
  pages: ['One day', 'Cake'].map((text, index) => ({
    ...{ id: `s${index}`, w: 100, h: 100, bg: '#14213d', vo: { text: `Say ${text}`, at: 0.3 } },
    els: [{ id: `t${index}`, type: 'text', text, size: 20, color: '#ffffff' }],
  })),
};

const frame = {
  c: [
    { id: 'g', t: 'QZ_Rectangle2', x: 0, y: 0, w: 400, h: 160, text: '', fc: ['#ffeecc'] },
    { id: 'a', t: 'QZ_Text', x: 20, y: 20, w: 200, h: 30, text: 'Summer<br>party' },
    { id: 'b', t: 'QZ_Text', x: 20, y: 60, w: 200, h: 30, text: 'Free&amp;open' },
  ],
};

await testWishes([
  {
    in: 'QZ_TreeDiagram_ID',
    wish: `Draw the org chart:\n${people.map((each) => each.join(', ')).join('\n')}`,
    answer: { title: 'Team', kind: 'people', root: { ...lead, below: drivers } },
    becomes: { designType: 'orgchart', nodeData: { ...lead, children: drivers } },
  },
  {
    in: 'QZ_TreeDiagram_ID',
    has: team,
    wish: 'Grace is the new chairwoman above Ada, and the second Lin leaves',
    answer: [
      { do: 'add', after: 0, text: 'Grace | role: Chairwoman' },
      { do: 'write', line: 4, text: '> Lin | status: Leaving' },
    ],
    becomes: {
      nodeData: {
        name: 'Grace',
        children: [{ id: 'ada', children: [team.tree.children[0], { id: 'lin2', name: 'Lin', status: 'leaving' }] }],
      },
    },
  },
  {
    in: 'QZ_TreeDiagram_ID',
    has: team,
    wish: 'Bo is on holiday',
    first: [[{ do: 'write', line: 3, text: '> > Bo | status: Holiday' }], 'Open position, Leaving'],
    answer: [{ do: 'write', line: 3, text: '> > Bo | note: On holiday' }],
    becomes: { nodeData: { children: [{ id: 'lin', note: 'Room 5\nBack in May', children: [{ note: 'On holiday' }] }, any] } },
  },
  {
    in: 'QZ_MindMap_ID',
    wish: 'our trip, in five levels, food in red with a link to the menu',
    answer: {
      topic: 'Trip',
      branches: [
        {
          topic: 'Food',
          emoji: '🍕',
          colour: '#ff0000',
          link: 'https://menu.example',
          topics: [{ topic: 'Rome', topics: [{ topic: 'Monday', topics: [{ topic: 'Noon' }] }] }],
        },
      ],
    },
    becomes: {
      nodeData: {
        children: [
          {
            icons: ['🍕'],
            branchColor: '#ff0000',
            hyperLink: 'https://menu.example',
            children: [{ children: [{ children: [{ topic: 'Noon' }] }] }],
          },
        ],
      },
    },
  },
  {
    in: 'QZ_MindMap_ID',
    has: hotel,
    wish: 'Keep the food, delete the other branch',
    answer: [{ do: 'remove', line: 4 }],
    becomes: { nodeData: topic('t', 'Trip', topic('f', 'Food', topic('p', 'Pizza'))) },
  },
  {
    in: 'genflow',
    wish: 'after the payment the kitchen and the courier hear of it at once',
    answer: {
      title: 'Order',
      steps: [
        { id: 1, text: 'Payment', kind: 'step', next: [{ to: 2 }, { to: 3 }] },
        { id: 2, text: 'Tell them', next: [] },
        { id: 3, text: 'Tell them', next: [] },
      ],
    },
    becomes: {
      nodeDataArray: [{ text: 'Payment', figure: 'step' }, { text: 'Tell them' }, { text: 'Tell them' }],
      linkDataArray: [{ to: '2' }, { to: '3' }],
    },
  },
  {
    in: 'genflow',
    has: paying,
    wish: 'remind them twice before the order is dropped',
    first: [[{ do: 'write', line: 6, text: 'from 2 to 9: No' }], 'Nothing stands in line 9'],
    answer: [
      { do: 'add', after: 3, text: 'Remind them' },
      { do: 'add', after: 3, text: 'Still not paid?' },
      { do: 'add', after: 3, text: 'Drop it | end' },
      { do: 'write', line: 6, text: 'from 2 to +1: No' },
      { do: 'add', after: 6, text: 'from +1 to +2' },
      { do: 'add', after: 6, text: 'from +2 to +3: Yes' },
      { do: 'add', after: 6, text: 'from +2 to 3: No' },
    ],
    becomes: {
      nodeDataArray: [...paying.nodeDataArray, { text: 'Remind them' }, { text: 'Still not paid?' }, { text: 'Drop it', figure: 'end' }],
      linkDataArray: [
        ...paying.linkDataArray.slice(0, 2),
        { from: 'b', to: 'new 1', text: 'No' },
        { from: 'new 1', to: 'new 2' },
        { from: 'new 2', to: 'new 3', text: 'Yes' },
        { from: 'new 2', to: 'c', text: 'No' },
      ],
    },
  },
  {
    in: 'gencloudarchitecture',
    has: cloud,
    wish: 'the east runs on Fargate, and both regions keep their files in S3',
    answer: [
      { do: 'write', line: 4, text: '> Fargate' },
      { do: 'add', after: 5, text: 'S3' },
      { do: 'add', after: 5, text: 'from 2 to +1' },
      { do: 'add', after: 5, text: 'from 4 to +1' },
    ],
    becomes: {
      nodeDataArray: [...cloud.nodeDataArray.slice(0, 3), { key: 'v', text: 'Fargate', group: 's' }, { text: 'S3' }],
      linkDataArray: [cloud.linkDataArray[0], { from: 'w', to: 'new 1' }, { from: 'v', to: 'new 1' }],
    },
  },
  {
    in: 'gencloudarchitecture',
    wish: 'two regions, each with a database of its own, and an empty one for later',
    answer: {
      title: 'Shop',
      provider: 'aws',
      areas: ['West', 'East', 'Later'].map((name, index) => ({ id: index + 1, name, inside: null })),
      services: [4, 5].map((id) => ({ id, name: 'RDS', inside: id - 3 })),
      links: [{ from: 4, to: 5, text: 'Copies' }],
    },
    becomes: {
      nodeDataArray: [{ isGroup: true }, { isGroup: true }, { text: 'Later' }, { text: 'RDS', group: '1' }, { text: 'RDS', group: '2' }],
      linkDataArray: [{ from: '4', to: '5' }],
    },
  },
  {
    in: 'gensequence',
    has: diagram('sequence', [node('g', 'Sam'), node('h', 'Sam'), node('b', 'Bank')], ['g>b Pays', 'h>b Asks', 'g>b Pays']),
    wish: 'the first Sam is a guest, and the bank says thanks at the end',
    answer: [
      { do: 'write', line: 1, text: 'Guest' },
      { do: 'add', after: 6, text: 'answer from 3 to 1: Thanks' },
    ],
    becomes: {
      nodeDataArray: [{ text: 'Guest' }, { text: 'Sam' }, { text: 'Bank' }],
      linkDataArray: [{ text: 'Pays' }, { from: 'h' }, { text: 'Pays' }, { from: 'b', to: 'g', text: 'Thanks', isAnswer: true }],
    },
  },
  {
    in: 'QZ_KnowledgeGraph_ID',
    has: bees,
    wish: 'the smaller honey is wax, of which they build combs',
    answer: [
      { do: 'write', line: 3, text: 'Wax | 3' },
      { do: 'add', after: 3, text: 'Combs | 2' },
      { do: 'add', after: 5, text: 'from 3 to +1: becomes' },
    ],
    becomes: {
      nodes: [...bees.nodes.slice(0, 2), { id: 'n2', label: 'Wax', weight: 3 }, { label: 'Combs', weight: 2 }],
      edges: [...bees.edges, { from: 'n2', label: 'becomes' }],
    },
  },
  {
    in: 'QZ_VerticalBarChart',
    wish: 'what each of our 50 shops sold, in green',
    answer: {
      title: 'Sales',
      labels: Array.from({ length: 50 }, (_, index) => `Shop ${index + 1}`),
      series: [{ name: 'Sold', values: Array.from({ length: 50 }, (_, index) => index) }],
      colours: ['#16a34a'],
    },
    becomes: { data: expect.stringMatching(/Shop 50\nSold,0,.*,49$/), chartColors: ['#16a34a'] },
  },
  {
    in: 'QZ_VerticalBarChart',
    has: { title: 'Money', data: 'Legends,May,June\nIncome,3,4\nCosts,1,2', colors: ['#16a34a', '#e5484d'] },
    wish: 'only the costs',
    answer: [{ do: 'remove', line: 2 }],
    becomes: { data: 'Legends,May,June\nCosts,1,2', chartColors: ['#e5484d'] },
  },
  {
    in: 'QZ_VerticalBarChart',
    has: { title: 'Money', data: 'Legends,May,June\nCosts,1,2\nIncome,3,4', colors: ['#e5484d', '#16a34a'] },
    wish: 'costs are called spent, June had 1,200 of them, and savings come between: 5 and 6',
    first: [[{ do: 'write', line: 5, text: 'June | 1,200 | 4' }], '“1,200” is no number'],
    answer: [
      { do: 'write', line: 2, text: 'Column: Spent' },
      { do: 'add', after: 2, text: 'Column: Saved' },
      { do: 'write', line: 4, text: 'May | 1 | 5 | 3' },
      { do: 'write', line: 5, text: 'June | 1200 | 6 | 4' },
    ],
    becomes: { data: 'Legends,May,June\nSpent,1,1200\nSaved,5,6\nIncome,3,4', chartColors: ['#e5484d', null, '#16a34a'] },
  },
  {
    in: 'QZ_PieChart2',
    has: { title: 'Visits', data: 'Search,Mail\n42,12', colors: ['#e5484d', '#16a34a'] },
    wish: 'mail first, and 3 from friends',
    answer: [
      { do: 'move', line: 4, after: 0 },
      { do: 'add', after: 3, text: 'Friends, old | 3' },
    ],
    becomes: { data: 'Mail,Search,Friends&#44; old\n12,42,3', chartColors: ['#16a34a', '#e5484d', null] },
  },
  {
    in: 'QZ_Maps_ID',
    wish: 'Ada, Bo and Bo again, where they live',
    answer: {
      title: 'Friends',
      places: [
        { name: 'Ada, our neighbour', place: 'Porto, Portugal', emoji: '👩‍🚀' },
        { name: 'Bo', place: 'Oslo, Norway' },
        { name: 'Bo', place: 'Lima, Peru' },
      ],
    },
    becomes: { markers: [{ title: 'Ada, our neighbour', emoji: '👩‍🚀', place: 'Porto, Portugal' }, { title: 'Bo' }, { title: 'Bo' }] },
  },
  {
    in: 'QZ_Maps_ID',
    has: shops,
    wish: 'the shop in Oslo has moved to Graz, and is red',
    answer: [{ do: 'write', line: 1, text: 'Shop | In Graz | colour: #ff0000 | place: Graz, Austria' }],
    becomes: { markers: [{ ...shops.markers[0], description: 'In Graz', color: '#ff0000', place: 'Graz, Austria' }, shops.markers[1]] },
  },
  {
    in: 'QZ_MapRegions_ID',
    has: {
      title: 'Teams',
      regions: [
        { name: 'Peru', value: 12.5, iso: 'PE' },
        { name: 'Chile', value: 3 },
      ],
      paletteColor: 'Blues',
    },
    wish: 'Peru sells 20, its team is the western one, and all in greens',
    answer: [
      { do: 'write', line: 1, text: 'Peru | 20 | category: Team West' },
      { do: 'write', line: 3, text: 'Shades: Greens' },
    ],
    becomes: {
      shades: 'Greens',
      regions: [
        { name: 'Peru', iso: 'PE', value: 20, category: 'Team West' },
        { name: 'Chile', value: 3 },
      ],
    },
  },
  {
    in: 'QZ_StrategyMap_ID',
    has: { title: 'Plan', shapes: [way, harbour] },
    wish: 'the harbour is blue, and a dashed way leads on from Rome to Tunis',
    answer: [
      { do: 'write', line: 2, text: 'circle | Harbour | radius: 1.5 km | colour: #0000ff' },
      { do: 'add', after: 2, text: 'arrow | Ferry | places: Rome, Italy; Tunis, Tunisia | dashed' },
    ],
    becomes: {
      shapes: [
        way,
        { ...harbour, color: '#0000ff' },
        { type: 'arrow', label: 'Ferry', dash: 'dashed', places: ['Rome, Italy', 'Tunis, Tunisia'] },
      ],
    },
  },
  {
    in: 'QZ_CustomerJourney_ID',
    wish: 'a journey with the channels and who of us is there',
    answer: {
      title: 'Rent',
      stages: ['Find', 'Ride'],
      rows: [
        { name: 'Channels', kind: 'icons', cells: [['Phone', 'Shopping cart'], ['Bicycle']] },
        { name: 'Who', kind: 'text', cells: [['Ada'], []] },
        { name: 'Mood', kind: 'feelings', cells: [['unsure'], ['delighted']] },
      ],
    },
    becomes: {
      stages: [{ stage: 'Find' }, { stage: 'Ride' }],
      sections: [{ name: 'Channels', type: 'icon' }, { name: 'Who' }, { type: 'graph' }],
    },
  },
  {
    in: 'QZ_CustomerJourney_ID',
    has: journey,
    wish: 'they pay by phone when they buy, and feel content then; add what it costs',
    answer: [
      { do: 'write', line: 9, text: 'What they meet: Cart | Phone' },
      { do: 'write', line: 10, text: 'How it feels: Content' },
      { do: 'add', after: 17, text: 'Row: Costs' },
      { do: 'add', after: 12, text: 'Costs: 5 €' },
    ],
    becomes: {
      sections: [
        does,
        {
          items: {
            [find.id]: meets?.items[find.id],
            [buy.id]: { icons: [meets?.items[buy.id]?.icons?.[0], { label: 'Phone', iconurl: '/svg/default/phone.svg' }] },
          },
        },
        { items: { [find.id]: feels?.items[find.id], [buy.id]: { num: 1 } } },
        any,
        any,
        { name: 'Costs', items: { [buy.id]: { content: encodeURIComponent('<p>5 €</p>') } } },
      ],
    },
  },
  {
    in: 'QZ_StoryBoard_ID',
    has: story,
    wish: 'in the second one we see Ida from above, with her new dog Rex',
    answer: [
      { do: 'write', line: 2, text: 'Two | With Rex | character: Ida | Camera: From above' },
      { do: 'add', after: 3, text: 'Character: Rex | A small brown dog' },
    ],
    becomes: {
      scenes: [
        { frames: [story.scenes[0]?.frames[0], { id: 'b', description: 'With Rex', characterId: 'ida', metadata: { cam: 'From above' } }] },
      ],
      settings: {
        storyboardSettings: {
          characters: [
            { id: 'ida', image: 'face' },
            { name: 'Rex', description: 'A small brown dog' },
          ],
        },
      },
    },
  },
  {
    in: 'QZ_Design_ID',
    wish: 'an A4 poster for our café, with the menu, a code to cafe.example and a map of Spain',
    with: { page: { id: 'p', w: 1080, h: 1080 } },
    answer: {
      title: 'Café',
      format: 'a4',
      heading: 'Café Luna',
      lines: ['Open daily', 'Open daily'],
      list: Array.from({ length: 15 }, (_, index) => ({ what: `Tea ${index}`, value: '2 €' })),
      code: 'https://cafe.example',
      map: { countries: [{ country: 'ES' }] },
      background: '#ffffff',
      accent: '#f97316',
    },
    becomes: {
      page: {
        ...{ id: 'p', w: 1240, h: 1754 },
        els: [
          { text: 'Café Luna' },
          { text: 'Open daily' },
          { text: 'Open daily' },
          { rows: { length: 15 } },
          { type: 'map', focus: ['ES'] },
          { data: 'https://cafe.example' },
        ],
      },
    },
  },
  {
    in: 'QZ_Design_ID',
    has: poster,
    wish: 'remove the line below the title, and put a red circle in the corner',
    answer: [
      { do: 'remove', line: 2 },
      { do: 'add', after: 3, text: 'shape: circle | colour: #ff0000 | at: 80 0 | area: 20 20' },
    ],
    becomes: {
      page: {
        bg: '#ffffff',
        els: [{ type: 'shape', shape: 'ellipse', fill: '#ff0000', x: 800, y: 0, w: 200 }, { id: 't' }, { id: 'd', text: '12 June\n7 pm' }],
      },
    },
  },
  {
    in: 'QZ_Wireframe_ID',
    wish: 'an app for hotel admins on a phone',
    answer: {
      title: 'Rooms',
      device: 'phone',
      menu: [],
      sections: [{ rows: [[{ widget: 'list', text: '', items: ['Room 1'], icon: '' }]] }],
    },
    becomes: { device: 'phone' },
  },
  {
    in: 'QZ_Wireframe_ID',
    has: screen,
    wish: 'a field for the phone number at the very end, and the second button is red',
    answer: [
      { do: 'write', line: 4, text: 'button: Go | colour: #ff0000' },
      { do: 'add', after: 4, text: 'input: Phone | 0151 | 2345' },
    ],
    becomes: {
      steps: [
        { do: 'style', id: 'h', color: '#ff0000' },
        { do: 'add', after: 'h', widget: 'input', text: 'Phone', items: ['0151', '2345'] },
      ],
    },
  },
  {
    in: 'genwireframelite',
    wish: 'the web app of our hotel, as it looks on a phone',
    with: { modifyData: { width: 390 } },
    answer: {
      title: 'Hotel',
      device: 'mobile',
      menu: ['Rooms', 'Guests', 'Invoices and payments', 'Cleaning plan', 'Settings'],
      sections: [{ rows: [] }],
    },
    becomes: { viewportWidth: 390, html: expect.stringMatching(/is-mobile.*Invoices and payments.*Settings/s) },
  },
  {
    in: 'genmoodboard',
    has: frame,
    wish: 'write Winter party, in white on blue',
    answer: [
      { do: 'write', line: 1, text: 'Winter\\nparty | text colour: #ffffff' },
      { do: 'write', line: 3, text: 'Background colour: #0000ff' },
    ],
    becomes: {
      generatedui: {
        c: [
          { id: 'g', fc: ['#0000ff'] },
          { id: 'a', text: 'Winter\nparty', fontColor: '#ffffff' },
        ],
        removed: [],
      },
    },
  },
  {
    in: 'QZ_FloorPlan_ID',
    has: { title: 'Home', theme: 'soft', rooms, items: [], labels: [] },
    wish: 'the room has 20 m², there is a second bath, and it is a blueprint',
    answer: [
      { do: 'write', line: 1, text: 'Room 1 with bath | bedroom | 20 m²' },
      { do: 'add', after: 2, text: 'Bath | bathroom | 4 m²' },
      { do: 'write', line: 3, text: 'Look: blueprint' },
    ],
    becomes: {
      theme: 'blueprint',
      rooms: [
        { id: 'a', label: 'Room 1 with bath', w: 8, h: 10 },
        { id: 'b', w: 8, h: 4 },
        { label: 'Bath', type: 'bathroom' },
      ],
    },
  },
  {
    in: 'QZ_FloorPlan_ID',
    wish: 'a bedroom with a piano',
    first: [{ title: 'Flat', rooms: [{ name: 'Bed', type: 'bedroom', area: 12, furniture: ['Pool'] }] }, '“Pool” does not fit into “Bed”'],
    answer: { title: 'Flat', rooms: [{ name: 'Bed', type: 'bedroom', area: 12, furniture: ['piano', 'Double bed'] }] },
    becomes: { title: 'Flat', items: [any, any, { asset: 'bed-double' }, { asset: 'piano' }] },
  },
  {
    in: 'QZ_Design_ID',
    has: poster,
    wish: 'below the guests it says that doors open at six, and it is called Choir',
    answer: { title: 'Choir', changes: [{ do: 'add', after: 2, text: 'Doors open at six' }] },
    becomes: { title: 'Choir', page: { els: [{ y: 200 }, { y: 300 }, { text: 'Doors open at six', y: 380 }, { id: 'd', y: 463 }] } },
  },
  {
    in: 'QZ_Maps_ID',
    wish: 'where we eat in Porto',
    answer: { title: 'Porto', places: [{ name: 'Bolhão', latitude: 41.1496, longitude: -8.607 }, { name: 'Gaia' }] },
    becomes: {
      markers: [
        { title: 'Bolhão', coordinates: [-8.607, 41.1496] },
        { title: 'Gaia', place: 'Gaia' },
      ],
    },
  },
  {
    in: 'genflow',
    has: paying,
    wish: 'what we send is green',
    answer: [{ do: 'write', line: 3, text: 'Send it | colour: #16a34a' }],
    becomes: { nodeDataArray: [any, any, { key: 'c', text: 'Send it', color: '#16a34a' }] },
  },
  {
    in: 'QZ_VideoMaker_ID',
    has: film,
    wish: 'the cake in yellow',
    answer: [{ do: 'write', line: 2, text: 'Cake | say: Say Cake | ground: #f2b544' }],
    becomes: {
      generateddesign: {
        grounds: { s1: '#f2b544' },
        pages: [{ id: 's0' }, { id: 's1', els: [{ text: 'Cake' }], vo: { text: 'Say Cake' } }],
      },
    },
  },
  {
    in: 'QZ_VideoMaker_ID',
    wish: 'an upright video about our prices',
    with: { page: { w: 1920, h: 1080 } },
    answer: {
      title: 'Prices',
      format: 'video-story',
      ground: '#112233',
      accent: '#ffcc00',
      music: '',
      scenes: [
        { layout: 'title', heading: 'Our prices', lines: [], say: 'Hello', emoji: 'birthday cake' },
        { layout: 'points', heading: 'Cake', lines: ['Cake: 2 €', `A longer line ${'that stays as it is '.repeat(4)}`], say: '' },
        { layout: 'points', heading: 'Cake', lines: ['Tea: 1 €'], say: '' },
      ],
    },
    becomes: {
      ...{ w: 1080, h: 1920, look: { ground: '#112233', accent: '#ffcc00' } },
      scenes: [{ picture: { src: expect.stringContaining('birthday-cake') } }, { lines: { length: 2 } }, { heading: 'Cake' }],
    },
  },
  {
    in: 'QZ_VideoMaker_ID',
    has: film,
    wish: 'the cake comes first, with "From 3 pm", and end with a quote',
    answer: [
      { do: 'write', line: 2, text: 'Cake | From 3 pm | say: Come at three!' },
      { do: 'move', line: 2, after: 0 },
      { do: 'add', after: 1, text: 'Never had better | layout: quote | say: They loved it.' },
    ],
    becomes: {
      generateddesign: {
        pages: [
          { id: 's1', vo: { text: 'Come at three!' }, els: [{ text: 'Cake' }, { text: 'From 3 pm' }] },
          { id: 's0', vo: { text: 'Say One day' } },
          { layout: 'quote', heading: 'Never had better' },
        ],
      },
    },
  },
  {
    in: 'gencolors',
    wish: 'a bank for children, in seven colours, white twice',
    answer: { colors: ['#ffffff', '#111111', '#222222', '#333333', '#444444', '#555555', '#ffffff'] },
    becomes: { colors: { length: 7 } },
  },
]);
