/*
 * Each row plays one meeting of two people at the same caret: a text, what it is once another has
 * written, what the user types then, and what must stand there in the end. A fresh `WordGap`
 * follows the merged text and then parts the typed one.
 */
import { expect, test } from 'vitest';
import { WordGap } from './WordGap.ts';
import { caretSigns } from './word-hunks.ts';

// The caret is a bar here.
test.each([
  ['begins a word before one that another has just begun there', 'Plan |', 'Plan |for', 'Plan b|for', 'Plan b| for'],
  [
    'begins a word there while others write further on, too',
    'Plan |\nRow',
    'Plan |for\nRow one',
    'Plan b|for\nRow one',
    'Plan b| for\nRow one',
  ],
  ['begins a word before one that another has put before others', 'a |row', 'a |long row', 'a b|long row', 'a b| long row'],
  ['takes their word back with all spaces around it', 'Plan by|', 'Plan by|  for', 'Plan |for', 'Plan |for'],
  ['begins a line before one that another sets in', '|', '|  for', '\n|  for', '\n|  for'],
  ['puts a space there, too', 'Plan by|', 'Plan by| for', 'Plan by | for', 'Plan by |for'],
  ['begins a line there', 'Plan by|', 'Plan by| for', 'Plan by\n| for', 'Plan by\n|for'],
  ['takes their own space back', 'Plan |', 'Plan |for', 'Plan|for', 'Plan| for'],
  ['goes on where a word has gone with the space before it', 'Plan |', 'Plan|', 'Plann|', 'Plan n|'],
  ['joins the two words with Delete', 'Plan by|', 'Plan by| for', 'Plan by|for', 'Plan by|for'],
  ['writes in a word that another corrects', 'to rec|ieve', 'to rec|eive', 'to recx|eive', 'to recx|eive'],
  ['writes in a word to which another adds letters', 'to rec|ive', 'to rec|eive', 'to recx|eive', 'to recx|eive'],
  ['writes before a word that another corrects', 'key |bord is', 'key |board is', 'key x|board is', 'key x|board is'],
  ['puts a space before a word that another corrects', 'a| bord is', 'a| board is', 'a | board is', 'a | board is'],
  ['writes elsewhere than another', 'on|e two', 'on|e two three', 'onx|e two three', 'onx|e two three'],
])('whoever %s gets what they expect', (_, written, merged, typed, parted) => {
  // The bar becomes the signs at which `WordGap` cuts a text in two; without them `part` would
  // change nothing.
  const [first, second, third] = [written, merged, typed].map((text) => text.replace('|', caretSigns)) as [string, string, string];
  const gap = new WordGap();
  // This has to come before `part`: it notes that "for" now begins behind "Plan |", so that "Plan
  // b|for" becomes "Plan b| for".
  gap.follow(first, second);
  // `part` answers undefined where the text may stay as typed, as with "onx|e two three".
  expect((gap.part(third) ?? third).replace(caretSigns, '|')).toBe(parted);
});
