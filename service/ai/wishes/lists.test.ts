/*
 * Feeds wishes about lists, tables and texts to `testWishes`: task boards, plans, calendars,
 * grids, spreadsheets, polls, database tables, Markdown and code. The constants are boards that
 * already exist; a case passes one as `has` and builds `becomes` from the same objects, so what
 * the wish leaves alone must come back unchanged, down to details that a line of text does not
 * show, such as covers, e-mail addresses or bold letters. `first` holds an answer that has to be
 * refused, with part of the message, before the one in `answer` counts.
 */
import { testWishes } from './testWishes.ts';

/**
 * The e-mail address is what the cases watch. A line says only "Ada Byron", yet the whole object
 * is expected back, so the name has to be matched with a person already on the board. That also
 * holds for a card which had nobody before. On a new board, where no such person is known, the
 * result is just a name.
 */
const ada = { name: 'Ada Byron', email: 'ada@example.com' };
/**
 * Mixes Markdown, line breaks and a "|", all of which could break a format that gives each card
 * one line and parts its fields with "|". The office case writes line breaks as a backslash and n,
 * and the bar as "\|", and expects this exact text back. Replacing the first bar is enough there
 * because the text has just one.
 */
const rules = 'Ask **three** sellers.\n\n- Price (without VAT) | with delivery\n- Until *Friday*';
/**
 * The cover is not mentioned in the line that rewrites such a card, so it shows whether an edit
 * keeps fields that the line does not carry.
 */
const desk = { id: 'a', title: 'Order desks', description: rules, dueDate: '2027-03-14', assignees: [ada], coverFileID: 'desk.png' };
const office = {
  columns: [
    {
      id: '1',
      title: 'To do',
      color: '#607d8b',
      cards: [desk, { ...desk, id: 'b', assignees: [] }, { id: 'c', title: 'Buy lamps (12 €)' }],
    },
    { id: '2', title: 'Done', color: '#4caf50', cards: [] },
  ],
  settings: { boardTitle: 'New office', bgColor: '#ffffff' },
};
/**
 * The cast promises the type checker two columns, so neither name can be undefined below. It
 * checks nothing at run time: with fewer columns in `office`, `done` would be undefined and
 * spreading it would quietly add nothing.
 */
const [toDo, done] = office.columns as [(typeof office.columns)[0], (typeof office.columns)[0]];
/**
 * A card with just a title. Two cases expect this same object in the other column, so moving it
 * must not fill in fields it never had.
 */
const lamps = toDo.cards[2];

/**
 * One row of the rota for each day; the names in the next line are matched to these by position,
 * so both lists need the same length and order.
 */
const days = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];
/**
 * The first row is the header, which the case passes as `columns`, with the rest as `rows`; put
 * together again they must equal this list. Two people appear on two days each, so rows with the
 * same name must not be merged. The fallback only satisfies the type checker, as five days meet
 * five names.
 */
const rota = [['Day', 'Who'], ...days.map((day, index) => [day, ['Ada', 'Lin', 'Ada', 'Grace', 'Lin'][index] ?? ''])];
const goods = [['Name', 'Price (net)'], ...Array.from({ length: 46 }, (_, index) => [`Cup number ${index + 1}`, `${100 - index} €`])];

/**
 * A time without an offset is read in the zone of the machine that runs the test, so
 * "2027-03-01T00:00" is local midnight there. The plan cases rely on that. A malformed time makes
 * `toISOString` throw while the constants are being built, before a single case runs.
 */
const at = (time: string) => new Date(time).toISOString();
/**
 * The calendar cases expect Tokyo time wherever the test runs. Tokyo has no summer time, so the
 * fixed offset holds all year: 21:00 on 3 May is 12:00 UTC on the same day.
 */
const inTokyo = (time: string) => at(`${time}+09:00`);
/**
 * Begins at 21:00 and ends at 02:00 the next day, so moving it by a week means changing two dates.
 * The refused answer moves only the start to 10 May and leaves the end on 4 May, before it. The
 * line names the guest without her address, which must still be there afterwards. The cleaning
 * added after it has dates without times and so becomes an all-day event from 00:00 on the first
 * day to 23:59 on the last.
 */
