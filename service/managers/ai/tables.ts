import { z } from 'zod';
import type { cells } from '#contract/ai/board-table.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { mostPictures } from '#contract/powerups/boardtable/operations.ts';
import { longText, text } from '#contract/shapes.ts';
import type { Writing } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { requirePictures } from './illustrating.ts';
import { drawPicture } from './pictures.ts';

/** What the window says of the lines that are to be written. */
const wanted = z.object({
  field: text.optional(),
  type: text.optional(),
  names: z.array(longText),
  lines: z.array(z.object({ name: longText, about: longText })).max(5000),
});
type Wanted = z.output<typeof wanted>;

interface Written {
  readonly fields: readonly object[];
  readonly rows: readonly unknown[];
  /** What it lacks. */
  readonly problem?: string;
}

type Write = (asked: string, asking: Writing) => Promise<Record<string, unknown>>;

/** Writes some cells of a table, a row, a field or more rows. It answers as a table of only these, with the operation that came along. */
export async function writeInTable(asking: Writing, write: Write): Promise<Record<string, unknown>> {
  const { tableOp, enableImages } = asking.data;
  const { kind = '', count } = Object(tableOp) as { kind?: string; count?: number };
  const about = wanted.parse(asking.data.wanted);
  const work = enableImages === true ? drawCells : kind === 'rows' ? writeRows(count) : writeCells(kind);
  const { problem, ...table }: Written = await work(asking, about, write);
  return { generatedboardtable: JSON.stringify(table), tableOp, ...(problem && { problem }) };
}

const ownWords = ({ data }: Writing) => String(data.userPrompt ?? '').trim();

/** A small model loses count of more. */
const portion = 20;

const writeCells =
  (kind: string) =>
  async (asking: Writing, { field, type, lines }: Wanted, write: Write) => {
    const own = ownWords(asking);
    const task = { fill: `Write "${field}" for each line.`, record: 'Write what is missing.', field: 'A new column:' }[kind] ?? '';
    const values: string[] = [];
    let name = field;
    let problem: unknown;
    for (let start = 0; start < lines.length; start += portion) {
      const some = lines.slice(start, start + portion);
      if (lines.length > portion)
        asking.tellProgress?.(0, { caption: `Writing ${start + 1} of ${lines.length}…`, share: start / lines.length });
      const content = some.map(({ about }, index) => `${index + 1} ${about}`).join('\n');
      // A new column is called by what the first lines have made of it.
      const userPrompt = [start > 0 && kind === 'field' ? `Write "${name}" for each line.` : task, own].filter(Boolean).join(' ');
      try {
        const written = (await write('gencells', { ...asking, data: { ...asking.data, userPrompt, content } })) as z.output<typeof cells>;
        name ??= written.name;
        values.push(...valuesFor(some, written.values));
      } catch (error) {
        // What is there already counts.
        if (!(error instanceof Refusal) || start === 0) throw error;
        problem = error;
        break;
      }
    }
    const left = lines.length - values.length;
    const lack = problem ? { problem: `The AI has left ${left} of ${lines.length} rows as they were.` } : {};
    if (kind === 'record') return { fields: lines.map((each) => ({ name: each.name })), rows: [values], ...lack };
    return { fields: [{ name: name ?? '', type: type ?? inferType(values) }], rows: values.map((value) => [value]), ...lack };
  };

/** In their order; where the model has left one out, by what each says that it belongs to. */
function valuesFor(lines: Wanted['lines'], values: z.output<typeof cells>['values']): string[] {
  if (values.length === lines.length) return values.map(({ value }) => value);
  const begins = (one: string, other: string) => one !== '' && other.toLowerCase().startsWith(one.toLowerCase());
  return lines.map(({ name, about }) => values.find(({ of }) => begins(of, name) || begins(of, about))?.value ?? '');
}

const writeRows =
  (count = 5) =>
  async (asking: Writing, { names, lines }: Wanted, write: Write) => {
    const has = lines.length > 0 ? `It has:\n${lines.map(({ about }) => about).join('\n')}\n\n` : '';
    const userPrompt = `A table with the fields ${names.join(', ')}. ${has}Write ${count} other rows for it. ${ownWords(asking)}`;
    const { present: _, content: __, ...data } = asking.data;
    const written = await write('QZ_BoardTable_ID', { ...asking, data: { ...data, userPrompt } as typeof asking.data });
    const { fields, rows: texts } = JSON.parse(String(written.generatedboardtable)) as { fields: { name: string }[]; rows: string[][] };
    const rows = texts.map((row) => row.map((text, index) => withoutName(text, fields[index]?.name)));
    const known = new Set(lines.map(({ name }) => name.toLowerCase()));
    const others = rows.filter(([first = '']) => !known.has(first.toLowerCase()));
    return { fields, rows: others.length > 0 ? others : rows };
  };

/** A model may write "City: Rome", as the rows were told to it. */
const withoutName = (text: string, name = '') =>
  name && text.toLowerCase().startsWith(`${name.toLowerCase()}:`) ? text.slice(name.length + 1).trim() : text;

/** A picture for each line, in the library of the project. */
async function drawCells(asking: Writing, { field = '', lines }: Wanted) {
  requirePictures(asking);
  const rows: unknown[][] = [];
  let failure: unknown;
  for (const { name, about } of lines.slice(0, mostPictures)) {
    const prompt = [about || name, ownWords(asking)].filter(Boolean).join('. ');
    try {
      const { reqid, imagemodeltype } = asking.data;
      const { imageID } = await drawPicture({ ...asking, data: { reqid, imagemodeltype, prompt } } as Writing);
      rows.push([[{ image: imageID, kind: 'image', name: name || 'Picture' }]]);
    } catch (error) {
      asking.signal.throwIfAborted();
      failure = error;
      rows.push([[]]);
    }
  }
  if (rows.every(([cell]) => (cell as unknown[]).length === 0)) throw failure ?? new Refusal('There is nothing to draw.');
  return { fields: [{ name: field, type: 'media' }], rows };
}
