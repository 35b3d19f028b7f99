import type { Fetched } from '../base/fetch-outside.ts';

/** The text of an iCalendar feed with each line whole. One may be folded in the middle of a letter. */
export const unfoldCalendar = ({ body }: Pick<Fetched, 'body'>): string =>
  Buffer.from(
    Buffer.from(body)
      .toString('latin1')
      .replace(/\r?\n[ \t]/g, ''),
    'latin1',
  ).toString();
