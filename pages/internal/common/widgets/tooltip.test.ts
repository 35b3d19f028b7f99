/*
 * Runs the tooltips in a browser with simulated pointer and keys, on a small page that is built
 * anew before each test. Each test starts them with its own lifetime and aborts it, so that no
 * listeners stay for the next one.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startTooltips } from './tooltip.ts';

const shown = () => document.querySelector('.qz-tooltip')?.textContent;
const element = (selector: string) => document.querySelector(selector) as HTMLElement;

beforeEach(() => {
  document.body.innerHTML = `
    <button class="qz-tool" aria-label="Draw">✎</button>
    <p title="Edited today"><b>Cart</b></p>
    <i>Away</i>`;
});

test('titles and icon buttons show one after the other, and the titles stay whole', async () => {
  const lifetime = new AbortController();
  startTooltips(lifetime.signal);
  await userEvent.hover(element('button'));
  await expect.poll(shown).toBe('Draw');
  element('button').ariaLabel = 'Stop';
  await expect.poll(shown).toBe('Stop');
  element('button').ariaLabel = 'Draw';
  await userEvent.hover(element('b'));
  await expect.poll(shown).toBe('Edited today');
  // While its tooltip shows, the paragraph has an empty `title`, which keeps the browser from
  // showing a second one.
  expect({ title: element('p').title, description: element('p').getAttribute('aria-describedby') }).toEqual({
    title: '',
    description: 'qz-tooltip',
  });
  await userEvent.hover(element('i'));
  // Hiding happens within the pointer event itself, so nothing is polled here.
  expect([shown(), element('p').title, element('p').getAttribute('aria-describedby')]).toEqual([undefined, 'Edited today', null]);

  await userEvent.tab();
  await expect.poll(shown).toBe('Draw');
  await userEvent.keyboard('{Escape}');
  expect(shown()).toBe(undefined);
  lifetime.abort();
  // A listener still at work would empty the title at once, before any delay.
  await userEvent.hover(element('p'));
  expect(element('p').title).toBe('Edited today');
});

test('while somebody writes in it, nothing says what can be done with it', async () => {
  const lifetime = new AbortController();
  startTooltips(lifetime.signal);
  element('b').contentEditable = 'true';
  await userEvent.dblClick(element('b'));
  await userEvent.hover(element('button'));
  await expect.poll(shown).toBe('Draw');
  await userEvent.hover(element('b'));
  // An absence cannot be polled for, so this waits longer than the delay of 500 ms.
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect(shown()).toBe(undefined);
  lifetime.abort();
});
