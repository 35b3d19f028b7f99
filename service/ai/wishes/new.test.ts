import { expect } from 'vitest';
import { testWishes } from './testWishes.ts';

/** A moment of the service, which keeps a day as its beginning there. */
const at = (day: string) => new Date(`${day}T00:00`).toISOString();

// What was not there before: kinds that the other tables only change.
await testWishes([
  {
    in: 'gendbdiagram',
    wish: 'a library: books, who has lent which, and who they are',
    first: [
      { title: 'Library', tables: [{ name: 'loans', columns: [{ name: 'book', type: 'integer', refersTo: 'books' }] }] },
      'There is no table books.',
    ],
    answer: {
      title: 'Library',
      tables: [
        { name: 'books', columns: [{ name: 'title', type: 'text' }] },
        { name: 'people', columns: [{ name: 'name', type: 'text' }] },
        {
          name: 'loans',
          columns: [
            { name: 'book', type: 'integer', refersTo: 'books' },
            { name: 'reader', type: 'integer', refersTo: 'people' },
            { name: 'until', type: 'date' },
          ],
        },
      ],
    },
    becomes: {
      title: 'Library',
      diagramType: 'database',
      nodeDataArray: [{ text: 'books' }, { text: 'people' }, { text: 'loans', columns: [{}, {}, { name: 'until', type: 'date' }] }],
      linkDataArray: [
        { from: 'loans', to: 'books', text: 'book' },
        { from: 'loans', to: 'people', text: 'reader' },
      ],
    },
  },
  {
    in: 'gensequence',
    wish: 'how somebody pays by card, with what the bank says',
    answer: {
      title: 'Card',
      people: ['Guest', 'Till', 'Bank'].map((name, index) => ({ id: index + 1, name })),
      messages: [
        { from: 1, to: 2, text: 'Holds the card to it' },
        { from: 2, to: 3, text: 'Is it covered?' },
        { from: 3, to: 2, text: 'Yes', isAnswer: true },
      ],
    },
    becomes: {
      diagramType: 'sequence',
      nodeDataArray: [{ text: 'Guest' }, { text: 'Till' }, { text: 'Bank' }],
      linkDataArray: [{ from: '1', to: '2' }, { text: 'Is it covered?' }, { from: '3', to: '2', text: 'Yes', isAnswer: true }],
    },
  },
  {
    in: 'QZ_GanttChart_ID',
    wish: 'paint the shop from 8 to 12 March, half of that is done, then open',
    answer: {
      title: 'Shop',
      groups: [
        {
          title: 'Work',
          tasks: [
            { title: 'Paint', start: '2027-03-08', end: '2027-03-12', progress: 50, people: ['Lin'] },
            { title: 'Open', start: '2027-03-15', end: '2027-03-15' },
          ],
        },
      ],
      look: { scale: 'week' },
    },
    becomes: {
      columns: [
        {
          title: 'Work',
          cards: [
            { title: 'Paint', startDate: at('2027-03-08'), endDate: at('2027-03-12'), progress: 50, assignees: [{ name: 'Lin' }] },
            { title: 'Open', startDate: at('2027-03-15'), endDate: at('2027-03-15'), progress: 0 },
          ],
        },
      ],
      settings: { boardTitle: 'Shop', viewMode: 'week' },
    },
  },
  {
    in: 'QZ_Timeline_ID',
    wish: 'when Caesar crossed the river and when he died',
    answer: {
      title: 'Caesar',
      events: [
        { title: 'The Rubicon', label: '49 BC' },
        { title: 'The Ides', label: '44 BC', description: 'In the theatre.' },
      ],
      look: { shows: 'label', layout: 'vertical' },
    },
    becomes: {
      events: [
        { title: 'The Rubicon', labelValue: '49 BC' },
        { title: 'The Ides', labelValue: '44 BC', description: 'In the theatre.' },
      ],
      settings: { boardTitle: 'Caesar', layout: 'vertical', labelType: 'label' },
    },
  },
  {
    in: 'QZ_Swimlane_ID',
    wish: 'lanes for the guest, the kitchen in orange, and the waiter',
    answer: { lanes: [{ title: 'Guest' }, { title: 'Kitchen', colour: '#f0a03c' }, { title: 'Waiter' }] },
    becomes: { rows: [{ title: 'Guest' }, { title: 'Kitchen', color: '#f0a03c' }, { title: 'Waiter' }] },
  },
  {
    in: 'QZ_KnowledgeGraph_ID',
    wish: 'what bees make',
    first: [
      {
        topics: [{ id: 1, topic: 'Bees', weight: 8 }],
        links: [{ from: 1, relationship: 'make', to: 2 }],
      },
      'No topic has the id 2.',
    ],
    answer: {
      topics: [
        { id: 1, topic: 'Bees', weight: 8 },
        { id: 2, topic: 'Honey', weight: 5 },
      ],
      links: [{ from: 1, relationship: 'make', to: 2 }],
    },
    becomes: {
      nodes: [
        { label: 'Bees', weight: 8 },
        { label: 'Honey', weight: 5 },
      ],
      edges: [{ label: 'make' }],
    },
  },
  {
    in: 'QZ_MapRegions_ID',
    wish: 'how many shops we have in Peru and Chile, in greens',
    answer: {
      title: 'Shops',
      level: 'country',
      shades: 'Greens',
      regions: [
        { name: 'Peru', value: 12 },
        { name: 'Chile', value: 0, description: 'From May' },
      ],
    },
    becomes: {
      level: 'country',
      colorMode: 'gradient',
      paletteColor: 'Greens',
      regions: [
        { name: 'Peru', value: 12 },
        { name: 'Chile', value: 0, description: 'From May' },
      ],
    },
  },
  {
    in: 'QZ_StrategyMap_ID',
    wish: 'from Oslo to Rome, with 60 km around Rotterdam',
    first: [
      { title: 'Way', shapes: [{ kind: 'circle', label: 'Harbour', places: ['Rotterdam', 'The Hague'], radius: 60 }] },
      'A marker, circle or text has one place.',
    ],
    answer: {
      title: 'Way',
      shapes: [
        { kind: 'arrow', label: 'Way home', places: ['Oslo, Norway', 'Rome, Italy'], line: 'dashed' },
        { kind: 'circle', label: 'Harbour', places: ['Rotterdam, Netherlands'], radius: 60 },
      ],
    },
    becomes: {
      title: 'Way',
      shapes: [
        { type: 'arrow', label: 'Way home', places: ['Oslo, Norway', 'Rome, Italy'], dash: 'dashed' },
        { type: 'circle', label: 'Harbour', places: ['Rotterdam, Netherlands'], radiusKm: 60 },
      ],
    },
  },
  {
    in: 'QZ_StoryBoard_ID',
    wish: 'Ida finds a letter in the post office',
    first: [
      { title: 'The letter', characters: [], scenes: [], frames: [{ title: 'The find', shows: 'A letter', character: 'Ida' }] },
      '“Ida” is in a frame, and in no list.',
    ],
    answer: {
      title: 'The letter',
      characters: [{ name: 'Ida', looks: 'An old postwoman' }],
      scenes: [{ name: 'Post office', looks: 'Dusty light' }],
      frames: [
        { title: 'The find', shows: 'Ida pulls out a letter', character: 'Ida', scene: 'Post office' },
        { title: 'The end', shows: 'An empty drawer' },
      ],
    },
    becomes: {
      scenes: [
        {
          frames: [
            {
              title: 'The find',
              description: 'Ida pulls out a letter',
              characterId: expect.stringMatching(/./),
              customSceneId: expect.stringMatching(/./),
            },
            { title: 'The end', description: 'An empty drawer' },
          ],
        },
      ],
      settings: { boardTitle: 'The letter' },
      characters: [{ name: 'Ida', description: 'An old postwoman' }],
    },
  },
  {
    in: 'QZ_Poll_ID',
    wish: 'tea or coffee?',
    answer: { title: 'What do we drink?', items: ['Tea', 'Coffee'] },
    becomes: { title: 'What do we drink?', options: ['Tea', 'Coffee'] },
  },
  {
    in: 'QZ_UpvoteIdeas_ID',
    wish: 'names for the cat',
    answer: { title: 'The cat', items: ['Miso', 'Tofu'] },
    becomes: { title: 'The cat', ideas: [{ text: 'Miso' }, { text: 'Tofu' }] },
  },
  {
    in: 'QZ_PieChart2',
    wish: 'tea 3, coffee 7',
    answer: { title: 'Drinks', labels: ['Tea', 'Coffee'], series: [{ name: 'Cups', values: [3, 7] }] },
    becomes: { title: 'Drinks', data: 'Tea,Coffee\n3,7' },
  },
  {
    in: 'QZ_Markdown2_ID',
    wish: 'the rules of the house',
    answer: { markdown: '# Rules\n\n- No shoes' },
    becomes: { generatedDoc: '# Rules\n\n- No shoes' },
  },
  {
    in: 'QZ_CodeBlock_ID',
    wish: 'add two numbers in Python',
    answer: { title: 'Sum', language: 'python', code: 'print(1 + 2)' },
    becomes: { generatedDoc: 'print(1 + 2)', codeLanguage: 'python', codeTitle: 'Sum' },
  },
  {
    in: 'genmoodboard',
    wish: 'calm, like a morning at the sea',
    answer: {
      title: 'Morning',
      words: ['calm', 'wide'],
      photos: ['Fog over the sea', 'A cup'],
      colours: ['#dfe7ea', '#33525c'],
      heading: 'Lora',
      text: 'Inter',
    },
    becomes: {
      generatedui: {
        title: 'Morning',
        c: [
          { selectedColor: '#dfe7ea' },
          { selectedColor: '#33525c' },
          { t: 'QZ_ImageComp', text: 'Fog over the sea' },
          { text: 'A cup' },
          { text: 'Morning', fontType: 'Lora' },
          { text: 'calm · wide', fontType: 'Inter' },
        ],
      },
    },
  },
]);
