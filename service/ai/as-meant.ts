import type { LineChanges } from '#contract/ai/changes.ts';
import { isColour, linesById } from './lines.ts';
import { beyondNames, likeness, wordsIn } from './naming.ts';
import type { Line, Lines } from './writer.ts';

/** What a small model has most likely meant where its changes go astray. */
export const asMeant = (lines: Lines, changes: LineChanges, words: string): LineChanges =>
  asAdded(lines, asNamed(lines, asWritten(lines, withoutCopies(lines, withoutTitle(lines, changes))), words), words);

/** A small model may begin each line with the title of all, as in "Regions | Brazil | 20". */
function withoutTitle({ title: before, lines }: Lines, { title, changes }: LineChanges): LineChanges {
  const mark = `${before} | `;
  const isMark = before !== '' && !lines.some(({ text }) => text.startsWith(mark));
  const bare = (text: string) => (isMark && text.startsWith(mark) ? text.slice(mark.length) : text);
  return { title, changes: changes.map((change) => ('text' in change ? { ...change, text: bare(change.text) } : change)) };
}

/** A small model that begins with a line of its own copies all others to the next number. Two that trade places are meant so. */
export function withoutCopies({ lines }: Lines, { title, changes }: LineChanges): LineChanges {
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

/** Such a wish is for something new. */
export const adding = /^\s*(?:please |bitte )?(?:add|insert|append|füge?|ergänze|ajoute[rz]?|añad\w*|agrega\w*)\s/i;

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
