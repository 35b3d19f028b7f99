/**
 * About how wide a text is, in heights of its letters, so that all windows come to the same by themselves. Measured letters would differ
 * between those that have other fonts, or have theirs later.
 */
export function lettersWide(text: string): number {
  let width = 0;
  for (const letter of text)
    width += /[\u1100-\uffff]|[^\0-\uffff]/u.test(letter) ? 1.1 : (widths.find(([some]) => some.test(letter))?.[1] ?? 0.58);
  return width;
}

const widths: readonly (readonly [RegExp, number])[] = [
  [/[ijl.,:;'’|!I]/, 0.3],
  [/[ frt()[\]\-/]/, 0.38],
  [/[mwMW@%]/, 0.9],
  [/[A-ZÄÖÜÉÈÀ×&]/, 0.69],
];
