import { htmlDecode } from './escaping.ts';

/** The plain text of a rich text, in one line. */
export const plainWords = (markup: string): string =>
  htmlDecode(markup.replaceAll(/<(?:br|\/(?:p|div|li))\b[^>]*>/gi, ' ').replaceAll(/<[^>]*>/g, ''))
    .replaceAll(/\s+/g, ' ')
    .trim();
