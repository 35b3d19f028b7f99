/*
 * Opens modal dialogs in a real browser and drives them by keys and clicks, to check which ones
 * show, where the focus goes and what their promises resolve to. The lists of open and waiting
 * dialogs belong to the module and outlive a test, while new page content only replaces the
 * elements. A test therefore has to end what it opens, or the next dialog would wait for one that
 * no longer shows.
 */
import { html } from 'lit';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { closeDialogs, type Dialog, isDialogOpen, openDialog } from './dialog.ts';
import { alert, askText, confirm, mayGiveUp } from './questions.ts';

/**
 * Dialogs are appended to the body as they open, so the titles come in the order of opening.
 */
const titles = () => [...document.querySelectorAll('dialog:modal')].map((dialog) => dialog.ariaLabel);
/**
 * Gives a redraw that is due with the next frame the time to run.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 30));

beforeEach(() => {
  document.body.innerHTML = '<button id="opener">Open</button>';
  document.querySelector<HTMLElement>('#opener')?.focus();
});

test('a second dialog waits until the first has gone, a question does not', async () => {
  const first = openDialog({ title: 'First' });
  const second = openDialog({ title: 'Second' });
  const question = confirm('Sure?');
  expect(titles()).toEqual(['First', 'Sure?']);
  // This spares the question, which still occupies the page, so "Second" goes on waiting until
  // Enter has answered it.
  closeDialogs();
  await first;
  expect(titles()).toEqual(['Sure?']);
  await userEvent.keyboard('{Enter}');
  expect(await question).toBe(true);
  expect(titles()).toEqual(['Second']);
  await userEvent.keyboard('{Escape}');
  expect(await second).toBe(undefined);
  expect({ isOpen: isDialogOpen(), focus: document.activeElement?.id }).toEqual({ isOpen: false, focus: 'opener' });
});

test('a button that is pressed twice before its dialog has come opens one', async () => {
  const first = openDialog<string>({ title: 'Skills', body: (dialog) => html`<button @click=${() => dialog.close('one')}>One</button>` });
  // Title, `named` and `about` together tell dialogs apart. The first call here repeats an open
  // dialog and resolves at once; the second differs by its name and waits for its turn.
  const [again, other] = [openDialog({ title: 'Skills' }), openDialog({ title: 'Skills', named: 'of Ada' })];
  expect(await again).toBe(undefined);
  await page.getByRole('button', { name: 'One' }).click();
  expect([await first, titles()]).toEqual(['one', ['Skillsof Ada']]);
  closeDialogs();
  await other;
  expect(titles()).toEqual([]);
});

test('a question that has been answered elsewhere while it waited for its turn is not asked', async () => {
  const answeredElsewhere = new AbortController();
  const first = openDialog({ title: 'First' });
  const second = openDialog({ title: 'Second', until: answeredElsewhere.signal });
  const third = openDialog({ title: 'Third' });
  // The aborted dialog stays in the queue. When its turn comes, `show()` finds the signal aborted
  // and closes it at once, which lets "Third" follow.
  answeredElsewhere.abort();
  closeDialogs();
  await first;
  expect([await second, titles()]).toEqual([undefined, ['Third']]);
  closeDialogs();
  await third;
});

test('a question in the middle of typing waits for an answer that is meant', async () => {
  // On a busy machine there would be pauses between the presses.
  const pressed = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(0);
  onTestFinished(() => pressed.mockRestore());
  const answer = confirm('Allow?');
  const isOpen = () => document.querySelector('dialog:modal') !== null;
  // The space and the Enter would each press the focused button, but `#ignoreUnmeant` cancels such
  // keys while words are being typed.
  await userEvent.keyboard('go on {Enter}');
  expect(isOpen()).toBe(true);
  // An input method was composing as the question came.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Process', bubbles: true }));
  await userEvent.keyboard('{Enter}');
  expect(isOpen()).toBe(true);
  await userEvent.keyboard('{Enter}');
  expect(await answer).toBe(true);
});

test('a field that gets the focus right after a dialog has gone keeps it', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  const ended = openDialog({ title: 'First' });
  // `close()` sends its own close event, so the focus has already gone back and the listener is
  // removed when this returns. The browser's later event can no longer take the focus from the
  // field.
  closeDialogs();
  field.focus();
  await ended;
  expect(document.activeElement).toBe(field);
});

test('who stays after a question goes on typing where they were', async () => {
  void openDialog({ title: 'Form', body: () => html`<textarea aria-label="Code"></textarea>`, mayLeave: () => mayGiveUp(true) });
  await userEvent.keyboard('Half{Escape}');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
  // The form is still open beneath the question, so these keys reach its text only if focus and
  // caret both return there.
  await userEvent.keyboard(' a thought');
  await expect.element(page.getByLabelText('Code')).toHaveValue('Half a thought');
  closeDialogs();
});

test('one types into the first field also where the content scrolls', async () => {
  document.body.innerHTML = '<style>.qz-dialog-body { height: 100px; overflow: auto }</style>';
  // The tall paragraph makes the body scroll, and a scrolling body may take the first focus
  // itself. `show()` then passes it on to the input.
  const ended = openDialog({ title: 'Long', body: () => html`<input id="first" /><p style="height: 900px"></p>` });
  expect(document.activeElement?.id).toBe('first');
  closeDialogs();
  await ended;
});

test('who goes through a dialog by the keyboard gets from step to step', async () => {
  let step = 0;
  const go = (dialog: Dialog<string>) => {
    step++;
    dialog.redraw();
    // Step 2 has nothing to focus. The dialog remembers that its focus is lost and hands it to
    // "Done", which is drawn 50 ms later.
    if (step === 2) setTimeout(() => go(dialog), 50);
  };
  const steps = [
    (dialog: Dialog<string>) => html`<button class="qz-btn is-main" @click=${() => go(dialog)}>Start</button>`,
    (dialog: Dialog<string>) => html`<i></i><button class="qz-btn is-main" @click=${() => go(dialog)}>Read</button>`,
    () => html`<p></p>`,
  ];
  const answer = openDialog<string>({
    title: 'Steps',
    body: (dialog) => (step === 3 ? html`<button @click=${() => dialog.close('done')}>Done</button>` : ''),
    footer: (dialog) => steps[step]?.(dialog),
  });
  for (const name of ['Start', 'Read', 'Done']) {
    await expect.element(page.getByRole('button', { name })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
  }
  expect(await answer).toBe('done');
});

test('a field that is left for nothing gives its keys to no other one', async () => {
  let isWriting = false;
  const write = (dialog: Dialog<void>) => {
    isWriting = true;
    dialog.redraw();
  };
  let dialog: Dialog<void> | undefined;
  const body = (drawn: Dialog<void>) => {
    dialog = drawn;
    return html`<input aria-label="Title" />${isWriting ? html`<textarea aria-label="Text"></textarea>` : html`<button @click=${() => write(drawn)}>Write</button>`}`;
  };
  void openDialog<void>({ title: 'Card', body });
  await page.getByRole('button', { name: 'Write' }).click();
  await page.getByLabelText('Text').click();
  // Leaving the text before the redraw means that the dialog does not hold the focus when it
  // draws. It must not count that as a lost focus and move to "Title".
  (document.activeElement as HTMLElement).blur();
  dialog?.redraw();
  // The check is that nothing happens, so it has to wait until the redraw has run.
  await settle();
  expect(document.activeElement).toBe(document.body);
  closeDialogs();
});

// A dangerous question starts on its refusal, so Enter alone answers false and Tab leads to the
// action. In the text cases typing replaces "Cart" and the outer spaces are trimmed; Enter on the
// emptied field must not answer with an empty text.
test.each([
  { ask: () => confirm('Go on?'), keys: '{Enter}', answer: true },
  { ask: () => confirm('Go on?'), keys: '{Escape}', answer: false },
  { ask: () => confirm('Delete?', { danger: true }), keys: '{Enter}', answer: false },
  { ask: () => confirm('Delete?', { danger: true }), keys: '{Tab}{Enter}', answer: true },
  { ask: () => alert('Saved'), keys: '{Enter}', answer: undefined },
  { ask: () => askText('Rename', { label: 'Name', value: 'Cart' }), keys: ' Payment {Enter}', answer: 'Payment' },
  { ask: () => askText('Rename', { label: 'Name', value: 'Cart' }), keys: '{Delete}{Enter}{Escape}', answer: undefined },
])('$keys answers $answer', async ({ ask, keys, answer }) => {
  const result = ask();
  await settle();
  await userEvent.keyboard(keys);
  expect(await result).toBe(answer);
});

test('a held Enter answers one question alone', async () => {
  const first = confirm('One?');
  void confirm('Two?');
  // The first press answers "One?" and "Two?" opens under the held key. The presses that follow
  // are repeats, which `#ignoreUnmeant` cancels on a button.
  await userEvent.keyboard('{Enter>20/}');
  expect(await first).toBe(true);
  expect(titles()).toEqual(['Two?']);
  await userEvent.keyboard('{Escape}');
});

test('a dialog that stays ends by its own buttons alone', async () => {
  const result = openDialog<string>({
    title: 'Upload',
    stays: true,
    footer: (dialog) => html`<button @click=${() => dialog.close('stopped')}>Stop</button>`,
  });
  // Escape comes twice because a browser may let a second one close a dialog that has refused the
  // first; `closedby` set to "none" rules out both.
  await userEvent.keyboard('{Escape}{Escape}');
  closeDialogs();
  expect(titles()).toEqual(['Upload']);
  await userEvent.keyboard('{Enter}');
  expect(await result).toBe('stopped');
});

test('an Arabic name keeps its full stop at its own end, after the words of the title', async () => {
  void openDialog({ title: 'Sharing this project : ', named: 'مرحبا.' });
  expect(titles()).toEqual(['Sharing this project : مرحبا.']);
  // Lit leaves comment nodes beside the text, so the name is not simply the first child.
  const name = [...(document.querySelector('dialog h2 > bdi')?.childNodes ?? [])].find((each) => each instanceof Text) as Text;
  const leftOf = (at: number) => {
    const range = document.createRange();
    range.setStart(name, at);
    range.setEnd(name, at + 1);
    return range.getBoundingClientRect().left;
  };
  // The full stop is the last character, and in text that runs from right to left it stands to the
  // left of the first letter.
  expect(leftOf(name.length - 1)).toBeLessThan(leftOf(0));
  await userEvent.keyboard('{Escape}');
});

test('a question that nobody has asked for gets no answer from the keys of other work, and Tab leads to its buttons', async () => {
  const answered = vi.fn();
  void confirm('Allow?', { action: 'Allow', refusal: 'Not now', isUnasked: true }).then(answered);
  const dialog = document.querySelector('dialog[open]');
  expect(document.activeElement).toBe(dialog);
  // With the focus on the dialog itself, Enter and space meet no button, and `#pressMainButton`
  // acts only for an input or a tree.
  await userEvent.keyboard('{Enter} ');
  expect([dialog?.isConnected, answered.mock.calls]).toEqual([true, []]);
  // The main button comes last in the footer, so the first Tab reaches the refusal and the second
  // "Allow".
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.poll(() => answered.mock.calls).toEqual([[true]]);
});
