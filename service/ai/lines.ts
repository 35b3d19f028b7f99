import type { LineChanges } from '../../contract/ai/changes.ts';
import type { Line, Lines } from './kind.ts';

/** As the model reads them. */
export const numbered = ({ title, lines }: Lines): string =>
  [`Title: ${title}`, ...lines.map(({ text }, index) => `${index + 1} ${text}`)].join('\n');

/** The lines after a model's changes, which all speak of the old numbers. One that names no line does nothing. */
export function changeLines({ title, lines }: Lines, answer: LineChanges): Lines {
  const first: Line[] = [];
  const rows = lines.map((line) => ({ own: [line] as Line[], added: [] as Line[] }));
  for (const change of answer.changes) {
    const row = rows[('id' in change ? change.id : change.after) - 1];
    if (change.do === 'add') (row ?? (change.after > 0 ? rows.at(-1) : undefined) ?? { added: first }).added.push({ text: change.text });
    else row?.own.splice(0, 1, ...(change.do === 'write' ? row.own.map((line) => ({ ...line, text: change.text })) : []));
  }
  return { title: answer.title ?? title, lines: [...first, ...rows.flatMap(({ own, added }) => [...own, ...added])] };
}

/** A line whose time stands behind it, as in "Order desks (2027-04-15)". */
export const withTime = (text: string, time: string | undefined): string => (time ? `${text} (${time})` : text);

/** The text and the time of such a line; brackets with anything else belong to the text. */
export function splitTime(line: string): { text: string; time: string } {
  const [, text = line, time = ''] = /^(.*\S)\s*\((?:due |until )?(\d{4}[\d\s:–to-]*)\)$/.exec(line) ?? [];
  return { text: text.trim(), time };
}

/** The day on this machine, like 2027-03-14. */
export const dayOf = (date: Date): string => date.toLocaleDateString('sv');
