import type { z } from 'zod';
import type { ClassOf } from '#contract/ai/things.ts';
import { recordsIn } from '#contract/plain-data.ts';
import type { Assignee } from '#contract/powerups/planning.ts';
import { seriesColors } from '../layouts/brand.ts';
import { type ContentLine, type ContentWriter, writer } from '../writer.ts';
import { isHeading, WrongForm } from './lines.ts';
import { hearParts, tellParts } from './parts.ts';
import { type FieldPart, type Fields, takeParts } from './planned-parts.ts';

/** What an answer has, in the words of all planning boards. */
interface Given {
  readonly title?: string;
  /** The entries of the main list. Those that hold cards have them here too. */
  readonly entries: readonly (object & { readonly cards?: readonly object[] })[];
  readonly look?: object | undefined;
}

interface PlanningWriter<Answer> {
  readonly asked: ClassOf;
  readonly answers: z.ZodType<Answer>;
  readonly hasTitle?: boolean;
  readonly given: (answer: Answer) => Given;
  /** The key of its main list. */
  readonly list: 'columns' | 'events' | 'rows';
  /** What an entry of the main list says itself, and what a new one begins with, if the entries hold cards. */
  readonly group?: { readonly parts: readonly FieldPart[]; readonly first: (index: number) => Fields };
  /** What the items say, where these people are known. */
  readonly parts: (everybody: readonly Assignee[]) => readonly FieldPart[];
  /** What a new item begins with. */
  readonly first?: Fields;
  /** What a new one has to say: nothing would show of it otherwise. */
  readonly needs?: readonly string[];
  /** How all of it looks. */
  readonly look: readonly FieldPart[];
}

const newId = () => crypto.randomUUID();
const settingsOf = (document: unknown): Fields => ({ ...Object(Object(document).settings) });

/** Last of all lines. */
const lookMark = 'Look';
const lookHead: FieldPart = {
  say: () => lookMark,
  hear(_, text) {
    if (text.includes(':')) throw new WrongForm(`The line of the look begins with “${lookMark} | ”.`);
  },
};

/** A board whose document holds items, perhaps in groups. What a change does not touch stays as it is. */
export function planningWriter<Answer>(kind: PlanningWriter<Answer>): ContentWriter {
  const { asked, answers, hasTitle = true, given, list, group, parts, first = {}, needs = [], look } = kind;
  const answer = (document: Fields) => ({ generatedtext: JSON.stringify(document) });
  const lookParts = [lookHead, ...look];
  const everybodyIn = (document: unknown): Assignee[] => {
    const entries = recordsIn(Object(document)[list]);
    const items = group ? entries.flatMap(({ cards }) => recordsIn(cards)) : entries;
    return items.flatMap(({ assignees, attendees }) => recordsIn(assignees ?? attendees));
  };

  return writer<Answer>({
    asked: [asked],
    answers,
    reply(answered, { brand }) {
      const { title, entries, look: looks } = given(answered);
      const colors = brand ? seriesColors(brand, entries.length) : [];
      const write = (item: object) => takeParts({ id: newId(), ...first }, item, parts([]));
      const writeGroup = (entry: Given['entries'][number], index: number) => ({
        ...takeParts({ id: newId(), ...group?.first(index), ...(colors[index] && { color: colors[index] }) }, entry, group?.parts ?? []),
        cards: (entry.cards ?? []).map(write),
      });
      const settings = takeParts(title === undefined ? {} : { boardTitle: title }, looks ?? {}, look);
      return answer({ [list]: entries.map(group ? writeGroup : write), settings });
    },
    changes: {
      as: 'lines',
      read(present) {
        const known = parts([]);
        const lineOf = (item: Fields): ContentLine => ({ text: tellParts(item, known), of: item, level: 1 });
        const entries = recordsIn(Object(present)[list]);
        const groupLines = (entry: Fields): ContentLine[] => [
          { text: `# ${tellParts(entry, group?.parts ?? [])}`, of: entry },
          ...recordsIn(entry.cards).map(lineOf),
        ];
        const settings = settingsOf(present);
        return {
          title: String(settings.boardTitle ?? ''),
          isText: !group,
          lines: [...entries.flatMap(group ? groupLines : lineOf), { text: tellParts(settings, lookParts), of: lookMark, level: 0 }],
        };
      },
      hint: () => {
        const namesOf = (all: readonly FieldPart[]) => all.flatMap(({ name }) => name ?? []).join(', ');
        const groups = group && `one that begins with "# " has ${namesOf(group.parts)}`;
        return `After its title a line has, by these names and only where there is something: ${[namesOf(parts([])), groups].filter(Boolean).join('; ')}. The last line has ${namesOf(look)}.`;
      },
      write({ title, lines }, present) {
        const known = parts(everybodyIn(present));
        const itemOf = ({ text, of }: ContentLine) => {
          const item = changed(of as Fields | undefined, text, known, first);
          const missing = of === undefined && known.find(({ name, say }) => name && needs.includes(name) && !say(item));
          if (missing) throw new WrongForm(`“${text}” does not say “${missing.name}: …”.`);
          return item;
        };
        const settings = settingsOf(present);
        const lookLine = lines.find(({ of }) => of === lookMark);
        if (!lookLine) throw new WrongForm('The line of the look cannot go.');
        hearParts(settings, lookLine.text, lookParts);
        if (title !== String(settings.boardTitle ?? '')) {
          if (!hasTitle) throw new WrongForm('It has no title.');
          settings.boardTitle = title;
        }
        const rows = lines.filter((line) => line !== lookLine);
        if (!group) return answer({ ...Object(present), [list]: rows.map(itemOf), settings });
        const groups: (Fields & { cards: Fields[] })[] = [];
        for (const line of rows) {
          const before = line.of as Fields | undefined;
          if (before ? 'cards' in before : isHeading(line)) {
            const text = line.text.replace(/^#\s+/, '');
            groups.push({ ...changed(before, text, group.parts, group.first(groups.length)), cards: [] });
          } else if (groups.length > 0) groups.at(-1)?.cards.push(itemOf(line));
          else throw new WrongForm(`“${line.text}” has to stand beneath a line that begins with "# ".`);
        }
        return answer({ ...Object(present), [list]: groups, settings });
      },
    },
  });
}

/** A line that is as before leaves the item as it is. A new one keeps what it begins with, where its line says nothing else. */
function changed(before: Fields | undefined, text: string, parts: readonly FieldPart[], first: Fields): Fields {
  if (before && tellParts(before, parts) === text) return before;
  const item = { ...before };
  hearParts(item, text, parts);
  return before ? item : { id: newId(), ...first, ...item };
}
