import { expect, test } from 'vitest';
import { timeWorked } from '#editor/testing/time-worked.ts';
import { mergeWords } from './merge-words.ts';

// A row holds the end of the test's title, then base, mine, theirs and the merged text. Mine and
// theirs can't be swapped: where neither goes on with a word before that place, mine comes first.
// With `a cat sat`, `a dog sat` and `a cow sat`, both replace `cat`, so both new words stay, `dog`
// before `cow`, with a space put between them.
test.each([
  ['at two places', 'one two three', 'one 1 two three', 'one two three 3', 'one 1 two three 3'],
  ['both at the end', 'Plan:', 'Plan: buy milk', 'Plan: sell eggs', 'Plan: buy milk sell eggs'],
  ['both from nothing', '', 'milk', 'eggs', 'milk eggs'],
  ['on in a word behind which the other has written', 'a hel', 'a hello', 'a hel wor', 'a hello wor'],
  ['behind a word that the other goes on with', 'note', 'note done', 'notes', 'notes done'],
  ['on in a word where the other writes too', 'hel', 'hello', 'helwo', 'hello helwo'],
  ['nothing yet behind a word that the other goes on with', 'a hel', 'a hel\uE000\uE001', 'a hello wor', 'a hello\uE000\uE001 wor'],
  ['a row above a word that the other goes on with', 'a hel', 'a new\nhel\uE000\uE001', 'a hello wor', 'a new\nhello\uE000\uE001 wor'],
  ['on in a word before a full stop, around which the other writes', 'a hel.', 'a hello.', 'a new hel now.', 'a new hello now.'],
  ['on in a word whose letters the other has in another one too', 'a he.', 'a hey.', 'a the he now.', 'a the hey now.'],
  ['on in a word in brackets, around which the other writes', 'a (hel)', 'a (hello)', 'a new (hel now)', 'a new (hello now)'],
  ['a space behind a sign that is two letters long', 'a 😀', 'a 😀 b', 'so a 😀', 'so a 😀 b'],
  ['nothing yet behind such a sign', 'a 😀', 'a 😀\uE000\uE001', 'so a 😀', 'so a 😀\uE000\uE001'],
  ['an emoji where the other does, too', 'a ', 'a 👩🏽‍💻', 'a 👨‍👩‍👧❤️', 'a 👩🏽‍💻👨‍👩‍👧❤️'],
  ['on in a row of emoji where the other does, too', 'a 🇩🇪', 'a 🇩🇪👍🏽', 'a 🇩🇪👍🏿👍🏿', 'a 🇩🇪👍🏽👍🏿👍🏿'],
  ['another colour for an emoji behind which the other writes', 'a 👍', 'a 👍🏽', 'a 👍so', 'a 👍🏽so'],
  ['a word with vowel signs where the other does, too', 'Plan ', 'Plan दीला', 'Plan गेमो', 'Plan दीला गेमो'],
  ['on in a word with vowel signs, behind which the other writes', 'שָׁ', 'שָׁלוֹם', 'שָׁ טוֹב', 'שָׁלוֹם טוֹב'],
  ['nothing yet in a word that the other deletes', 'one two three', 'one t\uE000\uE001wo three', 'one three', 'one \uE000\uE001three'],
  ['a sentence that the other has deleted a part of', 'one two three', 'one two three four', 'one three', 'one three four'],
  ['on in a word with a space behind it, where the other writes', 'a hel ', 'a hello wo', 'a hel and', 'a hello wo and'],
  ['no space behind a word, where the other goes on', 'one ', 'one', 'one two', 'one two'],
  ['the same', 'one', 'one two', 'one two', 'one two'],
  ['on in a word that the other has deleted', 'a cat sat', 'a car sat', 'a sat', 'a car sat'],
  ['another word for the same one', 'a cat sat', 'a dog sat', 'a cow sat', 'a dog cow sat'],
  ['another word for one that the other lengthens', 'a plan', 'a goal', 'a planet', 'a goal planet'],
  ['another word before one that the other deletes', 'get 200 150 of it', 'lost 150 of it', 'lose 200 of it', 'lost lose of it'],
  ['words around some that the other deletes', 'a b c d e', 'mine also c too d e', 'theirs b d e', 'mine also theirs too d e'],
  ['another word with the same end, before which the other writes one', 'the plane', 'the Größe', 'the new plane', 'the new Größe'],
  ['another word for one before which the other writes', 'one two four', 'one three four', 'one and two four', 'one and three four'],
  ['words around one that the other deletes', 'two', 'one two three', '', 'one three'],
  ['nothing any more before what the other has added', 'one two', '', 'one two three', 'three'],
  ['nothing any more in a line in which the other writes', 'so\none two', 'so\n', 'so\none two three', 'so\nthree'],
  ['a space at the beginning, and deletes what stands there', 'one two', ' two', 'one two three', ' two three'],
  ['words above and below a line break that the other deletes with all else', 'so\nit is', 'so one\nit two is', '', 'one two '],
  ['on in a word while the other joins two lines into one', 'so hel\n it is', 'so hello\n it is', ' hel it', ' hello it'],
  ['a word in the place of a sentence, where the other writes one that has its letters', 'one two three', 'cat', 'concat', 'cat concat'],
  ['another word while the other writes behind it, too', 'a plan for it', 'a goal\uE000\uE001 for it', 'a new', 'a goal\uE000\uE001 new'],
  ['another beginning of a word, before which the other writes one', 'a port', 'a report', 'a new port', 'a new report'],
  ['a word before another one, where the other does, too', 'a plan', 'a newplan', 'a goodplan', 'a good newplan'],
  ['nothing yet before a word before which the other writes', 'a plan', 'a \uE000\uE001plan', 'a newplan', 'a \uE000\uE001newplan'],
  ['on behind the letter with which the other begins a word, too', 'so n n', 'so now n', 'so next we n', 'so now next we n'],
  ['on in a word that the other replaces with the next one', 'the plan it', 'the planned it', 'the planet', 'the planned planet'],
  ['another ending for a word that the other has ended, too', 'a plan', 'a plane', 'a plant', 'a plane plant'],
  ['other letters into a word than the other', 'to lose it', 'to loose it', 'to lost it', 'to loose lost it'],
  ['a letter into a word to which the other adds an ending', 'a color', 'a colour', 'a colors', 'a colours'],
  ['another number, as the other does', 'Pay 100 now', 'Pay 150 now', 'Pay 200 now', 'Pay 150 200 now'],
  ['another day, as the other does', 'on 12.03.', 'on 15.03.', 'on 12.04.', 'on 15.03 12.04.'],
  ['another letter for one in a row without spaces', '今天天气很好', '今天天候很好', '今天天色很好', '今天天色候很好'],
  [
    'within what the other has made bold',
    '<div>one two</div>',
    '<div>one 1 two</div>',
    '<div><b>one two</b></div>',
    '<div><b>one 1 two</b></div>',
  ],
  ['a new line', 'one\ntwo', 'one\nand\ntwo', 'one\ntwo!', 'one\nand\ntwo!'],
  ['behind two spaces that their browser writes the other way round', 'a&nbsp; b', 'a &nbsp;b c', 'so a&nbsp; b', 'so a&nbsp; b c'],
  ['a space that shows as the last of its line', 'a', 'a&nbsp;', 'so a', 'so a&nbsp;'],
  ['beside words that a fixed space holds together', '9&nbsp;km', '9&nbsp;km far', 'so 9&nbsp;km', 'so 9&nbsp;km far'],
  [
    'a space before a word, to begin another one there,',
    'One a',
    'One \uE000\uE001 ada bob',
    'One grace a',
    'One grace \uE000\uE001 ada bob',
  ],
  ['beside an entity', 'a &amp; b', 'a &amp; b c', 'x &amp; b', 'x &amp; b c'],
])('who writes %s keeps the words of both', (_, base, mine, theirs, merged) => {
  // The comparison is exact, so a doubled space, a shifted caret sign or a plain space in the
  // place of `&nbsp;` fails. `yields` keeps its default of false: mine stays even where the other
  // has written in the place of the same words.
  expect(mergeWords(base, mine, theirs)).toBe(merged);
});

