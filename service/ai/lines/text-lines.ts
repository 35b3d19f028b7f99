import type { Lines } from '../writer.ts';

/** A text whose lines a model changes one by one. */
export const linesOfText = (text: unknown): Lines => ({
  title: '',
  isText: true,
  lines: String(text ?? '')
    .split('\n')
    .map((text) => ({ text })),
});

export const textOfLines = ({ lines }: Lines): string => lines.map(({ text }) => text).join('\n');
