import { mergeLists } from './merge-lists.ts';

/**
 * `theirs` with what was changed from `base` to `mine`, for lines of cells with commas between them. Of a cell that both have changed,
 * `mine` stays, unless it `yields`. Where that would put rows of one table beside columns of another, the whole of it does.
 */
export function mergeTables(base: string, mine: string, theirs: string, yields = false): string {
  if (yields) return mergeTables(base, theirs, mine);
  if (mine === theirs || theirs === base) return mine;
  if (mine === base) return theirs;
  const tables = [base, mine, theirs].map((text) => text.split('\n').map((line) => line.split(','))) as unknown as [Table, Table, Table];
  let haveMet = false;
  const mergeCell = (base: unknown, mine: unknown, theirs: unknown) => {
    haveMet ||= mine !== base && theirs !== base && mine !== theirs;
    return mine === base ? theirs : mine;
  };
  const merged = mergeLists(...tables, (...rows) => mergeLists(...(rows as [Row, Row, Row]), mergeCell).join(',')) as (string | Row)[];
  const [shape, ...shapes] = tables.map((table) => table.map(({ length }) => length).join());
  return haveMet && shapes.some((each) => each !== shape) ? mine : merged.map(String).join('\n');
}

type Row = readonly string[];
type Table = readonly Row[];
