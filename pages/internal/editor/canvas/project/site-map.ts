import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../EditorController.ts';

/** What changes the project's list of pages asks here, whichever button or feature has called it. */
export const siteMapOperations = {
  /** Whether the user may change the site map. If not, they read why nothing happens. */
  admitsSiteMapChange(refusal = 'Permission denied by project owner: To change the site map'): boolean {
    if (!this.rights.mayChangeSiteMap) display_ActionIndicator(refusal);
    return this.rights.mayChangeSiteMap;
  },
} satisfies ThisType<EditorController>;
