import { expect, test, vi } from 'vitest';
import type { LineChange } from '#contract/ai/changes.ts';
import { cleanPage } from '#contract/powerups/design.ts';
import type { DescribedScene } from '#contract/powerups/video.ts';
import { codeIn } from './code-in.ts';
import { freePlace } from './free-place.ts';
import { changeLines } from './lines.ts';
import { Model } from './Model.ts';
import { mapIn } from './map-in.ts';
import { layOutPoster } from './poster.ts';
import { pricesIn } from './prices-in.ts';
import type { Line } from './writer.ts';
import { contentOf, writeContent, writers } from './writers.ts';

/** For each kind what a user may ask, and a wish for what came. */
const wishes: Record<string, readonly [string, string?][]> = {
  colleague: [['a puzzle game for kids'], ['Somebody who helps us open a café'], ['Wer prüft unsere Verträge?']],
  chart: [
    ['Rainfall in Norwich for each month of last year', 'only the first half of the year'],
    ['Income and costs of a bakery in four quarters', 'add a series with the profit'],
    ['Which browsers do people use?'],
  ],
  points: [['Weight and speed of animals', 'without the slowest'], ['Cities by rent and population'], ['Cars: price and range']],
  table: [
    ['Compare three writers of bread', 'add a column with the price'],
    ['A packing list for a week at the sea with who brings what'],
    ['The longest rivers'],
  ],
  boardtable: [
    ['Tasks for moving to another flat', 'add a field for the costs'],
    ['Books that our team has read, with a rating'],
    ['Wochenplan für die Küche'],
  ],
  cells: [],
  narration: [],
  spreadsheet: [
    ['Household budget for a family', 'add a row for the gym'],
    ['Working hours of three people this week, with their pay'],
    ['Loan of 10,000 over a year'],
  ],
  checklist: [
    ['Opening a small café', 'the first one is done'],
    ['Release of our app', 'put a review at the end'],
    ['Interview with a candidate'],
  ],
  wheel: [['Who makes the coffee?', 'without the last one'], ['Prizes for our raffle'], ['A game for tonight']],
  poll: [['Which logo colour', 'add purple'], ['Where should the next team trip go?'], ['How was the workshop?']],
  ideas: [['Ways to save energy at home', 'translate to German'], ['Names for a bakery'], ['What could our app do next?']],
  kanban: [
    ['Redesign of the website of a bakery', 'the first card is done'],
    ['Preparing a conference in June', 'add a card for the catering'],
    ['Learning to play the piano'],
  ],
  gantt: [['Renovation of a kitchen', 'everything one week later'], ['Launch of a newsletter'], ['Writing a thesis in three months']],
  calendar: [
    ['Training for a run, three times next week', 'move the first one to the evening'],
    ['A weekend in Paris'],
    ['Weekly review on Fridays until the end of the month'],
  ],
  timeline: [
    ['History of the bicycle', 'remove the first event'],
    ['The life of a butterfly'],
    ['Our company since 2015: founded, first office, 50 people'],
  ],
  storyboard: [
    ['A 20-second advertisement of a rain jacket', 'add a frame with a dog at the end'],
    ['How a parent uses a car-sharing app on a busy morning, in six frames', 'the first frame happens at night'],
    ['Kurzfilm über einen verlorenen Schlüssel', 'remove the last frame'],
  ],
  simulation: [
    ['Growth of a newsletter with people who leave', 'twice as many readers at the start'],
    ['Rabbits and foxes on a meadow'],
    ['Wie lange reicht unser Geld?', 'add a card for the costs'],
  ],
  journey: [
    ['Renting a bike in our city', 'add a stage for the way home'],
    ['Somebody who joins a gym in January'],
    ['Der erste Besuch beim Zahnarzt'],
  ],
  floorplan: [
    ['A flat for a family of four with two bathrooms', 'a larger kitchen'],
    ['A small dentist with a waiting room'],
    ['Ein Gartenhaus mit Werkstatt', 'without the last room'],
  ],
  swimlane: [['Hiring a new developer'], ['An order in a restaurant'], ['A bug report until its fix']],
  flow: [
    ['The way of a refund', 'one more approval before the money goes out'],
    ['What happens when a user forgets the password', 'call the first step "Click the link"'],
    ['Which way to go to work: bike, bus or car', 'without the bus'],
  ],
  cloud: [
    ['A web shop on AWS in two regions', 'add a queue between the web servers and the database'],
    ['A chat app on Google Cloud'],
    ['Azure for a small company with backups'],
  ],
  database: [
    ['A bike rental', 'each bike has a colour'],
    ['Orders, customers and invoices of a shop'],
    ['A school with classes and teachers'],
  ],
  screen: [['Booking an appointment at a barber'], ['Sales of an ice cream shop with a chart'], ['Settings of a music player']],
  wireframe: [
    ['A booking form for a barber', 'add a field for the phone number'],
    ['The start page of an app for a library', 'make it green'],
    ['Einstellungen eines Weckers', 'without the first one'],
  ],
  board: [['Looking back on a school trip'], ['How can we get more customers?'], ['Pros and cons of a dog']],
  selection: [],
  mood: [
    ['A small hotel in the mountains', 'make the first colour red'],
    ['Packaging for a tea from Japan'],
    ['Ein Spielplatz mitten in der Stadt'],
  ],
  sequence: [
    ['Signing in with a code by mail', 'the code is wrong at first'],
    ['Ordering a pizza by phone'],
    ['Browser, server and database load a page'],
  ],
  mindmap: [['Climate change', 'add a branch about food'], ['What we need for a flea market'], ['Ein Hund zieht ein']],
  graph: [['Coffee, from the plant to the cup', 'add the barista'], ['The planets and their moons'], ['Wer gehört zu einem Theater?']],
  tree: [
    ['The team of a small theatre', 'add a sound engineer below the stage manager'],
    ['Building a tree house with two children'],
    ['A web site for a dentist'],
  ],
  document: [['Design brief for a bakery website'], ['Meeting outline'], ['How we onboard new colleagues']],
  markdown: [
    ['A short guide for new colleagues', 'add a section about the kitchen'],
    ['Release notes of version 2 of our app, with three changes'],
    ['A recipe for pancakes'],
  ],
  code: [
    ['a function that sorts people by their age', 'youngest last'],
    ['a page with a button that counts its clicks, in HTML'],
    ['SQL for the ten customers who buy most'],
  ],
  illustrations: [['Choose the pictures.\n1 # Pancakes\n2 Whisk eggs, milk and flour.\n3 Serve them with berries.']],
  map: [['A week in Scotland by train', 'add Inverness'], ['Our offices in Europe', 'without the first'], ['Famous volcanoes']],
  regions: [
    ['Population of the countries of South America', 'without the largest'],
    ['Which parties govern the states of Germany'],
    ['Our customers in Asia'],
  ],
  strategy: [
    ['Our way from Rotterdam to the shops in Germany', 'add a circle of 100 km around Berlin'],
    ['Where storks fly in winter'],
    ['New markets in South America'],
  ],
  design: [
    ['Concert of our choir on 12 June at 7 pm in the town hall', 'a dark blue background'],
    ['Sale: 20 % off all bicycles', 'until Saturday'],
    ['First slide about our new office'],
  ],
  video: [
    ['A video about our school fair', 'shorter'],
    ['A new bakery opens in Oak Street on Monday', 'add a scene about the cake'],
    ['Wie Bienen Honig machen', 'in rot'],
  ],
  colors: [['a bank for children'], ['autumn'], ['dark dashboard for a power plant']],
  review: [],
  block: [['opening hours of a café\nAbout 30 words.'], ['a list of three team members with their roles\nAbout 20 words.']],
  skill: [
    ['release plans in our style, always with a way back\nIt makes this: Gantt chart'],
    ['short and polite mails to customers\nIt makes this: Text'],
  ],
  text: [['an invitation to the summer party'], ['why we use less paper'], ['a sign for the coffee machine']],
};

