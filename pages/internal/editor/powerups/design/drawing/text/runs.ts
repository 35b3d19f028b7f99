/** A piece of a text in one style: bold, italic, or in the accent's colour. */
export interface Run {
  t: string;
  b?: true;
  i?: true;
  a?: true;
}

/** Splits a paragraph at its marks: `**` switches bold on and off, `*` italic, and `==` the accent. */
export function runsOf(paragraph: string): Run[] {
  const [runs, is]: [Run[], { b: boolean; i: boolean; a: boolean }] = [[], { b: false, i: false, a: false }];
  for (const piece of paragraph.split(/(\*\*|\*|==)/)) {
    if (piece === '**') is.b = !is.b;
    else if (piece === '*') is.i = !is.i;
    else if (piece === '==') is.a = !is.a;
    else if (piece) runs.push({ t: piece, ...(is.b && { b: true }), ...(is.i && { i: true }), ...(is.a && { a: true }) });
  }
  return runs;
}

/** The words without the marks. */
export const plainText = (text: string): string => text.replace(/\*\*|\*|==/g, '');
