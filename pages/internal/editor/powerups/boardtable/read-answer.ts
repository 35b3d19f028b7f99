import { pictureAddress } from '#common/media/picture-address.ts';
import type { TableStyle } from '#contract/powerups/boardtable/document.ts';
import { readSpec, tableFromSpec } from '#contract/powerups/boardtable/spec.ts';
import { type BoardTable, type TablePerson, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { readTableFile } from './data.ts';

/** A table of the AI: a record of fields and rows, or a text of cells. Nothing where it is neither. */
export function tableFromReply(raw: unknown, style: TableStyle | undefined, people: readonly TablePerson[]): BoardTable | undefined {
  if (!raw) return undefined;
  const spec = readSpec(raw);
  if (spec) return spec.fields.length > 0 ? tableFromSpec({ ...spec, style: { ...style, ...spec.style } }, people) : undefined;
  const grid = typeof raw === 'string' && !/^\s*[{[]/.test(raw) ? readTableFile(raw, '') : [];
  return grid.length > 0 ? tableFromGrid(grid, style, people) : undefined;
}

/** The service names pictures that it has drawn by their ids in the library. */
export function withAddresses(raw: unknown): unknown {
  const spec = readSpec(raw);
  const withAddress = (item: unknown) => {
    const { image, url } = Object(item) as { image?: unknown; url?: unknown };
    return typeof image === 'string' && !url ? { ...Object(item), url: pictureAddress(image) } : item;
  };
  return spec && { ...spec, rows: spec.rows.map((row) => row.map((cell) => (Array.isArray(cell) ? cell.map(withAddress) : cell))) };
}
