import { z } from 'zod';
import type { LinesInOrder, LinesSaid, WorkStep, Write } from '#contract/ai/board-work.ts';
import { changeLines } from '../lines/change-lines.ts';
import { cellsIn, unmarked } from '../lines/parts.ts';
import type { ContentLine, ContentLines } from '../writer.ts';
import { isDiagram, type PageThing, writerFor } from './page-in-words.ts';

/** The new content of a thing, by what a model changes in it. Throws with the reason where that cannot be used. */
export async function changeDocument(
  thing: PageThing,
  { id, title, lines = [], content }: Write,
): Promise<Extract<WorkStep, { do: 'fill' }>> {
  const { cid, type, content: present } = thing;
  const writer = writerFor(thing);
  const changing = writer?.changes;
  if (!writer || !changing) throw new Error(`Thing ${id} holds no document. Change its words by "edit".`);
  const data = { prompt: '' };
  let reply: Record<string, unknown>;
  let removed: readonly string[] = [];
  let says: readonly LinesSaid[] | undefined;
  let order: LinesInOrder | undefined;
  let holders: readonly string[] = [];
  if (changing.as === 'lines') {
    const before = changing.read(present);
    removed = lines.flatMap((each) => {
      const line = each.do === 'remove' ? before.lines[each.line - 1] : undefined;
      return line?.name || nameIn(line?.text) || [];
    });
    // What led there goes with it, and its line has only numbers.
    if (isDiagram(present)) removed = removed.filter((text) => !/^(?:answer )?from \d+ to \d+/.test(text));
    const after = changeLines(before, lines, title);
    says = saidIn(before, after);
    order = orderIn(after);
    holders = holdersIn(after);
    reply = changing.write(after, structuredClone(present));
  } else if (content) reply = writer.reply(readContent(writer.answers, content), { asked: type, data, present });
  else throw new Error(`Thing ${id} has no numbered lines: give its whole content.`);
  const written = (await writer.finish?.(reply)) ?? reply;
  return {
    do: 'fill',
    cid,
    data: isDiagram(present) ? { ...written, present } : written,
    removed,
    ...(says && { says }),
    ...(order && { order }),
    ...(holders.length > 0 && { holders }),
  };
}

/** What a model has written of a thing, in the form of its kind. */
export function readContent<Answer>(shape: z.ZodType<Answer>, given: unknown): Answer {
  const { data, error } = shape.safeParse(given);
  if (error) throw new Error(`This content cannot be used:\n${z.prettifyError(error)}`);
  return data;
}

const isPlain = (name: string): boolean => /^[\p{L}\p{M}\s,-]+$/u.test(name) && /\p{L}{3}/u.test(name);

function orderIn({ lines }: ContentLines): LinesInOrder | undefined {
  const named = lines.filter(({ text }) => isPlain(nameIn(text)));
  const namesOf = (some: readonly ContentLine[]) => some.slice(0, 200).map(({ text }) => nameIn(text));
  return named.some(({ hasMoved }) => hasMoved)
    ? { all: namesOf(named), kept: namesOf(named.filter(({ hasMoved }) => !hasMoved)) }
    : undefined;
}

/** What new and moved lines stand under, as cards do under their column, if that was there before. */
function holdersIn({ lines }: ContentLines): readonly string[] {
  const marksOf = (text: string) => /^[>\s]*/.exec(text)?.[0].replace(/\s/g, '').length ?? 0;
  const isHeading = (text: string) => /^#+\s/.test(text);
  const names = lines.flatMap(({ text, of, hasMoved }, index) => {
    const marks = marksOf(text);
    if ((of !== undefined && !hasMoved) || isHeading(text)) return [];
    const at = lines.findLastIndex((each, place) => place < index && (marks > 0 ? marksOf(each.text) < marks : isHeading(each.text)));
    const holder = lines[at];
    return holder?.of === undefined ? [] : nameIn(holder.text);
  });
  return [...new Set(names)].filter((name) => /^[\p{L}\p{M}\p{N}\s,-]+$/u.test(name));
}

/** Names in plain words, numbers and days: all else may be written in another way than it is told. */
function saidIn(before: ContentLines, { lines }: ContentLines): readonly LinesSaid[] {
  const known = new Map(before.lines.map(({ of, text }) => [of, text]));
  const isKept = ({ of, text }: ContentLine) => of !== undefined && known.get(of) === text;
  // What speaks of all others, as their look, has a name instead of an item.
  const own = lines.filter(({ of }) => typeof of !== 'string');
  const valuesIn = (text: string) => cellsIn(text).map((cell) => cell.replace(/^\w+: /, ''));
  const ways = [
    (text: string) => [nameIn(text)].filter(isPlain),
    (text: string) => valuesIn(text).filter((value) => /^\d+(?:\.\d+)?$/.test(value)),
    (text: string) => valuesIn(text).filter((value) => /^\d{4}-\d\d-\d\d$/.test(value)),
  ];
  return ways.map((read) => ({
    kept: own
      .filter(isKept)
      .flatMap(({ text }) => read(text))
      .slice(0, 50),
    written: own.filter((line) => !isKept(line)).flatMap(({ text }) => read(text)),
  }));
}

/** What a line is called by, without its marks and all that it says besides. */
const nameIn = (line = ''): string =>
  unmarked(cellsIn(line.replace(/^[#>\s]+/, '').replace(/^\[[ x]\]\s*/i, '')).find(Boolean) ?? '').replaceAll('\n', ' ');
