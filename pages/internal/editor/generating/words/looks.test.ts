/*
 * Checks both directions of the marks against a table of texts. In each case the rich text is told
 * with marks, the same telling is given back and must change nothing, and then an edited answer is
 * turned into markup again. Results are compared as exact strings, so element order and the
 * spelling of styles count too.
 */
import { expect, test } from 'vitest';
import { reword, tellLooks } from './looks.ts';

/**
 * Spelled just as `reword` writes a bold span of its own: in the translation case the source has a
 * `<b>`, yet "heute" is expected in this span.
 */
const bold = (text: string) => `<span style="font-weight: bold;">${text}</span>`;
const red = (text: string) => `<span style="color: rgb(255, 0, 0);">${text}</span>`;

/**
 * `told` is both what `tellLooks` must give and what `reword` gets back.
 */
const cases: [what: string, rich: string, told: string, answer: string, becomes: string][] = [
  [
    'another word leaves the looks of the rest',
    `We bake ${bold('today')}, and ${red('sell')} on Friday`,
    'We bake **today**, and ==sell== on Friday',
    'We bake **today**, and ==sell== on Monday',
    `We bake ${bold('today')}, and ${red('sell')} on Monday`,
  ],
  [
    'a word has the look of the one that it replaces',
    `We bake ${bold('today')}`,
    'We bake **today**',
    'We bake **tomorrow**',
    `We bake ${bold('tomorrow')}`,
  ],
  [
    'words that change places leave no look between them',
    `We bake ${bold('today')}, and sell on Friday`,
    'We bake **today**, and sell on Friday',
    'We bake on Friday, and sell **today**',
    `We bake on Friday, and sell ${bold('today')}`,
  ],
  [
    'a translation has the looks that its marks say',
    `<b>Today</b> we <a href="https://example.com">bake</a>`,
    '**Today** we ==bake==',
    '==Backen== wir **heute**',
    `<a href="https://example.com">Backen</a> wir ${bold('heute')}`,
  ],
  [
    'a look is given and taken',
    `One ${bold('two')} three`,
    'One **two** three',
    '*One* two **three**',
    `<span style="font-style: italic;">One</span> two ${bold('three')}`,
  ],
  ['what is bold as a whole stays so, untold', bold('Plan'), 'Plan', 'New plan', bold('New plan')],
  [
    'lines keep their blocks, and a new one in a list is a point',
    `<div>Buy:</div><ul><li>${bold('Tea')} 2</li><li>Milk</li></ul>`,
    'Buy:\n**Tea** 2\nMilk',
    'Buy:\n**Tea** 3\nBread\nMilk',
    `<div>Buy:</div><ul><li>${bold('Tea')} 3</li><li>Bread</li><li>Milk</li></ul>`,
  ],
  ['empty lines stay', 'One<br><br>Two', 'One\n\nTwo', 'One\n\nThree\nFour', 'One<br><br>Three<br>Four'],
  [
    'signs that stand there by themselves stay',
    '2 * 3 = 6, *so* a &lt; b',
    '2 \\* 3 \\= 6, \\*so\\* a < b',
    '2 \\* 3 \\= 7, \\*so\\* a < b',
    '2 * 3 = 7, *so* a &lt; b',
  ],
];

test.each(cases)('%s', (_what, rich, told, answer, becomes) => {
  expect(tellLooks(rich)).toBe(told);
  // Each letter keeps its sign and its very array of elements, so `reword` returns `rich` itself
  // and builds no markup.
  expect(reword(rich, told)).toBe(rich);
  expect(reword(rich, answer)).toBe(becomes);
});

// Without `false`, bold would count as a look that the answer takes away, and "today" would lose
// it.
test('a model that reads no marks takes none away', () => {
  expect(reword(`We bake ${bold('today')}`, 'We sell today', false)).toBe(`We sell ${bold('today')}`);
});
