/*
 * Describes a pack of phone parts: bars, controls, lists and overlays, with sample content. The
 * kit and the colours taken from it are set up once when the module loads, and groups builds the
 * pieces from them when called. Most parts are 312 wide, which leaves 24 on each side of a 360
 * screen.
 */
import type { StartingPack } from '../index.ts';
import { bold, centredText, Kit } from '../kit.ts';
import { at, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * Buttons and inputs take this radius of 14 and cards become 18 unless a call passes its own, as
 * Sheet does with 24.
 */
const kit = new Kit({ accent: '#0B7A5C', tint: '#DFF4EC', radius: 14 });
const { accent, ink, wash } = kit.look;
const middle = { ...bold, ...centredText };

export default {
  id: 'mobile-kit',
  name: 'Mobile kit',
  description: 'Bars, lists, sheets and controls for mobile screens of 360 pixels, for iOS and Android.',
  type: 'mobileapps,uiflows',
  isFeatured: true,
  // Order and arithmetic carry the layered parts. In Segments the white card follows the track and
  // precedes the labels, so "Day" shows as chosen; the last label ends at 308, 4 inside the track.
  // Passing undefined to badge keeps its default colours while setting the radius, and 20 on a 40
  // square makes a circle. "Nearby" is 61 wide as a tag, so the next chip at 70 leaves 9. The
  // sheet's menu gets -1 because none of its actions is chosen.
  groups: () => ({
    Bars: {
      Screen: kit.phone(),
      'Title bar': [
        kit.icon('chevron-left', 0, 0, 24, ink),
        kit.text('Settings', [40, 0, 240], 18, middle),
        kit.icon('dots', 296, 0, 24, ink),
      ],
      'Large title': [kit.text('Library', [0, 0, 240], 32, bold), kit.badge('plus', [272, 2, 40, 40], undefined, undefined, 20)],
      'Tab bar': kit.tabBar(['home Home', 'search Search', 'heart Saved', 'user Profile']),
      'Search bar': kit.input('Search', [0, 0, 312, 44], 'search'),
    },
    Controls: {
      'Wide button': kit.button('Continue', [0, 0, 312, 52]),
      'Soft button': kit.button('Not now', [0, 0, 312, 52], 'soft'),
      'Action button': kit.badge('plus', [0, 0, 56, 56], '#FFFFFF', accent, 28),
      Segments: [
        kit.box([0, 0, 312, 40], wash, 12),
        kit.card([4, 4, 100, 32], 9),
        spreadAcross(102, ['Day', 'Week', 'Month'], (name) => kit.text(name, [4, 11, 100], 14, middle)),
      ],
      Chips: [kit.tag('Nearby', 0, 0, ['#FFFFFF', accent]), kit.tag('Open now', 70, 0), kit.tag('Top rated', 152, 0)],
      'Code entry': spreadAcross(64, [...'4827'], (digit) =>
        kit.box([0, 0, 54, 62], '#FFFFFF', 12, accent, { text: digit, fontSize: 26, ...bold }),
      ),
    },
    Lists: {
      'List rows': spreadDown(
        58,
        ['user Account|Name and password', 'bell Alerts|Sounds and badges', 'lock Privacy|Who sees what'],
        (entry) => kit.row(entry, 312),
      ),
      Payment: kit.row('coffee Corner café|Today, 08:12|−€4.20', 312),
      'Switch row': [kit.icon('moon', 0, 1, 22), kit.text('Do not disturb', [34, 2, 200], 16), kit.toggle(268, 0)],
      Chat: [
        kit.box([0, 0, 190, 42], wash, 18, wash, { text: 'Are we still on for six?', fontSize: 15 }),
        kit.box([132, 52, 180, 42], accent, 18, accent, { text: 'Yes, see you there!', fontSize: 15, fontColor: '#FFFFFF' }),
      ],
      'Picture card': [
        kit.badge('mountain', [0, 0, 312, 150]),
        kit.text('A weekend in the hills', [0, 160, 312], 17, bold),
        kit.note('12 km · easy', [0, 184, 312]),
      ],
    },
    Overlays: {
      Alert: [
        kit.card([0, 0, 280, 160]),
        kit.text('Allow alerts?', [20, 22, 240], 18, middle),
        kit.note('We tell you when your order is near.', [20, 54, 240], 14, centredText),
        kit.button('Later', [16, 100, 120, 44], 'soft'),
        kit.button('Allow', [144, 100, 120, 44]),
      ],
      Sheet: [
        kit.card([0, 0, 360, 196], 24),
        kit.box([160, 10, 40, 5], kit.look.line, 3),
        kit.text('Share', [24, 28, 300], 18, bold),
        at(12, 64, kit.menu(['link Copy link', 'message Send a message', 'download Save to files'], 336, -1)),
      ],
      Toast: [
        kit.box([0, 0, 312, 48], ink),
        kit.text('Moved to the archive', [16, 15, 200], 14, { fontColor: '#FFFFFF' }),
        kit.text('Undo', [256, 15, 44], 14, { ...bold, fontColor: '#7FE0BF' }),
      ],
      Notification: [kit.card([0, 0, 336, 72]), at(14, 14, kit.row('bike Your order is near|Jon arrives in 2 minutes', 308))],
    },
  }),
} satisfies StartingPack;
