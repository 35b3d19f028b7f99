import type { ContentLine, ContentLines } from '../writer.ts';

/** Why an answer cannot be taken. The model reads it, and answers once more. */
export class WrongForm extends Error {}

/** Why `take` cannot take an answer, where it can not. */
export function wrongIn(take: () => unknown): string | undefined {
  try {
    take();
    return undefined;
  } catch (error) {
    if (error instanceof WrongForm) return error.message;
    throw error;
  }
}

/** The text of numbered lines, as a model reads it. */
export const numbered = ({ title, lines, isText }: ContentLines): string =>
  [...(title || !isText ? [`Title: ${title}`] : []), ...lines.map(({ text }, index) => `${index + 1} ${text}`)].join('\n');

/** A line that says something of all others, as "Shades: Greens". */
export function lineOfAll(mark: string) {
  const isIt = ({ of, text }: ContentLine) => (of === undefined ? text.startsWith(mark) : of === mark);
  return {
    /** Nothing where it would say nothing. */
    tell: (said: string): ContentLine[] => (said ? [{ text: mark + said, of: mark }] : []),
    read: (lines: readonly ContentLine[]) => ({
      said: lines.findLast(isIt)?.text.replace(mark, '').trim(),
      others: lines.filter((line) => !isIt(line)),
    }),
  };
}

export const isHeading = ({ text }: Pick<ContentLine, 'text'>) => text.startsWith('# ');

/** "> > Tickets" stands two levels below the root of a tree. */
export const marksIn = (text: string): number => /^[>\s]*/.exec(text)?.[0].replaceAll(/\s/g, '').length ?? 0;
