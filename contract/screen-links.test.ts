/*
 * Runs `linksBetween` on small made-up screens and compares the links it finds, written as short
 * strings, with the expected ones. Each row of the table gives a title, the screens and those
 * strings; screens count from 0.
 */
import { expect, test } from 'vitest';
import { type LinkedScreen, linksBetween, type ScreenPart } from './screen-links.ts';

const part = (kind: string, text: string, y: number, more: Partial<ScreenPart> = {}): ScreenPart => ({
  ...{ kind, text, x: 20, y, width: 300, height: 40 },
  ...more,
});
/**
 * Has neither text nor icon, so a link from it is told with nothing between the colon and "to", as
 * in `0:  to 1`.
 */
const ground = part('QZ_Rectangle2', '', 0, { x: 0, width: 360, height: 760 });

test.each<[string, LinkedScreen[], string[]]>([
  [
    'a button leads on, and an arrow back',
    [
      { name: 'Welcome', parts: [ground, part('QZ_Button2', 'Sign in', 700), part('QZ_Button2', 'Create account', 600)] },
      { name: 'Details', parts: [ground, part('QZ_Icon', '', 60, { icon: 'ti ti-chevron-left', width: 24 })] },
    ],
    ['0: Create account to 1', '1: ti ti-chevron-left to 0'],
  ],
  [
    'a menu leads to what it names, with its icons, and nothing to itself',
    [
      {
        name: 'Home',
        parts: [ground, part('QZ_Icon', '', 700, { icon: 'ti ti-send' }), part('QZ_Text', 'Home', 600), part('QZ_Text', 'Send', 745)],
      },
      { name: 'Send money', parts: [ground, part('QZ_Button2', 'Send €120', 600)] },
    ],
    ['0: Send to 1', '0: ti ti-send to 1'],
  ],
  [
    'without a button all of a screen leads on',
    [
      { name: 'One', parts: [ground] },
      { name: 'Two', parts: [ground] },
    ],
    ['0:  to 1'],
  ],
])('%s', (_case, screens, expected) => {
  const told = linksBetween(screens).map(({ screen, part, to }) => {
    // `part` is here an index that hides the helper above; one that finds no part reads as
    // `ground`.
    const { text, icon } = screens[screen]?.parts[part] ?? ground;
    return `${screen}: ${text || (icon ?? '')} to ${to}`;
  });
  // Order counts: "Send" is expected before the icon, though the icon comes first in `parts`.
  expect(told).toEqual(expected);
});