test('notes for a section have the colour of its theme, if it has one', () => {
  const columns = [{ name: 'Good', notes: ['Sun'] }];
  const colourOn = (themeAccent: string) => {
    const { generatedui } = writers.get('board')?.reply({ title: 'Trip', columns }, { asked: '', data: { themeAccent } }) ?? {};
    return JSON.parse(String(generatedui)).c.at(-1).fc[0];
  };
  expect([colourOn('#11808a'), colourOn('#5b6460'), colourOn('x')]).toEqual(['#d6f7fa', '#FFF8C4', '#FFF8C4']);
});

test('a changed design keeps what no line speaks of, and its words can be read on a new ground', () => {
  const { changes } = writers.get('design') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  const els = [
    { id: 'photo', type: 'image', x: 0, y: 0, w: 1000, h: 300 },
    { id: 'date', type: 'text', text: '12 June\n7 pm', x: 100, y: 600, w: 800, h: 50, size: 40, color: '#111111' },
    { id: 'name', type: 'text', text: 'Concert', x: 100, y: 400, w: 800, h: 100, size: 80, color: '#111111' },
  ];
  const present = { title: 'Concert', page: { id: 'page', w: 1000, h: 1000, bg: '#ffffff', els } };
  const { title, lines } = changes.read(present);
  expect(lines.map(({ text }) => text)).toEqual([
    'picture: photo | at: 0 0 | area: 100 30',
    'Concert | size: 8 | colour: #111111 | font: Inter | at: 10 40',
    '12 June\\n7 pm | size: 4 | colour: #111111 | font: Inter | at: 10 60',
    'Background colour: #ffffff',
  ]);
  const [photo, name, date, ground] = lines as [Line, Line, Line, Line];
  const changed = [photo, name, { text: 'Free entry' }, date, { ...ground, text: 'Background colour: #0b1f3a' }];
  const { page } = JSON.parse(String(changes.write({ title, lines: changed }, present).generateddesign));
  expect(page).toMatchObject({
    id: 'page',
    bg: '#0b1f3a',
    els: [
      { id: 'photo' },
      { id: 'date', text: '12 June\n7 pm', color: '#ffffff' },
      { id: 'name', color: '#ffffff' },
      { text: 'Free entry', size: 80, color: '#ffffff', y: 532 },
    ],
  });
  const misplaced = changes.write({ title, lines: [photo, name, date, { ...ground, text: 'Free entry' }] }, present);
  expect(JSON.parse(String(misplaced.generateddesign)).page).toMatchObject({ bg: '#ffffff', els: [{}, {}, { text: 'Free entry' }, {}] });
});

