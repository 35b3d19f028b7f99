/*
 * Puts one component of each writable kind on a board, writes the same mixed Arabic and Latin
 * words into all of them and measures on screen which way they run. The test decides which kinds
 * should show the words, and directions, run inside the page, reports what is really drawn. Both
 * lists follow the order of hands.writableKinds, so they can be compared directly.
 */
import { expect, onTestFinished, test } from 'vitest';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

/** Begins with its rightmost letter, and ends with its leftmost. */
const words = 'مرحبا Ada (1).';

/** A video shows its words when it is played, and code runs from the left. */
const others = ['QZ_VideoMaker_ID', 'QZ_CodeBlock_ID'];

test('Arabic words run from the right in every kind that takes some, with their brackets, numbers and full stops', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.open(1);
  const kinds = await owner.evaluate(async (words) => {
    const { editorController: editor } = hands.main;
    for (const cid of hands.writableKinds) await editor.invokeComponent(cid, 'new_noundo', 0, 0, { values: { cid }, noselectcomp: true });
    hands.writeEverywhere(words);
    return hands.writableKinds;
  }, words);
  // The two exceptions are left out altogether, so they must yield no entry at all; an entry with
  // false would fail too.
  const expected = kinds.filter((kind) => !others.includes(kind)).map((kind) => [kind, true]);
  await expect.poll(() => owner.evaluate(directions, words)).toEqual(expected);
});

/** The kinds that show these words, each with whether they all run from the right. */
const directions = (words: string): [kind: string, runFromRight: boolean][] => {
  // The helpers stand inside directions because Playwright sends only that function's source to
  // the page.
  const placeOf = (text: Text, index: number) => {
    const range = document.createRange();
    range.setStart(text, index);
    range.setEnd(text, index + 1);
    return range.getBoundingClientRect();
  };
  // Compares the first letter with the closing full stop. With the letter at 90 to 100 and the
  // stop at 10 to 14, 14 <= 91 holds. Run from the left, the stop might lie at 120 to 124 and the
  // letter at 40 to 50, and 124 <= 41 fails.
  const runsFromRight = (text: Text) => {
    const start = text.data.indexOf(words);
    const [first, last] = [placeOf(text, start), placeOf(text, start + words.length - 1)];
    // Once the words wrap, horizontal places say nothing, so a stop on a lower line counts as
    // right. The 2 pixels allow for line boxes that overlap slightly.
    const isOnNextLine = last.top > first.bottom - 2;
    return isOnNextLine || last.right <= first.left + 1;
  };
  const textsIn = (node: Node): Text[] =>
    node instanceof Text ? (node.data.includes(words) ? [node] : []) : [...node.childNodes].flatMap(textsIn);
  return hands.writableKinds.flatMap((cid) => {
    const element = hands.main.editorController.getComponentByCId(cid)?.element;
    const texts = element ? textsIn(element) : [];
    // A kind without a match is dropped, since every() is true for an empty list and would report
    // it as running from the right.
    return texts.length > 0 ? [[cid, texts.every(runsFromRight)]] : [];
  });
};
