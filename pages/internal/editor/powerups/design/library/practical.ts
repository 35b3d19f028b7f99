/*
 * Makes pieces for everyday use: a calendar, frames of devices and a browser with a place for a
 * picture, cards and short lists. They are localItem pieces that lay out their own coordinates
 * from one width or unit, taken as a share of s. Elements that overlap are listed from back to
 * front, so a card comes before what stands on it. The calendar alone depends on when it is made;
 * the others hold fixed sample words.
 */
import {
  centreAligned,
  discDraft,
  heightOf,
  iconDraft,
  type LibraryPiece,
  lengthOf,
  localItem,
  on,
  rule,
  shapeDraft,
  slot,
  T,
  tile,
  toRight,
} from './builders.ts';

/**
 * Month names are English whatever the language of the browser.
 */
const monthName = new Intl.DateTimeFormat('en', { month: 'long', year: 'numeric' });

/** A calendar of the month in which it is made. Weeks start on Monday. */
export const monthPiece = localItem('calendar', 'This month', (s) => {
  // Read once per call, so that the header and the days can't fall in different months around
  // midnight.
  const today = new Date();
  const [year, month] = [today.getFullYear(), today.getMonth()];
  // getDay counts from Sunday as 0. The shift makes Monday 0 and Sunday 6: a Wednesday gives (3 +
  // 6) % 7 = 2, the number of empty cells before day 1.
  const first = (new Date(year, month, 1).getDay() + 6) % 7;
  // Day 0 of the next month is the last day of this one. In December month + 1 is 12, which Date
  // carries into the next year, so this still gives 31.
  const days = new Date(year, month + 1, 0).getDate();
  const [cw, ch] = [0.07 * s, 0.055 * s];
  const header = tile(0, 0, 7 * cw, 1.4 * ch, '#1c7ce2', { radius: 0.01 * s });
  return [
    header,
    on(T(monthName.format(today), 0, 0, 7 * cw, 0.028 * s, 700, '#ffffff', { ...centreAligned, lh: 1 }), header),
    ...Array.from('MTWTFSS', (letter, index) => T(letter, index * cw, 1.6 * ch, cw, 0.02 * s, 700, '#6b7280', centreAligned)),
    ...Array.from({ length: days }, (_, index) => {
      // With first = 2 the sixth day, index 5, gives 7 and so starts the second row. A month of 31
      // days that begins on a Sunday reaches index 36 and needs six rows.
      const [column, row] = [(first + index) % 7, Math.floor((first + index) / 7)];
      // Columns 5 and 6 are Saturday and Sunday.
      const [weight, color] = column > 4 ? [600, '#1c7ce2'] : [400, '#1f2937'];
      return T(String(index + 1), column * cw, 2.4 * ch + row * ch, cw, 0.022 * s, weight, color, centreAligned);
    }),
  ];
});

const phone = localItem('mock-phone', 'Phone', (s) => {
  const w = 0.2 * s;
  const [h, b] = [2.05 * w, 0.05 * w];
  // The last tile comes after the picture to lie over it. Its place is centred, as 0.36 + 0.28 +
  // 0.36 make up the full width.
  return [
    tile(0, 0, w, h, '#111827', { radius: 0.16 * w }),
    slot(b, b, w - 2 * b, h - 2 * b, { radius: 0.12 * w }),
    tile(0.36 * w, 1.6 * b, 0.28 * w, 1.1 * b, '#111827', { radius: b }),
  ];
});

const laptop = localItem('mock-laptop', 'Laptop', (s) => {
  const w = 0.5 * s;
  const [h, b] = [0.62 * w, 0.025 * w];
  // The screen is 0.84 * w wide with 0.08 * w free on both sides, so the base below it, which
  // takes all of w, sticks out evenly.
  return [
    tile(0.08 * w, 0, 0.84 * w, h, '#1f2937', { radius: 0.025 * w }),
    slot(0.08 * w + b, b, 0.84 * w - 2 * b, h - 2 * b),
    shapeDraft('trapezoid', 0, h, w, 0.04 * w, '#9ca3af', { flipY: true }),
    tile(0, h + 0.04 * w, w, 0.018 * w, '#6b7280', { radius: 0.009 * w }),
  ];
});

