/*
 * Checks where text may be parted, in scripts with blanks between their words and in those
 * without.
 */
import { expect, test } from 'vitest';
import { breakableLetters, wordsIn } from './line-ends.ts';

test.each([
  ['Thai', 'ราคา 250 บาทต่างๆ', ['ราคา', '250', 'บาท', 'ต่างๆ']],
  ['Lao', 'ພາສາລາວ', ['ພາສາ', 'ລາວ']],
  ['Khmer', 'កំណើតរបស់ជនជាតិខ្មែរ។', ['កំណើត', 'របស់', 'ជនជាតិ', 'ខ្មែរ។']],
  ['Burmese', 'မြန်မာနိုင်ငံ၏စကားဖြစ်သည်။', ['မြန်မာနိုင်ငံ', '၏', 'စကား', 'ဖြစ်သည်။']],
  ['Japanese', '「春」は、 web-site', ['「春」', 'は、', 'web-site']],
])('the words of %s stay whole', (_script, text, words) => {
  // The places are offsets into the whole text; blanks between words lie in none of them, so the
  // slices leave them out.
  expect(wordsIn(text).map(([start, end]) => text.slice(start, end))).toEqual(words);
});

test.each([
  ['เก้าอี้', ['เก้า', 'อี้']],
  ['ខ្មែរ', ['ខ្មែ', 'រ']],
  ['မြန်မာ', ['မြန်', 'မာ']],
  ['word', ['w', 'o', 'r', 'd']],
])('%s is broken only between syllables or letters', (word, letters) => expect(breakableLetters(word)).toEqual(letters));
