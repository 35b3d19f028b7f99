/*
 * Checks in a browser how notes take edits, fit and clip their text, and draw their paper, and how
 * an older note and a banner are edited by hand. `beforeEach` gets a canvas for each test, to
 * which the tests add their components. Some then work through toolbar, pointer or keyboard, while
 * others set properties directly. The tables for shades and shadows call the helpers of the paper
 * without adding a note.
 */
import wideFont from '@fontsource/jetbrains-mono/files/jetbrains-mono-latin-400-normal.woff2?url';
import { beforeEach, expect, test, vi } from 'vitest';
import '#styles/index.css';
import { page as screen, userEvent } from 'vitest/browser';
import { addCustomFamily, loadFonts } from '#common/fonts/local-fonts.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { darkenColor, noteShadow, shadowOf } from './paper.ts';
import type { QZ_Banner } from './QZ_Banner.ts';
import type { QZ_Note } from './QZ_Note.ts';
import type { QZ_Note2 } from './QZ_Note2.ts';

/**
 * Kept before a test replaces the global `fetch`, so that the font file itself can still be
 * loaded.
 */
const realFetch = fetch;
let canvas: Awaited<ReturnType<typeof canvasAtHand>>;
beforeEach(async () => {
  canvas = await canvasAtHand();
});

const press = (name: string) =>
  screen
    .getByRole('toolbar')
    .getByRole('button', { name, exact: !name.startsWith('#') })
    .click();
/** A colour lies at hand, the rest behind the last button. */
async function change(name: string) {
  // Colours have buttons of their own in the toolbar, while the other edits are checkboxes in the
  // menu behind 'More'.
  if (name.startsWith('#')) return press(name);
  await press('More');
  await screen.getByRole('menuitemcheckbox', { name }).click();
}

/**
 * `first` is the value of the first note and `others` that of the two after it. Where they differ,
 * `gives` shows that the first one decides: a first shadow of 'none' turns shadows on for all,
 * even for notes that had one.
 */
const toolbarEdits: [button: string, name: keyof QZ_Note2, first: unknown, others: unknown, gives: unknown][] = [
  ['Folded corner', 'fold', false, true, true],
  ['Author', 'showAuthor', true, false, false],
  ['Shadow', 'shadowType', 'all', 'none', 'none'],
  ['Shadow', 'shadowType', 'none', 'all', noteShadow],
  ['#D6E4FF', 'fillColors', ['#111111', '#222222'], ['#333333', '#222222'], ['#D6E4FF', '#222222']],
];

test.each(toolbarEdits)('%s gives all notes one %s, as one step that co-editors hear of', async (button, name, first, others, gives) => {
  const before = [first, others, others];
  const notes: QZ_Note2[] = [];
  for (const [index, value] of before.entries())
    notes.push(await canvas.add<QZ_Note2>('QZ_Note2', { x: index * 200, y: 100, [name]: value }));
  canvas.editor.selectItems(notes);
  await change(button);
  expect(notes.map((note) => note[name])).toEqual([gives, gives, gives]);
  expect(canvas.sent).toContainEqual(expect.objectContaining({ propName: name, propValue: gives }));
  // A single undo has to bring back all three values, which proves that the edit was one step.
  QZ_ChangeManager.execUndo();
  expect(notes.map((note) => note[name])).toEqual(before);
});

test('auto size finds the largest letters that fit, without breaking a word', async () => {
  // The last two texts test the limits: 4000 words cannot fit and end at size 5, while an empty
  // text ends at 500. The long single word has to stay whole, which keeps its letters between 14
  // and 34.
  const texts = ['Hi', 'Extraordinarily', 'word '.repeat(4000), ''];
  const notes = await Promise.all(texts.map((text) => canvas.add<QZ_Note2>('QZ_Note2', { text, y: 100 })));
  canvas.editor.selectItems(notes);
  await press('Font');
  await screen.getByRole('dialog', { name: 'Font' }).getByRole('button', { name: 'Auto size' }).click();
  const [short = 0, long = 0, ...extremes] = notes.map(({ fontSize }) => fontSize);
  expect([short > 80, long > 14 && long < 34, ...extremes]).toEqual([true, true, 5, 500]);
});