/**
 * Spread into the options of a tile. The outline never gets thinner than 1, a floor that holds for
 * s below 500.
 */
const edge = (s: number) => ({ stroke: '#e5e7eb', sw: Math.max(1, 0.002 * s) });
const shadow = (s: number, op: number) => ({ shadow: { x: 0, y: 0.012 * s, blur: 0.03 * s, color: '#0f172a', op } });

const browser = localItem('mock-browser', 'Browser window', (s) => {
  const w = 0.56 * s;
  const [h, bar] = [0.62 * w, 0.07 * w];
  const d = 0.28 * bar;
  // The address field is 0.56 of the bar high with 0.22 above and below, and its radius is half of
  // its height, which makes the ends round.
  return [
    tile(0, 0, w, h, '#ffffff', { radius: 0.02 * w, ...edge(s), ...shadow(s, 0.12) }),
    tile(0, 0, w, bar, '#f3f4f6', { radius: 0.02 * w }),
    ...['#f87171', '#fbbf24', '#34d399'].map((color, index) => discDraft(0.4 * bar + index * 1.6 * d, (bar - d) / 2, d, color)),
    tile(0.25 * w, 0.22 * bar, 0.5 * w, 0.56 * bar, '#ffffff', { radius: 0.28 * bar }),
    slot(0, bar, w, h - bar),
  ];
});

const round = { mask: 'ellipse' } as const;

const post = localItem('social-post', 'Social post', (s) => {
  const w = 0.46 * s;
  const [p, a, f] = [0.06 * w, 0.12 * w, 0.62 * w];
  // The row of icons starts p below the picture. In shares of w that is 0.18 + 0.12 + 0.12 + 0.62
  // = 1.04 of a card 1.18 high. The caption has a fixed 0.12 * w in this sum, so a change to that
  // share has to be made here, in the picture's place and in the card's height.
  const y = 3 * p + a + 0.12 * w + f;
  return [
    tile(0, 0, w, 4 * p + a + f + 0.2 * w, '#ffffff', { radius: 0.04 * w, ...edge(s) }),
    slot(p, p, a, a, round),
    T('Name Surname', 1.4 * p + a, p + 0.05 * a, 0.6 * w, 0.022 * s, 700, '#111827'),
    T('@yourname · 2 h', 1.4 * p + a, p + 0.52 * a, 0.6 * w, 0.018 * s, 400, '#6b7280'),
    T('Look what we made this morning', p, 2 * p + a, w - 2 * p, 0.02 * s, 400, '#1f2937', { lh: 1.35 }),
    slot(p, 2 * p + a + 0.12 * w, w - 2 * p, f, { radius: 0.02 * w }),
    iconDraft('heart', p, y, 0.06 * w, '#e11d48'),
    T('128', p + 0.08 * w, y, 0.2 * w, 0.018 * s, 600, '#374151'),
    iconDraft('comment', p + 0.28 * w, y, 0.06 * w, '#374151'),
    T('24', p + 0.36 * w, y, 0.2 * w, 0.018 * s, 600, '#374151'),
  ];
});

const pricing = localItem('pricing-card', 'Pricing card', (s) => {
  const w = 0.32 * s;
  const p = 0.1 * w;
  // Measured up from the foot of the card at 1.32 * w, so it keeps the distance p to it: for s =
  // 1000 it begins at 422.4 - 32 - 60 = 330.4, below the last feature at 242.
  const button = tile(p, 1.32 * w - p - 0.06 * s, w - 2 * p, 0.06 * s, '#1c7ce2', { radius: 0.03 * s });
  return [
    tile(0, 0, w, 1.32 * w, '#ffffff', { radius: 0.06 * w, ...edge(s), ...shadow(s, 0.1) }),
    T('PRO', p, p, w - 2 * p, 0.02 * s, 800, '#1c7ce2', { ls: 0.12 }),
    T('$12', p, p + 0.035 * s, 0.5 * w, 0.07 * s, 800, '#111827', { lh: 1 }),
    T('per month', p + 0.42 * w, p + 0.07 * s, 0.4 * w, 0.02 * s, 400, '#6b7280'),
    ...['Unlimited boards', 'Your own fonts', 'Help in a day'].flatMap((feature, index) => {
      const y = p + (0.13 + index * 0.04) * s;
      return [
        iconDraft('check', p, y, 0.022 * s, '#16a34a'),
        T(feature, p + 0.035 * s, y - 0.002 * s, w - 2 * p - 0.035 * s, 0.02 * s, 400, '#374151'),
      ];
    }),
    button,
    on(T('Start free', p, 0, w - 2 * p, 0.022 * s, 700, '#ffffff', { ...centreAligned, lh: 1 }), button),
  ];
});

