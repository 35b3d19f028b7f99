import { cataloguePath, type StampCatalogue } from '../../../contract/powerups/floor-plan/library.ts';
import { bathroom } from './furniture/bathroom.ts';
import { bedroom, kids } from './furniture/bedroom.ts';
import { building } from './furniture/building.ts';
import { cafe } from './furniture/cafe.ts';
import { dining } from './furniture/dining.ts';
import { garden } from './furniture/garden.ts';
import { kitchen } from './furniture/kitchen.ts';
import { living } from './furniture/living.ts';
import { office } from './furniture/office.ts';
import { utility } from './furniture/utility.ts';
import { openings } from './openings.ts';

/** A category is a file with its stamps, and its line here. */
const categories = [
  { id: 'openings', label: 'Doors and windows', stamps: openings },
  { id: 'living', label: 'Living room', stamps: living },
  { id: 'dining', label: 'Dining room', stamps: dining },
  { id: 'kitchen', label: 'Kitchen', stamps: kitchen },
  { id: 'bedroom', label: 'Bedroom', stamps: bedroom },
  { id: 'kids', label: 'Kids room', stamps: kids },
  { id: 'bathroom', label: 'Bathroom', stamps: bathroom },
  { id: 'utility', label: 'Hall, laundry and garage', stamps: utility },
  { id: 'office', label: 'Office', stamps: office },
  { id: 'cafe', label: 'Café and shop', stamps: cafe },
  { id: 'garden', label: 'Balcony and garden', stamps: garden },
  { id: 'building', label: 'Stairs and building', stamps: building },
];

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
