import { z } from 'zod';
import type { ArtworkEntry } from '../artwork.ts';
import { type Calls, call, count, flag, text } from '../shapes.ts';

const kind = z.enum(['shapes', 'icons', 'illustrations']);

export const QZ_ImageManager = {
  /** The pictures of a pack. With `searchesAll` the first argument is a text to find in all packs, each giving at most `limit`. */
  listArtwork: call({ pack: text }, { kind }, { searchesAll: flag.nullish() }, { limit: count.nullish() }).answers<ArtworkEntry[]>(),
};
export type QZ_ImageManager = Calls<typeof QZ_ImageManager>;
