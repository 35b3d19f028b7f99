import { plainText } from '#contract/powerups/design/marks.ts';
import type { DesignPage } from '#contract/powerups/design.ts';

/** What stands on a page, the lowest layer first. A table has a line for each row. */
export const textsOn = ({ els }: DesignPage): string[] =>
  els.flatMap((element) => {
    if (element.type === 'table') return element.rows.map((row) => row.map(inOneLine).join(' | '));
    return element.type === 'text' ? inOneLine(element.text) : [];
  });

const inOneLine = (text: string) => plainText(text).replace(/\s+/g, ' ').trim();
