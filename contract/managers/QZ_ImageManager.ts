import { z } from 'zod';
import type { ArtworkEntry } from '../artwork.ts';
import type { ImageRecord } from '../records/ImageRecord.ts';
import { type Calls, call, company, count, flag, id, projectId, text, user } from '../shapes.ts';

const kind = z.enum(['shapes', 'icons', 'illustrations']);

const image = z.object({ id: text, name: text, projectid: projectId });

export const QZ_ImageManager = {
  /** The image library of a project, the newest first. */
  list: call({ company }, { projectId }).answers<ImageRecord[]>(),
  renameImage: call({ user }, { company }, { image }).answers(),
  deleteImage: call({ user }, { company }, { image }).answers(),
  /** A picture of the web that a window may not read itself; `data` is base64. */
  downloadImageGenUI: call({ url: z.string().max(8000) }, { purpose: text }).answers<{ data: string; mimeType: string }>(),
  /** Keeps a picture without its background under a new id, and answers that; an empty text where nothing was cut out. */
  removeBackgroundImage: call({ projectId }, { company }, { imageId: id }, { newId: id }, { address: text }).answers<string>(),
  /** The pictures of a pack. With `searchesAll` the first argument is a text to find in all packs, each giving at most `limit`. */
  listArtwork: call({ pack: text }, { kind }, { searchesAll: flag.nullish() }, { limit: count.nullish() }).answers<ArtworkEntry[]>(),
};
export type QZ_ImageManager = Calls<typeof QZ_ImageManager>;