test('sizes, colours and places of a design change by themselves, and shapes and pictures are added behind the words', () => {
  const { changes } = writers.get('design') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  const title = { id: 'name', type: 'text', text: 'Concert', x: 100, y: 400, w: 800, h: 100, size: 80, color: '#111111', ls: 0.1 };
  const present = { title: 'Concert', page: { id: 'page', w: 1000, h: 1000, bg: '#ffffff', els: [title] } };
  const [name, ground] = changes.read(present).lines as [Line, Line];
  const lines = [
    { ...name, text: 'Concert | size: 12 | colour: red' },
    { text: 'shape: circle | colour: #ffe27a | at: 70 10 | area: 20 20' },
    { text: 'picture: A choir | at: 0 0 | area: 100 30' },
    ground,
  ];
  const { page } = JSON.parse(String(changes.write({ title: 'Concert', lines }, present).generateddesign));
  expect(page.els).toMatchObject([
    { type: 'shape', shape: 'ellipse', fill: '#ffe27a', x: 700, y: 100, w: 200, h: 200 },
    { type: 'image', prompt: 'A choir', x: 0, y: 0, w: 1000, h: 300 },
    { ...title, size: 120, h: 150, color: '#e5484d' },
  ]);
});

test('tables, codes and maps of a design change and are added by their lines', () => {
  const { changes } = writers.get('design') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  const rows = [
    ['Tea; green', '2 €'],
    ['Cake', '4 €'],
  ];
  const els = [
    { id: 'prices', type: 'table', rows, x: 100, y: 100, w: 800, h: 200, stripe: '#eeeeee' },
    { id: 'code', type: 'qr', data: 'https://old.example', x: 100, y: 500, w: 200, h: 200 },
  ];
  const present = { title: 'Café', page: { id: 'page', w: 1000, h: 1000, bg: '#ffffff', els } };
  const { title, lines } = changes.read(present);
  const [table, code, ground] = lines as [Line, Line, Line];
  expect(lines.map(({ text }) => text.split(' | ')[0])).toEqual([
    'table: Tea, green; 2 €\\nCake; 4 €',
    'QR code: https://old.example',
    'Background colour: #ffffff',
  ]);
  const changed = [
    { ...table, text: `table: Tea, green; 2 €\\nCake; 5 €\\nPie; 3 €${table.text.slice(table.text.indexOf(' |'))}` },
    { ...code, text: code.text.replace('old', 'new') },
    { text: 'map: Spain 12; France | at: 40 60 | area: 40 20' },
    { text: 'Map: See the back' },
    // A single row belongs to the table that there is.
    { text: 'table: Juice; 3 €' },
    ground,
  ];
  const { page } = JSON.parse(String(changes.write({ title, lines: changed }, present).generateddesign));
  const regions = [{ id: 'ES', value: 12 }, { id: 'FR' }];
  expect(page.els).toMatchObject([
    { id: 'prices', rows: [rows[0], ['Cake', '5 €'], ['Pie', '3 €'], ['Juice', '3 €']], h: 400, stripe: '#eeeeee' },
    { id: 'code', data: 'https://new.example', y: 585 },
    { type: 'map', regions, focus: ['ES', 'FR'], x: 400, w: 400, h: 200 },
    { type: 'text', text: 'Map: See the back' },
  ]);
});

