import type { z } from 'zod';
import type { AnswerField } from '#contract/ai/answers.ts';
import { titledList } from '#contract/ai/list.ts';
import type { ClassOf } from '#contract/ai/things.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type ContentLine, type ContentWriter, writer } from '../writer.ts';
import { marked, unmarked } from './parts.ts';

interface ListWriter<Answer> {
  readonly asked: ClassOf;
  readonly answers: z.ZodType<Answer>;
  /** What its lines would say. */
  readonly textsIn: (answer: Answer) => readonly string[];
  /** The field of the answer. */
  readonly field: AnswerField;
  /** The key of the list in it, and in what is there. */
  readonly items: string;
  readonly textOf: (item: unknown) => string;
  readonly itemFor: (text: string, before: unknown) => unknown;
}

/** A component that has a title and a list. */
export function listWriter<Answer extends { readonly title: string }>(kind: ListWriter<Answer>): ContentWriter {
  const { asked, answers, textsIn, field, items, textOf, itemFor } = kind;
  const write = (title: string, list: readonly unknown[], more?: object) => ({
    [field]: JSON.stringify({ title, [items]: list, ...more }),
  });
  const lineOf = (item: unknown) => marked(textOf(item));
  return writer<Answer>({
    asked: [asked],
    answers,
    reply: (answer) =>
      write(
        answer.title,
        textsIn(answer).map((text) => itemFor(text, undefined)),
      ),
    changes: {
      as: 'lines',
      read(present) {
        const { title = '', [items]: list } = isRecord(present) ? present : {};
        const rows = Array.isArray(list) ? list.map((item, index): ContentLine => ({ text: lineOf(item), of: { item, index } })) : [];
        return { title: String(title), lines: rows, isText: true };
      },
      /** `from` says where each stood, so that it keeps its votes. */
      write({ title, lines }) {
        const known = lines.map(({ of }) => of as Known | undefined);
        const list = lines.map(({ text }, index) => {
          const item = known[index]?.item;
          return item !== undefined && lineOf(item) === text ? item : itemFor(unmarked(text), item);
        });
        return write(title, list, { from: known.map((each) => each?.index ?? null) });
      },
    },
  });
}

/** A list of texts, or of things that have one and keep all else. `itemFor` makes a new one. */
export const textListWriter = (
  kind: Pick<ListWriter<unknown>, 'asked' | 'field' | 'items'>,
  itemFor: (text: string) => unknown = (text) => text,
): ContentWriter =>
  listWriter({
    ...kind,
    answers: titledList,
    textsIn: ({ items }) => items,
    textOf: (item) => String(isRecord(item) ? item.text : item),
    itemFor: (text, before) => (isRecord(before) ? { ...before, text } : itemFor(text)),
  });

interface Known {
  readonly item: unknown;
  readonly index: number;
}
