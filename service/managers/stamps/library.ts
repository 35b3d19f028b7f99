import { cataloguePath, type StampCatalogue, templatePath, thumbPath } from '#contract/powerups/floor-plan/library.ts';
import { registerStamps } from '#contract/powerups/floor-plan.ts';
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
import { planOf } from './templates/draft.ts';
import { familyFlat, house, studio, twoRooms } from './templates/homes.ts';
import { cafePlan, officePlan } from './templates/places.ts';

/** A category is a file with its stamps, and its line here. */
const categories = [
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
  { id: 'openings', label: 'Doors and windows', stamps: openings },
];

const stamps = categories.flatMap((category) => category.stamps);
/** Every file of the library by its path, made when it is asked for. */
const files = new Map(
  stamps.flatMap(({ stamp, draw, drawThumb }) => [[stamp.file, draw] as const, [thumbPath(stamp), drawThumb] as const]),
);

const byKey = new Map(stamps.map(({ stamp }) => [stamp.key, stamp]));
const templates = [studio, twoRooms, familyFlat, house, officePlan, cafePlan];
for (const template of templates) files.set(templatePath(template.id), () => JSON.stringify(planOf(template, byKey)));

export const stampCatalogue: StampCatalogue = {
  categories: categories.map(({ id, label }) => ({ id, label })),
  assets: stamps.map(({ stamp }) => stamp),
  templates: templates.map(({ id, label, rooms }) => ({ id, label, rooms: rooms.map(([, type, x, y, w, h]) => ({ type, x, y, w, h })) })),
};
// Plans that come without entries have furniture of its real size, and by its name.
registerStamps(stampCatalogue.assets);

files.set(cataloguePath, () => JSON.stringify(stampCatalogue));

/** Reads a file of the library of stamps; undefined for one that it does not have. */
export const readStampFile = (path: string): string | undefined => files.get(path)?.();

/** All files of the library of stamps, by their paths. */
export const stampFiles = (): Map<string, string> => new Map(Array.from(files, ([path, make]) => [path, make()]));
