import { expect, test, vi } from 'vitest';
import { Model } from './Model.ts';
import { writeContent, writers } from './writers.ts';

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