test('what is added to a page covers no words, and lies on the page where all is full', () => {
  const text = (y: number, h: number) => ({ type: 'text', text: 'Open', x: 80, y, w: 500, h });
  const page = cleanPage({ w: 1000, h: 1000, els: [{ type: 'shape', w: 1000, h: 1000 }, text(60, 110), text(900, 90)] });
  const code = { x: 80, y: 935, w: 200, h: 200 };
  expect(freePlace(page, code)).toEqual({ x: 100, y: 700 });
  expect(freePlace(page, { ...code, y: 300 })).toEqual({ x: 80, y: 300 });
  expect(freePlace({ ...page, els: cleanPage({ els: [text(0, 1000), { ...text(0, 1000), x: 500 }] }).els }, code)).toEqual({
    x: 80,
    y: 800,
  });
});

test.each([
  ['A poster for our fair', undefined],
  ['With a QR code', ''],
  ['QR code for cafe-luna.example/menu, please', 'https://cafe-luna.example/menu'],
  ['a QR to http://fair.example. Mails go to ada@fair.example', 'http://fair.example'],
])('"%s" asks for the code %j', (words, code) => {
  expect(codeIn(words)).toBe(code);
});

test.each([
  ['Our café: espresso 2 €, flat white 3.20 € and cake $4. Open from 9', ['Espresso: 2 €', 'Flat white: 3.20 €', 'Cake: $4']],
  ['Unsere Preise: Haarschnitt 25 EUR, Färben: 60 €', ['Haarschnitt: 25 EUR', 'Färben: 60 €']],
  ['We have raised 5000 € for 12 schools, and 3 roofs', []],
])('"%s" names the prices %j', (words, prices) => {
  expect(pricesIn(words)).toEqual(prices);
});

test.each<[string, ReturnType<typeof mapIn>]>([
  ['A flyer for Spain', undefined],
  ['A roadmap for Spain', undefined],
  ['Put a map in the corner', undefined],
  ['A poster with a map of the United Kingdom, the USA and 2 kinds of cheese', { regions: [{ id: 'GB' }, { id: 'US' }] }],
  [
    'Eine Karte: Österreich 12, Spanien 30.5',
    {
      regions: [
        { id: 'AT', value: 12 },
        { id: 'ES', value: 30.5 },
      ],
    },
  ],
  ['our offices on a world map', {}],
])('"%s" asks for the map %j', (words, map) => {
  const focus = map?.regions?.map(({ id }) => id);
  expect(mapIn(words)).toEqual(map && { ...map, ...(focus && { focus }) });
});

