/*
 * Runs the list and the toggle in a real browser and records in one log, shared by the tests, both
 * what the controls write and which keys get as far as the body. An entry such as "key r" thus
 * means that a control let the key through.
 */
import { render } from 'lit';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { dropDown, toggleButton } from './choices.ts';
import '#styles/index.css';

const types = { solid: 'Solid', linear: 'Linear', radial: 'Radial' };
let log: string[] = [];

beforeEach(() => {
  log = [];
  document.body.innerHTML = '<div id="panel"></div><textarea id="qzclipboard"></textarea>';
  // Assigned as a property, it replaces the listener of the test before, as the body itself stays.
  document.body.onkeydown = ({ key }) => log.push(`key ${key}`);
  render(dropDown('Type', { value: 'solid', write: (type) => log.push(type) }, types), document.getElementById('panel') as HTMLElement);
});

test('the letters that find an option do nothing on the canvas, which has the keys again after the choice', async () => {
  await userEvent.click(page.getByLabelText('Type'));
  await userEvent.keyboard('r{Enter}');
  // The exact list also proves that neither "key r" nor "key Enter" came through.
  await expect.poll(() => log).toEqual(['radial']);
});

test('commands of the window work from a list', async () => {
  page.getByLabelText('Type').element().focus();
  await userEvent.keyboard('{Control>}s{/Control}');
  expect(log).toContain('key s');
});

test('Escape closes an open list, and goes on from a closed one', async () => {
  await userEvent.click(page.getByLabelText('Type'));
  await userEvent.keyboard('{Escape}');
  expect(log).toEqual([]);
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => log).toEqual(['key Escape']);
});

test('a toggle that is pressed again before it shows the first press turns back', async () => {
  render(toggleButton('Bold', { value: false, write: (isOn) => log.push(String(isOn)) }, 'bold'), document.body);
  const button = page.getByRole('button', { name: 'Bold' }).element() as HTMLElement;
  // Both clicks come before the next frame and without a new drawing, so the second has to build
  // on the first: false, true, false.
  for (const _ of [1, 2]) button.click();
  expect(log).toEqual(['true', 'false']);
});
