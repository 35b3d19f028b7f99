/*
 * Checks how words are measured, cut and wrapped, and that their marks survive being written and
 * read. Some expectations are widths worked out from the estimates, others are the lines that the
 * browser itself sets. Widths are estimated until a family stands in `METRICS`, a map that the
 * tests share and that is emptied after each one.
 */
import lateFont from '@fontsource/pacifico/files/pacifico-latin-400-normal.woff2?url';
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { loadFont } from './fonts.ts';
import { fitText, lineH, METRICS, onMetrics, setMetrics, textWidth } from './measure.ts';
import { richMarkup, richRuns, type StyledRun } from './rich-text.ts';
import { richWrap, wrapText } from './wrapping.ts';

// A family left here would make `loadFont` and `measureFont` return at once in a later test, with
// no announcement to its listeners.
afterEach(() => METRICS.clear());

/** Each letter with its style; that of a blank does not show. */
const lettersOf = (runs: readonly StyledRun[]) =>
  runs.flatMap(({ t, b = false, i = false, u = false }) => [...t].map((letter) => (letter.trim() ? [letter, b, i, u] : letter)));

test('styled words are read back with the style of every letter', () => {
  const style = fc.record({ b: fc.boolean(), i: fc.boolean(), u: fc.boolean() });
  // These units provoke the hard cases: signs that look like marks, the escape itself, line
  // breaks, blanks at the edge of a run, and an emoji of two code units.
  const words = fc.string({ unit: fc.constantFrom('a', 'é', ' ', '*', '_', '\\', '\n', '🙂'), minLength: 1, maxLength: 6 });
  const runs = fc.array(fc.tuple(words, style), { maxLength: 6 }).map((list) => list.map(([t, look]): StyledRun => ({ t, ...look })));
  const check = fc.property(runs, (runs) => {
    expect(lettersOf(richRuns(richMarkup(runs)))).toEqual(lettersOf(runs));
  });
  fc.assert(check, { numRuns: 5000 });
});

// The gap is a run of its own without the underline, so the closing mark must come before the
// blank. In the second case bold stays open across that gap.
test.each(['__one__ __two__', '**__one__ __two__**', '__one two__ three'])(
  'a gap between underlined words has a line below it only where it had one: %s',
  (markup) => {
    expect(richMarkup(richRuns(markup))).toBe(markup);
  },
);

// A mark opens only against a word, so the stars in "2 * 3 * 4" stay signs. "**open" does open
// bold, but nothing closes it; a second parse then takes position 0 as literal.
test.each([
  ['**one** two *three*', [['one', 'b'], [' two '], ['three', 'i']]],
  ['2 * 3 * 4', [['2 * 3 * 4']]],
  ['**open', [['**open']]],
  ['\\*star', [['*star']]],
  ['***__all__***', [['all', 'b', 'i', 'u']]],
])('%s', (markup, expected) => {
  const runs = richRuns(markup).map(({ t, b, i, u }) => [t, ...[b && 'b', i && 'i', u && 'u'].filter(Boolean)]);
  expect(runs).toEqual(expected);
});

// With no metrics, H counts 0.64 em and i 0.3, so "Hi" at size 10 is 9.4 wide. "ok" is measured as
// "OK": 2 × 0.64 × 12 + 2 × 0.6 of spacing = 16.56. At 14 the spacing falls away, which leaves
// 17.92.
test.each([
  ['an estimate until the font is measured', textWidth('Hi', 10), 9.4],
  ['small capitals have room between them', textWidth('ok', 12, { upper: true }, true), 16.56],
  ['larger ones have none', textWidth('ok', 14, { upper: true }, true), 17.92],
  ['a Chinese letter is as wide as it is high', textWidth('日本語', 10), 30],
  ['an emoji of several parts is one letter', textWidth('👩‍👩‍👧', 10), 10],
])('%s', (_, width, expected) => expect(width).toBeCloseTo(expected));

test('a cut leaves whole letters and ends in an ellipsis', () => {
  expect(fitText('   ', 10, 1)).toBe('   ');
  expect(fitText('word', 10, textWidth('word', 10))).toBe('word');
  // The ellipsis takes 5, so 26 leaves room for 21 and the emoji, which ends at 20, stays. With 24
  // the room is 19 and the emoji goes as a whole.
  expect(fitText('ab👩‍👩‍👧cd', 10, 26)).toBe('ab👩‍👩‍👧…');
  expect(fitText('ab👩‍👩‍👧cd', 10, 24)).toBe('ab…');
  // Nothing fits here, yet the first letter is kept so that something of the word shows.
  expect(fitText('m', 10, 1)).toBe('m…');
});

