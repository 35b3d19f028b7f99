import { type TableAnswer, table } from '#contract/ai/table.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { cellFromSpec, type FieldSpec, readSpec, type TableSpec } from '#contract/powerups/boardtable/spec.ts';
import { writer } from '../writer.ts';

/** What a model could only lose: pictures, notes, votes and people. */
const isHidden = ({ type }: FieldSpec) => /^(?:media|icon|stickies|votes|person)$/.test(type ?? 'text');

/** A table of the board. The model writes texts; what types they are shows in them. */
export default writer({
  asked: ['QZ_BoardTable_ID'],
  answers: table,
  reply: (answer, { present }) => ({ generatedboardtable: JSON.stringify(write(answer, readSpec(present))) }),
  changes: {
    as: 'whole',
    /** Names of fields and of rows, which are in their first cells. */
    without({ columns, rows }, names) {
      const stays = (_: unknown, index: number) => !names.has(columns[index] ?? '');
      const left = rows.filter(([first = '']) => !names.has(first));
      return { columns: columns.filter(stays), rows: left.map((row) => row.filter(stays)) };
    },
    read(present) {
      const { fields, rows } = readSpec(present) ?? { fields: [], rows: [] };
      const seen = fields.flatMap((field, index) => (isHidden(field) ? [] : [index]));
      return { columns: seen.map((index) => fields[index]?.name ?? ''), rows: rows.map((row) => seen.map((index) => textOf(row[index]))) };
    },
  },
});

function textOf(cell: unknown): string {
  const { value } = cellFromSpec(cell);
  if (typeof value === 'boolean') return value ? 'yes' : '';
  return Array.isArray(value) ? value.join(', ') : String(value ?? '');
}

/** The fields that the model has not seen come back to their places, with the cells of the rows that are still there. */
function write({ columns, rows: texts }: TableAnswer, before: TableSpec = { fields: [], rows: [] }): TableSpec {
  const fields = columns.map((name, index): FieldSpec => {
    const known = before.fields.find((field) => field.name === name && !isHidden(field));
    return known ?? { name, type: inferType(texts.map((row) => row[index] ?? '')) };
  });
  const first = before.fields.findIndex((field) => !isHidden(field));
  const known = new Map(before.rows.map((row) => [textOf(row[first]), row]));
  const rows = texts.map((row): unknown[] => [...row]);
  for (const [index, field] of before.fields.entries()) {
    if (!isHidden(field)) continue;
    fields.splice(index, 0, field);
    for (const [place, row] of rows.entries()) row.splice(index, 0, known.get(texts[place]?.[0] ?? '')?.[index] ?? '');
  }
  return { fields, rows };
}