const party = {
  id: 'p',
  title: 'Our party',
  start: inTokyo('2027-05-03T21:00'),
  end: inTokyo('2027-05-04T02:00'),
  allDay: false,
  attendees: [ada],
};

/**
 * The end is stored twice, as `endDate` and `dueDate`. A line has a single "end:", so writing 12
 * March there must change both fields, or the plan would contradict itself.
 */
const paint = {
  id: 'a',
  title: 'Paint the walls',
  startDate: at('2027-03-01T00:00'),
  endDate: at('2027-03-05T00:00'),
  dueDate: at('2027-03-05T00:00'),
  progress: 40,
};
const flat = { columns: [{ id: '1', title: 'Work', color: '#1c7ce2', cards: [paint] }], settings: { boardTitle: 'New flat' } };

const history = {
  events: [
    { id: '1', title: 'The company begins', date: '2015', description: 'In a garage.\nWith two people.', coverFileID: 'garage.png' },
    { id: '2', title: 'The company moves', date: '2019-04', description: 'To the old mill.' },
  ],
  settings: { boardTitle: 'Our history', layout: 'horizontal', theme: 'light', labelType: 'date' },
};

const fields = [
  { name: 'Task name', type: 'text' },
  { name: 'State', type: 'text' },
  { name: 'Who', type: 'person' },
  { name: 'Notes', type: 'stickies' },
];
/**
 * A line shows these as plain words parted by ";", without their colours. "Not today" is repeated
 * word for word, so the coloured note is expected back; "Ask Grace" matches no old note and is
 * expected as bare text.
 */
const notes = [
  { text: 'Not today', color: 'red' },
  { text: 'Ask Lin', color: 'blue' },
];
const tasks = {
  fields,
  rows: [
    ['Paint it', { value: 'Open', bold: true }, 'Ada Byron', notes],
    ['Sell it', 'Open', '', []],
  ],
};

const budget = {
  data: { A1: 'What', B1: 'A month', C1: 'A year', A2: 'Rent', B2: '900', C2: '=B2*12', A3: 'Sum', C3: '=SUM(C2:C2)' },
  rows: 10,
  cols: 8,
  formatting: { A1: { fontWeight: 'bold' }, B1: { fontWeight: 'bold' }, C1: { fontWeight: 'bold' } },
  cellFormats: { B2: 'currency' },
  cellFormatOptions: { B2: { currency: 'EUR' } },
};

/**
 * Tables and their columns share one count: 1 bikes, 2 and 3 its columns, 4 people, 5 its column.
 * The link carries the name of the column it starts from. A column that points to `shops` is
 * refused while no such table exists, but accepted when the same answer adds the table, even in a
 * later step.
 */
const shop = {
  diagramType: 'database',
  title: 'Bike shop',
  nodeDataArray: [
    {
      key: 'b',
      text: 'bikes',
      columns: [
        { name: 'id', type: 'integer' },
        { name: 'owner', type: 'integer' },
      ],
    },
    { key: 'p', text: 'people', columns: [{ name: 'id', type: 'integer' }] },
  ],
  linkDataArray: [{ from: 'b', to: 'p', text: 'owner' }],
};

const friends = Array.from({ length: 24 }, (_, index) => (index % 8 === 0 ? 'Ada' : `Friend ${index}`));
/**
 * 439 characters once `trim` has cut the last blank. It is expected back in full both as a text
 * and as a single note on the whiteboard, so neither may shorten it.
 */
const letter = 'Dear neighbours, on Saturday we celebrate in the yard. '.repeat(8).trim();

