import { z } from 'zod';
import type { StoreItemRecord } from '../records/SavedComponentRecord.ts';
import { type Calls, call, count, id, text, user } from '../shapes.ts';

export interface DashTemplateRecord extends Pick<StoreItemRecord, 'id' | 'name' | 'description' | 'thumbnailURL' | 'imageURL'> {
  /** "ideamode" for a board's template. */
  appType: string;
  /** The categories, with commas between them. */
  catType: string;
}

const query = z.object({ tag: z.enum(['all', 'wireframe', 'board']), category: text, searchText: text });
export type GalleryQuery = z.output<typeof query>;

/** The gallery of the home view: the templates of both editors. */
export const QZ_DashboardTemplateManager = {
  /** One page. A session keeps the order of its first page, whatever is added or used meanwhile. */
  listTemplates: call({ user }, { sessionId: id }, { query }, { start: count }, { count: count.max(200) }).answers<DashTemplateRecord[]>(),
  clearSession: call({ sessionId: id }).answers(),
};
export type QZ_DashboardTemplateManager = Calls<typeof QZ_DashboardTemplateManager>;
