/*
 * Writes tables whose columns have types, and changes them by lines. `read` turns the stored table
 * into one line per column head and per row, and `write` puts changed lines back into a table. A
 * cell that the model left alone is taken from the stored table and not from its text, because the
 * text does not show all that a cell holds. On both ways the texts are settled by the types of
 * their columns, and a text that its column would not keep is turned down with a reason.
 */
import type { z } from 'zod';
import { boardTable } from '#contract/ai/table.ts';
import { parseNumber } from '#contract/numbers.ts';
import { isRecord } from '#contract/plain-data.ts';
import {
  cellAligns,
  type FieldSummary,
  type NumberFormat,
  type TableFieldType,
  tableFieldTypes,
} from '#contract/powerups/boardtable/document.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { cellFromSpec, type FieldSpec, isKeptIn, readSpec, type TableSpec } from '#contract/powerups/boardtable/spec.ts';
import { linesOfTable, tableOfLines } from '../lines/grid-lines.ts';
import { WrongForm, wrongIn } from '../lines/lines.ts';
import { hearParts, tellParts, textPart } from '../lines/parts.ts';
import { choicePart, type FieldPart, type Fields, itemsIn, listed } from '../lines/planned-parts.ts';
import { settledColumns } from '../lines/settled-cells.ts';
import { writer } from '../writer.ts';

const parts: readonly FieldPart[] = [
  textPart('name'),
  choicePart('type', 'type', tableFieldTypes, 'text'),
  {
    name: 'options',
    // Options may be absent, a single value or a list; wrapping and flattening makes a list of all
    // three.
    say: ({ options }) => listed([options ?? []].flat().map(String)),
    hear: (field, text) => void Object.assign(field, { options: itemsIn(text) }),
  },
  choicePart('summary', 'summary', ['sum', 'average', 'min', 'max', 'none'] satisfies FieldSummary[]),
  {
    name: 'currency',
    say: ({ format }) => Object(format).currency,
    hear(field, currency) {
      // Style and currency leave together before a new one is set. A percent column that hears
      // "EUR" becomes a currency column, and an empty text leaves neither of the two, while the
      // other settings of the format stay.
      const { style: _, currency: __, ...format } = Object(field.format) as NumberFormat;
      field.format = currency ? { ...format, style: 'currency', currency } : format;
    },
  },
  {
    name: 'format',
    say: ({ format }) => (Object(format).style === 'percent' ? 'percent' : ''),
    hear(field, text) {
      if (text && text !== 'percent') throw new WrongForm(`“format: ${text}” has to be percent.`);
      // Currency and percent share the field `format`. An empty text therefore removes the style
      // only if it is percent, and a currency stays as it is.
      const { style, ...format } = Object(field.format) as NumberFormat;
      if (text || style === 'percent') field.format = text ? { ...format, style: 'percent' } : format;
    },
  },
  choicePart('align', 'align', cellAligns),
];

function fieldsOf({ columns, rows }: z.output<typeof boardTable>): FieldSpec[] {
  return columns
    .map((column) => (typeof column === 'string' ? { name: column } : column))
    .map(({ name, type, currency, format, ...more }, index) => {
      // A row shorter than the columns counts as empty where it ends.
      const texts = rows.map((row) => row[index] ?? '');
      // A stated currency comes before a stated format, and only without both do the cells decide.
      // The remaining fields from the model are spread last, so a summary among them replaces the
      // "none" that percentages bring.
      return {
        name,
        type: type ?? inferType(texts),
        ...(currency ? { format: { style: 'currency', currency } } : format ? asPercent : formatIn(texts)),
        ...(more as Partial<FieldSpec>),
      };
    });
}

/** Nobody adds percentages up. */
const asPercent = { format: { style: 'percent' }, summary: 'none' } as const satisfies Partial<FieldSpec>;

/** A column of "3 %" shows its sign, as it was written. */
const formatIn = (texts: readonly string[]): Partial<FieldSpec> => {
  // Empty cells have no say, but one written cell is needed. "3 %" beside an empty cell makes a
  // percent column; "3 %" beside "5" does not.
  const written = texts.filter((text) => text.trim());
  return written.length > 0 && written.every((text) => /%\s*$/.test(text) && parseNumber(text) !== undefined) ? asPercent : {};
};

const typesOf = (fields: readonly FieldSpec[]) => fields.map(({ type }) => type as TableFieldType | undefined);

/** Why a text cannot stand where it is: it would be lost. */
function misfitIn(fields: readonly FieldSpec[], rows: readonly (readonly (string | undefined)[])[]): string | undefined {
  // Gives the first misfit only. An undefined cell is read as empty, and an empty text is never
  // reported, as nothing of it could be lost.
  for (const [column, given] of fields.entries()) {
    const text = rows.map((row) => row[column] ?? '').find((text) => !isKeptIn(given, text));
    if (text) return `“${text}” cannot stand in “${given.name}”, which has the type ${given.type}.`;
  }
  return undefined;
}

