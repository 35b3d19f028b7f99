/*
 * Runs a table of wishes against one running service whose model answers from a script, and
 * compares what arrives with what the row expects. Most rows change a checklist by line; the later
 * ones go through other kinds and tools. The await has to stay, because testWishes registers its
 * tests only after the service has started and the user has joined. Lines in the answers count
 * from 1, and a bare list of changes is sent with a null title. Expected objects may leave fields
 * out, but expected lists must have the full length.
 */
import { testWishes } from './testWishes.ts';

/**
 * Builds entries both for the content that is sent and for the content that is expected. In the
 * model's answers the same entry is a line of text: '[x] Water' has to arrive as task('Water',
 * true), and '[ ] Bread' as task('Bread'). As checked is written out even when false, an expected
 * open task does not match one that is ticked or has no such field.
 */
const task = (item: string, checked = false) => ({ item, checked });
const groceries = { title: 'For the weekend', data: [task('Milk'), task('Bread', true), task('Milk')] };
const many = Array.from({ length: 120 }, (_, index) => task(`Guest number ${index + 1}`));
const long = 'and a bench by the old oak '.repeat(80).trim();

// What all writers have in common, with the smallest of them.
await testWishes([
  {
    in: 'QZ_CheckList_ID',
    wish: 'all that we need for breakfast: eggs (12), 1.5 l of milk',
    answer: { title: 'Breakfast', items: ['Eggs (12)', 'Milk, 1.5 l'] },
    becomes: { title: 'Breakfast', data: [task('Eggs (12)'), task('Milk, 1.5 l')] },
  },
  {
    in: 'QZ_CheckList_ID',
    has: groceries,
    wish: 'the second milk is for the neighbours',
    answer: [{ do: 'write', line: 3, text: '[ ] Milk for the neighbours' }],
    becomes: { ...groceries, data: [task('Milk'), task('Bread', true), task('Milk for the neighbours')] },
  },
  {
    in: 'QZ_CheckList_ID',
    has: groceries,
    wish: 'we have bread already, take it off',
    answer: [{ do: 'remove', line: 2 }],
    becomes: { ...groceries, data: [task('Milk'), task('Milk')], from: [0, 2] },
  },
  {
    in: 'QZ_CheckList_ID',
    has: groceries,
    wish: 'call it Picnic',
    answer: { title: 'Picnic', changes: [] },
    becomes: { ...groceries, title: 'Picnic' },
  },
  {
    in: 'QZ_CheckList_ID',
    has: { title: 'Party', data: many },
    wish: 'guest 119 comes first',
    answer: [{ do: 'move', line: 119, after: 0 }],
    becomes: { data: [many[118], ...many.slice(0, 118), many[119]] },
  },
  {
    in: 'QZ_CheckList_ID',
    has: { title: 'Garden', data: [task(long), task('Water')] },
    wish: 'watered it',
    answer: [{ do: 'write', line: 2, text: '[x] Water' }],
    becomes: { title: 'Garden', data: [task(long), task('Water', true)] },
  },
  {
    in: 'QZ_CheckList_ID',
    has: groceries,
    wish: 'bread twice, and remind me tomorrow',
    first: [[{ do: 'add', after: 9, text: '[ ] Bread' }], 'There is no line 9.'],
    answer: [
      { do: 'add', after: 2, text: '[ ] Bread' },
      { do: 'refuse', reason: 'A checklist cannot remind you.' },
    ],
    becomes: { data: [task('Milk'), task('Bread', true), task('Bread'), task('Milk')] },
    problem: 'A checklist cannot remind you.',
  },
  {
    in: 'QZ_CheckList_ID',
    has: groceries,
    wish: 'read it to me',
    answer: [{ do: 'refuse', reason: 'A checklist cannot speak.' }],
    problem: 'A checklist cannot speak.',
  },
  {
    in: 'genmindcove',
    has: { columns: [{ id: 'a', title: 'To do', color: '#607d8b', cards: [{ id: 'b', title: 'Order desks' }] }], settings: {} },
    wish: '',
    with: { fromcomptype: 'QZ_Kanban_ID', tocomptype: 'QZ_CheckList_ID', tocomp: 'Checklist' },
    answer: { title: 'Office', items: ['Order desks'] },
    becomes: { title: 'Office', data: [task('Order desks')] },
  },
  {
    in: 'genmindcove',
    has: groceries,
    wish: 'in the order of the shop',
    with: { fromcomptype: 'QZ_CheckList_ID', tocomptype: 'Flowchart / Diagram', tocomp: 'Flowchart / Diagram' },
    answer: { title: 'Shop', steps: ['Bread', 'Milk'].map((text, index) => ({ id: index + 1, text, next: [] })) },
    becomes: { title: 'Shop', nodeDataArray: [{ text: 'Bread' }, { text: 'Milk' }] },
  },
  {
    in: 'QZ_Markdown2_ID',
    has: '# Rules\n\n## Phones\n\nNone at the table.\n\n## Shoes\n\nStay outside.',
    wish: 'call it House rules, and without the shoes',
    first: [{ title: 'House rules', changes: [] }, 'no title beside its lines'],
    answer: [{ do: 'write', line: 1, text: '# House rules' }, ...[6, 7, 8, 9].map((line) => ({ do: 'remove', line }))],
    becomes: { generatedDoc: '# House rules\n\n## Phones\n\nNone at the table.' },
  },
  {
    in: 'QZ_CodeBlock_ID',
    has: { title: 'Sum', language: 'Python', code: 'total = 1 + 2\n\n# Tell it\nprint(total)\n' },
    wish: 'no comment in it',
    answer: [{ do: 'remove', line: 4 }],
    becomes: { generatedDoc: 'total = 1 + 2\n\nprint(total)\n', codeLanguage: 'Python', codeTitle: 'Sum' },
  },
  {
    in: 'genvideoscript',
    wish: 'scene 1: the fair; scene 2: the cake',
    answer: { lines: [{ scene: 2, say: 'There is cake, too.' }] },
    becomes: [{ scene: 2, say: 'There is cake, too.' }],
  },
  {
    in: 'genreview',
    wish: 'only the colours',
    answer: { summary: 'Calm.', strengths: [], improvements: [], overallscore: 8 },
    becomes: { summary: 'Calm.', overallscore: 8 },
  },
  {
    in: 'genbyoc',
    wish: 'our opening hours (9–5)',
    answer: { title: 'Hours', html: '<p>9–5</p>' },
    becomes: { title: 'Hours', generatedbyoc: '<p>9–5</p>' },
  },
  {
    in: 'genideaskill',
    wish: 'short mails to customers',
    answer: {
      name: 'Mails',
      description: 'Short mails',
      instructions: 'Three sentences.',
      question: 'To whom?',
      picture: 'letter',
      tags: [],
    },
    becomes: { name: 'Mails', systemPrompt: 'Three sentences.', placeholderText: 'To whom?' },
  },
  {
    in: 'genideaskill',
    with: { random: true, outputType: 'document' },
    wish: 'for a bakery',
    answer: {
      skills: ['Menus', 'Mails', 'Rotas'].map((name) => ({
        name,
        description: 'Short',
        instructions: 'Three sentences.',
        question: 'For when?',
        picture: 'bread',
        tags: [],
      })),
    },
    becomes: { random: true, generatedideaskills: [{ name: 'Menus' }, { name: 'Mails' }, { name: 'Rotas' }] },
  },
  {
    in: 'QZ_ScatterChart',
    wish: 'Oslo has 0.7 million people and costs 14, Rome 2.8 and 11',
    answer: {
      title: 'Cities',
      axes: { x: 'People', y: 'Rent', size: 'Size' },
      points: [
        { name: 'Oslo', x: 0.7, y: 14, size: 1 },
        { name: 'Rome', x: 2.8, y: 11, size: 1 },
      ],
    },
    becomes: { title: 'Cities', data: 'Legends,People,Rent\nOslo,0.7,14\nRome,2.8,11' },
  },
  {
    in: 'genpersona',
    wish: 'somebody who knows bread',
    answer: {
      ...{
        role: 'Baker',
        name: 'Ida',
        description: 'Bakes',
        instructions: 'Ask for the flour first, and for the oven.',
        questions: ['Which flour?', 'How warm?'],
      },
      ...{ category: 'general', picture: 'bread' },
    },
    becomes: [{ name: 'Ida', builderRole: 'Baker', starterQuestions: ['Which flour?', 'How warm?'] }],
  },
  {
    in: 'genwhiteboard',
    wish: 'what was good on our trip',
    // Notes on a section have the colour of its theme.
    with: { themeAccent: '#11808a' },
    answer: { title: 'Trip', columns: [{ name: 'Good', notes: ['Sun'] }] },
    becomes: { generatedui: { c: [{ text: 'Good' }, { text: 'Sun', fc: ['#d6f7fa'] }] } },
  },
  {
    in: 'QZ_DataSimulator_ID',
    wish: 'we save 5 € a day, for 40 days',
    answer: {
      ...{ title: 'Savings', about: 'What we save', unit: 'day', steps: 40, results: [] },
      knobs: [{ id: 'rate', label: 'A day', value: 5, min: 0, max: 10, shown: '€' }],
      quantities: [{ id: 'saved', label: 'Saved', start: '0', next: 'saved + rate', shown: '€' }],
      cards: [{ type: 'line', title: 'Savings', shows: ['saved'], places: [] }],
    },
    becomes: { title: 'Savings', time: { steps: 40 }, parameters: [{ id: 'rate', value: 5 }], rules: [{ expr: 'saved + rate' }] },
  },
]);
