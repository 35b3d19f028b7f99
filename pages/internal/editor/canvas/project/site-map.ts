import { QZ_Permission } from '#common/QZ_Permission.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../EditorController.ts';

/** The right to change the project's list of pages. What changes it asks here, whichever button or feature has called it. */
export const siteMapOperations = {
  get mayChangeSiteMap(): boolean {
    return this.EDITOR && !qz_main.SUGGESTMODE && !QZ_Permission.deny(this.projectObj, 'canChangeSiteMap');
  },

  /** Whether the user may change the site map. If not, they read why nothing happens. */
  admitsSiteMapChange(refusal = 'Permission denied by project owner: To change the site map'): boolean {
    if (!this.mayChangeSiteMap) display_ActionIndicator(refusal);
    return this.mayChangeSiteMap;
  },
} satisfies ThisType<EditorController>;
