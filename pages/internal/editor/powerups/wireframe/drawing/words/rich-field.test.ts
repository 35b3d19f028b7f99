/*
 * Checks the styled field in a live document: markup becomes elements and comes back the same,
 * other HTML is read as marks, and the selection decides what a style query or a toggle acts on.
 * The tests share one field, put into the page anew before each, and place the selection by
 * character offsets in its text nodes.
 */
import { beforeEach, expect, test } from 'vitest';
import { richFill, richHas, richRead, richToggle } from './rich-field.ts';

let field: HTMLElement;
beforeEach(() => {
  field = Object.assign(document.createElement('div'), { contentEditable: 'true' });
  document.body.replaceChildren(field);
  field.focus();
});

test('words come back from the field as they went in', () => {
  const markup = 'one **two *three* __four__** \\*five\nsix';
  richFill(field, markup);
  expect(field.innerHTML).toBe('one <b>two </b><b><i>three</i></b><b> </b><b><u>four</u></b> *five\nsix');
  expect(richRead(field)).toBe(markup);
});

// An inline style outweighs the tag and the look around it: weight 400 ends bold inside `<b>`, and
// `font-style: normal` keeps `<i>` from counting as italic.
test.each([
  ['<div>one</div><div>two</div>', 'one\ntwo'],
  ['<div>one</div><div><br></div><div>two</div>', 'one\n\ntwo'],
  ['one<br>two', 'one\ntwo'],
  ['a&nbsp;<strong>b<em>c</em></strong>', 'a **b*c***'],
  ['<b>a<span style="font-weight: 400">b</span></b>', '**a**b'],
  ['<span style="font-weight: 600; text-decoration: underline">a<i style="font-style: normal">b</i></span>', '**__ab__**'],
])('reads %s', (html, markup) => {
  field.innerHTML = html;
  expect(richRead(field)).toBe(markup);
});

/**
 * Looks one element deep, so the words it seeks may have one style at most.
 */
const textOf = (words: string) =>
  [...field.childNodes].map((node) => node.firstChild ?? node).find((node) => node.textContent === words) as Text;

function select(start: Node, from: number, end: Node, to: number): void {
  document.getSelection()?.setBaseAndExtent(start, from, end, to);
}

test('a selection has a style when some of its words do', () => {
  richFill(field, 'one **two** __three__');
  const [one, two, three] = ['one ', 'two', 'three'].map((words) => textOf(words)) as [Text, Text, Text];
  select(one, 0, two, 1);
  expect([richHas(field, 'bold'), richHas(field, 'italic')]).toEqual([true, false]);
  // The selection only touches the bold word.
  select(one, 0, two, 0);
  expect(richHas(field, 'bold')).toBe(false);
  select(three, 0, three, 2);
  expect(richHas(field, 'underline')).toBe(true);
  richToggle(field, 'italic');
  // Marks may overlap: the italic one opens before the underline and closes within it, after "th".
  expect(richRead(field)).toBe('one **two** *__th*ree__');
  select(document.body, 0, document.body, 0);
  expect(richHas(field, 'bold')).toBe(false);
});