test('a changed wireframe is a list of steps: a field stands above the button of its form, and the bar has the new title', () => {
  const { changes } = writers.get('wireframe') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  const widget = (id: string, widget: string, text: string, items: string[] = []) => ({ id, widget, text, items });
  const widgets = [
    widget('bar', 'appbar', 'Book'),
    widget('name', 'input', 'Name', ['Ada']),
    widget('go', 'button', 'Go'),
    widget('x', 'text', 'Old'),
  ];
  const present = { title: 'Book', accentColor: '#1f2933', widgets };
  const { lines } = changes.read(present);
  expect(lines.map(({ text }) => text)).toEqual(['input: Name | Ada', 'button: Go', 'text: Old', 'Accent colour: #1f2933']);
  expect(contentOf('QZ_Wireframe_ID', present)).toBe('Title: Book\ninput: Name | Ada\nbutton: Go\ntext: Old\nAccent colour: #1f2933');
  const [name, go, , accent] = lines as [(typeof lines)[0], (typeof lines)[0], (typeof lines)[0], (typeof lines)[0]];
  const changed = [
    name,
    { ...go, text: 'Button: Send | colour: #c62828' },
    { text: 'input: Phone' },
    { ...accent, text: 'Accent colour: #2e7d32' },
  ];
  expect(JSON.parse(String(changes.write({ title: 'Reserve', lines: changed }, present).generatedwireframe))).toEqual({
    title: 'Reserve',
    steps: [
      { do: 'write', id: 'go', widget: 'button', text: 'Send', items: [] },
      { do: 'style', id: 'go', color: '#c62828' },
      { do: 'add', id: expect.any(String), after: 'name', widget: 'input', text: 'Phone', items: [] },
      { do: 'style', color: '#2e7d32' },
      { do: 'write', id: 'bar', widget: 'appbar', text: 'Reserve', items: [] },
      { do: 'remove', id: 'x' },
    ],
  });
});

test('a widget that a model writes again elsewhere has moved, and one that it writes again below itself is a second one', () => {
  const { changes } = writers.get('wireframe') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  const widgets = ['a', 'b', 'c'].map((id) => ({ id, widget: 'input', text: id, items: [] }));
  const present = { title: 'Book', widgets };
  const [a, b, c] = changes.read(present).lines as [Line, Line, Line];
  const stepsFor = (lines: Line[]) => JSON.parse(String(changes.write({ title: 'Book', lines }, present).generatedwireframe)).steps;
  expect(stepsFor([{ text: c.text }, a, b, c])).toEqual([{ do: 'move', id: 'c' }]);
  expect(stepsFor([{ ...a, text: b.text }, { ...b, text: a.text }, c])).toEqual([
    { do: 'move', id: 'b' },
    { do: 'move', id: 'a', after: 'b' },
  ]);
  expect(stepsFor([a, { text: a.text }, b, c])).toMatchObject([{ do: 'add', after: 'a', text: 'a' }]);
});

test('all that the AI writes for a page lies on it, whatever its size', () => {
  const words = {
    heading: 'A long heading about our summer party',
    lines: Array(4).fill('A line of some length'.repeat(3)),
    list: Array(5).fill({ what: 'Coffee', value: '3 €' }),
    button: 'Come',
  };
  for (const [w, h] of [
    [1080, 1080],
    [1500, 500],
    [1080, 2700],
    [500, 500],
  ] as const)
    for (const photo of ['', 'A garden']) {
      const answer = {
        title: 'Party',
        ...words,
        photo,
        background: { name: 'White', hex: '#ffffff' },
        accent: { name: 'Orange', hex: '#f97316' },
      };
      const { generateddesign } =
        writers
          .get('design')
          ?.reply(answer, { asked: '', data: { page: { id: 'a', w, h } }, words: 'With a QR code and a map of Spain' }) ?? {};
      const { page } = JSON.parse(String(generateddesign)) as { page: { els: { x: number; y: number; w: number; h: number }[] } };
      expect(page.els.filter((each) => each.x < 0 || each.y < 0 || each.x + each.w > w || each.y + each.h > h)).toEqual([]);
    }
});

test('a heading has room for its lines, which end between words', () => {
  const white = { name: 'White', hex: '#ffffff' };
  const words = { title: '', heading: 'Our summer party is coming!', lines: ['Join us'], list: [], button: '', photo: 'A garden' };
  const { els } = layOutPoster({ ...words, background: white, accent: white }, { w: 640, h: 480 });
  const [, heading, line] = els as { y: number; size: number }[];
  expect(((line?.y ?? 0) - (heading?.y ?? 0)) / (heading?.size ?? 1)).toBeGreaterThan(4 * 1.1);
});

