/*
 * Writes cells of a board table as text or as pictures. `writeInTable` checks what the window sent
 * and picks one of three workers, which all answer with fields, rows and perhaps a problem. The
 * two that write text ask through the `write` function they are given, while `drawCells` draws its
 * pictures one after another.
 */
import { z } from 'zod';
import { type TableFieldType, tableFieldTypes } from '#contract/powerups/boardtable/document.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { mostTablePictures } from '#contract/powerups/boardtable/operations.ts';
import { isKeptIn } from '#contract/powerups/boardtable/spec.ts';
import { longText, text } from '#contract/shapes.ts';
import { settledColumns } from '../../ai/lines/settled-cells.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import type { cells } from '../../ai/writers/cells.ts';
import { Refusal } from '../../Refusal.ts';
import { requirePictures } from './illustrating.ts';
import { drawPicture } from './pictures.ts';

/** What the window says of the lines that are to be written. */
const wanted = z.object({
  field: text.optional(),
  type: z.enum(tableFieldTypes as [TableFieldType, ...TableFieldType[]]).optional(),
  form: longText.optional(),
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

/**
 * It is handed in because `writing.ts`, which has the real one, imports this file: an import back
 * would close a circle.
 */
type Write = (asked: string, asking: AnyAsking) => Promise<Record<string, unknown>>;

/** Writes some cells of a table, a row, a field or more rows. It answers as a table of only these, with the operation that came along. */
export async function writeInTable(asking: AnyAsking, write: Write): Promise<Record<string, unknown>> {
  const { tableOp, enableImages } = asking.data;
  const { kind = '', count } = Object(tableOp) as { kind?: string; count?: number };
  const about = wanted.parse(asking.data.wanted);
  // Pictures come first: with `enableImages` the kind of operation is not looked at.
  const work = enableImages === true ? drawCells : kind === 'rows' ? writeRows(count) : writeCells(kind);
  const { problem, ...table }: Written = await work(asking, about, write);
  return { generatedboardtable: JSON.stringify(table), tableOp, ...(problem && { problem }) };
}

const ownWords = ({ data }: AnyAsking) => String(data.userPrompt ?? '').trim();

const writeCells =
  (kind: string) =>
  async (asking: AnyAsking, { field, type, form, lines }: Wanted, write: Write) => {
    const task =
      { fill: `Write ${form ?? JSON.stringify(field)} for each line.`, record: 'Write what is missing.', field: 'A new column:' }[kind] ??
      '';
    const userPrompt = [task, ownWords(asking)].filter(Boolean).join(' ');
    // The number in front is the key by which an answer finds its line again, counted from 1, as
    // in `2 City: Rome`.
    const content = lines.map(({ about }, index) => `${index + 1} ${about}`).join('\n');
    const written = (await write('gencells', { ...asking, data: { ...asking.data, userPrompt, content } })) as z.output<typeof cells>;
    // A value that `isKeptIn` turns down counts as missing. If a line is answered twice, the later
    // value wins, and a number beyond the lines is never looked up.
    const said = new Map(
      written.values.flatMap(({ line, value }) => (isKeptIn({ name: '', ...(type && { type }) }, value) ? [[line, value] as const] : [])),
    );
    const values = lines.map((_, index) => said.get(index + 1) ?? '');
    const left = lines.filter((_, index) => !said.has(index + 1)).length;
    const lack = left > 0 ? { problem: `The AI has left ${left} of ${lines.length} rows as they were.` } : {};
    // A record lies crosswise: its lines are the fields of a single row, so three lines give three
    // fields and one row of three values. For a column they give three rows of one value.
    if (kind === 'record') return { fields: lines.map((each) => ({ name: each.name })), rows: [values], ...lack };
    const column = type ?? inferType(values);
    const rows = settledColumns(
      values.map((value) => [value]),
      [column],
    );
    return { fields: [{ name: field ?? written.name, type: column }], rows, ...lack };
  };

const writeRows =
  (count = 5) =>
  async (asking: AnyAsking, { names, lines }: Wanted, write: Write) => {
    const userPrompt = `A table with the columns ${names.join(', ')}. Write ${count} rows for it, which it does not have yet. ${ownWords(asking)}`;
    // `present` stays out of the request, and the lines go along as `content` instead.
    const { present: _, ...data } = asking.data;
    const content = lines.map(({ about }) => about).join('\n');
    const written = await write('QZ_BoardTable_ID', { ...asking, data: { ...data, userPrompt, content } as typeof asking.data });
    return JSON.parse(String(written.generatedboardtable)) as Written;
  };

/** A picture for each line, in the library of the project. */
async function drawCells(asking: AnyAsking, { field = '', lines }: Wanted) {
  requirePictures(asking);
  const rows: unknown[][] = [];
  let failure: unknown;
  for (const { name, about } of lines.slice(0, mostTablePictures)) {
    const prompt = [about || name, ownWords(asking)].filter(Boolean).join('. ');
    try {
      const { reqid, imagemodeltype } = asking.data;
      const { imageID } = await drawPicture({ ...asking, data: { reqid, imagemodeltype, prompt } } as AnyAsking);
      rows.push([[{ image: imageID, kind: 'image', name: name || 'Picture' }]]);
    } catch (error) {
      // A cancelled request ends the whole loop. After another failure the line gets an empty
      // cell, so that the rows stay in step with the lines.
      asking.signal.throwIfAborted();
      failure = error;
      rows.push([[]]);
    }
  }
  // `every` also holds when there are no rows, which leads to the refusal. If all pictures failed,
  // the last failure is thrown, but a single picture is enough for an answer.
  if (rows.every(([cell]) => (cell as unknown[]).length === 0)) throw failure ?? new Refusal('There is nothing to draw.');
  return { fields: [{ name: field, type: 'media' }], rows };
}
