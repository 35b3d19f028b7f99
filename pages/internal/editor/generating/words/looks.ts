import { markupOf } from '#contract/markup.ts';
import { plainText, runsOf, type TextRun } from '#contract/powerups/design/marks.ts';
import { inPlaceOf } from './in-place-of.ts';
import { isBlock, type Letter, lettersOf, markupOfLetters } from './letters.ts';

// A model reads and writes how single words look: "**bold**", "*italic*", and "==what looks otherwise==", as by a colour, a line or a link.

type Look = 'b' | 'i' | 'a';
type Around = Letter['around'];

const marks: readonly (readonly [Look, string])[] = [
  ['b', '**'],
  ['i', '*'],
  ['a', '=='],
];

const styleOf = (element: Element) => (element as HTMLElement).style;
const weightOf = (element: Element) => styleOf(element).fontWeight || (element.matches('b, strong') ? 'bold' : '');
const slantOf = (element: Element) => styleOf(element).fontStyle || (element.matches('i, em') ? 'italic' : '');
const isOther = (element: Element) =>
  !isBlock(element) &&
  (!element.matches('b, strong, i, em, span, font') || [...styleOf(element)].some((name) => !/^font-(?:weight|style)$/.test(name)));

const has: Readonly<Record<Look, (around: Around) => boolean>> = {
  b: (around) => /bold|[6-9]00/.test(around.map(weightOf).findLast(Boolean) ?? ''),
  i: (around) => around.map(slantOf).findLast(Boolean) === 'italic',
  a: (around) => around.some(isOther),
};

/** The looks that only some of the letters have. */
function mixedIn(letters: readonly Letter[]): readonly Look[] {
  const shown = letters.filter(({ sign }) => sign.trim());
  return marks.flatMap(([look]) => (new Set(shown.map(({ around }) => has[look](around))).size > 1 ? look : []));
}

/** What a rich text says, with marks where some of its words look otherwise than the rest. */
export function tellLooks(rich: string): string {
  const letters = lettersOf(rich);
  const words = letters.map(({ sign }) => sign).join('');
  const mixed = mixedIn(letters);
  if (mixed.length === 0 && plainText(words) === words) return words;
  const looksAt = (index: number): readonly Look[] => {
    const { sign = '\n', around = [] } = letters[index] ?? {};
    return sign === '\n' ? [] : mixed.filter((look) => has[look](around));
  };
  let told = '';
  let open: readonly Look[] = [];
  for (let index = 0; index <= letters.length; index++) {
    const sign = letters[index]?.sign ?? '';
    // Marks sit against their words.
    const next = letters.findIndex((each, place) => place >= index && (each.sign === '\n' || each.sign.trim()));
    const looks = sign.trim() ? looksAt(index) : looksAt(next).filter((look) => open.includes(look));
    told += marks.flatMap(([look, mark]) => (open.includes(look) === looks.includes(look) ? [] : mark)).join('');
    told += sign.replace(/[*=]/, '\\$&');
    open = looks;
  }
  return told;
}

/**
 * `rich` with what a model has written in its place, and the looks that its marks say. What has not changed keeps its look. A model that was
 * told the words without marks says nothing of them by leaving them out.
 */
export function reword(rich: string, told: string, hadMarks = true): string {
  const before = lettersOf(rich);
  const runs = runsOf(told);
  const runOf = runs.flatMap((run) => Array.from(run.t, () => run));
  const said = new Set([...(hadMarks ? mixedIn(before) : []), ...marks.flatMap(([look]) => (runs.some((run) => run[look]) ? look : []))]);
  const others = othersIn(before);
  const otherFor = (run: TextRun) => others[Math.min(runs.filter(({ a }) => a).indexOf(run), others.length - 1)] ?? [underline];
  const changed = inPlaceOf(before, Array.from(plainText(told))).map(({ sign, around }, index): Letter => {
    const run = runOf[index] as TextRun;
    let looks = around;
    for (const look of said)
      if (sign.trim() && has[look](looks) !== (run[look] === true)) looks = change[look](looks, run[look] === true, () => otherFor(run));
    return { sign, around: looks };
  });
  const letters = changed.map((letter, index) => betweenWords(letter, changed[index - 1], changed[index + 1]));
  const isSame = ({ sign, around }: Letter, index: number) => before[index]?.sign === sign && before[index]?.around === around;
  if (letters.length === before.length && letters.every(isSame)) return rich;
  // As everybody else writes a text without looks.
  return letters.every(({ around }) => around.length === 0) ? markupOf(letters.map(({ sign }) => sign).join('')) : markupOfLetters(letters);
}

/** A space that was beside words with a look does not keep that between others. */
function betweenWords(letter: Letter, before = letter, after = letter): Letter {
  const isLeft =
    !letter.sign.trim() && marks.some(([look]) => has[look](letter.around) && ![before, after].some((each) => has[look](each.around)));
  return isLeft ? { ...letter, around: before.around } : letter;
}

const spanOf = (style: string): Element => Object.assign(document.createElement('span'), { style });
const underline = spanOf('text-decoration: underline;');
const weights = { on: spanOf('font-weight: bold;'), off: spanOf('font-weight: normal;') };
const slants = { on: spanOf('font-style: italic;'), off: spanOf('font-style: normal;') };

/** Gives letters a look or takes it from them. */
const change: Readonly<Record<Look, (around: Around, isWanted: boolean, other: () => Around) => Around>> = {
  b: (around, isWanted) => withLook(around, isWanted, 'b', weights),
  i: (around, isWanted) => withLook(around, isWanted, 'i', slants),
  a: (around, isWanted, other) => (isWanted ? [...around, ...other()] : around.filter((element) => !isOther(element))),
};

function withLook(around: Around, isWanted: boolean, look: 'b' | 'i', { on, off }: Readonly<Record<'on' | 'off', Element>>): Around {
  // An element that makes only this look is not needed any more.
  const makesOnlyThis = (element: Element) =>
    has[look]([element]) && !isBlock(element) && !isOther(element) && styleOf(element).length <= 1 && element.attributes.length <= 1;
  const rest = around.filter((element) => !makesOnlyThis(element));
  return has[look](rest) === isWanted ? rest : [...rest, isWanted ? on : off];
}

/** The elements that make each stretch of letters look otherwise. */
function othersIn(letters: readonly Letter[]): readonly Around[] {
  const found: Around[] = [];
  for (const { around } of letters) {
    const own = around.filter(isOther);
    if (own.length > 0 && own.at(-1) !== found.at(-1)?.at(-1)) found.push(own);
  }
  return found;
}