/** A table of the board, whose columns have types. */
export default writer({
  asked: ['QZ_BoardTable_ID'],
  answers: boardTable.superRefine((table, { addIssue }) => {
    // Runs the same steps as `reply`, so that what they object to reaches the model while it can
    // still answer again.
    const fields = fieldsOf(table);
    const message = misfitIn(fields, table.rows) ?? wrongIn(() => settledColumns(table.rows, typesOf(fields)));
    if (message) addIssue({ code: 'custom', message });
  }),
  reply(table) {
    const fields = fieldsOf(table);
    return answer({ fields, rows: settledColumns(table.rows, typesOf(fields)) });
  },
  changes: {
    as: 'lines',
    // As `isText` is set, a row that begins with "# " is not taken for a heading, and the model is
    // not told that lines go along with others.
    read(present) {
      const { fields, rows, fills } = specOf(present);
      const heads = fields.map((field) => tellParts(field as unknown as Fields, parts));
      return { title: '', lines: linesOfTable(heads, textsOf(rows), fills), isText: true };
    },
    hint: () =>
      `After its name a column has, only where there is something: type (${tableFieldTypes.join(', ')}), options, summary (sum, average, min, max), currency, format (percent: 19 is 19%), align. A row that has a colour ends in it, as " | colour: #f8d7da". Votes come from people.`,
    write({ lines }, present) {
      const { fields, rows, fills = [] } = specOf(present);
      const texts = textsOf(rows);
      const { heads, columns, rows: from, texts: changed, fills: colours } = tableOfLines(lines, texts, fills);
      // `columns` holds the earlier place of each column, and nothing for a new one; the index -1
      // then finds no field. A head that reads as before keeps its field as it is, with whatever
      // the parts do not tell.
      const heard = heads.map((head, index): FieldSpec => {
        const before = fields[columns[index] ?? -1];
        if (before && tellParts(before as unknown as Fields, parts) === head) return before;
        const own = changed.map((row) => row[index] ?? '');
        // Only a new column has its type inferred, and only if its head names none. The copy
        // matters: `hearParts` writes into it, and the earlier field still has to show its old
        // type when `isNewType` compares the two.
        const field = { ...(before ?? { type: head.includes('| type: ') ? undefined : inferType(own), ...formatIn(own) }) };
        hearParts(field as Fields, head, parts);
        return field as FieldSpec;
      });
      const settled = settledColumns(
        changed.map((row) => row.map((text) => text ?? '')),
        typesOf(heard),
      );
      // An undefined text marks a cell that was not touched, and the stored cell is handed on
      // whole. A changed one takes its settled text, joined with what is known of the old cell.
      const cellAt = (row: number, column: number): unknown => {
        const known = rows[from[row] ?? -1]?.[columns[column] ?? -1];
        if (changed[row]?.[column] === undefined) return known ?? '';
        return withKnown(settled[row]?.[column] ?? '', known, heard[column]?.type);
      };
      // A column of another type has its old cells read anew.
      const isNewType = (column: number) => heard[column]?.type !== fields[columns[column] ?? -1]?.type;
      // Collects the texts that have to be checked. An untouched "soon" is checked if its column
      // turns from text into number, but stays undefined if the type remains, so that an old cell
      // does not block a change elsewhere.
      const read = changed.map((row, index) =>
        row.map((text, column) => text ?? (isNewType(column) ? texts[from[index] ?? -1]?.[columns[column] ?? -1] : undefined)),
      );
      const misfit = misfitIn(heard, read);
      if (misfit) throw new WrongForm(misfit);
      // `fills` is sent if there is a colour now or was one before; otherwise, taking away the
      // last colour would go unnoticed. In `from`, null stands for a new column or row.
      return answer({
        fields: heard,
        rows: changed.map((row, index) => row.map((_, column) => cellAt(index, column))),
        ...(colours.concat(fills).some(Boolean) && { fills: [...colours] }),
        from: { fields: columns.map((each) => each ?? null), rows: from.map((each) => each ?? null) },
      });
    },
  },
});

/** `from` says where the fields and the rows of a changed table have stood. */
const answer = (spec: TableSpec & { from?: object }) => ({ generatedboardtable: JSON.stringify(spec) });

/**
 * Content that cannot be read as a table counts as one without columns and rows.
 */
const specOf = (present: unknown) => readSpec(present) ?? { fields: [], rows: [] };

const textsOf = (rows: TableSpec['rows']): string[][] => rows.map((row) => row.map(textOf));

/** Notes have texts, and pictures addresses. */
const partText = (value: unknown): string => String(isRecord(value) ? (value.text ?? value.url) : value);
const isAddress = (value: unknown) => /^https?:/i.test(partText(value));

/**
 * The separator depends on the list: notes become "Ann; Bob", plain values "red, blue", and a list
 * of nothing but addresses has spaces. `withKnown` splits notes and pictures at the same signs, so
 * the two have to change together.
 */
function textOf(cell: unknown): string {
  const { value } = cellFromSpec(cell);
  if (typeof value === 'boolean') return value ? 'yes' : '';
  if (!Array.isArray(value)) return String(value ?? '');
  return value.map(partText).join(value.some(isRecord) ? (value.every(isAddress) ? ' ' : '; ') : value.every(isAddress) ? ' ' : ', ');
}

/** Notes and pictures that are still named keep their colours and names, and the cell keeps its look. */
function withKnown(text: string, known: unknown, type: FieldSpec['type']): unknown {
  const { value } = cellFromSpec(known);
  // Types other than these two have no mark, and their text stays in one piece. The lookbehind
  // lets a match begin only at the start of a run of spaces, which spares trying a long run from
  // each of its spaces.
  const mark = { stickies: /(?<!\s)\s*;\s*/, media: /\s+/ }[String(type)];
  const before = Array.isArray(value) ? value : [];
  // With the notes Ann and Bob, "Ann; Cy" gives the stored note of Ann and the bare text "Cy"; Bob
  // is dropped.
  const now = mark ? text.split(mark).map((part) => before.find((each) => partText(each) === part) ?? part) : text;
  return isRecord(known) && 'value' in known ? { ...known, value: now } : now;
}