const services = localItem('services-list', 'Services with prices', (s) => {
  const w = 0.5 * s;
  return [
    ['Haircut', '$35'],
    ['Color', '$60'],
    ['Beard trim', '$18'],
  ].flatMap(([name = '', price = ''], index) => {
    const service = T(name, 0, index * 0.06 * s, 0.5 * w, 0.028 * s, 600, '#1f2937');
    const cost = T(price, 0.75 * w, service.y, 0.25 * w, 0.028 * s, 700, '#1f2937', toRight);
    const [left, right] = [lengthOf(service), lengthOf(cost)];
    // Position and length of the dots, with 0.015 * s free at both ends. For s = 1000 and words of
    // 100 and 40 they run from 115 to 445, and the price begins at 460. The const tuple lets
    // TypeScript spread it into the fixed parameters of rule.
    const leader = [left + 0.015 * s, service.y + 0.72 * heightOf(service), w - left - 0.03 * s - right] as const;
    return [service, cost, rule(...leader, Math.max(1.5, 0.003 * s), '#cbd5e1', { dash: 'dotted' })];
  });
});

const testimonial = localItem('testimonial', 'Testimonial', (s) => {
  const [w, a] = [0.5 * s, 0.07 * s];
  const review = T('“We planned the whole summer in one afternoon.”', 0, 0, w, 0.03 * s, 500, '#111827', { lh: 1.35 });
  // The photo, name and stars hang on this one value, so they move down together when the review
  // takes more lines.
  const y = heightOf(review) + 0.025 * s;
  return [
    review,
    slot(0, y, a, a, round),
    T('Name Surname', 1.25 * a, y + 0.05 * a, 0.6 * w, 0.022 * s, 700, '#111827'),
    ...Array.from({ length: 5 }, (_, index) =>
      shapeDraft('star', 1.25 * a + index * 0.027 * s, y + 0.58 * a, 0.022 * s, 0.022 * s, '#f59e0b'),
    ),
  ];
});

const contact = localItem('contact-block', 'Contact', (s) => {
  const c = 0.03 * s;
  return (
    [
      ['phone', '555 0100'],
      ['envelope', 'hello@example.com'],
      ['location-dot', '1 Example Street'],
    ] as const
  ).flatMap(([icon, text], index) => {
    // The text starts at 1.6 * c, which leaves 0.6 * c between it and the icon.
    const y = index * 0.055 * s;
    return [iconDraft(icon, 0, y, c, '#1c7ce2'), T(text, 1.6 * c, y + 0.05 * c, 0.4 * s, 0.024 * s, 500, '#1f2937')];
  });
});

const event = localItem('event-details', 'Event details', (s) => {
  // The unit for the date tile and for the words beside it. The font sizes come from s instead, so
  // changing this share alone moves the texts without scaling them.
  const d = 0.14 * s;
  return [
    tile(0, 0, d, d, '#111827', { radius: 0.12 * d }),
    T('JUN', 0, 0.14 * d, d, 0.022 * s, 700, '#f59e0b', { ...centreAligned, ls: 0.1 }),
    T('18', 0, 0.34 * d, d, 0.06 * s, 800, '#ffffff', { ...centreAligned, lh: 1 }),
    T('Thursday, 7 pm', 1.2 * d, 0.14 * d, 0.4 * s, 0.03 * s, 700, '#111827'),
    T('Town hall, 1 Example Street', 1.2 * d, 0.5 * d, 0.4 * s, 0.024 * s, 400, '#4b5563'),
  ];
});

export const practicalPieces: readonly LibraryPiece[] = [
  monthPiece,
  phone,
  laptop,
  browser,
  post,
  pricing,
  services,
  testimonial,
  contact,
  event,
];
