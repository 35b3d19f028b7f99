import { type Calls, call, text, unread } from '../shapes.ts';

export interface ThemeItem {
  id: string;
  name: string;
}

export const QZ_WireframeStoreManager = {
  /** The stored designs of a kind of component. */
  listThemeComponents: call({ type: text }).answers<ThemeItem[]>(),
  /** `data` is the XML of the component; null for an unknown id. */
  loadDBComponent: call({ id: text }, { project: unread<unknown>() }, { isFile: unread<boolean>() }, { flag: unread<boolean>() }).answers<
    (ThemeItem & { data: string; theme: boolean }) | null
  >(),
};
export type QZ_WireframeStoreManager = Calls<typeof QZ_WireframeStoreManager>;
