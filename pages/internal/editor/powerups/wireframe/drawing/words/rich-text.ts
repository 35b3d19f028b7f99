/** Words in one style. */
export interface StyledRun {
  readonly t: string;
  readonly b?: boolean;
  readonly i?: boolean;
  readonly u?: boolean;
}

type Style = 'b' | 'i' | 'u';

/** The longer ones first: "**" is no "*" twice. */
const marks = [
  ['**', 'b'],
  ['*', 'i'],
  ['__', 'u'],
] as const satisfies [string, Style][];

/** Reads words with marks for bold, italic and underlined ones. A mark that nothing closes is a sign like any other. */
export function richRuns(markup: string): StyledRun[] {
  const literal = new Set<number>();
  let { runs, open } = richParse(markup, literal);
  for (let round = 0; open.length > 0 && round < 4; round++) {
    for (const position of open) literal.add(position);
    ({ runs, open } = richParse(markup, literal));
  }
  return runs;
}

/** Reads the marks of a text. `open` says where those stand that nothing closes; those at `literal` places are plain text. */
export function richParse(markup: string, literal: ReadonlySet<number> = new Set()): { runs: StyledRun[]; open: number[] } {
  const runs: StyledRun[] = [];
  const openedAt = new Map<Style, number>();
  let words = '';
  const finish = () => {
    if (words) runs.push({ t: words, b: openedAt.has('b'), i: openedAt.has('i'), u: openedAt.has('u') });
    words = '';
  };
  for (let at = 0; at < markup.length; ) {
    const escaped = markup[at] === '\\' ? markup[at + 1] : undefined;
    const [mark, style] = marks.find(([sign]) => markup.startsWith(sign, at)) ?? [];
    if (escaped !== undefined) {
      words += escaped;
      at += 2;
    } else if (mark && literal.has(at)) {
      words += mark;
      at += mark.length;
    } else if (mark && isWord(openedAt.has(style) ? markup[at - 1] : markup[at + mark.length])) {
      finish();
      if (!openedAt.delete(style)) openedAt.set(style, at);
      at += mark.length;
    } else {
      words += markup[at];
      at++;
    }
  }
  finish();
  return { runs, open: [...openedAt.values()] };
}

const isWord = (letter: string | undefined) => letter !== undefined && /\S/.test(letter);

/** Writes runs so that `richRuns` reads them again. Between two words it marks only what changes. */
export function richMarkup(runs: readonly StyledRun[]): string {
  let markup = '';
  let space = '';
  let last: StyledRun = { t: '' };
  // Marks sit against words, or they would be read as signs.
  const turnTo = (next: StyledRun) => {
    const closing = marks.filter(([, style]) => last[style] && !next[style]).reverse();
    const opening = marks.filter(([, style]) => next[style] && !last[style]);
    markup += closing.map(([mark]) => mark).join('') + space + opening.map(([mark]) => mark).join('');
    last = next;
  };
  for (const run of runs) {
    const start = run.t.trimStart();
    const core = start.trimEnd();
    // Blanks show nothing of a style but the line below them.
    if (!core && last.u && !run.u) {
      markup += '__';
      last = { ...last, u: false };
    }
    space += run.t.slice(0, run.t.length - start.length);
    if (!core) continue;
    turnTo(run);
    markup += core.replace(/[\\*_]/g, '\\$&');
    space = start.slice(core.length);
  }
  turnTo({ t: '' });
  return markup;
}

/** The words without their marks. */
export const richPlain = (markup: string): string =>
  richRuns(markup)
    .map(({ t }) => t)
    .join('');
