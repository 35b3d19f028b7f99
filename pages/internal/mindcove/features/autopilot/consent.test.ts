/*
 * Checks which steps the autopilot must ask about, what a permission for a whole run covers, how
 * steps are worded and how key combinations are parsed. The steps are plain objects and the
 * controls are built by hand, so no page or editor is involved. The table pairs a step with the
 * control it works, because the same step may or may not need a question depending on that
 * control's name and flags.
 */
import { expect, test } from 'vitest';
import type { PilotAction } from '#contract/ai/autopilot.ts';
import { parseCombo } from './acting/keys.ts';
import { actionLabel, reasonToAsk, runAllowKey, type Worked } from './consent.ts';

/**
 * The defaults raise no question by themselves, so a row shows just the name or flag that decides
 * its outcome.
 */
const control = (name: string, more: Partial<Worked> = {}): Worked => ({
  name,
  region: 'page',
  isOpener: false,
  isAnswer: false,
  isText: false,
  ...more,
});
const click = { next: '', do: 'click', ref: 'e1' } as const;
const type = { next: '', do: 'type', ref: 'e1', text: 'Hello', enter: true } as const;
const key = (keys: string) => ({ next: '', do: 'key', keys }) as const;

test.each<readonly [PilotAction, Worked | undefined, boolean]>([
  [click, control('Delete card'), true],
  [click, control('Delete options', { isOpener: true }), false],
  [click, control('Share'), true],
  [click, control('Move right'), false],
  [click, control('Allow this command this session'), true],
  [click, control('Run it on your machine'), true],
  [click, control('Run now'), true],
  [click, control('Lunch with Grant'), false],
  [click, control('Yes', { isAnswer: true }), true],
  [click, control('Cancel', { isAnswer: true }), false],
  [type, control('Card title', { isText: true }), false],
  [type, control('Add a comment', { isText: true }), true],
  [{ ...type, enter: false }, control('Message', { isText: true, region: 'Team chat' }), false],
  [key('Delete'), undefined, true],
  [key('Delete'), control('Card title', { isText: true }), false],
  [key('Mod+X'), undefined, true],
  [key('Enter'), control('Send'), true],
  [key('Mod+Z'), undefined, false],
  [{ next: '', do: 'drag', from: 'c1', to: 'e4' }, control('Trash'), true],
  [{ next: '', do: 'select', ref: 'e1', option: 'Admin' }, control('Grace'), true],
])('%j on %j asks the user: %s', (action, worked, asks) => {
  // Only whether there is a question is compared, so a reason may be reworded without breaking a
  // row.
  expect(reasonToAsk(action, worked) !== '').toBe(asks);
});

test('allowing a step for the run covers the very same step, and never a removal or what an agent waits for', () => {
  expect(runAllowKey(click, 'Click "Share"')).toBe('click|e1|||');
  // The line break after "Hello" stands for Enter. Typing the same text without Enter gives
  // another key, so allowing one does not allow the other.
  expect(runAllowKey(type, 'Type "Hello"')).toBe('type|e1||Hello\n|');
  expect(runAllowKey({ next: '', do: 'upload', ref: 'e2', file: 'a.png' }, 'Upload a.png')).toBe('upload|e2|||a.png');
  // The action is the one allowed above; the words of the label alone refuse it. The quote before
  // "Allow" matters, since that pattern wants the word at the start or right after a quote.
  for (const label of ['Click "Delete card"', 'Click "Allow"']) expect(runAllowKey(click, label)).toBeUndefined();
  expect(runAllowKey(key('Enter'), 'Press Enter')).toBeUndefined();
});

test('a step is told in words', () => {
  const nameOf = (ref: string) => `"${ref}"`;
  const labels = [
    type,
    { next: '', do: 'drag', from: 'c1', to: { x: 1, y: 2 } },
    { next: '', do: 'drag', from: { x: 1, y: 2 }, to: 'c1' },
  ] as const;
  expect(labels.map((action) => actionLabel(action, nameOf))).toEqual([
    'Type "Hello" and press Enter',
    'Drag "c1" to a new spot',
    'Drag from the board to "c1"',
  ]);
});

test('combinations of keys are read as the machine has them', () => {
  expect(parseCombo('Mod+Shift+z', true)).toEqual({
    key: 'Z',
    code: 90,
    mods: { meta: true, shift: true },
    printable: true,
    codeName: 'KeyZ',
  });
  // The second argument decides what Mod becomes: meta when true, ctrl when false.
  expect(parseCombo('Mod+Shift+z', false).mods).toEqual({ ctrl: true, shift: true });
  expect([parseCombo('Enter'), parseCombo('space').key, parseCombo('5').codeName]).toMatchObject([
    { key: 'Enter', code: 13, printable: false },
    ' ',
    'Digit5',
  ]);
});
