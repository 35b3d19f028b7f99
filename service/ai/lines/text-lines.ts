import { DomUtils } from 'htmlparser2';
import { parseShallow } from '../../base/shallow.ts';
import type { ContentLines } from '../writer.ts';

/** What a formatted text says, with its lines. */
export const textOfMarkup = (markup: string): string =>
  DomUtils.textContent(parseShallow(markup.replaceAll(/<br\b[^<>]*>|<\/(?:div|p|li|h\d)>/gi, '\n')))
    .replaceAll('\u00a0', ' ')
    .trim();

/** A text whose lines a model changes one by one. */
export const linesOfText = (text: unknown): ContentLines => ({
  title: '',
  isText: true,
  lines: String(text ?? '')
    .split('\n')
    .map((text) => ({ text })),
});

export const textOfLines = ({ lines }: ContentLines): string => lines.map(({ text }) => text).join('\n');