// "2.100" is refused as either 2.1 or 2100, but "1.200" passes where the sheet already holds
// "7,50", whose comma marks the decimals. Every 14 days from 1 March gives the 1st, 15th and 29th;
// the next date falls after the 31st. Moving the rent out of a sum over B1:B3 must shrink that
// range to B1:B2. `from` gives the old index of each row, column or option, with null for a new
// one. Quotes around a text go only if they enclose all of it: "Stop" or "go" keeps its own.
await testWishes([
  {
    in: 'QZ_Kanban_ID',
    wish: 'a board for the move: Ada orders the van until 14 March, that is urgent; pack the books is done',
    answer: {
      title: 'Move',
      columns: [
        {
          title: 'To do',
          cards: [
            {
              title: 'Order the van',
              due: '2027-03-14',
              priority: 'urgent',
              people: ['Ada'],
              labels: [{ text: 'Van, large', colour: '#eb5a46' }],
            },
          ],
        },
        { title: 'Done', colour: '#00aa00', cards: [{ title: 'Pack the books', description: rules }] },
      ],
    },
    becomes: {
      columns: [
        {
          title: 'To do',
          cards: [
            { dueDate: '2027-03-14', priority: 'urgent', assignees: [{ name: 'Ada' }], labels: [{ text: 'Van, large', color: '#eb5a46' }] },
          ],
        },
        { color: '#00aa00', cards: [{ title: 'Pack the books', description: rules }] },
      ],
      settings: { boardTitle: 'Move' },
    },
  },
  {
    in: 'QZ_Kanban_ID',
    has: office,
    wish: 'Ada does the second one too, and the lamps are done',
    answer: [
      {
        do: 'write',
        line: 3,
        text: `Order desks | due: 2027-03-14 | people: Ada Byron | description: ${rules.replaceAll('\n', '\\n').replace('|', '\\|')}`,
      },
      { do: 'move', line: 4, after: 5 },
    ],
    becomes: {
      ...office,
      columns: [
        { ...toDo, cards: [desk, { ...desk, id: 'b' }] },
        { ...done, cards: [lamps] },
      ],
    },
  },
  {
    in: 'QZ_Kanban_ID',
    has: office,
    wish: 'a column Later before Done, with a card for the plants, and all of it on black',
    first: [[{ do: 'add', after: 4, text: 'Plants | when: soon' }], 'is nothing that the line'],
    answer: [
      { do: 'add', after: 4, text: '# Later' },
      { do: 'add', after: 4, text: 'Plants' },
      { do: 'write', line: 6, text: 'Look | background: #000000' },
    ],
    becomes: {
      columns: [toDo, { title: 'Later', cards: [{ title: 'Plants' }] }, done],
      settings: { boardTitle: 'New office', bgColor: '#000000' },
    },
  },
  {
    in: 'QZ_Kanban_ID',
    has: office,
    wish: 'remove the column To do, but keep the lamps in Done',
    answer: [
      { do: 'remove', line: 1 },
      { do: 'move', line: 4, after: 5 },
    ],
    becomes: { columns: [{ ...done, cards: [lamps] }] },
  },
  {
    in: 'QZ_GanttChart_ID',
    has: flat,
    wish: 'a week later, it is half done, and then the floor for three days',
    first: [[{ do: 'add', after: 2, text: 'Lay the floor' }], 'does not say “start: …”'],
    answer: [
      { do: 'write', line: 2, text: 'Paint the walls | start: 2027-03-08 | end: 2027-03-12 | progress: 50' },
      { do: 'add', after: 2, text: 'Lay the floor | start: 2027-03-13 | end: 2027-03-15' },
    ],
    becomes: {
      columns: [
        {
          title: 'Work',
          cards: [
            { ...paint, startDate: at('2027-03-08T00:00'), endDate: at('2027-03-12T00:00'), dueDate: at('2027-03-12T00:00'), progress: 50 },
            { title: 'Lay the floor', endDate: at('2027-03-15T00:00') },
          ],
        },
      ],
    },
  },
  {
    in: 'QZ_Calendar_ID',
    wish: 'Review every two weeks from 1 March to the end of the month, 9 to 10',
    answer: { events: [{ title: 'Review', when: '2027-03-01 09:00 to 10:00', repeat: { days: 14, until: '2027-03-31' } }] },
    becomes: {
      events: ['01', '15', '29'].map((day) => ({
        title: 'Review',
        start: inTokyo(`2027-03-${day}T09:00`),
        end: inTokyo(`2027-03-${day}T10:00`),
      })),
    },
  },
  {
    in: 'QZ_Calendar_ID',
    has: { events: [party], settings: {} },
    wish: 'the party is a week later, and the days after it we clean',
    first: [
      [{ do: 'write', line: 1, text: 'Our party | when: 2027-05-10 21:00 to 2027-05-04 02:00 | people: Ada Byron' }],
      'has to be a time like',
    ],
    answer: [
      { do: 'write', line: 1, text: 'Our party | when: 2027-05-10 21:00 to 2027-05-11 02:00 | people: Ada Byron' },
      { do: 'add', after: 1, text: 'Cleaning | when: 2027-05-11 to 2027-05-12' },
    ],
    becomes: {
      events: [
        { ...party, start: inTokyo('2027-05-10T21:00'), end: inTokyo('2027-05-11T02:00') },
        { title: 'Cleaning', start: inTokyo('2027-05-11T00:00'), end: inTokyo('2027-05-12T23:59'), allDay: true },
      ],
    },
  },
  {
    in: 'QZ_Timeline_ID',
    has: history,
    wish: 'auf Deutsch, und von oben nach unten',
    answer: {
      title: 'Unsere Geschichte',
      changes: [
        { do: 'write', line: 1, text: 'Die Firma beginnt | date: 2015 | description: In einer Garage.\\nZu zweit.' },
        { do: 'write', line: 2, text: 'Die Firma zieht um | date: 2019-04 | description: In die alte Mühle.' },
        { do: 'write', line: 3, text: 'Look | layout: vertical | theme: light | shows: date' },
      ],
    },
    becomes: {
      events: [
        { ...history.events[0], title: 'Die Firma beginnt', description: 'In einer Garage.\nZu zweit.' },
        { ...history.events[1], title: 'Die Firma zieht um', description: 'In die alte Mühle.' },
      ],
      settings: { boardTitle: 'Unsere Geschichte', layout: 'vertical' },
    },
  },
  {
    in: 'QZ_Swimlane_ID',
    has: { rows: [{ id: 'r', title: 'The customer', color: '#ffffff', height: 90 }], settings: {} },
    wish: 'the customer is a guest, and there is a kitchen in green',
    answer: [
      { do: 'write', line: 1, text: 'The guest | colour: #ffffff' },
      { do: 'add', after: 1, text: 'Kitchen | colour: #def7c4' },
    ],
    becomes: {
      rows: [
        { id: 'r', title: 'The guest', height: 90 },
        { title: 'Kitchen', color: '#def7c4' },
      ],
    },
  },
  {
    in: 'QZ_AdvancedDataGrid',
    wish: 'who opens the shop? Ada does it on two days',
    answer: { columns: rota[0], rows: rota.slice(1) },
    becomes: rota,
  },
  {
    in: 'QZ_AdvancedDataGrid',
    has: goods,
    wish: 'delete the three cheapest',
    answer: [46, 47, 48].map((line) => ({ do: 'remove', line })),
    becomes: { rows: goods.slice(0, 44) },
  },
  {
    in: 'QZ_AdvancedDataGrid',
    has: goods.slice(0, 3),
    wish: 'add 19 % VAT to the prices, and say who sells them',
    first: [[{ do: 'write', line: 3, text: 'Cup number 1 | 119 € | Ada' }], 'has 3 cells; the table then has 2 columns'],
    answer: [
      { do: 'write', line: 2, text: 'Column: Price (gross)' },
      { do: 'add', after: 1, text: 'Column: Seller' },
      { do: 'write', line: 3, text: 'Cup number 1 | Ada | 119 €' },
      { do: 'write', line: 4, text: 'Cup number 2 | Ada | 117.81 €' },
    ],
    becomes: {
      rows: [
        ['Name', 'Seller', 'Price (gross)'],
        ['Cup number 1', 'Ada', '119 €'],
        ['Cup number 2', 'Ada', '117.81 €'],
      ],
      from: { rows: [0, 1, 2], columns: [0, null, 1] },
    },
  },
  {
    in: 'QZ_BoardTable_ID',
    wish: 'what a party costs',
    first: [
      { columns: ['What', { name: 'Costs', type: 'number' }], rows: [['Tent', 'about ninety']] },
      '“about ninety” cannot stand in “Costs”',
    ],
    answer: { columns: ['What', { name: 'Costs', type: 'number' }], rows: [['Tent', '90']] },
    becomes: { rows: [['Tent', '90']] },
  },
  {
    in: 'QZ_BoardTable_ID',
    wish: 'Miete 2.100 €, mit der Umsatzsteuer',
    first: [
      { columns: ['Was', 'Kosten', 'USt'], rows: [['Miete', '2.100 €', '19 %']] },
      '“2.100 €” can be read in two ways: write 2.1 or 2100.',
    ],
    answer: { columns: ['Was', 'Kosten', 'USt'], rows: [['Miete', '2100', '19 %']] },
    becomes: { fields: [{}, { type: 'number' }, { format: { style: 'percent' }, summary: 'none' }], rows: [['Miete', '2100', '19 %']] },
  },
  {
    in: 'QZ_BoardTable_ID',
    wish: 'what we buy, with a state to choose',
    answer: {
      columns: [{ name: 'What' }, { name: 'State', type: 'select', options: ['Open', 'Bought'] }, { name: 'Price', currency: 'EUR' }],
      rows: [['Lamp', 'Open', '12']],
    },
    becomes: {
      fields: [
        { type: 'text' },
        { type: 'select', options: ['Open', 'Bought'] },
        { type: 'number', format: { style: 'currency', currency: 'EUR' } },
      ],
      rows: [['Lamp', 'Open', '12']],
    },
  },
  {
    in: 'QZ_BoardTable_ID',
    has: tasks,
    wish: 'make the state a choice, Ada sells it too, and ask Grace instead of Lin',
    answer: [
      { do: 'write', line: 2, text: 'State | type: select | options: Open, Done' },
      { do: 'write', line: 5, text: 'Paint it | Open | Ada Byron | Not today; Ask Grace' },
      { do: 'write', line: 6, text: 'Sell it | Open | Ada Byron | ' },
    ],
    becomes: {
      fields: [fields[0], { name: 'State', type: 'select', options: ['Open', 'Done'] }, fields[2], fields[3]],
      rows: [
        ['Paint it', { value: 'Open', bold: true }, 'Ada Byron', [notes[0], 'Ask Grace']],
        ['Sell it', 'Open', 'Ada Byron', []],
      ],
    },
  },
  {
    in: 'QZ_Spreadsheet_ID',
    wish: 'two cups at 3 €, with the sum',
    first: [{ rows: [['Cups', '=TOTAL(B2:B3)']] }, 'There is no function TOTAL'],
    answer: {
      rows: [
        ['Cups', 'Price', 'Sum'],
        ['2', '3', '=A2*B2'],
      ],
      looks: [
        { cells: 'B2:C2', format: 'currency', currency: 'EUR' },
        { cells: 'A1:C1', letters: ['bold'] },
      ],
    },
    becomes: {
      data: { A2: '2', C2: '=A2*B2' },
      cellFormats: { B2: 'currency', C2: 'currency' },
      formatting: { C1: { fontWeight: 'bold' } },
    },
  },
  {
    in: 'QZ_Spreadsheet_ID',
    has: { data: { A1: 'Rent', B1: '1200.5', A2: 'Food', B2: '350', A3: 'Sum', B3: '=SUM(B1:B2)' }, rows: 5, cols: 2 },
    wish: 'die Miete kostet 2.100 €, und das Teuerste unten',
    first: [
      { title: null, changes: [{ do: 'write', line: 1, text: 'Rent | 2.100' }] },
      '“2.100” can be read in two ways: write 2.1 or 2100.',
    ],
    answer: [
      { do: 'write', line: 1, text: 'Rent | 2100' },
      { do: 'move', line: 2, after: 0 },
    ],
    becomes: { data: { A1: 'Food', B1: '350', A2: 'Rent', B2: '2100', B3: '=SUM(B1:B2)' } },
  },
  {
    in: 'QZ_Spreadsheet_ID',
    has: { data: { A1: 'Rent', B1: '900', A2: 'Food', B2: '350', A3: 'Trips', B3: '80', A4: 'Sum', B4: '=SUM(B1:B3)' }, rows: 6, cols: 2 },
    wish: 'the rent stands below the sum, which it is no part of, then what the food costs; all in euros',
    answer: [
      { do: 'move', line: 1, after: 4 },
      { do: 'add', after: 1, text: 'Most | =XLOOKUP("Food",A1:A2,B1:B2)' },
      { do: 'add', after: 6, text: 'Look of B1:B5 | currency: EUR' },
    ],
    becomes: {
      data: { A1: 'Food', A2: 'Trips', A3: 'Sum', B3: '=SUM(B1:B2)', A4: 'Rent', B4: 900, B5: '=XLOOKUP("Food",A1:A2,B1:B2)' },
      cellFormats: { B1: 'currency', B5: 'currency' },
    },
  },
  {
    in: 'QZ_Spreadsheet_ID',
    has: { data: { A1: 'Tee', B1: '7,50', A2: 'Kaffee', B2: '8,90' }, rows: 4, cols: 2 },
    wish: 'die Miete kostet 1.200 €',
    answer: [{ do: 'add', after: 2, text: 'Miete | 1.200' }],
    becomes: { data: { B1: '7,50', A3: 'Miete', B3: '1200' } },
  },
  {
    in: 'QZ_Spreadsheet_ID',
    has: budget,
    wish: 'the gym costs 30 €, and the sum in red',
    answer: [
      { do: 'add', after: 2, text: 'Gym | 30 | =B3*12' },
      { do: 'write', line: 3, text: 'Sum |  | =SUM(C2:C3)' },
      { do: 'add', after: 8, text: 'Look of C4 | colour: #ff0000' },
    ],
    becomes: {
      data: { A2: 'Rent', C2: '=B2*12', A3: 'Gym', B3: '30', C3: '=B3*12', A4: 'Sum', C4: '=SUM(C2:C3)' },
      cellFormats: { B2: 'currency', B3: 'currency' },
      formatting: { ...budget.formatting, C4: { color: '#ff0000' } },
    },
  },
  {
    in: 'QZ_Spreadsheet_ID',
    has: {
      data: { A1: 'Rent', B1: '900', A2: 'Sum', B2: '=SUM(B1:B1)' },
      rows: 4,
      cols: 2,
      cellFormats: { B1: 'currency', B2: 'currency' },
    },
    wish: 'the sum in bold',
    answer: [{ do: 'add', after: 5, text: 'Look of A2:B2 | letters: bold' }],
    becomes: {
      cellFormats: { B1: 'currency', B2: 'currency' },
      formatting: { A2: { fontWeight: 'bold' }, B2: { fontWeight: 'bold' } },
    },
  },
  {
    in: 'QZ_SpinningWheel_ID',
    wish: 'all 24 of us; Ada pays twice as often',
    answer: { title: 'Who pays?', items: friends },
    becomes: { title: 'Who pays?', options: friends },
  },
  {
    in: 'QZ_SpinningWheel_ID',
    has: { title: 'Who pays today?', options: friends },
    wish: 'Ada only once',
    answer: [
      { do: 'remove', line: 9 },
      { do: 'remove', line: 17 },
    ],
    becomes: { options: friends.filter((_, index) => index !== 8 && index !== 16) },
  },
  {
    in: 'QZ_Poll_ID',
    has: { title: 'Which logo?', options: [{ text: 'The red one', image: 'red.png' }, '# 1 of Lin'] },
    wish: 'the red one is the dark red one; first the one of Lin',
    answer: [
      { do: 'write', line: 1, text: 'The dark red one' },
      { do: 'move', line: 2, after: 0 },
    ],
    becomes: { options: ['# 1 of Lin', { text: 'The dark red one', image: 'red.png' }], from: [1, 0] },
  },
  {
    in: 'QZ_UpvoteIdeas_ID',
    has: {
      title: 'What next?',
      ideas: [
        { id: 'a', text: 'A dark mode' },
        { id: 'b', text: 'A dark mode' },
      ],
    },
    wish: 'the second is a light mode',
    answer: [{ do: 'write', line: 2, text: 'A light mode' }],
    becomes: {
      ideas: [
        { id: 'a', text: 'A dark mode' },
        { id: 'b', text: 'A light mode' },
      ],
    },
  },
  {
    in: 'QZ_Markdown2_ID',
    has: '# Our menu\nOpen from 9\n\n# Cakes\n- Plum (3 €)',
    wish: 'take away the line below the title, and cakes are 4 €',
    answer: [
      { do: 'remove', line: 2 },
      { do: 'write', line: 5, text: '- Plum (4 €)' },
    ],
    becomes: { generatedDoc: '# Our menu\n\n# Cakes\n- Plum (4 €)' },
  },
  {
    in: 'QZ_CodeBlock_ID',
    has: { title: 'Add numbers', language: 'javascript', code: 'const add = (a, b) => a + b;' },
    wish: 'in TypeScript',
    answer: [
      { do: 'write', line: 1, text: 'Language: typescript' },
      { do: 'write', line: 2, text: 'const add = (a: number, b: number) => a + b;' },
    ],
    becomes: { generatedDoc: 'const add = (a: number, b: number) => a + b;', codeLanguage: 'typescript', codeTitle: 'Add numbers' },
  },
  ...[
    [`'It's "on"'`, `It's "on"`],
    ['"Stop" or "go"', '"Stop" or "go"'],
  ].map(([text, generatedtext]) => ({ in: 'gentext', wish: 'a sign', answer: { text }, becomes: { generatedtext } })),
  { in: 'gentext', wish: 'in English', with: { content: 'Liebe Nachbarn' }, answer: { text: letter }, becomes: { generatedtext: letter } },
  {
    in: 'genwhiteboard',
    wish: 'five notes about our trip, the last one is red',
    answer: { title: 'Trip', columns: [{ name: '', notes: ['Sea', 'Sea', 'Boat', letter, { text: 'Passport', colour: 'red' }] }] },
    becomes: {
      generatedui: { c: [{ text: 'Sea' }, { text: 'Sea' }, { text: 'Boat' }, { text: letter }, { text: 'Passport', fc: ['#FFD6D6'] }] },
    },
  },
  {
    in: 'gendbdiagram',
    has: shop,
    wish: 'bikes also have a colour, and people a shop',
    first: [[{ do: 'add', after: 5, text: 'shop: integer -> shops' }], 'There is no table “shops”'],
    answer: [
      { do: 'add', after: 3, text: 'colour: text' },
      { do: 'add', after: 5, text: 'shop: integer -> shops' },
      { do: 'add', after: 5, text: '# shops' },
    ],
    becomes: {
      nodeDataArray: [{ key: 'b', columns: [{}, {}, { name: 'colour', type: 'text' }] }, { key: 'p' }, { text: 'shops' }],
      linkDataArray: [shop.linkDataArray[0], { from: 'p', text: 'shop' }],
    },
  },
  {
    in: 'gendoc',
    wish: 'a page about us',
    answer: { title: 'Us & you', sections: [{ heading: 'Who', text: 'Two people.\n\nOne boat.', points: ['Ada (boss)'] }] },
    becomes: { generatedDoc: '<h1>Us &amp; you</h1><h2>Who</h2><p>Two people.</p><p>One boat.</p><ul><li>Ada (boss)</li></ul>' },
  },
]);
