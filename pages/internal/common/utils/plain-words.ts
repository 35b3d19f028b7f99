import { htmlDecode } from './escaping.ts';

/** What a rich text says, in one line. */
export const plainWords = (markup: string): string =>
  htmlDecode(markup.replaceAll(/<(?:br|\/(?:p|div|li))\b[^>]*>/gi, ' ').replaceAll(/<[^>]*>/g, ''))
    .replaceAll(/\s+/g, ' ')
    .trim();
