import { QZ_Permission } from '#common/QZ_Permission.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** The state that the topics of the revision controller share. */
export class RevisionState {
  /** The revisions of `listedPage`, the newest first. */
  revisionCollection: QZ_Revision[] = [];
  listedPage: QZ_Page | null = null;
  listing: 'loading' | 'failed' | 'ready' = 'loading';
  /** Counts the listings: only the answer to the last one shows. */
  listings = 0;
  selectedRevision: QZ_Revision | null = null;
  /** The project has changed since the last revision. */
  revisionChanged = false;
  showsAutomatic = true;

  constructor(readonly editor: EditorController) {}

  /** A board has only one page. */
  get canAddPages(): boolean {
    return (
      this.editor.isEditing &&
      this.editor.rights.mayChangeSiteMap &&
      this.editor.features.some(({ controller }) => controller?.name === 'pageController')
    );
  }

  /** The record of "qzRevisionItem" and an id. */
  getRevisionByHTMLID(itemId: string): QZ_Revision | null {
    return this.revisionCollection.find(({ id }) => itemId === `qzRevisionItem${id}`) ?? null;
  }

  /** Tells the user when the owner does not allow this. */
  isDenied(permission: Parameters<typeof QZ_Permission.deny>[1], deed: string): boolean {
    const needsEditor = permission === 'canDeleteRevision' && !this.editor.EDITOR;
    const isDenied = needsEditor || QZ_Permission.deny(this.editor.projectObj, permission);
    if (isDenied) display_ActionIndicator(`Permission denied by project owner: To ${deed} revision`);
    return isDenied;
  }

  /** Tells the user when there is none. */
  chosen(): QZ_Revision | null {
    if (!this.selectedRevision) display_ActionIndicator('No revision selected!');
    return this.selectedRevision;
  }
}