// An empty line in the middle is kept, but one at the very start is dropped. A word wider than the
// room gets a line to itself and is not cut.
test.each([
  ['  two  spaces', 999, ['  two  spaces']],
  ['a\n\nb', 99, ['a', '', 'b']],
  ['\na', 99, ['a']],
  ['', 99, []],
  ['one two', 20, ['one', 'two']],
  ['a verylongword b', 20, ['a', 'verylongword', 'b']],
])('wraps %j', (words, width, lines) => expect(wrapText(words, 10, width)).toEqual(lines));

// The first line takes 15 + 2.7 + 17.17 = 34.87 with "two" in bold; a bold " three" would bring it
// to about 60, beyond 46. The bold run is therefore cut in two, and both pieces keep their style.
test('styled words wrap like plain ones', () => {
  const lines = richWrap('one **two three** four', 10, 46).map((line) => line.map(({ t, b }) => `${t}${b ? '!' : ''}`));
  expect(lines).toEqual([
    ['one ', 'two!'],
    ['three!', ' four'],
  ]);
});

/** The lines in which Chromium sets the words. */
function linesInPage(words: string, size: number, width: number, family: string): string[] {
  const box = document.createElement('div');
  Object.assign(box.style, { font: `${size}px "${family}"`, width: `${width}px`, whiteSpace: 'pre-wrap', fontOpticalSizing: 'none' });
  box.textContent = words;
  document.body.append(box);
  const range = document.createRange();
  const lines: string[] = [];
  // No comparison with NaN holds, so the first letter begins a line.
  let last = Number.NaN;
  // The index counts code points while a range counts UTF-16 units; they agree as long as the
  // words have no letter of two units.
  for (const [index, letter] of [...words].entries()) {
    range.setStart(box.firstChild as Text, index);
    range.setEnd(box.firstChild as Text, index + 1);
    const { bottom } = range.getBoundingClientRect();
    // Bottoms that differ by less than half the size count as one line, which allows for small
    // differences between letters.
    if (Math.abs(bottom - last) < size / 2) lines[lines.length - 1] += letter;
    else lines.push(letter);
    last = bottom;
  }
  box.remove();
  // `wrapText` leaves the blanks at a wrap out of both lines, so they must go here too.
  return lines.map((line) => line.trimEnd());
}

test.each([
  'All that is gold does not glitter, not all those who wander are lost; the old that is strong does not wither.',
  '春はあけぼの。やうやう白くなりゆく山ぎは、少し明かりて、紫だちたる雲の細くたなびきたる。',
  '他说：“你好，世界”。然后他打开了 https://example.com/page 这个网页（第一次）。',
  'ภาษาไทยเป็นภาษาที่มีระดับเสียงของคำแน่นอนหรือวรรณยุกต์ เช่นเดียวกับภาษาจีน เก้าอี้ตัวนี้ราคา 250 บาท',
  'ພາສາລາວສືບທອດມາຈາກພາສາຕະກຸນໄຕ ເປັນພາສາຂອງຄົນລາວ',
  'Größe und Maß: für übermüdete Bäcker gäbe es süße Brötchen, früh um fünf.',
])('words break where Chromium breaks them: %s', async (words) => {
  await loadFont('Open Sans');
  const lines = (width: number) => wrapText(words, 14, width, { metricFont: 'Open Sans' });
  for (const width of [120, 180, 240]) expect(lines(width)).toEqual(linesInPage(words, 14, width, 'Open Sans'));
});

test('a font that arrives late is measured then, and announced', async () => {
  await loadFont('Late Sans');
  // No face has this name yet, so the two fallback fonts give different widths and nothing is
  // stored.
  expect(METRICS.has('Late Sans')).toBe(false);
  const heard: string[] = [];
  onMetrics((family) => heard.push(family));
  document.fonts.add(new FontFace('Late Sans', `url(${lateFont})`));
  // The browser fetches a font when words are drawn in it.
  const words = Object.assign(document.createElement('p'), { textContent: 'Late', style: 'font-family: "Late Sans"' });
  document.body.append(words);
  // The measuring starts from the `loadingdone` event and is asynchronous, so the test has to wait
  // for the listener.
  await expect.poll(() => heard).toEqual(['Late Sans']);
  expect(textWidth('Late', 14, { metricFont: 'Late Sans' })).not.toBeCloseTo(textWidth('Late', 14));
});

test('measured letters count instead of estimated ones', () => {
  // Only "a" has a width, so "b" takes the average of the small letters, also 0.6: together 12 at
  // size 10. `charW` widens estimates alone and changes nothing here; without metrics both letters
  // count 0.5.
  setMetrics('Mono', { 97: 0.6 });
  expect(textWidth('ab', 10, { metricFont: 'Mono', charW: 2 })).toBeCloseTo(12);
  expect(textWidth('ab', 10, { metricFont: 'Mono', noMetrics: true })).toBeCloseTo(10);
  expect(lineH(13)).toBe(19);
});
