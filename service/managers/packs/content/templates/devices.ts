/*
 * Draws the ready-made templates for phones, flows and watches, and exports a list that ties the
 * name and description of each to the function that builds it. A builder takes no arguments and
 * returns pieces: it composes small groups around their own origin, which at, spreadAcross and
 * spreadDown then move into place. The phone and watch drawings pass their screens to screenFlow
 * as an object keyed by screen name, while the checkout lays out its cards itself and joins them
 * with connectors that refer to names. Each phone drawing has a kit with its own colours; both
 * watch drawings share one dark kit and one watch frame.
 */
import { connectorPiece, namedPiece } from '../board-kit.ts';
import type { StartingTemplate } from '../index.ts';
import { bold, centredText, iconAndLabel, Kit, right } from '../kit.ts';
import { at, type Pieces, screenFlow, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * The pieces fields hold the builders themselves, not their results, so no builder runs while the
 * list is made. The list can stand above them because function declarations are hoisted; a builder
 * turned into a const arrow function further down would throw a ReferenceError here on import.
 */
export default [
  {
    id: 'mobile-banking',
    name: 'Mobile banking',
    type: 'mobileapps',
    pieces: banking,
    description: 'Three mobile screens for iPhone (iOS) or Android: balance, spending and sending money.',
  },
  {
    id: 'food-delivery',
    name: 'Food delivery',
    type: 'mobileapps',
    pieces: food,
    description: 'Three mobile screens for iPhone (iOS) or Android: browse, choose a dish and follow the order.',
  },
  {
    id: 'sign-up-flow',
    name: 'Sign-up flow',
    type: 'uiflows',
    pieces: signUp,
    description: 'From welcome to a confirmed account in three mobile steps.',
  },
  {
    id: 'checkout-flow',
    name: 'Checkout flow',
    type: 'uiflows',
    pieces: checkout,
    description: 'The steps of a purchase, with the ways for guests and for failed payments.',
  },
  {
    id: 'fitness-watch',
    name: 'Fitness watch',
    type: 'smartwatch',
    pieces: fitness,
    description: 'Three watch screens: the day’s goals, a run and the pulse.',
  },
  {
    id: 'everyday-watch',
    name: 'Everyday watch',
    type: 'smartwatch',
    pieces: everyday,
    description: 'Three watch screens: time and weather, a message and music.',
  },
] satisfies StartingTemplate[];

/**
 * The text box runs from 60 to 300, so its middle is 180, the same as that of the content boxes
 * (24 + 312 / 2). The chevron therefore does not push the heading off centre.
 */
const title = (kit: Kit, text: string) => [
  kit.icon('chevron-left', 20, 66, 24, kit.look.ink),
  kit.text(text, [60, 66, 240], 18, { ...bold, ...centredText }),
];

/**
 * Every screen counts its positions from its own top left corner, and screenFlow sets the screens
 * beside one another. Content keeps to a column from 24 to 336.
 */
function banking(): Pieces {
  const kit = new Kit({ accent: '#0B7A5C', tint: '#DFF4EC', radius: 14 });
  // The chosen tab is an index from 0 into these four entries, so 1 marks Spending. An entry is an
  // icon name, a space and a label.
  const tabs = (chosen: number) => at(0, 688, kit.tabBar(['home Home', 'chart-bar Spending', 'send Send', 'user Profile'], chosen));
  const white = { fontColor: '#FFFFFF' };
  // The badge spans 10 to 62 and the label 0 to 72, so both have their middle at 36. Four of them,
  // 80 apart, take 3 * 80 + 72 = 312, exactly the content width. A corner radius of 26, half of
  // 52, makes the badge round.
  const action = (entry: string) => [
    kit.badge(iconAndLabel(entry)[0], [10, 0, 52, 52], undefined, undefined, 26),
    kit.note(iconAndLabel(entry)[1], [0, 58, 72], 13, centredText),
  ];
  // The bars in an entry part title, detail and amount. From 442, four rows start at 442, 502, 562
  // and 622; a fifth would start at 682 and run into the tab bar at 688.
  const rows = (...entries: string[]) => spreadDown(60, entries, (entry) => kit.row(entry, 312));
  const home = [
    [kit.phone(), at(24, 64, kit.person('Maya Okafor', 'Good morning', 240)), kit.icon('bell', 312, 70, 24)],
    [
      kit.box([24, 124, 312, 156], kit.look.accent, 20),
      kit.text('Balance', [48, 146, 200], 14, white),
      kit.text('€4,280.50', [48, 168, 260], 36, { ...white, ...bold }),
      kit.text('•••• 4821', [48, 240, 200], 14, white),
    ],
    at(24, 304, spreadAcross(80, ['send Send', 'download Request', 'credit-card Cards', 'dots More'], action)),
    [
      kit.text('Latest', [24, 404, 200], 17, bold),
      at(
        24,
        442,
        rows(
          'coffee Corner café|Today|−€4.20',
          'train Train ticket|Today|−€18.00',
          'briefcase Salary|Yesterday|+€2,950',
          'basket Market|Monday|−€36.75',
        ),
      ),
      tabs(0),
    ],
  ];
  // The figures belong together: the four rows add up to 780 + 312 + 164 + 86 = 1342, which is
  // also the heading and the last value of the chart. Change one and the others must follow. In
  // the chart data each line needs as many entries as the line of legends.
  const spending = [
    [kit.phone(), title(kit, 'Spending'), kit.note('This month', [24, 120, 200], 14), kit.text('€1,342', [24, 140, 200], 34, bold)],
    kit.chart('QZ_VerticalBarChart', 'Legends,Nov,Dec,Jan,Feb,Mar\nSpent,1100,1620,980,1210,1342', [16, 196, 328, 220]),
    [
      at(
        24,
        442,
        rows('home Home|3 payments|€780', 'basket Food|21 payments|€312', 'train Travel|9 payments|€164', 'movie Going out|4 payments|€86'),
      ),
      tabs(1),
    ],
  ];
  // Spreading a string yields its characters, so every key is a single character and each string
  // is a row of three. A row takes 2 * 108 + 96 = 312. Four rows take 3 * 68 + 58 = 262, so from
  // 380 they end at 642, above the button at 672.
  const keys = spreadDown(68, ['123', '456', '789', '.0‹'], (row) =>
    spreadAcross(108, [...row], (key) => kit.box([0, 0, 96, 58], kit.look.wash, 14, kit.look.wash, { text: key, fontSize: 22 })),
  );
  const send = [
    [
      kit.phone(),
      title(kit, 'Send money'),
      kit.avatar('Tomas Reyes', 148, 128, 64),
      kit.text('Tomas Reyes', [24, 202, 312], 16, { ...bold, ...centredText }),
    ],
    [
      kit.text('€120', [24, 244, 312], 56, { ...bold, ...centredText }),
      kit.note('Concert tickets', [24, 322, 312], 14, centredText),
      at(24, 380, keys),
      kit.button('Send €120', [24, 672, 312, 52]),
    ],
  ];
  // An object keeps such keys in the order they are written, but keys that look like whole
  // numbers, such as '1', would move to the front.
  return screenFlow(400, { Home: home, Spending: spending, 'Send money': send });
}

function food(): Pieces {
  const kit = new Kit({ accent: '#D9480F', tint: '#FFECE0', radius: 14 });
  // The defaults turn a missing icon, name or detail into an empty string. The fill has no
  // default, so a shorter entry passes undefined on to the badge.
  const place = ([icon = '', name = '', detail = '', fill]: string[]) => [
    kit.badge(icon, [0, 0, 312, 128], '#5C4632', fill, 16),
    kit.text(name, [0, 136, 220], 16, bold),
    kit.note(detail, [0, 158, 260]),
    kit.tag('4.8', 270, 138),
  ];
  // The two places start at 284 and 482, and the detail line of the second lies at 482 + 158 =
  // 640. A third would start at 680 and collide with the tab bar at 688.
  const browse = [
    [
      kit.phone(),
      kit.note('Deliver to', [24, 60, 200], 12),
      kit.text('12 Garden Row', [24, 76, 240], 18, bold),
      kit.input('Dishes and places', [24, 116, 312, 44], 'search'),
    ],
    at(
      24,
      180,
      spreadAcross(80, ['pizza Pizza', 'burger Burgers', 'salad Salads', 'ice-cream Sweets'], (entry) => [
        kit.badge(iconAndLabel(entry)[0], [8, 0, 56, 56]),
        kit.note(iconAndLabel(entry)[1], [0, 62, 72], 13, centredText),
      ]),
    ),
    at(
      24,
      284,
      spreadDown(
        198,
        [
          ['soup', 'Little Saigon', 'Noodles · 20 min', '#FBE9C8'],
          ['salad', 'Green Table', 'Bowls · 25 min', '#DFF0DA'],
        ],
        place,
      ),
    ),
    at(0, 688, kit.tabBar(['home Home', 'search Search', 'receipt Orders', 'user Profile'])),
  ];
  // The price on the button follows from the ticked extra: index === 1 ticks only Tofu, and 12.50
  // + 1.50 gives 14.00. Nothing calculates this, so a change to the extras or the price needs a
  // new label.
  const dish = [
    [kit.phone(), title(kit, 'Little Saigon'), kit.badge('soup', [24, 116, 312, 220], '#5C4632', '#FBE9C8', 20)],
    [
      kit.text('Noodle soup', [24, 356, 220], 24, bold),
      kit.text('€12.50', [236, 360, 100], 20, { ...bold, ...right }),
      kit.note('Rice noodles in a slow broth with ginger,<br>fresh herbs and lime.', [24, 396, 312], 15),
    ],
    [
      kit.text('Extras', [24, 464, 200], 17, bold),
      at(
        24,
        504,
        spreadDown(44, ['Egg', 'Tofu', 'Chilli oil'], (name, index) => [
          kit.check(name, 0, 0, index === 1),
          kit.note('+ €1.50', [232, 3, 80], 14, right),
        ]),
      ),
    ],
    kit.button('Add for €14.00', [24, 672, 312, 52]),
  ];
  // The courier card spans 652 to 724, with its middle at 688. The phone badge, 40 high from 668,
  // shares that middle, and ends 16 before the right edge of the card, just as the person starts
  // 16 after the left one.
  const order = [
    [kit.phone(), title(kit, 'Your order'), kit.badge('bike', [24, 116, 312, 200], undefined, undefined, 20)],
    [kit.text('Arrives in 12 minutes', [24, 336, 312], 24, bold), kit.progress(68, [24, 382, 312, 8])],
    at(
      24,
      418,
      spreadDown(60, ['check Order received|12:04|✓', 'chef-hat Cooked|12:16|✓', 'bike On its way|Since 12:19|…'], (entry) =>
        kit.row(entry, 312),
      ),
    ),
    [
      kit.card([24, 652, 312, 72]),
      at(40, 670, kit.person('Jon Berg', 'Your courier', 200)),
      kit.badge('phone', [280, 668, 40, 40], undefined, undefined, 20),
    ],
  ];
  return screenFlow(400, { Places: browse, 'Little Saigon': dish, 'Your order': order });
}

/**
 * Only the two steps that ask for something show progress, hence 50 and then 100; the welcome
 * screen has no bar.
 */
function signUp(): Pieces {
  const kit = new Kit({ accent: '#5B46D9', tint: '#ECE9FC', radius: 12 });
  const welcome = [
    [
      kit.phone(),
      kit.badge('rocket', [80, 150, 200, 200], undefined, undefined, 100),
      kit.text('Welcome', [24, 390, 312], 30, { ...bold, ...centredText }),
    ],
    [
      kit.note('Keep your plans, notes and people<br>in one calm place.', [24, 440, 312], 16, centredText),
      kit.button('Create account', [24, 608, 312, 52]),
      kit.button('Sign in', [24, 672, 312, 52], 'plain'),
    ],
  ];
  // The three fields start at 156, 244 and 332, so the last has its 88 up to 420 and clears the
  // check box at 428. A fourth field would need that box moved down.
  const form = [
    [kit.phone(), title(kit, 'Create account'), kit.progress(50, [24, 116, 312, 6])],
    at(
      24,
      156,
      spreadDown(
        88,
        [
          ['Name', 'Maya Okafor'],
          ['Email', 'maya@example.com'],
          ['Password', '••••••••••'],
        ],
        ([label = '', value = '']) => kit.field(label, value, 0, 0, 312),
      ),
    ),
    [kit.check('I accept the terms', 24, 428), kit.button('Continue', [24, 672, 312, 52])],
  ];
  // Four boxes take 3 * 72 + 60 = 276. Starting at 42 they end at 318, which leaves 42 on the
  // right of a 360 wide screen too. A code of another length needs a new start to stay centred.
  const code = [
    [
      kit.phone(),
      title(kit, 'Confirm'),
      kit.progress(100, [24, 116, 312, 6]),
      kit.badge('mail', [140, 176, 80, 80], undefined, undefined, 40),
    ],
    [
      kit.text('Check your mail', [24, 280, 312], 24, { ...bold, ...centredText }),
      kit.note('We sent a code to maya@example.com', [24, 320, 312], 15, centredText),
    ],
    at(
      42,
      376,
      spreadAcross(72, [...'4827'], (digit) =>
        kit.box([0, 0, 60, 68], '#FFFFFF', 12, kit.look.accent, { text: digit, fontSize: 28, ...bold }),
      ),
    ),
    kit.button('Confirm', [24, 672, 312, 52]),
  ];
  // As wide as a phone screen, so that the centred caption stands over the middle of the screen
  // below it.
  const step = (name: string) => kit.text(name, [0, 0, 360], 20, { ...bold, ...centredText });
  // Captions, screens and arrows must use the same step of 460. It is wider than the 400 of the
  // other phone drawings to make room for arrows: one runs from 376 to 444, in the gap between 360
  // and 460. The values 0 and 1 are not read; two items simply give two arrows for three screens.
  return [
    spreadAcross(460, ['1. Welcome', '2. Details', '3. Confirm'], step),
    at(
      0,
      48,
      screenFlow(460, { Welcome: welcome, Details: form, Confirm: code }),
      spreadAcross(460, [0, 1], () => kit.arrow([376, 380, 68, 0])),
    ),
  ];
}

/**
 * The names given to namedPiece are the visible texts, and the connectors find their ends by them.
 * A text must therefore be unique in this drawing, and renaming a card or a question means
 * renaming it in the connectors as well.
 */
function checkout(): Pieces {
  const kit = new Kit();
  // The three numbers spread downwards are widths, giving bars of uneven length that stand for
  // lines of text.
  const screen = (name: string, icon: string, action: string) => [
    [namedPiece(name, kit.card([0, 0, 180, 220])), kit.badge(icon, [16, 16, 36, 36]), kit.text(name, [62, 23, 112], 16, bold)],
    [spreadDown(24, [148, 120, 136], (width) => kit.box([16, 76, width, 10], kit.look.line, 5)), kit.button(action, [16, 168, 148, 36])],
  ];
  // The shape spans 80 to 140, so its middle at 110 is that of a card 220 high, and the connectors
  // along the row run level.
  const question = (text: string) => namedPiece(text, kit.box([0, 80, 130, 60], '#FDF0D5', 30, '#E9B949', { text, fontSize: 15, ...bold }));
  // In the order of the flow. After slice(1) the index lags by one, so steps[index] is the step
  // before: 'Signed in?' comes with index 0 and is joined to 'Basket'.
  const steps = ['Basket', 'Signed in?', 'Payment', 'Accepted?', 'Receipt'];
  // These positions count from the corner of the whole drawing, not of the row, so moving a card
  // or a question means moving its answers.
  const answer = (text: string, x: number, y: number) => kit.note(text, [x, y, 40], 14, bold);
  // The lower cards sit centred under the questions: 215 + 90 = 305 = 240 + 65, and 645 + 90 = 735
  // = 670 + 65, so the lines for No drop straight down. Both cards then lead to Payment from
  // below, one from each side.
  return [
    [kit.text('Checkout', [0, 0, 600], 30, bold), kit.note('From the basket to the receipt', [0, 44, 600], 16)],
    at(
      0,
      110,
      screen('Basket', 'basket', 'Check out'),
      at(240, 0, question('Signed in?')),
      at(430, 0, screen('Payment', 'credit-card', 'Pay now')),
      at(670, 0, question('Accepted?')),
      at(860, 0, screen('Receipt', 'circle-check', 'Follow order')),
    ),
    [at(215, 420, screen('Guest details', 'user', 'Continue')), at(645, 420, screen('Declined', 'alert-triangle', 'Try again'))],
    steps.slice(1).map((step, index) => connectorPiece(steps[index] as string, 'right', step)),
    [connectorPiece('Signed in?', 'bottom', 'Guest details'), connectorPiece('Accepted?', 'bottom', 'Declined')],
    [connectorPiece('Guest details', 'right', 'Payment', {}, 'bottom'), connectorPiece('Declined', 'left', 'Payment', {}, 'bottom')],
    [answer('Yes', 384, 192), answer('Yes', 814, 192), answer('No', 316, 320), answer('No', 746, 320)],
  ];
}

/**
 * The paper colour is the fill that the watch case writes out as a literal, so the two have to
 * change together for screen and case to look like one surface.
 */
const night = new Kit({
  accent: '#E8590C',
  tint: '#33261D',
  ink: '#FFFFFF',
  quiet: '#A0A8B5',
  line: '#2B303A',
  paper: '#0E1014',
  radius: 20,
});

/** A watch with its strap, around a screen of 200 by 244. */
const watch = (...screen: Pieces[]) => [
  [
    night.box([46, 0, 148, 420], '#C9CFD8', 28),
    night.box([232, 140, 16, 48], '#8A92A0', 6),
    night.box([0, 68, 240, 284], '#0E1014', 56, '#3A404C'),
  ],
  at(20, 88, screen),
];

/**
 * Positions inside a watch count from the corner of its screen, which the frame shifts by 20 and
 * 88: (240 - 200) / 2 = 20 across, and 68 + (284 - 244) / 2 = 88 down.
 */
function fitness(): Pieces {
  // Without as const every element would be typed string | number, and the share could not be
  // passed on as a number nor the name as a string.
  const goals = [
    ['Steps', '8,240', 82, '#FF8A3D'],
    ['Active', '34 min', 56, '#5FD38D'],
    ['Stairs', '9 floors', 74, '#5AB2FF'],
  ] as const;
  const goal = ([name, value, share, colour]: (typeof goals)[number]) => [
    night.note(name, [8, 3, 80], 15),
    night.text(value, [88, 0, 104], 18, { ...bold, ...right }),
    night.progress(share, [8, 30, 184, 10], colour),
  ];
  // A watch is 248 wide with its button, so a step of 290 leaves 42 between two. In the pulse
  // chart each bar starts at 220 minus its height, which puts all feet on one line at 220; the
  // ninth starts at 8 + 8 * 21 = 176 and ends at 190, still on the screen.
  return screenFlow(290, {
    Today: watch(night.text('Today', [8, 10, 184], 22, bold), at(0, 56, spreadDown(60, goals, goal))),
    Run: watch(
      night.icon('run', 8, 12, 26, '#FF8A3D'),
      night.text('24:18', [8, 42, 184], 50, { ...bold, fontColor: '#FF8A3D' }),
      night.text('4.62 km', [8, 110, 184], 24, bold),
      night.note('5:15 per km', [8, 144, 184], 17),
      night.button('Pause', [8, 186, 184, 44]),
    ),
    Pulse: watch(
      night.icon('heartbeat', 8, 12, 28, '#FF6B7A'),
      night.text('128', [8, 42, 100], 50, bold),
      night.note('per minute', [102, 76, 90], 15),
      [30, 44, 38, 62, 80, 70, 88, 58, 66].map((height, index) => night.box([8 + index * 21, 220 - height, 14, height], '#FF6B7A', 7)),
    ),
  });
}

/**
 * The weather badges span 12 to 60, 76 to 124 and 140 to 188, which leaves 12 at both edges. The
 * music controls mirror each other around 100: the outer icons keep 22 from the edges, and all
 * three share a middle at 201.
 */
function everyday(): Pieces {
  const middle = { ...bold, ...centredText };
  return screenFlow(290, {
    Time: watch(
      night.note('Tuesday 12', [0, 14, 200], 17, centredText),
      night.text('10:30', [0, 36, 200], 64, middle),
      spreadAcross(64, ['sun 18°', 'cloud 16°', 'cloud-rain 13°'], (entry) => [
        night.badge(iconAndLabel(entry)[0], [12, 140, 48, 48], '#FFD166', '#22262E', 24),
        night.text(iconAndLabel(entry)[1], [12, 196, 48], 16, middle),
      ]),
    ),
    Message: watch(
      at(8, 14, night.person('Lena Fischer', 'Just now', 184)),
      night.box([8, 66, 184, 104], '#22262E', 18),
      night.text('The train is late.<br>Order for me,<br>please!', [22, 82, 160], 18),
      night.button('Reply', [8, 186, 184, 44]),
    ),
    Music: watch(
      night.badge('music', [64, 10, 72, 72], '#FFFFFF', '#5B46D9', 16),
      night.text('Morning light', [0, 92, 200], 18, middle),
      night.note('The Paper Boats', [0, 116, 200], 14, centredText),
      night.progress(42, [16, 150, 168, 5], '#FFFFFF'),
      night.icon('player-skip-back', 22, 187, 28, '#FFFFFF'),
      night.badge('player-pause', [72, 173, 56, 56], '#0E1014', '#FFFFFF', 28),
      night.icon('player-skip-forward', 150, 187, 28, '#FFFFFF'),
    ),
  });
}
