/*
 * Builds four sample screens for the web, a landing page, a shop, a dashboard and a task board, as
 * lists of pieces at fixed pixel positions. The default export names one building function per
 * template; each makes its own Kit with its own colours, so the screens share no state. Within a
 * function, short texts split at bars feed a small helper that draws one item around the origin,
 * and spreadAcross, spreadDown and at move the copies to their places. Nothing measures text or
 * reflows, so a longer text or another item means working out the positions by hand.
 */
import type { StartingTemplate } from '../index.ts';
import { bold, iconAndLabel, Kit, right, signals } from '../kit.ts';
import { at, type Pieces, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * The list holds the functions themselves and calls none of them, so loading the module draws
 * nothing. They can be named up here because function declarations are hoisted; turned into const
 * arrows below, they would throw a ReferenceError on load. With satisfies, a wrong entry fails the
 * type check while the literal types are kept.
 */
export default [
  {
    id: 'product-landing',
    name: 'Product landing page',
    type: 'websites',
    pieces: landing,
    description: 'A website’s first screen: promise, picture of the product and three reasons.',
  },
  {
    id: 'online-shop',
    name: 'Online shop',
    type: 'websites',
    pieces: shop,
    description: 'A shop’s website with filters, search and a grid of products.',
  },
  {
    id: 'analytics-dashboard',
    name: 'Analytics dashboard',
    type: 'webapps',
    pieces: dashboard,
    description: 'A webapp’s overview with key figures, charts and the latest orders.',
  },
  {
    id: 'project-board',
    name: 'Project board',
    type: 'webapps',
    pieces: board,
    description: 'A webapp for tasks in four columns, with labels and people.',
  },
] satisfies StartingTemplate[];

function landing(): Pieces {
  const kit = new Kit({ accent: '#5B46D9', tint: '#ECE9FC' });
  // In each entry the part before the bar is icon and title, the part after it the text. The line
  // breaks are set by hand to suit the 330 wide note, so a new text needs its own.
  const reasons = [
    'calendar-check Plan in minutes|Drag work onto the week and see at once<br>who has room for more.',
    'users Decide together|Comments, votes and notes stay beside<br>the work that they are about.',
    'chart-line See it coming|Forecasts warn you while there is still<br>time to change course.',
  ];
  const reason = (entry: string) => {
    const [[icon, title], text] = [iconAndLabel(entry.split('|')[0] ?? ''), entry.split('|')[1] ?? ''];
    return [
      kit.card([0, 0, 378, 168]),
      kit.badge(icon, [24, 24, 44, 44]),
      kit.text(title, [82, 33, 260], 20, bold),
      kit.note(text, [24, 90, 330], 16),
    ];
  };
  // The outer margin is 48 on both sides. Three cards of 378, placed 403 apart from 48, start at
  // 48, 451 and 854, and the last ends at 1232, which is 1280 less 48. A fourth would fall outside
  // the frame.
  return [
    kit.box([0, 0, 1280, 800], '#FFFFFF', 0, kit.look.line),
    kit.header('Tandem', 'circles', ['Product', 'Customers', 'Pricing', 'Blog'], 'Start free', 1280),
    kit.tag('New: forecasts', 48, 150),
    kit.text('Plans that your<br>whole team believes', [48, 190, 560], 54, bold),
    kit.note('One calm place for goals, tasks and time.<br>Set up in an afternoon, loved by Friday.', [48, 346, 520], 20),
    [kit.button('Start free', [48, 430, 150, 48]), kit.button('Watch the tour', [212, 430, 160, 48], 'plain')],
    kit.box([660, 112, 572, 432], kit.look.tint, 24),
    [kit.card([700, 152, 492, 352]), kit.text('Work finished', [724, 172, 300], 17, bold), kit.tag('+24%', 1120, 172, signals.good)],
    kit.chart('QZ_AreaChart', 'Legends,Jan,Feb,Mar,Apr,May,Jun\nTasks,32,41,39,56,61,78', [716, 208, 460, 284]),
    at(48, 588, spreadAcross(403, reasons, reason)),
  ];
}

function shop(): Pieces {
  const kit = new Kit({ accent: '#B4532A', tint: '#FAEDE4' });
  const goods = [
    'armchair Reading chair|€420',
    'lamp Table lamp|€85',
    'sofa Two-seat sofa|€960',
    'clock Wall clock|€48',
    'plant-2 Potted fig|€32',
    'bed Oak bed|€740',
    'mug Stone mug|€14',
    'desk Writing desk|€380',
  ];
  // The background is picked from four tints by place in the row plus length of the name, so it
  // stays the same on each run without being stored. A name of 13 letters in first place gives 13
  // % 4 = 1, the second tint; one of 10 in second place gives 11 % 4 = 3, the fourth. Renaming or
  // moving a good can therefore change its colour.
  const good = (entry: string, index: number) => {
    const [[icon, name], price] = [iconAndLabel(entry.split('|')[0] ?? ''), entry.split('|')[1] ?? ''];
    return [
      kit.badge(icon, [0, 0, 222, 210], '#6B5B4E', ['#F4EBE1', '#E8EFE6', '#E9ECF3', '#F7EFD9'][(index + name.length) % 4], 12),
      [kit.text(name, [0, 222, 150], 16, bold), kit.text(price, [150, 222, 72], 16, right), kit.note('Ships in 3 days', [0, 246, 200])],
    ];
  };
  // The goods are cut into two rows of four, and the index starts again in each row. From 284 in
  // steps of 242 the fourth tile ends at 284 + 726 + 222 = 1232, in line with the search field; a
  // ninth good would lengthen the second row past the frame. In the filters, index < 2 ticks the
  // first two materials.
  return [
    kit.box([0, 0, 1280, 800], '#FFFFFF', 0, kit.look.line),
    [kit.header('Hearth', 'home', ['New', 'Living', 'Bedroom', 'Kitchen'], 'Basket (2)', 1280), kit.rule(0, 72, 1280)],
    [kit.text('Living room', [48, 104, 400], 32, bold), kit.input('Search 128 products', [952, 106, 280, 40], 'search')],
    kit.text('Material', [48, 180, 180], 15, bold),
    at(
      48,
      212,
      spreadDown(32, ['Oak', 'Walnut', 'Linen', 'Stone', 'Steel'], (name, index) => kit.check(name, 0, 0, index < 2, 180)),
    ),
    [kit.rule(48, 388, 190), kit.text('Price up to €1,000', [48, 408, 190], 15, bold), kit.progress(70, [48, 444, 190, 6])],
    [kit.rule(48, 478, 190), kit.text('In stock only', [48, 500, 130], 15, bold), kit.toggle(194, 498)],
    at(
      284,
      180,
      spreadDown(300, [goods.slice(0, 4), goods.slice(4)], (row) => spreadAcross(242, row, good)),
    ),
  ];
}

function dashboard(): Pieces {
  const kit = new Kit();
  // With as const each row is a tuple of exactly three, so taking it apart below yields three
  // plain strings and needs no defaults, unlike the rows that are split from text.
  const figures = [
    ['Revenue', '€84,210', '+12%'],
    ['Orders', '1,482', '+6%'],
    ['New customers', '316', '+18%'],
    ['Returns', '2.4%', '-1%'],
  ] as const;
  // The fields follow the order of the column keys given to kit.table below: order, customer,
  // date, status, total. Moving a column means moving the field in each row too.
  const orders = [
    '#4821|@Lena Fischer|12 March|good:Paid|€248.00',
    '#4820|@Tomas Reyes|12 March|warn:Pending|€96.50',
    '#4819|@Priya Nair|11 March|good:Paid|€1,120.00',
    '#4818|@Jon Berg|11 March|bad:Refunded|€54.00',
  ];
  // Chart data is text in lines: the first line holds the names, and each further line of the area
  // chart is one series that starts with its own name. A series needs as many numbers as there are
  // months. The shares of the pie add up to 100. Four figures of 237, set 253 apart from 252, end
  // at 1248, the same right edge as the cards and the export button.
  return [
    kit.box([0, 0, 1280, 800], kit.look.wash, 0, kit.look.line),
    kit.sidebar(
      'Metrica',
      'chart-pie',
      ['home Overview', 'shopping-cart Orders', 'users Customers', 'box Products', 'report Reports', 'settings Settings'],
      800,
    ),
    [
      kit.text('Overview', [252, 26, 300], 26, bold),
      kit.input('Last 30 days', [964, 24, 170, 40], 'calendar'),
      kit.button('Export', [1148, 24, 100, 40]),
    ],
    at(
      252,
      88,
      spreadAcross(253, figures, ([label, value, change]) => kit.figure(label, value, change, 237)),
    ),
    [kit.card([252, 208, 640, 312]), kit.text('Revenue', [272, 224, 300], 16, bold)],
    kit.chart(
      'QZ_AreaChart',
      'Legends,Oct,Nov,Dec,Jan,Feb,Mar\nThis year,48,56,72,61,75,84\nLast year,36,41,55,44,47,52',
      [264, 252, 616, 260],
    ),
    [kit.card([908, 208, 340, 312]), kit.text('Visits by source', [928, 224, 300], 16, bold)],
    kit.chart('QZ_PieChart2', 'Search,Direct,Social,Email\n42,27,19,12', [920, 252, 316, 260]),
    at(252, 536, kit.table({ Order: 160, Customer: 300, Date: 200, Status: 186, Total: 130 }, orders)),
  ];
}

function board(): Pieces {
  const kit = new Kit({ accent: '#0E8577', tint: '#DDF3F0' });
  // The order of the keys is the order of the columns on the screen, as Object.entries keeps the
  // insertion order of such names. The subtitle below says 12 tasks as fixed text, which is 3 + 4
  // + 2 + 3 here; adding or removing a task means changing it as well.
  const columns = {
    Ideas: [
      'Research|Interview five new users|Priya Nair',
      'Design|Empty states for reports|Jon Berg',
      'Copy|Shorter welcome mail|Lena Fischer',
    ],
    Planned: [
      'Design|New checkout steps|Tomas Reyes',
      'Bug|Dates shift by a day|Ada Park',
      'Research|Compare price pages|Jon Berg',
      'Copy|Help texts for import|Priya Nair',
    ],
    'In progress': ['Design|Dark theme|Lena Fischer', 'Bug|Search misses accents|Tomas Reyes'],
    Done: ['Copy|Release notes|Ada Park', 'Design|Icons for the sidebar|Priya Nair', 'Bug|Slow first load|Jon Berg'],
  };
  // Each pair is a text colour and its background. Design has no entry, so the lookup gives
  // undefined and kit.tag is called as if no colours had been passed.
  const colours: Record<string, readonly string[]> = { Bug: signals.bad, Copy: signals.warn, Research: ['#5B46D9', '#ECE9FC'] };
  // The index counts within one column, so the dates start at 14 May in each of them and go up by
  // three days: 14, 17, 20, 23.
  const task = (entry: string, index: number) => {
    const [label = '', title = '', person = ''] = entry.split('|');
    return [
      [kit.card([0, 0, 217, 128], 10), kit.tag(label, 14, 14, colours[label]), kit.text(title, [14, 50, 192], 15, bold)],
      [kit.icon('calendar', 14, 94, 16), kit.note(`${14 + index * 3} May`, [36, 94, 90], 12), kit.avatar(person, 175, 87, 28)],
    ];
  };
  // A column is drawn around its own origin and moved as a whole later. Cards are 128 high and 138
  // apart from 48 down, so four end at 48 + 414 + 128 = 590 within the 648 of the column, and a
  // fifth would end at 728, below it. The number in the heading is counted from the tasks.
  const column = ([name, tasks]: [string, string[]]) => [
    [
      kit.box([0, 0, 237, 648], kit.look.wash, 12),
      kit.text(`${name} · ${tasks.length}`, [16, 15, 160], 15, bold),
      kit.icon('plus', 203, 15, 18),
    ],
    at(10, 48, spreadDown(138, tasks, task)),
  ];
  return [
    kit.box([0, 0, 1280, 800], '#FFFFFF', 0, kit.look.line),
    kit.sidebar('Relay', 'bolt', ['inbox Inbox', 'layout-kanban Board', 'calendar Calendar', 'flag Goals', 'settings Settings'], 800, 1),
    [kit.text('Spring release', [252, 28, 400], 26, bold), kit.note('12 tasks · ends on 30 May', [252, 66, 400], 14)],
    at(
      990,
      36,
      spreadAcross(28, ['Ada Park', 'Priya Nair', 'Tomas Reyes', 'Lena Fischer'], (name) => kit.avatar(name, 0, 0)),
    ),
    kit.button('New task', [1132, 32, 116, 40]),
    at(252, 120, spreadAcross(253, Object.entries(columns), column)),
  ];
}
