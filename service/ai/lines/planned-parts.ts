import { priorities } from '#contract/ai/planning.ts';
import { isRecord, recordsIn } from '#contract/plain-data.ts';
import { readDay } from '#contract/powerups/days.ts';
import type { Assignee, ItemLabel } from '#contract/powerups/planning.ts';
import { WrongForm } from './lines.ts';
import { type LinePart, textPart } from './parts.ts';

// What the items of planning boards say, by the names that it has in an answer. A line says it in the same way.

export type Fields = Record<string, unknown>;
export type FieldPart = LinePart<Fields>;

/** The title of an item: it stands first in a line, without a name. */
export const titlePart: FieldPart = textPart('title');

/** What is left out is as it is at first, which is nothing where `first` is empty. */
export const choicePart = (name: string, field: string, choices: readonly string[], first = ''): FieldPart => ({
  name,
  say: (item) => item[field] || first,
  hear(item, text) {
    if (text && !choices.includes(text)) throw new WrongForm(`“${name}: ${text}” has to be one of ${choices.join(', ')}.`);
    item[field] = text || first || null;
  },
});

const dayLength = 86_400_000;

/** The day as an answer says it, like 2027-03-14. */
const toldDay = (stored: unknown): string => {
  const day = readDay(stored);
  return day === undefined ? '' : new Date(day * dayLength).toISOString().slice(0, 10);
};

export const dayPart = (name: string, field: string, write: (day: string) => Fields): FieldPart => ({
  name,
  say: (item) => toldDay(item[field]),
  hear(item, text) {
    if (text && toldDay(text) !== text) throw new WrongForm(`“${name}: ${text}” has to be a day like 2027-03-14.`);
    Object.assign(item, write(text));
  },
});

export const progressPart: FieldPart = {
  name: 'progress',
  say: ({ progress }) => progress || '',
  hear(item, text) {
    const progress = Number(text.replace(/(?<!\s)\s*%$/, ''));
    if (!(progress >= 0 && progress <= 100)) throw new WrongForm(`“progress: ${text}” has to be a number from 0 to 100.`);
    item.progress = progress;
  },
};

export const listed = (texts: readonly string[]) => texts.map((text) => text.replaceAll(',', '\\,')).join(', ');
export const itemsIn = (text: string) =>
  text
    .split(/(?<!\\),/)
    .map((each) => each.trim().replaceAll('\\,', ','))
    .filter(Boolean);

const nameOf = ({ name, email, id }: Assignee) => name || email || id || '';

/** Somebody who is named elsewhere in the document is the same one. */
export const peoplePart = (field: string, everybody: readonly Assignee[]): FieldPart => ({
  name: 'people',
  say: (item) => listed(recordsIn(item[field]).map(nameOf)),
  hear(item, text) {
    const own: Assignee[] = recordsIn(item[field]);
    item[field] = itemsIn(text).map((name) => {
      const index = own.findIndex((each) => nameOf(each) === name);
      return own.splice(index, index < 0 ? 0 : 1)[0] ?? everybody.find((each) => nameOf(each) === name) ?? { name };
    });
  },
});

/** "Urgent #eb5a46, #61bd4f": one may have a colour only. */
const labelsPart: FieldPart = {
  name: 'labels',
  say: ({ labels }) =>
    listed((recordsIn(labels) as unknown as ItemLabel[]).map(({ text, color }) => `${text ?? ''} ${color ?? ''}`.trim())),
  hear(item, text) {
    item.labels = itemsIn(text).map((label): ItemLabel => {
      const [, words, color] = /^(.*?)(?<!\s)\s*(#[\da-f]{6})$/i.exec(label) ?? [];
      if (words === undefined || !color) throw new WrongForm(`The label “${label}” needs a colour, as in “${label} #eb5a46”.`);
      return { text: words, color };
    });
  },
};

/** What people have said of it, which the model only reads. */
const commentsPart: FieldPart = {
  name: 'comments',
  say: ({ comments }) =>
    recordsIn(comments)
      .map(({ author, text }) => (author ? `${author}: ${text}` : text))
      .join('; '),
  hear(_, text) {
    if (text) throw new WrongForm('Comments are what people have said: they stay as they are.');
  },
};

/** What the tasks of all boards say besides their title and their days. */
export const taskParts = (everybody: readonly Assignee[]): readonly FieldPart[] => [
  choicePart('priority', 'priority', priorities),
  peoplePart('assignees', everybody),
  labelsPart,
  textPart('description', 'description'),
  commentsPart,
];

/** What an answer says of an item, in the form of a line. */
const inWords = (value: unknown): string => {
  if (Array.isArray(value)) return listed(value.map(inWords));
  return isRecord(value) ? Object.values(value).join(' ').trim() : String(value ?? '');
};

/** The stored fields of what an answer says. */
export function takeParts(item: Fields, given: object, parts: readonly FieldPart[]): Fields {
  for (const part of parts) {
    const value: unknown = Reflect.get(given, part.name ?? 'title');
    if (value !== undefined) part.hear(item, inWords(value));
  }
  return item;
}
