import type { z } from 'zod';
import { isRecord } from '#contract/plain-data.ts';
import { type Brand, seriesColors } from './brand.ts';
import { splitTime, withTime } from './lines.ts';
import { inLines, inOneLine } from './parts.ts';
import { type ContentWriter, type Line, writer } from './writer.ts';

type Fields = Record<string, unknown>;

interface PlanningWriter<Answer> {
  readonly asked: string;
  readonly answers: z.ZodType<Answer>;
  /** The document without ids. */
  readonly write: (answer: Answer) => Fields;
  /** The key of its main list. */
  readonly list: 'columns' | 'events' | 'rows';
  /** Where each entry of the main list holds cards: what a new one begins with. */
  readonly group?: (title: string, index: number) => Fields;
  /** When an item is, as its line says it, and the fields that say so. */
  readonly timeOf?: (item: Fields) => string;
  readonly readTime?: (time: string, item: Fields) => Fields;
  /** What a new item has that comes without a time, where nothing would show of it otherwise. */
  readonly undated?: () => Fields;
}

/** A board whose document holds items, perhaps in groups. What a change does not touch keeps its ids, colours, labels and people. */
export function planningWriter<Answer>({
  asked,
  answers,
  write,
  list,
  group,
  timeOf,
  readTime,
  undated,
}: PlanningWriter<Answer>): ContentWriter {
  const answer = (document: Fields) => ({ generatedtext: JSON.stringify(document) });
  const lineOf = (item: Fields): Line => ({ text: withTime(inOneLine(item.title), timeOf?.(item)), of: item });
  const itemOf = ({ text: line, of }: Line): Fields => {
    const before = of as Fields | undefined;
    if (before && lineOf(before).text === line) return before;
    const { text: title, time } = timeOf ? splitTime(line) : { text: line, time: '' };
    const hasTitle = !before || title !== splitTime(lineOf(before).text).text;
    const item: Fields = { ...(before ?? { id: newId() }), ...(hasTitle && { title: inLines(title, before?.title) }) };
    // A line that leaves out only its time is to have none.
    const dates = time || !hasTitle ? readTime?.(time, item) : {};
    return { ...(!before && undated?.()), ...item, ...dates };
  };
  return writer<Answer>({
    asked: [asked],
    answers,
    reply: (given, { brand }) => answer(withIds(inBrand(write(given), list, brand), list)),
    changes: {
      as: 'lines',
      read: (present) => ({
        title: inOneLine(settingsOf(present).boardTitle),
        lines: recordsIn(present, list).flatMap((entry) =>
          group ? [{ text: `# ${inOneLine(entry.title)}`, of: entry }, ...recordsIn(entry, 'cards').map(lineOf)] : [lineOf(entry)],
        ),
      }),
      write({ title, lines }, present) {
        const isRenamed = title !== '' && title !== inOneLine(settingsOf(present).boardTitle);
        const document = { ...Object(present), ...(isRenamed && { settings: { ...settingsOf(present), boardTitle: title } }) };
        if (!group) return answer({ ...document, [list]: lines.map(itemOf) });
        const groups: (Fields & { cards: Fields[] })[] = [];
        for (const line of lines) {
          const heading = /^#\s*(.*)$/.exec(line.text)?.[1];
          const isGroup = heading !== undefined || (isRecord(line.of) && 'cards' in line.of);
          const known = line.of as Fields | undefined;
          const title = known && heading === inOneLine(known.title) ? known.title : (heading ?? line.text);
          if (isGroup) groups.push({ ...(known ?? { id: newId(), ...group(String(title), groups.length) }), title, cards: [] });
          else (groups.at(-1) ?? groups[groups.push({ id: newId(), ...group('', 0), title: '', cards: [] }) - 1])?.cards.push(itemOf(line));
        }
        return answer({ ...document, [list]: groups });
      },
    },
  });
}

const settingsOf = (document: unknown): Fields => ({ ...Object(Object(document).settings) });

const newId = () => crypto.randomUUID();

/** What has a colour gets one of the brand. */
function inBrand(document: Fields, list: string, brand: Brand | undefined): Fields {
  const entries = recordsIn(document, list);
  const colors = brand ? seriesColors(brand, entries.length) : [];
  return colors.length > 0
    ? { ...document, [list]: entries.map((entry, index) => ({ ...entry, ...('color' in entry && { color: colors[index] }) })) }
    : document;
}

function withIds(document: Fields, list: string): Fields {
  const entries = recordsIn(document, list).map((entry) => ({
    id: newId(),
    ...entry,
    ...('cards' in entry && { cards: recordsIn(entry, 'cards').map((card) => ({ id: newId(), ...card })) }),
  }));
  return { ...document, [list]: entries };
}

function recordsIn(value: unknown, list: string): Fields[] {
  const entries: unknown = isRecord(value) ? value[list] : undefined;
  return Array.isArray(entries) ? entries.filter(isRecord) : [];
}
