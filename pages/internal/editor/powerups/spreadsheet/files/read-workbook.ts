import { strFromU8, unzipSync } from 'fflate';
import type { SheetSeed } from '#contract/powerups/spreadsheet.ts';
import { bringSheet } from './bring-sheet.ts';
import { readOfficeOpen } from './office-open.ts';
import { readOpenDocument } from './open-document.ts';
import { remarksOn } from './remarks.ts';

export interface ReadWorkbook {
  /** Those that show there and hold something, with their formulas. */
  readonly sheets: readonly SheetSeed[];
  /** What is otherwise than in the file, in sentences; empty for nothing. */
  readonly remarks: string;
}

/** All that is read of a workbook, in bytes: none that a board can hold is larger. */
const largest = 200e6;
const wanted = /^(?:(?:content|styles)\.xml|xl\/(?:[^/]+|_rels\/[^/]+|(?:worksheets(?:\/_rels)?|tables)\/[^/]+)\.(?:xml|rels))$/;

/** Reads an .xlsx or .ods file; throws for one that is no workbook. What its author has hidden stays out of a board that others see. */
export async function readWorkbook(file: Blob): Promise<ReadWorkbook> {
  let size = 0;
  const parts = unzipSync(new Uint8Array(await file.arrayBuffer()), {
    filter({ name, originalSize }) {
      if (!wanted.test(name)) return false;
      size += originalSize;
      if (size > largest) throw new RangeError('This workbook is too large');
      return true;
    },
  });
  const read = (name: string) =>
    new DOMParser().parseFromString(parts[name] ? strFromU8(parts[name]) : '<none/>', 'application/xml').documentElement;
  const sheets = parts['content.xml'] ? readOpenDocument(read) : readOfficeOpen(read);
  if (sheets.length === 0) throw new TypeError('This file is no workbook');
  const shown = sheets.filter(({ isHidden }) => !isHidden);
  const brought = shown.map(({ name, cells }) => ({ name, ...bringSheet(cells()) }));
  const hasHidden = shown.length < sheets.length || brought.some((each) => each.hasHidden);
  return { sheets: brought.flatMap(({ seed }) => (Object.keys(seed.data).length > 0 ? seed : [])), remarks: remarksOn(brought, hasHidden) };
}