// The rows hold mine, theirs and the result; the base is the same for all three. When one version
// is contained in the other, the longer one wins, and the caret is carried over by counting
// letters. In the second row it stands behind five letters of `receive`, so it goes behind the
// fifth letter of `received`, too.
test.each([
  ['We receive\uE000\uE001 it', 'We receive it', 'We receive\uE000\uE001 it'],
  ['We recei\uE000\uE001ve it', 'We received it', 'We recei\uE000\uE001ved it'],
  ['We received\uE000\uE001 it', 'We receive it', 'We received\uE000\uE001 it'],
])('who corrects a word as another does has it once, and the caret stays where it was (%s, %s)', (mine, theirs, merged) => {
  // Both sides have replaced the same word of this base. Both are brought to the same version
  // before they are joined, and equal words at one place are written once.
  expect(mergeWords('We recieve it', mine, theirs)).toBe(merged);
});

/** What stands there as somebody corrects the word, each time that it is stored. */
const corrections = [
  ['recive', 'recve', 'recive', 'receive'],
  ['receve', 'recve', 'receve', 'receive'],
  ['recve', 'receive'],
  ['reciev', 'reci', 'rec', 'receiv', 'receive'],
  ['r', 'rece', 'receive'],
];

// The user's stored steps are merged one after the other into a text in which the other has
// finished already. Half-typed words such as `recve` must not be left over beside the finished
// one.
test('a word that two correct apart stands there once, in whatever way each of them has typed it', () => {
  // Lists are paired with themselves as well, which makes 25 runs.
  for (const own of corrections)
    for (const other of corrections) {
      // With the misspelt word in front, `steps[index]` is what stood there before `own[index]`.
      // For `recve`, `receive` the merges go from `recieve` to `recve`, then from `recve` to
      // `receive`.
      const steps = ['recieve', ...own];
      // The result of one merge is theirs in the next. In the first step from `recieve` to
      // `recve`, theirs is `receive`: the first three and the last two letters of `recve` are
      // found in it, so it counts as on its way there and `receive` stays. In the next step mine
      // equals theirs and is returned as it is.
      const merged = own.reduce((text, word, index) => mergeWords(`We ${steps[index]} it`, `We ${word} it`, text), `We ${other.at(-1)} it`);
      expect(merged).toBe('We receive it');
    }
});

test('whole pages are merged at once', async () => {
  // Only 3000 different words, so each comes back six or seven times, and a word alone does not
  // tell which place it belongs to.
  const text = Array.from({ length: 20_000 }, (_, index) => `word${index % 3000}`).join(' ');
  const time = await timeWorked(() => {
    // The cheap case: one addition at either end, with everything between them unchanged.
    expect(mergeWords(text, `${text} mine`, `theirs ${text}`)).toBe(`theirs ${text} mine`);
    // Here mine replaces each word, while the other only adds one in front.
    expect(mergeWords(text, text.toUpperCase(), `theirs ${text}`)).toContain('WORD7');
    // The worst case: both replace each word. `WORD7` and `Word7` share only the first letter and
    // the digit, so neither counts as a part of the other and both stay, mine first.
    expect(mergeWords(text, text.toUpperCase(), text.replaceAll('word', 'Word'))).toContain('WORD7 Word7');
  });
  // The limit holds for the three merges together, not for one of them.
  expect(time).toBeLessThan(5);
});
