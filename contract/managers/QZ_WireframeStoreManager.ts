import { z } from 'zod';
import type { DBComponentRecord, StoreItemRecord } from '../records/SavedComponentRecord.ts';
import { type Calls, call, count, flag, id, longText, text, unread, user } from '../shapes.ts';

export interface ThemeItem {
  id: string;
  name: string;
}

const entry = z.object({ name: z.string().trim().min(1).max(200), type: text, description: text.default(''), modeType: text.default('') });
const openProject = z.object({ id: text.nullable() }).nullable();

export const QZ_WireframeStoreManager = {
  /** The stored designs of a kind of component. */
  listThemeComponents: call({ type: text }).answers<ThemeItem[]>(),
  /** A theme or a template of the store; null for an unknown id. */
  loadDBComponent: call(
    { id: text },
    { project: openProject },
    { isFile: flag },
    { flag: unread<boolean>().optional() },
  ).answers<DBComponentRecord | null>(),
  /** Gives a project the pictures and fonts of components that were copied in another project of the user. */
  loadCopiedComponents: call({ user }, { data: longText }, { project: openProject }).answers<DBComponentRecord>(),

  /** One page. The order "ideamode" lists the templates of boards. Without `approved`: what waits for review, for staff all of it. */
  getTemplatesByOrder: call(
    { category: text },
    { order: text },
    { username: unread<string>() },
    { approved: flag },
    { start: count },
    { count: count.max(200) },
    { searching: flag },
    { searchText: text },
    { itemType: z.enum(['template', 'uipack']) },
  ).answers<StoreItemRecord[]>(),
  getStoreFeaturedPacks: call({ user }).answers<StoreItemRecord[]>(),
  /** The store's entry of a pack that the user may change. */
  getPackEntry: call({ user }, { packId: id }).answers<StoreItemRecord | null>(),
  /** Whether the user looks after the store. */
  isStoreStaff: call({ user }).answers<boolean>(),

  /** Offers a pack for review, or changes its entry. Answers the id of the entry. */
  shareUIPack: call({ user }, { packId: id }, { entry }).answers<string>(),
  /** Offers components as a template for review. Answers its id. */
  addTemplate: call({ user }, { entry }, { data: longText }).answers<string>(),
  /** For staff. */
  updateTemplate: call({ user }, { item: z.object({ id, name: entry.shape.name, type: text, approved: flag, featured: flag }) }).answers(),
  /** For staff, and for who has offered it. */
  deleteTemplate: call({ user }, { item: z.object({ id }) }).answers(),
  /** Withdraws a pack; false unless the user has made it or owns its team. */
  deleteTemplateStore: call({ user }, { packId: id }).answers<boolean>(),
};
export type QZ_WireframeStoreManager = Calls<typeof QZ_WireframeStoreManager>;
