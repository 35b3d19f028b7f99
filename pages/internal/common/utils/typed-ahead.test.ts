import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { takeTyped, typeAhead } from './typed-ahead.ts';

test('what is typed while a page goes is for the next one, but for the answer to a question', async () => {
  const end = new AbortController();
  onTestFinished(() => end.abort());
  typeAhead(end.signal);
  const loader = document.createElement('dialog');
  const question = Object.assign(document.createElement('dialog'), { innerHTML: '<input>' });
  document.body.replaceChildren(loader, question);
  loader.showModal();
  await userEvent.keyboard('Pla');
  question.showModal();
  await userEvent.keyboard('yes');
  question.close();
  await userEvent.keyboard('n');
  dispatchEvent(new Event('pagehide'));
  expect(question.querySelector('input')?.value).toBe('yes');
  const keys = () => takeTyped().before.map(({ key }) => key);
  expect([keys(), keys()]).toEqual([['P', 'l', 'a', 'n'], []]);
});
