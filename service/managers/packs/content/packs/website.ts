/*
 * Describes a pack of website parts: page sections, cards and forms, with sample content. A kit
 * made on loading supplies the look, and some of its colours are taken out for boxes that need
 * another ground or edge than the default. Both price cards come from plan, and the rest is
 * composed inside groups, which builds the pieces when called. Wide sections are laid out on a
 * width of 960, and smaller parts from their own corner.
 */
import type { StartingPack } from '../index.ts';
import { bold, centredText, Kit, right } from '../kit.ts';
import { at, piece, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * No radius is given, so controls keep the default 8 and cards get 12, the same number that plan
 * passes to its box.
 */
const kit = new Kit({ accent: '#5B46D9', tint: '#ECE9FC' });
const { accent, tint, wash, line } = kit.look;
/**
 * Both fragments set different keys, so they combine in either order; a colour can be added after
 * them, as Numbers does.
 */
const middle = { ...bold, ...centredText };

/**
 * The flag changes three things together: the edge, the "Popular" tag and the button's style. The
 * tag is 67.5 wide, so from 168 it ends at 235.5, in line with the padding of 24 in a width of
 * 260. The three promises start at 124, 156 and 188 and the button at 236, so a fourth promise, at
 * 220, would run into it unless the button and the box's height move as well.
 */
const plan = (name: string, price: string, isChosen: boolean) => [
  [
    kit.box([0, 0, 260, 300], '#FFFFFF', 12, isChosen ? accent : line),
    kit.text(name, [24, 24, 120], 18, bold),
    isChosen ? kit.tag('Popular', 168, 24) : [],
  ],
  [
    kit.text(price, [24, 56, 200], 40, bold),
    at(
      24,
      124,
      spreadDown(32, ['Unlimited projects', 'Shared libraries', 'Help within a day'], (text) => [
        kit.icon('check', 0, 0, 18, accent),
        kit.text(text, [28, 0, 180]),
      ]),
    ),
  ],
  kit.button('Choose', [24, 236, 212, 42], isChosen ? 'main' : 'plain'),
];

export default {
  id: 'website-kit',
  name: 'Website blocks',
  description: 'The sections of a website: headers, heroes, prices, voices, questions and footers.',
  type: 'websites',
  isFeatured: true,
  // Gaps rest on computed text heights. The hero's two lines at size 48 are 125 high, so from 40
  // they end at 165, above the note at 180; a third line would cover it. Each footer column is a
  // single note whose "<br>" parts make the lines. Fields in the contact form are 64 high and 80
  // apart, which leaves 16 between them. The header's ground and the kit's header must get the
  // same width, 960. The rating calls piece directly, as Kit has no method for it, and so sets its
  // colours itself.
  groups: () => ({
    Sections: {
      Header: [
        kit.box([0, 0, 960, 72], '#FFFFFF', 0, line),
        kit.header('Tandem', 'circles', ['Product', 'Pricing', 'Blog'], 'Start free', 960),
      ],
      'Centred hero': [
        kit.box([0, 0, 960, 360], tint, 16),
        kit.text('Plans that people believe', [80, 80, 800], 52, middle),
        kit.note('One calm place for goals, tasks and time.', [80, 164, 800], 20, centredText),
        kit.button('Start free', [400, 228, 160, 48]),
      ],
      'Hero with picture': [
        kit.text('Made for the<br>way you work', [0, 40, 440], 48, bold),
        kit.note('Set up in an afternoon, loved by Friday.', [0, 180, 440], 19),
        kit.button('Take the tour', [0, 236, 160, 48]),
        kit.badge('photo', [480, 0, 480, 330], undefined, undefined, 16),
      ],
      Numbers: spreadAcross(
        180,
        [
          ['12,000', 'teams'],
          ['48', 'countries'],
          ['99.9%', 'uptime'],
        ],
        ([value = '', name = '']) => [
          kit.text(value, [0, 0, 170], 38, { ...middle, fontColor: accent }),
          kit.note(name, [0, 50, 170], 16, centredText),
        ],
      ),
      'Call to action': [
        kit.box([0, 0, 640, 112], accent, 16),
        kit.text('Ready to begin?', [32, 36, 380], 30, { ...bold, fontColor: '#FFFFFF' }),
        kit.button('Start free', [468, 32, 140, 48], 'plain'),
      ],
      Footer: [
        kit.box([0, 0, 960, 180], wash, 0),
        kit.text('Tandem', [48, 32, 200], 22, bold),
        kit.note('© Tandem. All rights reserved.', [48, 68, 300]),
        at(
          480,
          32,
          spreadAcross(
            160,
            [
              ['Product', 'Tour<br>Pricing<br>Updates'],
              ['Company', 'About<br>Jobs<br>Press'],
              ['Help', 'Guides<br>Contact<br>Privacy'],
            ],
            ([name = '', links = '']) => [kit.text(name, [0, 0, 130], 15, bold), kit.note(links, [0, 30, 130], 15)],
          ),
        ),
      ],
    },
    Cards: {
      Feature: [
        kit.card([0, 0, 280, 168]),
        kit.badge('bolt', [24, 24, 44, 44]),
        kit.text('Fast from the start', [24, 82, 232], 18, bold),
        kit.note('Opens at once, however large<br>your work grows.', [24, 110, 232], 14),
      ],
      Plan: plan('Starter', '€9', false),
      'Popular plan': plan('Team', '€24', true),
      Testimonial: [
        kit.card([0, 0, 320, 168]),
        kit.text('“We stopped having meetings<br>about meetings.”', [24, 26, 280], 20, bold),
        at(24, 108, kit.person('Priya Nair', 'Head of product', 240)),
      ],
      Article: [
        kit.badge('photo', [0, 0, 280, 160]),
        kit.tag('Guides', 0, 174),
        kit.text('How to plan a quarter', [0, 206, 280], 19, bold),
        kit.note('6 minutes to read', [0, 236, 280]),
      ],
      Product: [
        kit.badge('armchair', [0, 0, 220, 180], '#6B5B4E', '#F4EBE1'),
        kit.text('Reading chair', [0, 192, 150], 16, bold),
        kit.text('€420', [150, 192, 70], 16, right),
        piece('QZ_Rating', [0, 220, 100, 20], { fillColors: ['#F0A03C', '#F0A03C'], borderColor: '#F0A03C' }),
      ],
      'Team member': [
        kit.avatar('Tomas Reyes', 40, 0, 80),
        kit.text('Tomas Reyes', [0, 92, 160], 17, middle),
        kit.note('Engineer', [0, 116, 160], 14, centredText),
      ],
    },
    'Forms and notes': {
      Newsletter: [
        kit.text('News, once a month', [0, 0, 360], 18, bold),
        kit.input('Your email', [0, 36, 240, 44]),
        kit.button('Subscribe', [250, 36, 110, 44]),
      ],
      'Contact form': [
        kit.field('Name', 'Maya Okafor', 0, 0, 300),
        kit.field('Email', 'maya@example.com', 0, 80, 300),
        kit.field('Message', 'How can we help?', 0, 160, 300),
        kit.button('Send', [0, 244, 120, 44]),
      ],
      Questions: spreadDown(52, ['Can I try it for free?', 'How do I invite my team?', 'Can I leave at any time?'], (text) => [
        kit.text(text, [0, 0, 300], 16, bold),
        kit.icon('plus', 320, 0),
        kit.rule(0, 36, 340),
      ]),
      'Cookie notice': [
        kit.card([0, 0, 340, 120]),
        kit.text('We use cookies to remember your choices.', [20, 20, 300], 15),
        kit.button('Decline', [20, 60, 145, 40], 'plain'),
        kit.button('Accept', [175, 60, 145, 40]),
      ],
      Announcement: kit.box([0, 0, 400, 40], tint, 20, tint, { text: 'Forecasts are here. See what is new', fontColor: accent, ...bold }),
      'Social links': spreadAcross(48, ['mail', 'rss', 'world', 'message'], (name) =>
        kit.badge(name, [0, 0, 40, 40], undefined, undefined, 20),
      ),
    },
  }),
} satisfies StartingPack;
