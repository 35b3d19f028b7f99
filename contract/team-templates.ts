import { z } from 'zod';
import type { StoreItemRecord } from './records/SavedComponentRecord.ts';
import { count, id, longText, projectId, text } from './shapes.ts';

/** Each is posted as JSON, with the user's `username`, `password` and `company` beside its fields. */
export const teamActions = {
  list: { q: text.default(''), offset: count.default(0), limit: count.max(200) },
  /** Saves a template for the team of the project. `picture` is a PNG in base64. */
  save: { project: projectId, name: z.string().trim().min(1).max(200), category: text, data: longText, picture: longText },
  delete: { id },
};

export type TeamAction = keyof typeof teamActions;
export type TeamFields<Action extends TeamAction> = z.input<z.ZodObject<(typeof teamActions)[Action]>>;

/** Plain JSON, so its date is a text. */
export interface TeamTemplateRow
  extends Pick<StoreItemRecord, 'id' | 'name' | 'type' | 'itemType' | 'modeType' | 'author' | 'thumbnailURL' | 'imageURL'> {
  createDate: string;
  mine: boolean;
}

/** A refusal is `{ error }`. */
export interface TeamAnswers {
  list: { templates: TeamTemplateRow[] };
  save: { id: string };
  delete: { id: string };
}
