import { table } from '#contract/ai/table.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { cellFromSpec, type FieldSpec, readSpec, type TableSpec } from '#contract/powerups/boardtable/spec.ts';
import { type ChangedGrid, gridOfLines, linesOfGrid, type Texts } from '../grid-lines.ts';
import { writer } from '../writer.ts';

/** What a model could only lose: pictures, notes, votes and people. */
const isHidden = ({ type }: FieldSpec) => /^(?:media|icon|stickies|votes|person)$/.test(type ?? 'text');

/** A table of the board. The model writes texts; what types they are shows in them. */
export default writer({
  asked: ['QZ_BoardTable_ID'],
  answers: table,
  reply({ columns, rows }) {
    const fields = columns.map((name, index): FieldSpec => ({ name, type: inferType(rows.map((row) => row[index] ?? '')) }));
    return answer({ fields, rows });
  },
  changes: {
    as: 'lines',
    read: (present) => ({ title: '', lines: linesOfGrid(textsOf(present).texts) }),
    write({ lines }, present) {
      const { spec, seen, texts } = textsOf(present);
      return answer(changed(spec, seen, gridOfLines(lines, texts)));
    },
  },
});

/** `from` says where the fields and the rows of a changed table have stood. */
const answer = (spec: TableSpec & { from?: object }) => ({ generatedboardtable: JSON.stringify(spec) });

function textsOf(present: unknown): { spec: TableSpec; seen: readonly number[]; texts: Texts } {
  const spec = readSpec(present) ?? { fields: [], rows: [] };
  const seen = spec.fields.flatMap((field, index) => (isHidden(field) ? [] : [index]));
  const rows = spec.rows.map((row) => seen.map((index) => textOf(row[index])));
  return { spec, seen, texts: [seen.map((index) => spec.fields[index]?.name ?? ''), ...rows] };
}

function textOf(cell: unknown): string {
  const { value } = cellFromSpec(cell);
  if (typeof value === 'boolean') return value ? 'yes' : '';
  return Array.isArray(value) ? value.join(', ') : String(value ?? '');
}

/** The fields that the model has not seen come back to their places. */
function changed({ fields, rows }: TableSpec, seen: readonly number[], { rows: from, columns, texts }: ChangedGrid) {
  const [names = [], ...lines] = texts;
  const order: { readonly from: number | undefined; readonly at: number }[] = columns.map((column, at) => ({
    from: column === undefined ? undefined : seen[column],
    at,
  }));
  for (const [index, field] of fields.entries()) if (isHidden(field)) order.splice(index, 0, { from: index, at: -1 });
  const fieldAt = ({ from, at }: (typeof order)[number]): FieldSpec => {
    const known = from === undefined ? undefined : fields[from];
    return known
      ? { ...known, name: names[at] || known.name }
      : { name: names[at] ?? '', type: inferType(lines.map((line) => line[at] ?? '')) };
  };
  const places = from.slice(1).map((row) => (row === undefined ? undefined : row - 1));
  const cellAt =
    (line: number) =>
    (column: (typeof order)[number]): unknown => {
      const row = places[line];
      return lines[line]?.[column.at] ?? (row === undefined || column.from === undefined ? '' : (rows[row]?.[column.from] ?? ''));
    };
  return {
    fields: order.map(fieldAt),
    rows: lines.map((_, line) => order.map(cellAt(line))),
    from: { fields: order.map((each) => each.from ?? null), rows: places.map((row) => row ?? null) },
  };
}
