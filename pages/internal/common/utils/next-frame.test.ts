import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { inNextFrame, startKeys } from './next-frame.ts';

startKeys(new AbortController().signal);

const heard: string[] = [];

beforeEach(() => {
  heard.length = 0;
  document.body.innerHTML = '<button id="opener">Open</button><div id="place"></div>';
});

/** What a click opens is drawn with the next frame, and that does not come while the machine is busy. */
function openWith(content: string): HTMLButtonElement {
  const opener = document.querySelector('#opener') as HTMLButtonElement;
  opener.addEventListener('keydown', ({ key }) => heard.push(key));
  opener.addEventListener('click', () => {
    inNextFrame(() => {
      const place = document.querySelector('#place') as HTMLElement;
      place.innerHTML = content;
      queueMicrotask(() => place.querySelector<HTMLElement>('input, button')?.focus());
    });
  });
  opener.focus();
  return opener;
}

/** Holds back the frames until the keys have been pressed. */
async function withoutFrames(keys: string): Promise<void> {
  const { requestAnimationFrame: request } = window;
  const held: FrameRequestCallback[] = [];
  window.requestAnimationFrame = (callback) => held.push(callback);
  document.querySelector<HTMLElement>('#opener')?.click();
  await userEvent.keyboard(keys);
  window.requestAnimationFrame = request;
  for (const callback of held) callback(0);
}

test('the first letter after a click goes into the field that the click opens', async () => {
  openWith('<input>');
  await withoutFrames('Hello');
  expect([document.querySelector('input')?.value, heard]).toEqual(['Hello', []]);
});

test('Enter presses the button that a click brings, and its menu hears the arrows', async () => {
  openWith('<button id="next">Next</button>');
  const place = document.querySelector('#place') as HTMLElement;
  place.addEventListener('click', () => heard.push('pressed'));
  place.addEventListener('keydown', ({ key }) => heard.push(key));
  await withoutFrames('{ArrowDown}{Enter}');
  expect(heard).toEqual(['ArrowDown', 'Enter', 'pressed']);
});

test('what fails in a frame leaves the rest to be done, and the same is done once', async () => {
  const count = () => heard.push('done');
  const errors: unknown[] = [];
  const note = (event: ErrorEvent) => {
    event.preventDefault();
    errors.push(event.error);
  };
  window.addEventListener('error', note, { once: true });
  inNextFrame(() => {
    throw new Error('broken');
  });
  inNextFrame(count);
  inNextFrame(count);
  await expect.poll(() => heard).toEqual(['done']);
  expect(errors).toEqual([expect.objectContaining({ message: 'broken' })]);
});
