/*
 * Describes a pack of dashboard parts: figures, charts, tables and filters, with sample content.
 * One kit, made when the module loads, gives them a shared look, and the pieces themselves are
 * built at each call of groups. Framed parts go through panel, and charts through chart, which
 * calls panel with a fixed size. Positions are counted from each part's own top left corner.
 */
import type { StartingPack } from '../index.ts';
import { bold, centredText, Kit, right, signals } from '../kit.ts';
import { at, type Pieces, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * The radius of 6 also sets the cards, which come out at 10.
 */
const kit = new Kit({ accent: '#1D5C8F', tint: '#E0EEF9', radius: 6 });

/**
 * The content is not moved: its coordinates count from the panel's corner, so it has to start
 * below the title, which ends at 37. It comes after the card so as to lie on top, and the height
 * is the caller's to fit.
 */
const panel = (title: string, width: number, height: number, ...content: Pieces[]) => [
  kit.card([0, 0, width, height]),
  kit.text(title, [20, 16, width - 40], 16, bold),
  content,
];
/**
 * The plot leaves 10 at each side and 8 at the foot of the 380 by 270 panel. The kind's type is
 * read from Kit's own method, so a kind added there is accepted here too.
 */
const chart = (title: string, kind: Parameters<Kit['chart']>[0], text: string) =>
  panel(title, 380, 270, kit.chart(kind, text, [10, 44, 360, 218]));

export default {
  id: 'dashboard-kit',
  name: 'Charts and dashboards',
  description: 'Figures, charts with data that you can edit, tables and filters for any dashboard.',
  type: 'enterprise,webapps',
  isFeatured: true,
  // Several positions are worked out by hand. The small bars stand on y 110, so a height of 58
  // starts at 52, and the seventh ends at 220, 20 short of the edge. Funnel bars are centred on x
  // 160: a width of 280 starts at 20, one of 90 at 115. The tags under States follow from their
  // text: "On track" is 74 wide, so the next starts at 82, and a longer word means moving those
  // after it.
  groups: () => ({
    Figures: {
      'Rising figure': kit.figure('Revenue', '€84,210', '+12%', 240),
      'Falling figure': kit.figure('Visits', '18,940', '-4%', 240),
      'Figure with icon': [
        kit.card([0, 0, 240, 88]),
        kit.badge('users', [20, 20, 48, 48]),
        kit.text('1,482', [82, 16, 140], 26, bold),
        kit.note('Active customers', [82, 51, 140]),
      ],
      Goal: panel(
        'Quarter’s goal',
        280,
        112,
        kit.progress(72, [20, 54, 240, 8]),
        kit.note('€720K of €1M', [20, 74, 160]),
        kit.text('72%', [200, 74, 60], 13, { ...bold, ...right }),
      ),
      'Small bars': panel(
        'Sign-ups',
        240,
        128,
        [22, 34, 28, 46, 40, 58, 52].map((height, index) => kit.box([20 + index * 30, 110 - height, 20, height], kit.look.accent, 3)),
      ),
    },
    Charts: {
      'Area chart': chart('Active users', 'QZ_AreaChart', 'Legends,Jan,Feb,Mar,Apr,May\nUsers,320,410,390,520,610'),
      'Bar chart': chart('Sales and costs', 'QZ_VerticalBarChart', 'Legends,Q1,Q2,Q3,Q4\nSales,40,52,47,68\nCosts,30,34,31,42'),
      'Line chart': chart(
        'Response time',
        'QZ_HorizontalLineChart',
        'Legends,Mon,Tue,Wed,Thu,Fri\nEurope,120,132,101,94,90\nAsia,180,162,171,150,141',
      ),
      'Pie chart': chart('Visits by source', 'QZ_PieChart2', 'Search,Direct,Social,Email\n42,27,19,12'),
      Funnel: panel(
        'Conversion',
        320,
        196,
        spreadDown(
          36,
          [
            ['Visited', 280],
            ['Signed up', 210],
            ['Tried', 150],
            ['Paid', 90],
          ] as const,
          ([text, width]) => kit.box([160 - width / 2, 48, width, 30], kit.look.accent, 4, kit.look.accent, { text, fontColor: '#FFFFFF' }),
        ),
      ),
      Ranking: panel(
        'Top countries',
        320,
        180,
        spreadDown(
          32,
          [
            ['Germany', 86],
            ['France', 64],
            ['Spain', 45],
            ['Italy', 30],
          ] as const,
          ([name, share]) => [kit.text(name, [20, 50, 80]), kit.progress(share, [104, 55, 196, 8])],
        ),
      ),
    },
    Tables: {
      Orders: kit.table({ Customer: 170, Status: 110, Total: 80 }, [
        '@Lena Fischer|good:Paid|€248',
        '@Tomas Reyes|warn:Pending|€96',
        '@Jon Berg|bad:Refunded|€54',
      ]),
      Services: kit.table({ Service: 140, State: 110, Uptime: 80 }, [
        'Website|good:Running|99.99%',
        'Payments|warn:Slow|99.2%',
        'Search|bad:Down|97.4%',
      ]),
      Activity: panel(
        'Activity',
        300,
        204,
        at(
          20,
          52,
          spreadDown(
            50,
            [
              ['Ada Park', 'Closed a deal · 2 min'],
              ['Priya Nair', 'Added a note · 1 h'],
              ['Jon Berg', 'Sent an offer · 3 h'],
            ],
            ([name = '', deed = '']) => kit.person(name, deed, 260),
          ),
        ),
      ),
      'No data': [
        kit.card([0, 0, 300, 170]),
        kit.badge('chart-bar', [124, 28, 52, 52]),
        kit.text('Nothing to show yet', [20, 94, 260], 16, { ...bold, ...centredText }),
        kit.note('Data arrives within an hour.', [20, 120, 260], 13, centredText),
      ],
    },
    Filters: {
      Period: kit.input('1 March to 31 March', [0, 0, 210, 40], 'calendar'),
      Ranges: spreadAcross(62, ['Day', 'Week', 'Year'], (name, index) => kit.button(name, [0, 0, 58, 34], index === 1 ? 'main' : 'plain')),
      'Filter bar': [
        kit.input('Search', [0, 0, 200, 40], 'search'),
        kit.button('All regions', [210, 0, 110, 40], 'plain'),
        kit.button('Export', [330, 0, 90, 40]),
      ],
      States: [kit.tag('On track', 0, 0, signals.good), kit.tag('At risk', 82, 0, signals.warn), kit.tag('Late', 158, 0, signals.bad)],
    },
  }),
} satisfies StartingPack;
