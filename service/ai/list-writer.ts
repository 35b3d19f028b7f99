import type { AnswerField } from '#contract/ai/answers.ts';
import { list } from '#contract/ai/list.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type ContentWriter, type Line, writer } from './writer.ts';

interface ListWriter {
  readonly asked: string;
  /** The field of the answer. */
  readonly field: AnswerField;
  /** The key of the list in it, and in what is there. */
  readonly items: string;
  readonly textOf: (item: unknown) => string;
  readonly itemFor: (text: string, before: unknown) => unknown;
}

/** A component that has a title and a list. The title is the first of its lines. */
export function listWriter({ asked, field, items, textOf, itemFor }: ListWriter): ContentWriter {
  const write = (title: string, list: readonly unknown[]) => ({ [field]: JSON.stringify({ title, [items]: list }) });
  return writer({
    asked: [asked],
    answers: list,
    reply: ({ title, items }) =>
      write(
        title,
        [...new Set(items)].map((text) => itemFor(text, undefined)),
      ),
    changes: {
      as: 'lines',
      read(present) {
        const { title = '', [items]: list } = isRecord(present) ? present : {};
        const rows = Array.isArray(list) ? list.map((item): Line => ({ text: textOf(item), of: item })) : [];
        return { title: String(title), lines: rows };
      },
      write: ({ title, lines }) =>
        write(
          title,
          lines.map(({ text, of }) => itemFor(text, of)),
        ),
    },
  });
}