test('a note is cut off at its edge as long as its text has no room, which costs each frame', async () => {
  const note = await canvas.add<QZ_Note2>('QZ_Note2', { text: 'Hi', y: 100 });
  const cut = () => getComputedStyle(note.element.querySelector('[data-words]') as Element).overflow;
  // The short text at the end checks that the clipping is also taken off again once there is room.
  const texts = ['Hi', 'word '.repeat(400), 'Bye'];
  const seen: string[] = [];
  for (const text of texts) {
    note.text = text;
    await nextFrame();
    await nextFrame();
    seen.push(cut());
  }
  expect(seen).toEqual(['visible', 'hidden', 'visible']);
});

test.each([
  { _: 'of the web', font: { fontType: 'Late web font', isGoogleFontUsed: true } },
  { _: 'of the team', font: { fontType: 'Late.ttf' } },
])('a note is cut off where its text has no room in a font $_ that nobody knew when it was drawn', async ({ font }) => {
  // `arrive` releases both ways of loading at once. Until then the note is drawn without the font,
  // and its text fits.
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    await arrival;
    return Response.json({ faces: [{ url: wideFont, weight: '400', style: 'normal' }] });
  });
  // The replaced `fetch` would wait for `arrival` and then answer with JSON, so the file is read
  // with the real one.
  const file = await (await realFetch(wideFont)).arrayBuffer();
  addCustomFamily('Late.ttf', () => arrival.then(() => file));
  const note = await canvas.add<QZ_Note2>('QZ_Note2', {
    text: 'Till it fills it',
    fontSize: 20,
    esize: { width: 160, height: 50 },
    ...font,
  });
  const cut = () => getComputedStyle(note.element.querySelector('[data-words]') as Element).overflow;
  void loadFonts([font.fontType]);
  await nextFrame();
  await nextFrame();
  expect(cut()).toBe('visible');
  arrive();
  // Loading and measuring take an unknown number of frames after the release, hence the polling.
  await expect.poll(cut).toBe('hidden');
});

// Each channel loses 20 and stops at 0: 255, 248, 196 gives 235, 228, 176, and 10, 5, 30 gives 0,
// 0, 10. A missing alpha becomes 1. The last text has a space after the bracket, does not match,
// and comes back unchanged.
test.each([
  ['rgb(255, 248, 196)', 'rgba(235, 228, 176, 1)'],
  ['rgba(10, 5, 30, 0.5)', 'rgba(0, 0, 10, 0.5)'],
  ['#FFF8C4', '#FFF8C4'],
  ['rgb( 255,0,0)', 'rgb( 255,0,0)'],
])('the darker shade of %s is %s', (colour, shade) => expect(darkenColor(colour)).toBe(shade));

// A custom shadow needs its opacity as the last field; without it nothing is drawn, as with an
// unknown name. The fifth field, the spread, is left out of the result.
test.each([
  [noteShadow, 'rgba(0,0,0,0.2) 0px 5px 5px'],
  ['left', '-5px 0 5px #333'],
  ['custom::0::5::5::0::#000000', undefined],
  ['other', undefined],
])('the shadow %s is drawn as %s', (type, shadow) => expect(shadowOf(type)).toBe(shadow));

test('the pointer of an older note is pulled out of a handle, and a click takes it back', async () => {
  const note = await canvas.add<QZ_Note>('QZ_Note', { x: 100, y: 100 });
  canvas.editor.selectItems([note]);
  const [, right] = note.handles();
  await canvas.drag(right as never, { x: 450, y: 300 });
  expect(note.notePointer).toBe('450,300,right');
  // A drag without a target is a plain click. It clears the pointer and counts as a second undo
  // step.
  await canvas.drag(right as never);
  expect([note.notePointer, canvas.page.undo.length]).toEqual(['', 2]);
});

test('the label of a banner is written in place as plain text', async () => {
  const banner = await canvas.add<QZ_Banner>('QZ_Banner', { x: 100, y: 100 });
  await canvas.doubleClick({ x: 200, y: 120 });
  // The typed text replaces 'Banner', Enter adds a line, and Escape ends the writing but keeps the
  // text. The tag has to show up as characters, not as markup.
  await userEvent.keyboard('<b>A & B{Enter}C{Escape}');
  await nextFrame();
  expect([banner.bannerLabel, banner.element.textContent.trim()]).toEqual(['<b>A & B\nC', '<b>A & B\nC']);
  QZ_ChangeManager.execUndo();
  expect(banner.bannerLabel).toBe('Banner');
});
