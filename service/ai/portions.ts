import type { LineChanges } from '#contract/ai/changes.ts';
import { Refusal } from '../Refusal.ts';
import { changeLines, isColour, isHeading, linesById } from './lines.ts';
import { beyondNames, likeness, namedIn, wordsIn } from './naming.ts';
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
    const after = await asked.rewrite(before).catch((error: unknown) => {
      if (!(error instanceof Refusal)) throw error;
      problem ??= error;
      return before;
    });
    if (index === 0) title = after.title;
    if (after.lines.every((line) => portion.includes(line))) left.push(...portion);
    changed.push(...after.lines);
  }
  if (left.length === lines.lines.length) {
    if (answer) return asMeantBy(answer);
    if (problem) throw problem;
  }
  return { changed: { title, lines: changed }, left };
}

/** Whether every line is to be written anew: naming them one by one, a small model loses count, or does not begin. */
async function isOfAll({ lines }: Lines, { changes }: LineChanges, asked: LinesAsked): Promise<boolean> {
  const written = changes.filter((change) => change.do === 'write').length;
  const isUnsure = changes.length === 0 || (written > 2 && written > lines.length / 2);
  return isUnsure && (await asked.isSmall()) && asked.isAboutAll();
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

const asMeant = (lines: Lines, changes: LineChanges, words: string): LineChanges =>
  asAdded(lines, asNamed(lines, asWritten(lines, withoutCopies(lines, changes)), words), words);

/** A small model that begins with a line of its own copies all others to the next number. Two that trade places are meant so. */
function withoutCopies({ lines }: Lines, { title, changes }: LineChanges): LineChanges {
  const byId = linesById(lines);
  const written = new Map(changes.flatMap((change) => (change.do === 'write' ? [[byId.get(change.id), change.text.trim()] as const] : [])));
  const isTrade = [...written.keys()].every((line) => [...written.values()].includes(line?.text.trim() ?? ''));
  const isCopy = (change: (typeof changes)[number]) => {
    const at = change.do === 'write' ? lines.indexOf(byId.get(change.id) as Line) : -1;
    return change.do === 'write' && [at - 1, at + 1].some((index) => lines[index]?.text.trim() === change.text.trim());
  };
  return { title, changes: written.size < 2 || isTrade ? changes : changes.filter((change) => !isCopy(change)) };
}

/** One that goes, and comes again beside it with the same name, has only changed. */
function asWritten({ lines }: Lines, { title, changes }: LineChanges): LineChanges {
  const byId = linesById(lines);
  const nameOf = (text = '') => text.split(' | ')[0];
  const written = new Map<LineChanges['changes'][number], LineChanges['changes'][number] | undefined>();
  for (const change of changes) {
    if (change.do !== 'add') continue;
    const gone = changes.find(
      (other) =>
        other.do === 'remove' &&
        !written.has(other) &&
        Math.abs(other.id - change.after) <= 1 &&
        nameOf(byId.get(other.id)?.text) === nameOf(change.text),
    );
    if (gone?.do !== 'remove') continue;
    written.set(gone, { do: 'write', id: gone.id, text: change.text });
    written.set(change, undefined);
  }
  return { title, changes: changes.flatMap((change) => (written.has(change) ? (written.get(change) ?? []) : change)) };
}

const adding = /^\s*(?:please |bitte )?(?:add|insert|append|füge?|ergänze|ajoute[rz]?|añad\w*|agrega\w*)\s/i;

/**
 * Told to add something, a small model may write it over what is there. A line that loses words by that stays, and the new one follows it,
 * unless something else was added already.
 */
function asAdded({ lines }: Lines, { title, changes }: LineChanges, words: string): LineChanges {
  if (!adding.test(words)) return { title, changes };
  const byId = linesById(lines);
  const hasAdded = changes.some((change) => change.do === 'add');
  const meant = changes.flatMap((change): typeof changes => {
    if (change.do !== 'write') return [change];
    const before = byId.get(change.id)?.text ?? '';
    const kept = new Set(wordsIn(change.text));
    if (wordsIn(before).every((word) => kept.has(word))) return [change];
    if (!hasAdded) return [{ do: 'add', after: change.id, text: change.text }];
    return isColour(change.text) || beyondNames.test(words) || likeness(before, words) > 0 ? [change] : [];
  });
  return { title, changes: meant };
}

/** A small model that takes a line away may count wrongly, or go on with those below. Where the wish names what is to go, that goes. */
function asNamed({ lines }: Lines, { title, changes }: LineChanges, words: string): LineChanges {
  const byId = linesById(lines);
  const named = new Set([...byId].flatMap(([id, line]) => (likeness(line.text, words) > 0 ? id : [])));
  const removed = changes.flatMap((change) => (change.do === 'remove' ? change.id : []));
  const [only] = named;
  if (removed.length === 0 || named.size === 0) return { title, changes };
  if (removed.some((id) => named.has(id)))
    return { title, changes: removed.length < 3 ? changes : changes.filter((change) => change.do !== 'remove' || named.has(change.id)) };
  if (named.size > 1 || removed.length > 1 || only === undefined) return { title, changes };
  return { title, changes: changes.map((change) => (change.do === 'remove' ? { do: 'remove', id: only } : change)) };
}
