/*
 * Draws the clickable forms of an answer in a browser and checks which words come back when they
 * are pressed or typed into. The helper builds a form from an answer, draws it into a fresh root
 * and presses buttons by their label. The array it returns goes on filling, so the tests of
 * amounts draw first with no labels, then type and read later sends from that same array.
 */
import { render } from 'lit';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PersonaAnswer } from '#contract/rooms/personas.ts';
import { AnswersToClick, interactionOf } from './AnswersToClick.ts';

/** Presses what has these labels, in this order. Answers what was sent. */
async function press(answer: Pick<PersonaAnswer, 'interaction' | 'suggestions'>, labels: readonly string[], isOpen = true) {
  const sent: string[] = [];
  const root = document.createElement('div');
  document.body.replaceChildren(root);
  const interaction = interactionOf(answer);
  if (!interaction) return sent;
  // Names `answers` before its declaration, which holds only because the first call comes after
  // the assignment.
  const draw = (): unknown => render(answers.draw(isOpen), root);
  const answers: AnswersToClick = new AnswersToClick(interaction, { send: (words) => sent.push(words), changed: draw });
  draw();
  for (const label of labels) {
    const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === label);
    // A label that is missing or disabled is passed over, so a row that expects nothing sent need
    // not have a button to press.
    if (button && !button.disabled) await userEvent.click(button);
  }
  return sent;
}

/**
 * The blank and the trailing space are deliberate input: the row for one option expects 'Blog'
 * without its space.
 */
const options = ['Shop', ' ', 'Blog ', 'Map'];

test.each([
  ['one of several', { interaction: { type: 'single', options } }, ['Blog'], ['Blog']],
  ['several in the order in which they stand', { interaction: { type: 'multi', options } }, ['Map', 'Shop', 'Submit'], ['Shop, Map']],
  ['none of several', { interaction: { type: 'multi', options } }, ['Submit'], []],
  ['a yes in other words', { interaction: { type: 'confirm', yesLabel: ' Go ' } }, ['Go'], ['Go']],
  ['a no', { interaction: { type: 'confirm' } }, ['No'], ['No']],
  ['a number', { interaction: { type: 'number', min: 2, unit: 'screens' } }, ['Send'], ['2 screens']],
  ['a number without a beginning', { interaction: { type: 'number', min: '2' as never } }, ['Send'], []],
  ['a suggestion of an older service', { suggestions: ['Why?'] }, ['Why?'], ['Why?']],
  ['another form', { interaction: { type: 'stars' } as never }, ['Send'], []],
] as const)('%s is sent as its words', async (_, answer, labels, sent) => {
  expect(await press(answer, labels)).toEqual(sent);
});

// With a maximum of 1000, '4000/2' less two characters is 4000 and still unsent, while '300/2'
// becomes 300 and goes.
test.each([
  { typed: '300', sent: ['300 screens'] },
  { typed: '300/2', sent: [] },
  { typed: '300/2{Backspace}{Backspace}', sent: ['300 screens'] },
  { typed: '2,5', sent: ['2.5 screens'] },
  { typed: '40 screens', sent: ['40 screens'] },
  { typed: '4000 screens', sent: [] },
  { typed: '4000/2{Backspace}{Backspace}', sent: [] },
])('an amount typed as $typed is sent as $sent, or stays to be mended', async ({ typed, sent }) => {
  const interaction = { type: 'number', min: 0, max: 1000, step: 0.5, unit: 'screens' } as const;
  for (const end of ['{Enter}', 'Send']) {
    const answers = await press({ interaction }, []);
    const field = document.querySelector('input') as HTMLInputElement;
    await userEvent.click(field);
    await userEvent.keyboard(typed);
    if (end === 'Send') await userEvent.click(document.querySelector('button') as HTMLElement);
    else await userEvent.keyboard(end);
    expect(answers).toEqual(sent);
    // An amount that was refused must leave the field usable: 7 typed over it is sent.
    if (sent.length > 0) continue;
    await userEvent.fill(field, '7');
    await userEvent.keyboard('{Enter}');
    expect(answers).toEqual(['7 screens']);
  }
});

test('once the conversation has moved on, nothing answers any more', async () => {
  expect(await press({ interaction: { type: 'confirm' } }, ['Yes'], false)).toEqual([]);
});
