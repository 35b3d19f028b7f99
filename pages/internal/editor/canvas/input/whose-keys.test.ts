/*
 * Checks who gets a key press: the canvas, the control that has the focus, or the browser. Each
 * test opens an editor with `canvasAtHand`, puts the focus somewhere and presses keys, either as
 * synthetic events, whose answer tells whether they were prevented, or through `userEvent`.
 * Elements that a test adds are taken away when it ends, since a leftover modal dialog or field
 * would change whose key the next press is.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keepTypedKeys } from '#common/utils/keep-typed-keys.ts';
import { shownNotice } from '#common/widgets/notice.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';

/** Presses a key with Ctrl where the focus is. Answers whether the browser may zoom the whole window by it. */
function press(key: string, from: Element = document.activeElement ?? document.body): boolean {
  // `dispatchEvent` answers false once a handler has prevented the event, so true means that the
  // key is left to the browser.
  return from.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true, composed: true }));
}

function add(markup: string): HTMLElement {
  const holder = document.createElement('div');
  holder.innerHTML = markup;
  document.body.append(holder);
  onTestFinished(() => holder.remove());
  return holder.firstElementChild as HTMLElement;
}

test.each([
  ['the canvas', '', 1.1, false],
  ['a field', '<input>', 1, true],
  ['a text that is written', '<p contenteditable tabindex="0">', 1, true],
  ['a button that was gone to by keys', '<button>', 1, true],
  ['a dialog', '<dialog>', 1, true],
  ['a field inside a power-up', '<div class="powerup"><input></div>', 1.1, false],
])('with the focus in %s, Ctrl with plus shows the page at %d; it zooms the window: %s', async (_, markup, scale, isForWindow) => {
  const { editor } = await canvasAtHand();
  const element = markup ? add(markup) : undefined;
  // Only `showModal` makes a dialog match `:modal`, which `isForWindow` looks for. `focusVisible`
  // asks for the focus of a keyboard user, without which a button would not count as gone to by
  // keys.
  if (element instanceof HTMLDialogElement) element.showModal();
  else (element?.querySelector('input') ?? element)?.focus({ focusVisible: true } as FocusOptions);
  // The key is pressed before `SCALE` is read, as the items of an array are evaluated in order.
  expect([press('+'), editor.SCALE]).toEqual([isForWindow, scale]);
});

test('on the canvas, Ctrl+0 first gives the page its full size, then tells how the window gets back, then leaves that to the browser', async () => {
  const { editor } = await canvasAtHand();
  // Twice the inner width gives a ratio of 2, which is 1 away from an unzoomed window and far
  // above the tolerance of 0.05.
  const zoom = vi.spyOn(globalThis, 'outerWidth', 'get').mockReturnValue(innerWidth * 2);
  onTestFinished(() => zoom.mockRestore());
  editor.zoomTo(2);
  expect([press('0'), editor.SCALE, shownNotice()]).toEqual([false, 1, '']);
  expect([press('0'), shownNotice()]).toEqual([false, 'The whole window is zoomed, too. Press Ctrl+0 once more to set it back.']);
  expect([press('0'), shownNotice()]).toEqual([true, '']);
  // Now the ratio is 1, so the canvas keeps the key and has nothing to tell.
  zoom.mockReturnValue(innerWidth);
  expect([press('0'), shownNotice()]).toEqual([false, '']);
});

test('Escape empties the search of a side, and then leads to the canvas', async () => {
  await canvasAtHand();
  const field = add('<div class="qz-side"><input type="search"></div>').firstElementChild as HTMLInputElement;
  field.focus();
  await userEvent.keyboard('Text{Escape}');
  expect([field.value, document.activeElement]).toEqual(['', field]);
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement?.id).toBe('qzclipboard');
});

test('a letter that begins a text is no command, though its field has yet to open', async () => {
  const run = vi.fn();
  await canvasAtHand({ commands: [{ label: 'Help', keys: ['?'], works: 'always', run }] });
  let endKeeping: ReturnType<typeof keepTypedKeys> | undefined;
  const begin = (event: KeyboardEvent) => {
    endKeeping = keepTypedKeys([event]);
  };
  // Heard once only, so the second question mark is not kept as typed text.
  document.body.addEventListener('keydown', begin, { once: true });
  await userEvent.keyboard('?');
  expect(run).not.toHaveBeenCalled();
  await endKeeping?.(false);
  await userEvent.keyboard('?');
  // One call for both presses: the first was not made up for when the keeping ended.
  expect(run).toHaveBeenCalledOnce();
});
