import type { LineChanges } from '#contract/ai/changes.ts';
import { Refusal } from '../Refusal.ts';
import { adding, asMeant, withoutCopies } from './as-meant.ts';
import { changeLines, isColour, isHeading, linesById } from './lines.ts';
import { beyondNames, likeness, namedIn } from './naming.ts';
import type { Line, Lines } from './writer.ts';

/** So much a small model changes at once without losing count. */
const [mostLines, mostLetters] = [20, 2000];

export interface LinesAsked {
  /** The user's own words. */
  readonly words: string;
  /** So many letters a model can read at once. */
  readonly room: number;
  /** Has the model change some of the lines. */
  ask(lines: Lines, shown: ReadonlySet<Line>): Promise<LineChanges>;
  /** Has it write every line anew. */
  rewrite(lines: Lines): Promise<Lines>;
  /** Whether the model is one that loses count. */
  isSmall(): Promise<boolean>;
  /** Whether the words are about every line, as a translation is, or only about some. */
  isAboutAll(): Promise<boolean>;
  /** How many lines are done. */
  tell?(done: number, whole: number): void;
}

export interface LinesChanged {
  readonly changed: Lines;
  /** What the model was to change, and has not. */
  readonly left: readonly Line[];
}

/** Has lines changed as the user asks. What is about every line of a long document is asked in portions. */
export async function changeInPortions(lines: Lines, asked: LinesAsked): Promise<LinesChanged> {
  const portions = portionsOf(lines.lines);
  const asMeantBy = (answer: LineChanges) => ({ changed: changeLines(lines, asMeant(lines, answer, asked.words)), left: [] });
  const answer = portions.length < 2 ? await askFor(lines, new Set(lines.lines), asked) : undefined;
  if (!(answer ? await isOfAll(lines, answer, asked) : await asked.isAboutAll()))
    return asMeantBy(answer ?? (await askFor(lines, nearWords(lines.lines, asked), asked)));
  const changed: Line[] = [];
  const left: Line[] = [];
  let { title } = lines;
  let done = 0;
  let problem: unknown;
  for (const [index, portion] of portions.entries()) {
    asked.tell?.(done, lines.lines.length);
    done += portion.length;
    const before = { title: lines.title, lines: portion };
    const written = await asked.rewrite(before).catch((error: unknown) => {
      if (!(error instanceof Refusal)) throw error;
      problem ??= error;
      return before;
    });
    if (index === 0) title = written.title;
    const after = withoutRepeats(portion, written.lines);
    left.push(...(after.every((line) => portion.includes(line)) ? portion : portion.filter((_, at) => written.lines[at] !== after[at])));
    changed.push(...after);
  }
  if (left.length === lines.lines.length) {
    if (answer && isTranslated(lines, answer)) return asMeantBy(answer);
    if (problem) throw problem;
    return { changed: lines, left };
  }
  return { changed: { title, lines: changed }, left };
}

/** A model that has lost its way gives one text to line after line: these stay as they were. */
function withoutRepeats(before: readonly Line[], after: readonly Line[]): readonly Line[] {
  return after.map((line, at) => {
    const others = after.filter(({ text }, other) => text === line.text && before[other]?.text !== before[at]?.text);
    return others.length > 1 ? (before[at] ?? line) : line;
  });
}

/** Whether every line is to be written anew: naming them one by one, a small model loses count, or stops after the first. */
async function isOfAll({ lines }: Lines, { changes }: LineChanges, asked: LinesAsked): Promise<boolean> {
  const isAdded = adding.test(asked.words) && !beyondNames.test(asked.words);
  const isUnsure = !isAdded && changes.every((change) => change.do === 'write') && namedIn(lines, asked.words).size === 0;
  return isUnsure && (await asked.isSmall()) && asked.isAboutAll();
}

/** Whether an answer has something of its own for most lines. */
function isTranslated(lines: Lines, answer: LineChanges): boolean {
  const byId = linesById(lines.lines);
  const { changes } = withoutCopies(lines, answer);
  const own = changes.filter((change) => change.do !== 'write' || change.text.trim() !== byId.get(change.id)?.text.trim());
  return own.length > lines.lines.length / 2 && changes.length === answer.changes.length;
}

/** A small model finds the words for a line, and miscounts which one it is. Where the wish names others, it sees only those. */
async function askFor(lines: Lines, shown: ReadonlySet<Line>, asked: LinesAsked): Promise<LineChanges> {
  const changes = await asked.ask(lines, shown);
  const named = namedIn(lines.lines, asked.words);
  const byId = linesById(lines.lines);
  const isBeside = changes.changes.some((change) => {
    const line = 'id' in change && change.do !== 'shift' && byId.get(change.id);
    return line && !named.has(line) && !(change.do === 'write' && isColour(change.text));
  });
  return named.size > 0 && isBeside && (await asked.isSmall()) ? asked.ask(lines, named) : changes;
}

const lettersOf = (lines: readonly Line[]) => lines.reduce((sum, { text }) => sum + text.length + 5, 0);

function portionsOf(lines: readonly Line[]): Line[][] {
  const portions: Line[][] = [[]];
  for (const line of lines) {
    const last = portions.at(-1) ?? [];
    if (last.length > 0 && (last.length >= mostLines || lettersOf(last) + line.text.length > mostLetters)) portions.push([line]);
    else last.push(line);
  }
  return portions;
}

/** All lines, as far as there is room; else those that have something to do with the words, with their headings, and then the last and the first. */
function nearWords(lines: readonly Line[], { words, room }: LinesAsked): ReadonlySet<Line> {
  if (lettersOf(lines) <= room) return new Set(lines);
  const weights = new Map(lines.map((line) => [line, likeness(line.text, words)] as const));
  const weightOf = (line: Line) => weights.get(line) ?? 0;
  const named = lines.filter((line) => weightOf(line) > 0).sort((one, other) => weightOf(other) - weightOf(one));
  const ends = lines.toReversed().flatMap((line, index) => [line, lines[index] as Line]);
  const shown = new Set<Line>();
  let left = room;
  for (const line of [...named, ...lines.filter(isHeading), ...ends]) {
    if (shown.has(line) || line.text.length + 5 > left) continue;
    shown.add(line);
    left -= line.text.length + 5;
  }
  return shown;
}
