/*
 * Builds the starting wireframes for phone and desktop screens. Each is written as a list of
 * widget tuples, and screen turns these into numbered nodes and adds the size that belongs to the
 * device. The coordinates are fixed numbers laid out by hand for that size, so nothing moves by
 * itself when a size or a neighbouring widget changes. The tab bar is the one widget that several
 * screens share, and it comes from its own function.
 */
import type { StartingFrameTemplate } from './index.ts';

/**
 * The props may be left out, as the charts and the table do; their nodes then have no props key.
 */
type Widget = readonly [
  type: string,
  box: readonly [x: number, y: number, w: number, h: number],
  props?: Readonly<Record<string, unknown>>,
];

/**
 * The keys are also the device names written into the page. All boxes below are worked out for
 * these sizes, so another width or height here calls for new boxes on every screen of that device.
 */
const sizes = { phone: { w: 390, h: 844 }, desktop: { w: 1280, h: 800 } };

/**
 * The caller names a device and never gives a size, so the two cannot disagree: 'phone' yields 390
 * by 844. Node ids follow the order of the list, from w0 on. Props stay in an object of their own
 * and are not spread into the node, so a prop named like a box field or type could not overwrite
 * it.
 */
const screen = (
  device: keyof typeof sizes,
  [category, group]: readonly [category: string, group: string],
  [slug, name, tags]: readonly [slug: string, name: string, tags: string],
  widgets: readonly Widget[],
): StartingFrameTemplate => ({
  frame: 'wireframe',
  slug,
  name,
  category,
  group,
  tags,
  page: {
    device,
    ...sizes[device],
    title: name,
    nodes: widgets.map(([type, [x, y, w, h], props], index) => ({ id: `w${index}`, type, x, y, w, h, ...(props && { props }) })),
  },
});

/**
 * Fits the phone alone, as its width of 390 is written out. The bar begins at y 716, so other
 * widgets on the screen have to end above that: the product cards of the shop end at 338 + 348 =
 * 686, the round button of the inbox at 640 + 56 = 696. The active tab counts from zero, so the
 * settings screen passes 3 for Profile.
 */
const tabs = (active: number): Widget => [
  'tabbar',
  [0, 716, 390, 64],
  { items: ['Home', 'Search', 'Orders', 'Profile'], icons: ['home', 'search', 'shopping-cart', 'user'], active },
];

/**
 * Edges are meant to line up, so move a box together with its neighbours. In the shop two cards of
 * 171 with a gap of 16 fill 16 to 374, which leaves 16 on the right. On the dashboard the figures
 * start every 248, and the last is 232 wide instead of 228 so that it ends at 1248 like the
 * button, the bar chart and the table. On the landing page three boxes of 336 with gaps of 40 run
 * from 96 to 1184, where the image ends too. The paging test counts six wireframes in all.
 */
