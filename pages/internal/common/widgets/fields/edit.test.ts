/*
 * Tries in a browser how number boxes, sliders and text fields turn typing, keys, wheel and
 * pointer into previews and writes. `fill` draws a control whose property logs both and, after a
 * write, draws it again with the new value. The tests compare the log and often the place of the
 * focus: `qzclipboard` stands for the canvas, which gets it when a field is left by Enter or
 * Escape.
 */
import { render } from 'lit';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { numberBox } from './number-box.ts';
import { slider } from './slider.ts';
import { textField } from './text-fields.ts';
import '#styles/index.css';

/**
 * Put on the global `qz_main`, so that a test can count how often shortcuts were turned off and
 * on.
 */
const editorController = { disableShortcuts: vi.fn(), enableShortcuts: vi.fn() };
let log: string[] = [];

beforeEach(() => {
  document.body.innerHTML = '<div id="panel" style="width: 240px"></div><textarea id="qzclipboard"></textarea><button>Other</button>';
  Object.assign(globalThis, { qz_main: { editorController } });
  log = [];
  vi.clearAllMocks();
});

/** Fills the panel, and again after each write, as the editor does. */
function fill<Value>(control: typeof numberBox | typeof slider | typeof textField, value: Value): void {
  const property = {
    value,
    preview: (next: Value) => log.push(`preview ${next}`),
    write: (next: Value) => {
      log.push(`write ${next}`);
      fill(control, next);
    },
  };
  render(control('Size', property as never, { max: 100 } as never), document.getElementById('panel') as HTMLElement);
}

const box = page.getByLabelText('Size');
/**
 * Returns a function, so that the rows of the tables below act when their test runs and not while
 * the table is made. The triple click chooses what is there, and the text replaces it.
 */
const type = (text: string) => async () => {
  await userEvent.tripleClick(box);
  await userEvent.keyboard(text);
};

// The box starts from 14 and takes at most 100. A text that is no number, such as `30/2`, is not
// worked out: nothing is written. Keys at the limit stay silent, as nothing changes. An empty
// `focus` means the button "Other", which has neither id nor label; two Tabs lead to it past the
// text area.
test.each([
  { change: 'typing and Enter', act: type('25{Enter}'), log: ['write 25'], focus: 'qzclipboard' },
  { change: 'typing and going on', act: type('25{Tab}{Tab}'), log: ['write 25'], focus: '' },
  { change: 'zero', act: type('0{Enter}'), log: ['write 0'], focus: 'qzclipboard' },
  { change: 'too much', act: type('700{Enter}'), log: ['write 100'], focus: 'qzclipboard' },
  { change: 'nothing', act: type('{Delete}{Enter}'), log: [], focus: 'qzclipboard' },
  { change: 'a comma', act: type('2,5{Enter}'), log: ['write 2.5'], focus: 'qzclipboard' },
  { change: 'a minus alone', act: type('-{Enter}'), log: [], focus: 'qzclipboard' },
  { change: 'a sum', act: type('30/2{Enter}'), log: [], focus: 'qzclipboard' },
  { change: 'two numbers', act: type('1 2{Enter}'), log: [], focus: 'qzclipboard' },
  { change: 'a share', act: type('50%{Enter}'), log: [], focus: 'qzclipboard' },
  { change: 'a number with its unit', act: type('50 px{Enter}'), log: ['write 50'], focus: 'qzclipboard' },
  { change: 'a sign in front', act: type('=30{Tab}{Tab}'), log: [], focus: '' },
  { change: 'a word and Escape, and a number after it', act: type('a b{Escape}30{Enter}'), log: ['write 30'], focus: 'qzclipboard' },
  { change: 'a key at the limit', act: type('99{ArrowUp}{ArrowUp}{ArrowUp}'), log: ['preview 100', 'write 100'], focus: 'Size' },
  { change: 'Escape', act: type('25{Escape}'), log: [], focus: 'Size' },
  { change: 'Escape twice', act: type('25{Escape}{Escape}'), log: [], focus: 'qzclipboard' },
  { change: 'a held key', act: type('{ArrowUp>3/}'), log: ['preview 15', 'preview 16', 'preview 17', 'write 17'], focus: 'Size' },
  {
    change: 'the wheel',
    async act() {
      await userEvent.click(box);
      for (const deltaY of [-1, -1, 1]) box.element().dispatchEvent(new WheelEvent('wheel', { deltaY, cancelable: true }));
      // The write follows 300 ms after the last turn, so the test waits for it.
      await vi.waitUntil(() => log.some((entry) => entry.startsWith('write')), 30_000);
    },
    log: ['preview 15', 'preview 16', 'preview 15', 'write 15'],
    focus: 'Size',
  },
])('$change in a number box gives $log', async ({ act, log: expected, focus }) => {
  fill(numberBox, 14);
  await act();
  const { id, ariaLabel } = document.activeElement as HTMLElement;
  expect({ log, focus: id || (ariaLabel ?? '') }).toEqual({ log: expected, focus });
});

// The first click chooses the whole 14, so 20 replaces it. A second click sets the caret instead,
// the digits join the 14, and the result is cut to 100.
test.each([
  { steps: 'a click', act: () => userEvent.click(box), log: ['write 20'] },
  { steps: 'a click on its name', act: () => userEvent.click(page.getByText('Size')), log: ['write 20'] },
  { steps: 'arrow keys', act: () => type('{ArrowUp}')(), log: ['preview 15', 'write 15', 'write 20'] },
  { steps: 'Escape', act: () => type('3{Escape}')(), log: ['write 20'] },
  {
    steps: 'a click, another place and a click again',
    async act() {
      for (const place of [box, page.getByRole('button', { name: 'Other' }), box]) await userEvent.click(place);
    },
    log: ['write 20'],
  },
  { steps: 'a second click', act: () => userEvent.click(box).then(() => userEvent.click(box)), log: ['write 100'] },
])('after $steps what is typed gives $log', async ({ act, log: expected }) => {
  fill(numberBox, 14);
  await act();
  await userEvent.keyboard('20{Enter}');
  expect(log).toEqual(expected);
});

