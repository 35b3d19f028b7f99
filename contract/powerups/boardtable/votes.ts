import { type BoardTable, fieldValueIn, readBoardTable, setValue, type TableField, type TableRow, tableForm } from './document.ts';

/** What a vote of a cell stands under. */
export const voteKey = (rowId: string, fieldId: string): string => `${rowId} ${fieldId}`;

const votersIn = (row: TableRow, field: TableField) => (fieldValueIn(row, field) as string[] | undefined) ?? [];

/** Whether a user has given as many votes in a field as it allows. */
export const isAtLimit = ({ rows }: BoardTable, field: TableField, userId: string): boolean =>
  Number(field.limit) > 0 && rows.filter((row) => votersIn(row, field).includes(userId)).length >= Number(field.limit);

interface Vote {
  readonly by: string;
  readonly key: string;
  readonly isWithdrawn?: boolean | undefined;
}

const fieldOf = ({ cols, rows }: BoardTable, key: string) => {
  const field = cols.find(({ id, type }) => type === 'votes' && key.endsWith(` ${id}`));
  const row = field && rows.find(({ id }) => voteKey(id, field.id) === key);
  return row && { field, row };
};

/** The vote limit of a field, when this vote would exceed it; undefined otherwise. */
export function limitFor(text: string, { by, key, isWithdrawn }: Vote): number | undefined {
  const table = readBoardTable(tableForm.read(text));
  const cell = fieldOf(table, key);
  const isMore = !isWithdrawn && cell !== undefined && !votersIn(cell.row, cell.field).includes(by);
  return isMore && isAtLimit(table, cell.field, by) ? cell.field.limit : undefined;
}

/** The text of a table after somebody has voted in a cell of it, or has taken the vote back. One too many changes nothing. */
export function tableAfterVote(text: string, vote: Vote): string {
  const table = readBoardTable(tableForm.read(text));
  const cell = fieldOf(table, vote.key);
  if (!cell || limitFor(text, vote)) return text;
  const others = votersIn(cell.row, cell.field).filter((each) => each !== vote.by);
  setValue(cell.row, cell.field.id, vote.isWithdrawn ? others : [...others, vote.by]);
  return tableForm.write(table);
}