test('a poster says a thing once, and not that it has a map or a code', () => {
  const white = { name: 'White', hex: '#ffffff' };
  const lines = ['Join us', 'Join us', 'A map of Spain', 'QR code to luna.example', 'Scan the QR code'];
  const words = { title: '', heading: 'Tours', lines, list: [], button: '', photo: '', background: white, accent: white };
  const { els } = layOutPoster(words, { w: 900, h: 900 }, undefined, { code: '', map: { regions: [{ id: 'ES' }] } });
  expect((els as { text?: string }[]).flatMap(({ text }) => text ?? [])).toEqual(['Tours', 'Join us', 'Scan the QR code']);
});

test('a shape of a plan that is changed stays where it is, unless it is to lie elsewhere', () => {
  const { changes: changing } = writers.get('strategy') ?? {};
  const drawn = {
    id: 'a',
    type: 'zone',
    label: 'North',
    coordinates: [
      [1, 1],
      [2, 1],
      [2, 2],
    ],
    color: '#123456',
  };
  const way = {
    id: 'b',
    type: 'arrow',
    label: 'Way',
    places: ['Oslo', 'Rome'],
    coordinates: [
      [10, 59],
      [12, 41],
    ],
    color: '#16a34a',
  };
  if (changing?.as !== 'lines') throw new Error('It is changed by its lines');
  const { title, lines } = changing.read({ shapes: [drawn, way] });
  const texts = ['Zone | South | red', 'Arrow | Way | Oslo | Paris | green', 'Circle | Harbour | Rotterdam, Netherlands | 60 km'];
  const changed = changing.write({ title, lines: texts.map((text, index) => ({ ...lines[index], text })) }, undefined);
  const { coordinates: _, ...named } = way;
  expect(JSON.parse(String(changed.generatedstrategymap)).shapes).toEqual([
    { ...drawn, label: 'South', color: '#e5484d' },
    { ...named, places: ['Oslo', 'Paris'] },
    { type: 'circle', label: 'Harbour', radiusKm: 60, places: ['Rotterdam, Netherlands'] },
  ]);
});

const lineOfVideo = { say: 'Come!', photo: '', thing: 'cake' };

test('of what a small model writes for a video stays what somebody can read, and each picture shows once', async () => {
  const scene = (heading: string, layout: string, ...lines: string[]) => ({ ...lineOfVideo, heading, layout, lines });
  const answer = {
    language: 'English',
    title: 'Fair',
    colours: 'plum and pink',
    music: 'Piano',
    opening: { ...lineOfVideo, line: 'The fair' },
    scenes: [
      scene('Plastic bottles', 'number', 'Bottles'),
      scene('Games', 'picture', 'Chess', 'Go', `There is so much that nobody ${'ever '.repeat(6)}saw`),
      scene('Fair', 'picture'),
    ],
    end: { say: 'Bye', heading: 'Bye', line: 'Write to us today. We look forward to you all!' },
  };
  const video = writers.get('video');
  const { generateddesign } = (await video?.finish?.(video.reply(answer, { asked: '', data: {} }))) ?? {};
  const { scenes } = JSON.parse(String(generateddesign));
  expect(scenes.map(({ layout, lines, picture }: DescribedScene) => [layout, lines, picture?.src?.split('/').at(-1)])).toEqual([
    ['title', ['The fair'], 'birthday-cake.svg'],
    ['picture', [], undefined],
    ['points', ['Chess', 'Go'], 'game-die.svg'],
    ['end', ['Write to us today.'], undefined],
  ]);
  const asked = video?.reply(answer, { asked: '', data: { userPrompt: 'Our fair, with a map of Spain and a QR code' } });
  const drawn = JSON.parse(String(asked?.generateddesign)).scenes.map(({ map, code }: DescribedScene) => map?.focus ?? code);
  expect(drawn).toEqual([undefined, ['ES'], undefined, '']);
  const priced = video?.reply(answer, { asked: '', data: { userPrompt: 'Our fair: cake 2 €, tea 1 €' } });
  expect(JSON.parse(String(priced?.generateddesign)).scenes.at(-2)).toMatchObject({
    lines: ['Cake: 2 €', 'Tea: 1 €'],
    say: 'Cake 2 €, Tea 1 €.',
  });
});

