/*
 * Types into a real page with two dialogs open in turn, lets the page seem to go, and reads back
 * which keys were passed on through the session storage.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keyName } from './key-name.ts';
import { takeTyped, typeAhead } from './typed-ahead.ts';

test('what is typed while a page goes is for the next one, but for the answer to a question', async () => {
  // Ending the signal takes the listeners off the window, where they would swallow the keys of
  // later tests.
  const end = new AbortController();
  onTestFinished(() => end.abort());
  typeAhead(end.signal);
  // On a busy machine there would be pauses between the presses.
  const pressed = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(0);
  onTestFinished(() => pressed.mockRestore());
  const loader = document.createElement('dialog');
  const question = Object.assign(document.createElement('dialog'), { innerHTML: '<input>' });
  document.body.replaceChildren(loader, question);
  loader.showModal();
  await userEvent.keyboard('Pla');
  question.showModal();
  await userEvent.keyboard('yes');
  question.close();
  expect(question.querySelector('input')?.value).toBe('yes');
  await userEvent.keyboard('n');
  // Words are no answer, though a button has the focus that a space would press.
  question.innerHTML = '<button>Stay</button>';
  const button = question.querySelector('button') as HTMLButtonElement;
  button.onclick = () => question.close();
  question.showModal();
  // The spaces and this Enter continue the words typed before, so they are kept and the button is
  // not pressed. The next Enter is an answer, and is missing from the keys below.
  await userEvent.keyboard(' for Q3{Enter}');
  expect(question.open).toBe(true);
  await userEvent.keyboard('{Enter}');
  expect(question.open).toBe(false);
  await userEvent.keyboard('{Control>}a{/Control}{Delete}');
  // The keys are stored only at this event.
  dispatchEvent(new Event('pagehide'));
  const keys = () => takeTyped().map(keyName);
  // The second call finds nothing, as the first has emptied the store.
  expect([keys(), keys()]).toEqual([[...'Plan for Q3'.toLowerCase(), 'Enter', 'Ctrl+a', 'Delete'], []]);
});
