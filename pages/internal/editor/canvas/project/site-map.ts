import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../EditorController.ts';

/**
 * Decides whether the user may change the site map, and tells them when not. Every button and feature that changes the list of pages asks
 * here.
 */
export const siteMapOperations = {
  /** Whether the user may change the site map. If not, they read why nothing happens. */
  admitsSiteMapChange(refusal = 'Permission denied by project owner: To change the site map'): boolean {
    if (!this.rights.mayChangeSiteMap) display_ActionIndicator(refusal);
    return this.rights.mayChangeSiteMap;
  },
} satisfies ThisType<EditorController>;
