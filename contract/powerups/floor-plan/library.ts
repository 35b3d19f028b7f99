import type { Room } from './document.ts';
import type { Stamp } from './stamps.ts';

/** What the library of stamps lists, in the order in which it shows. */
export interface StampCatalogue {
  readonly categories: readonly { readonly id: string; readonly label: string }[];
  readonly assets: readonly Stamp[];
  readonly templates?: readonly PlanTemplate[];
}

/** A furnished plan to begin with, which lies in a file of its own. Its rooms are enough for a small picture. */
export interface PlanTemplate {
  readonly id: string;
  readonly label: string;
  readonly rooms: readonly Pick<Room, 'type' | 'x' | 'y' | 'w' | 'h'>[];
}

/** The folder of the library, among those of the artwork, and its list in there. */
export const stampFolder = 'floorplan';
export const cataloguePath = 'manifest/manifest.json';
export const templatePath = (id: string): string => `templates/${id}.json`;
/** How a stamp of the library shows in a list. */
export const thumbPath = ({ key }: Stamp): string => `thumbs/${key}.svg`;

const opening = (key: string, label: string, w: number, h: number, aliases: readonly string[]): Stamp => ({
  key,
  label,
  aliases,
  cat: 'openings',
  w,
  h,
  file: `stamps/${key}.svg`,
});

/** Doors and windows, which the tools place before the library has come. */
export const OPENINGS: readonly Stamp[] = [
  opening('door-single', 'Door', 1.8, 1.8, ['entrance', 'hinged', 'swing']),
  opening('door-double', 'Double door', 3.2, 1.6, ['french', 'entrance', 'hinged', 'swing']),
  opening('door-sliding', 'Sliding door', 3.6, 0.4, ['glass', 'terrace', 'patio', 'balcony']),
  opening('window-small', 'Small window', 1.2, 0.4, ['bathroom', 'narrow']),
  opening('window-single', 'Window', 2.4, 0.4, ['glass', 'pane']),
  opening('window-double', 'Double window', 3.6, 0.4, ['glass', 'panes', 'casement']),
  opening('window-wide', 'Panorama window', 6, 0.4, ['glass', 'large', 'front']),
];
