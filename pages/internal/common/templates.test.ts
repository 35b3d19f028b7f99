/*
 * Draws a list twice with the records swapped, to check that titles are escaped, notes sanitised
 * and row elements kept.
 */
import { html, render } from 'lit';
import { expect, test } from 'vitest';
import { markup, rows } from './templates.ts';

test('markup is made harmless, the texts of records stay texts', () => {
  const list = document.createElement('ul');
  const draw = (records: { id: string; title: string; note: string }[]) =>
    render(
      rows(records, ({ title, note }) => html`<li title=${title}>${title}: ${markup(note)}</li>`),
      list,
    );
  // The quote in the title would end the attribute if it were not escaped.
  const [first, second] = [
    { id: '1', title: '<b>"One"', note: '<b onclick="run()">a</b>' },
    { id: '2', title: 'Two', note: '<script>run()</script>b' },
  ] as const;

  draw([first, second]);
  const [one, two] = list.children;
  expect([one?.textContent, one?.getAttribute('title'), two?.textContent]).toEqual(['<b>"One": a', '<b>"One"', 'Two: b']);
  expect(one?.querySelector('b')?.getAttributeNames()).toEqual([]);

  draw([second, first]);
  expect([...list.children]).toEqual([two, one]);
  // `toEqual` compares what nodes look like; `toBe` proves that the element itself has moved.
  expect(list.children[0]).toBe(two);
});