interface ChangedVideo {
  readonly title: string;
  readonly pages: readonly { readonly heading?: string; readonly els?: readonly { text: string }[]; readonly vo?: { text: string } }[];
  readonly repaint?: { readonly ground: string };
}

const sceneOf = (text: string, more = {}) => ({
  id: text,
  w: 100,
  h: 100,
  els: [{ id: `${text}t`, type: 'text', text, size: 20 }],
  ...more,
});
const shownIn = ({ pages }: ChangedVideo) => pages.map(({ els, heading }) => heading ?? els?.[0]?.text);

function changeVideo(present: object, given: readonly LineChange[]): ChangedVideo {
  const { changes } = writers.get('video') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  const changed = changeLines(changes.read(present), given);
  return JSON.parse(String(changes.write(changed, present).generateddesign));
}

test('a video has the scenes and the colours that its lines name', () => {
  const bg = '#ffe27a';
  const changed = changeVideo({ title: 'Fair', pages: [sceneOf('One', { bg }), sceneOf('Two', { bg }), sceneOf('End', { bg })] }, [
    { do: 'write', line: 4, text: 'Colours: green' },
    { do: 'write', line: 1, text: 'First' },
    { do: 'remove', line: 2 },
    { do: 'add', after: 3, text: 'Cake | There is cake.' },
  ]);
  expect([...shownIn(changed), changed.repaint?.ground]).toEqual(['First', 'End', 'Cake', '#dff7e8']);
});

test('the user hears of a change that changes nothing, and why', async () => {
  const fill = vi.fn(async () => ({ answer: { title: null, changes: [{ do: 'refuse', reason: 'A wheel has no sound.' }] }, tokens: 1 }));
  const request = { asked: 'QZ_SpinningWheel_ID', words: 'with sound', data: {}, signal: new AbortController().signal };
  const present = { title: 'Who?', options: ['Ada'] };
  await expect(writeContent({ fill } as never, 'wheel', { ...request, present })).rejects.toThrow('A wheel has no sound.');
});

const isAsked = process.env.QZ_AI?.startsWith('http');

test.skipIf(!isAsked)('a real model is asked for each kind: read what it says', { timeout: 7_200_000 }, async () => {
  const model = new Model();
  const only = process.env.WRITERS?.split(',');
  for (const [name, asked] of Object.entries(wishes)) {
    if (only && !only.includes(name)) continue;
    const kind = writers.get(name);
    for (const [words, wish] of asked) {
      const request = { asked: kind?.asked[0] ?? '', data: {}, signal: AbortSignal.timeout(600_000) };
      const answer = await tell(words, () => writeContent(model, name, { ...request, words }));
      const present = answer && kind?.changes && wish && presentOf(answer);
      if (present) await tell(`  ${wish}`, () => writeContent(model, name, { ...request, words: wish, present }));
    }
  }
});

/** What the component would say that it holds. */
function presentOf(answer: Record<string, unknown>): unknown {
  const { generatedDoc, codeTitle: title, codeLanguage: language } = answer;
  const content = generatedDoc === undefined && JSON.parse(String(Object.values(answer)[0]));
  if (content?.sections) return { ...content, accentColor: '#1f2933', widgets: withIds(content.sections) };
  if (content) return content;
  return title ? { title, language, code: generatedDoc } : generatedDoc;
}

const withIds = (sections: readonly { rows: readonly object[][] }[]) =>
  sections.flatMap(({ rows }) => rows.flat()).map((widget, id) => ({ id: `${id}`, ...widget }));

async function tell(words: string, ask: () => Promise<Record<string, unknown>>): Promise<Record<string, unknown> | undefined> {
  const started = performance.now();
  const answer = await ask().catch((error: Error) => error.message);
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  const shown =
    typeof answer === 'string'
      ? answer
      : Object.values(answer)
          .join('\n')
          .replaceAll(/"(id|color|fontColor)":"[^"]*",?/g, '');
  console.info(`${words} (${seconds} s)\n${shown}\n`);
  return typeof answer === 'string' ? undefined : answer;
}