export const wireframes: readonly StartingFrameTemplate[] = [
  screen(
    'phone',
    ['mobile', 'Start'],
    ['sign-in', 'Sign in', 'login account password'],
    [
      ['icon', [169, 72, 52, 52], { name: 'home' }],
      ['heading', [24, 148, 342, 36], { text: 'Welcome back', align: 'middle' }],
      ['text', [24, 192, 342, 24], { text: 'Sign in to go on', align: 'middle', muted: true }],
      ['input', [24, 252, 342, 64], { label: 'Email', placeholder: 'ada@example.com' }],
      ['input', [24, 332, 342, 64], { label: 'Password', placeholder: '••••••••' }],
      ['link', [298, 408, 68, 24], { text: 'Forgotten?' }],
      ['button', [24, 456, 342, 48], { text: 'Sign in' }],
      ['button', [24, 516, 342, 48], { text: 'Make an account', variant: 'secondary' }],
    ],
  ),
  screen(
    'phone',
    ['mobile', 'Browse'],
    ['shop-home', 'Shop', 'products list store'],
    [
      ['appbar', [0, 0, 390, 56], { title: 'Shop', left: 'menu-2', right: 'shopping-cart' }],
      ['search', [16, 72, 358, 40], { placeholder: 'Search products' }],
      ['image', [16, 128, 358, 150], { corners: 'square' }],
      ['heading', [16, 298, 240, 28], { text: 'New this week', level: 'h4' }],
      ['product', [16, 338, 171, 348], { name: 'Desk lamp', price: '$48', rating: 4 }],
      ['product', [203, 338, 171, 348], { name: 'Clay vase', price: '$32', rating: 5 }],
      tabs(0),
    ],
  ),
  screen(
    'phone',
    ['mobile', 'Browse'],
    ['inbox', 'Inbox', 'messages mail list'],
    [
      ['appbar', [0, 0, 390, 56], { title: 'Inbox', left: 'menu-2', right: 'pencil' }],
      ['segmented', [16, 72, 358, 36], { items: ['All', 'Unread', 'Starred'], active: 0 }],
      [
        'list',
        [16, 124, 358, 400],
        {
          items: [
            'Mira Lind · The plans are ready',
            'Jonas Weber · See you at nine',
            'Ines Okafor · Notes of our call',
            'Tom Reed · A question',
          ],
          avatars: true,
        },
      ],
      ['androidfab', [310, 640, 56, 56], { icon: 'pencil' }],
      tabs(0),
    ],
  ),
  screen(
    'phone',
    ['mobile', 'Account'],
    ['settings', 'Settings', 'profile options switches'],
    [
      ['appbar', [0, 0, 390, 56], { title: 'Settings', left: 'arrow-left' }],
      ['profile', [0, 72, 390, 180], { name: 'Ada Fernsby', handle: '@ada', stats: ['12 Boards', '4 Teams'], cta: 'Edit' }],
      ['iosswitch', [16, 276, 358, 44], { text: 'Notifications', on: true }],
      ['iosswitch', [16, 328, 358, 44], { text: 'Dark at night', on: true }],
      ['iosswitch', [16, 380, 358, 44], { text: 'Save data', on: false }],
      ['list', [16, 444, 358, 160], { items: ['Privacy', 'Help', 'About'], avatars: false, chevrons: true }],
      tabs(3),
    ],
  ),
  screen(
    'desktop',
    ['web', 'Work'],
    ['dashboard', 'Dashboard', 'figures charts admin'],
    [
      [
        'sidebar',
        [0, 0, 240, 756],
        { title: 'Harbour', items: ['Overview', 'Orders', 'Customers', 'Reports'], active: 0, account: 'Ada Fernsby' },
      ],
      ['heading', [272, 28, 400, 40], { text: 'Overview', level: 'h2' }],
      ['button', [1108, 28, 140, 40], { text: 'New report' }],
      ['stat', [272, 96, 228, 96], { label: 'Revenue', value: '$42,800', delta: '+12 %' }],
      ['stat', [520, 96, 228, 96], { label: 'Orders', value: '1,204', delta: '+4 %' }],
      ['stat', [768, 96, 228, 96], { label: 'Customers', value: '318', delta: '+9 %' }],
      ['stat', [1016, 96, 232, 96], { label: 'Returns', value: '2.1 %', delta: '-1 %' }],
      ['linechart', [272, 216, 476, 240]],
      ['barchart', [768, 216, 480, 240]],
      ['table', [272, 480, 976, 240]],
    ],
  ),
  screen(
    'desktop',
    ['web', 'Public'],
    ['landing-page', 'Landing page', 'website home marketing'],
    [
      ['navbar', [0, 0, 1280, 64], { brand: 'Harbour', items: ['Product', 'Prices', 'Help'], cta: 'Try it' }],
      ['heading', [96, 140, 520, 120], { text: 'Every delivery on one map', level: 'h1' }],
      ['text', [96, 276, 480, 56], { text: 'See where your vans are, and tell customers before they ask.' }],
      ['button', [96, 356, 160, 48], { text: 'Start for free' }],
      ['button', [272, 356, 160, 48], { text: 'Watch how', variant: 'ghost' }],
      ['image', [680, 112, 504, 340]],
      ['feature', [96, 520, 336, 180], { icon: 'map-pin', title: 'Live places', text: 'Each van on the map, to the minute.' }],
      ['feature', [472, 520, 336, 180], { icon: 'message-circle', title: 'Short messages', text: 'Customers hear when you are near.' }],
      ['feature', [848, 520, 336, 180], { icon: 'chart-bar', title: 'Honest figures', text: 'What was late, and why.' }],
    ],
  ),
];
