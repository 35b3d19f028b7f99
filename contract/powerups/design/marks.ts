/** A piece of a text in one style: bold, italic, or in the accent's colour. */
export interface TextRun {
  t: string;
  b?: true;
  i?: true;
  a?: true;
}

interface Mark {
  readonly sign: string;
  readonly at: number;
  readonly end: number;
}

const styles = { '**': 'b', '*': 'i', '==': 'a' } as const;

/**
 * Splits a text at its marks: `**` switches bold on and off, `*` italic, and `==` the accent. A mark that nothing closes in its
 * paragraph is a sign like any other, as in "20 % off*" and "2 * 3", and so is one after a backslash.
 */
export function runsOf(text: string): TextRun[] {
  const marks = marksIn(text);
  const pairs = new Set(pairsOf(text, marks).flat());
  const runs: TextRun[] = [];
  const style: Pick<TextRun, 'b' | 'i' | 'a'> = {};
  let [words, from] = ['', 0];
  const finish = () => {
    if (words) runs.push({ t: words, ...style });
    words = '';
  };
  for (const mark of marks) {
    words += text.slice(from, mark.at);
    from = mark.end;
    if (!pairs.has(mark)) {
      words += mark.sign.replace('\\', '');
      continue;
    }
    finish();
    const key = styles[mark.sign as keyof typeof styles];
    if (style[key]) delete style[key];
    else style[key] = true;
  }
  words += text.slice(from);
  finish();
  return runs;
}

/** Closes the marks of a text at the end of each paragraph and opens them again in the next one. */
export function marksByParagraph(text: string): string {
  if (!text.includes('\n')) return text;
  const pairs = pairsOf(text, marksIn(text), true);
  return text.replace(/(?<!\s)\s*\n\s*/g, (gap, at: number) => {
    const signs = pairs.flatMap(([first, last]) => (first.at < at && at < last.at ? first.sign : []));
    return signs.toReversed().join('') + gap + signs.join('');
  });
}

const marksIn = (text: string): Mark[] =>
  Array.from(text.matchAll(/\\[*=]|\*\*|\*|==|\n/g), ({ 0: sign, index }) => ({ sign, at: index, end: index + sign.length }));

/** What opens something, each with what closes it. They sit against its words. */
function pairsOf(text: string, marks: readonly Mark[], goOn = false): [Mark, Mark][] {
  const pairs: [Mark, Mark][] = [];
  const opened = new Map<string, Mark>();
  const isWord = (at: number) => /\S/.test(text[at] ?? '');
  for (const mark of marks) {
    const { sign, at, end } = mark;
    const first = opened.get(sign);
    if (sign === '\n' && !goOn) opened.clear();
    const isTimes = sign === '*' && /\d\*\d/.test(text.slice(at - 1, end + 1));
    if (sign === '\n' || sign.startsWith('\\') || isTimes) continue;
    if (first && first.end < at && isWord(at - 1)) {
      pairs.push([first, mark]);
      opened.delete(sign);
    } else if (!first && isWord(end)) opened.set(sign, mark);
  }
  return pairs;
}

/** The words without the marks. */
export const plainText = (text: string): string =>
  runsOf(text)
    .map(({ t }) => t)
    .join('');
