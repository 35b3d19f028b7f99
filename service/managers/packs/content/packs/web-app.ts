/*
 * Describes a pack of webapp parts: controls, navigation, messages and people, with sample
 * content. The kit is made once on loading, and groups builds the pieces when called. The three
 * coloured notices share the message helper and differ in icon, words and signal pair; the other
 * parts are put together from kit methods in place.
 */
import type { StartingPack } from '../index.ts';
import { bold, Kit, signals } from '../kit.ts';
import { at, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * With no look given, this kit shows the defaults themselves, so a change to them in Kit's module
 * changes this pack.
 */
const kit = new Kit();

/**
 * The signal's strong colour goes to the icon and title and its pale one to the ground, while the
 * text keeps the normal ink. The inner lists only group; flattened, the ground still comes first.
 */
const message = (icon: string, title: string, text: string, [colour, fill]: readonly [string, string]) => [
  [kit.box([0, 0, 320, 68], fill), kit.icon(icon, 14, 14, 22, colour)],
  [kit.text(title, [46, 14, 260], 15, { ...bold, fontColor: colour }), kit.text(text, [46, 36, 260], 13)],
];

export default {
  id: 'webapp-kit',
  name: 'Webapp kit',
  description: 'Buttons, fields, navigation and messages for a webapp, in one calm blue.',
  type: 'webapps,desktopapps',
  isFeatured: true,
  // In Tabs, index 0 is falsy, so the first name is the bold one, and the accent bar from 28 to 31
  // comes after the rule at 30 to cover it. In Pages the chosen index is 1, because the arrow
  // holds 0. Avatars are 36 wide but 30 apart, so they overlap by 6. In the sign-in form the
  // fields are 64 high and end at 136 and 220, which leaves 24 before the button.
  groups: () => ({
    Controls: {
      'Primary button': kit.button('Save changes', [0, 0, 130, 40]),
      'Secondary button': kit.button('Cancel', [0, 0, 100, 40], 'plain'),
      'Danger button': kit.button('Delete', [0, 0, 100, 40], 'danger'),
      'Text field': kit.field('Email', 'maya@example.com', 0, 0, 260),
      'Field with error': [
        kit.field('Password', '••••', 0, 0, 260),
        kit.text('Use at least 8 characters.', [0, 70, 260], 12, { fontColor: signals.bad[0] }),
      ],
      Search: kit.input('Search', [0, 0, 260, 40], 'search'),
      Setting: [kit.text('Weekly summary', [0, 0, 200], 15, bold), kit.note('A mail every Monday', [0, 21, 200]), kit.toggle(216, 8)],
      Choices: spreadDown(32, ['Comments', 'Mentions', 'Releases'], (name, index) => kit.check(name, 0, 0, index < 2, 140)),
    },
    Navigation: {
      'Side menu': kit.menu(['home Overview', 'folder Projects', 'users Team', 'settings Settings'], 200),
      Tabs: [
        spreadAcross(90, ['General', 'Members', 'Billing'], (name, index) =>
          index ? kit.note(name, [16, 0, 74], 14) : kit.text(name, [16, 0, 74], 14, bold),
        ),
        kit.rule(0, 30, 270),
        kit.box([0, 28, 82, 3], kit.look.accent, 1),
      ],
      Pages: spreadAcross(42, ['‹', '1', '2', '3', '›'], (page, index) => kit.button(page, [0, 0, 36, 36], index === 1 ? 'main' : 'plain')),
      'Account menu': [
        kit.card([0, 0, 220, 196]),
        at(14, 14, kit.person('Maya Okafor', 'Administrator', 190)),
        kit.rule(0, 62, 220),
        at(6, 70, kit.menu(['user Profile', 'settings Settings', 'logout Sign out'], 208, -1)),
      ],
    },
    Messages: {
      Success: message('circle-check', 'Changes saved', 'Your team sees them now.', signals.good),
      Warning: message('alert-triangle', 'Almost full', 'You have used 90% of your storage.', signals.warn),
      Error: message('alert-circle', 'Payment failed', 'Check the card and try again.', signals.bad),
      Dialog: [
        kit.card([0, 0, 340, 168]),
        kit.text('Delete this project?', [20, 20, 300], 18, bold),
        kit.note('It stays in the trash for 30 days.', [20, 54, 300], 14),
        kit.button('Cancel', [130, 108, 90, 40], 'plain'),
        kit.button('Delete', [230, 108, 90, 40], 'danger'),
      ],
      Upload: [
        kit.card([0, 0, 300, 92]),
        at(16, 14, kit.row('file Report.pdf|2.4 of 3.8 MB|64%', 268)),
        kit.progress(64, [16, 70, 268, 6]),
      ],
    },
    People: {
      Person: kit.person('Lena Fischer', 'Product designer', 170),
      Avatars: spreadAcross(30, ['Ada Park', 'Priya Nair', 'Tomas Reyes', 'Lena Fischer'], (name) => kit.avatar(name, 0, 0, 36)),
      'Sign-in form': [
        kit.card([0, 0, 320, 312]),
        kit.text('Sign in', [24, 22, 272], 22, bold),
        kit.field('Email', 'maya@example.com', 24, 72, 272),
        kit.field('Password', '••••••••', 24, 156, 272),
        kit.button('Sign in', [24, 244, 272, 44]),
      ],
    },
  }),
} satisfies StartingPack;