test.each([
  { typed: '157+20', isTaken: false },
  { typed: '30/2', isTaken: false },
  { typed: '25', isTaken: true },
  { typed: '{Delete}', isTaken: true },
])('whoever types "$typed" sees whether it was taken: $isTaken', async ({ typed, isTaken }) => {
  fill(numberBox, 14);
  await type(`${typed}{Enter}`)();
  // An emptied box is no refusal, though it writes nothing either.
  expect(box.element().ariaInvalid).toBe(isTaken ? null : 'true');
  // The mark of a refusal goes by itself after `refusalTime`, 3000 ms; this waits for that.
  await expect.element(box).not.toHaveAttribute('aria-invalid');
});

test('what is taken ends the sign that something else was not', async () => {
  fill(numberBox, 14);
  await type('30/2{Enter}')();
  // Comes while the mark of the first entry still stands, so it is this entry that must remove it.
  await type('25{Enter}')();
  expect([log, box.element().ariaInvalid]).toEqual([['write 25'], null]);
});

test('a field of components that differ shows no rest of what is no number', async () => {
  fill(numberBox, undefined as unknown as number);
  await userEvent.click(box);
  await userEvent.keyboard('-{Enter}');
  // With a lone minus `value` is empty too; `badInput` is what tells that the sign still stands in
  // the box.
  expect({ log, isBroken: (box.element() as HTMLInputElement).validity.badInput }).toEqual({ log: [], isBroken: false });
});

test('a field that keeps the focus writes to what the panel shows now', async () => {
  fill(numberBox, 14);
  await userEvent.click(box);
  // The focus stays in the box while the panel is drawn with 50, so the next step must give 51 and
  // not 15. The later property has no `preview`, hence a single entry for it.
  fill(numberBox, 50);
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  const property = { value: 7, write: (value: number) => log.push(`other ${value}`) };
  render(numberBox('Size', property, { max: 100 }), document.getElementById('panel') as HTMLElement);
  await userEvent.keyboard('{ArrowUp}');
  expect(log).toEqual(['preview 51', 'write 51', 'preview 52', 'write 52', 'other 8']);
});

test('a held spin button writes once, and the keys belong to the canvas again', async () => {
  fill(numberBox, 14);
  const field = page.elementLocator(box.element().parentElement as Element);
  // The buttons appear under the pointer.
  await field.hover({ position: { x: 225, y: 8 } });
  // Held for 1.5 seconds, the button steps several times; a single write must follow, as the last
  // entry.
  await field.click({ position: { x: 230, y: 8 }, delay: 1500 });
  const writes = log.filter((entry) => entry.startsWith('write'));
  expect(log.length).toBeGreaterThan(2);
  expect(writes).toEqual([log.at(-1)]);
  expect(document.activeElement?.id).toBe('qzclipboard');
});

test('a dragged slider writes once', async () => {
  fill(slider, 0);
  await userEvent.click(box, { position: { x: 60, y: 8 } });
  // The value depends on the width of the slider, so just the kinds of entry are compared.
  expect(log.map((entry) => entry.split(' ')[0])).toEqual(['preview', 'write']);
});

test('shortcuts rest while a field has the focus', async () => {
  fill(textField, 'a');
  const calls = () => [editorController.disableShortcuts.mock.calls.length, editorController.enableShortcuts.mock.calls.length];
  await userEvent.click(box);
  const whileTyping = calls();
  await userEvent.tab();
  expect([whileTyping, calls()]).toEqual([
    [1, 0],
    [1, 1],
  ]);
});

test('a text is written before a press elsewhere selects something else, and stays when the panel is filled meanwhile', async () => {
  fill(textField, 'a');
  await userEvent.click(box);
  await userEvent.keyboard('bc');
  // The panel still gives the old text here; the unfinished `abc` must stay in the field.
  fill(textField, 'a');
  const button = page.getByRole('button').element() as HTMLElement;
  // Logged at the press itself: the edit listens on the window in the capture phase, so its write
  // comes before.
  button.onpointerdown = () => log.push('select');
  await userEvent.click(button);
  expect(log).toEqual(['preview ab', 'preview abc', 'write abc', 'select']);
});

// Both sides began at `sales`: one put `All` in front, the other `of May` behind, and the text
// field keeps both. An address is not merged, so what was typed here wins.
test.each([
  { type: 'text', theirs: 'All sales', written: 'All sales of May' },
  { type: 'url', theirs: 'https://x.org', written: 'sales of May' },
])('what others write meanwhile in a field of type $type', async ({ type, theirs, written }) => {
  let stored = 'sales';
  const property = { value: stored, preview: () => {}, stored: () => stored, write: (text: string) => log.push(text) };
  render(textField('Size', property, { type }), document.getElementById('panel') as HTMLElement);
  await userEvent.click(box);
  await userEvent.keyboard('{End} of May');
  // Changed after the typing and before Enter: the commit asks `stored` and so meets the new text.
  stored = theirs;
  await userEvent.keyboard('{Enter}');
  expect(log).toEqual([written]);
});
