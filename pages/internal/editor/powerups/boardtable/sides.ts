import { isFromRight, runsFromRight } from '#common/utils/from-right.ts';
import { type CellAlign, fieldValueIn } from '#contract/powerups/boardtable/document.ts';
import { displayText, formatDate, type TablePerson } from '#contract/powerups/boardtable/values.ts';
import type { TableField, TableRow } from '#contract/powerups/boardtable.ts';

/** Where nobody has chosen a side, words begin where they are read from. */
export const chosenSide = ({ align, type }: TableField): CellAlign | undefined => align ?? (type === 'number' ? 'right' : undefined);

/** Words that stand in boxes of their own tell the cell nothing of their direction. */
export const isOfNames = ({ type }: TableField): boolean => /^(?:select|multi|person|stickies)$/.test(type);

/** Where cells begin that hold no words in the letters of their user: the name of the field stands above them. */
export function sideOfCells(field: TableField): CellAlign | undefined {
  if (field.type === 'text' || isOfNames(field)) return undefined;
  return field.type === 'date' && isFromRight(formatDate('2027-01-02')) ? 'right' : 'left';
}

/** On which side a cell stands, or the name of its field, whether somebody has chosen it or not. */
export function shownSide(field: TableField, row?: TableRow, people?: readonly TablePerson[]): CellAlign {
  const words = row ? displayText(fieldValueIn(row, field), field, people) : field.name;
  return row?.st?.[field.id]?.a ?? chosenSide(field) ?? (row ? undefined : sideOfCells(field)) ?? (runsFromRight(words) ? 'right' : 'left');
}
