import { cataloguePath, type StampCatalogue } from '../../../contract/powerups/floor-plan/library.ts';
import { openings } from './openings.ts';

/** A category is a file with its stamps, and its line here. */
const categories = [{ id: 'openings', label: 'Doors and windows', stamps: openings }];

const stamps = categories.flatMap((category) => category.stamps);
const byFile = new Map(stamps.map((drawn) => [drawn.stamp.file, drawn]));

export const catalogue: StampCatalogue = {
  categories: categories.map(({ id, label }) => ({ id, label })),
  assets: stamps.map(({ stamp }) => stamp),
};

/** Nothing for a file that the library does not have. */
export const drawStamp = (file: string): string | undefined => byFile.get(file)?.draw();

/** All that the library serves, by its path. */
export const stampFiles = (): Map<string, string> =>
  new Map([[cataloguePath, JSON.stringify(catalogue)], ...Array.from(byFile, ([file, { draw }]) => [file, draw()] as const)]);
