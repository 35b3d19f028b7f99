import { QZ_Permission } from '#common/QZ_Permission.ts';
import type { EditorController } from './EditorController.ts';

/** The rights of the user at this moment. Whoever changes something asks this; `EDITOR` alone says that the role allows it. */
export class Rights {
  constructor(protected readonly editor: EditorController) {}

  /** The open page takes edits: the window shows it for that, and no co-editor holds it. */
  get mayChangePage(): boolean {
    const { isEditing, pageloaded, pageEditorLocked } = this.editor;
    return isEditing && pageloaded && !pageEditorLocked;
  }

  /** The tools and the libraries may add to the open page. */
  get mayAdd(): boolean {
    return this.mayChangePage;
  }

  /** Power-ups of the open page let the user work inside. */
  get mayWorkInside(): boolean {
    const { isEditing, pageEditorLocked } = this.editor;
    return (isEditing || this.mayAdd) && !pageEditorLocked;
  }

  /** The user votes, ticks and plays along, also who only looks, where a room hears of it. */
  get mayTakePart(): boolean {
    const { EDITOR, RENDER, pageEditorLocked, projectObj } = this.editor;
    if (qz_main.PUBLIC || qz_main.SUGGESTMODE || RENDER || pageEditorLocked || projectObj?.readonly) return false;
    return EDITOR || Boolean(qz_main.rtc?.newRealtime);
  }

  /** The user writes comments, also who only looks, where the service vouches for the author. */
  get mayComment(): boolean {
    const { EDITOR, projectObj } = this.editor;
    return !qz_main.PUBLIC && (EDITOR || (qz_main.rtc?.isNumbered === true && !projectObj?.readonly));
  }

  /** The project's list of pages may change, whatever the window shows. */
  get mayChangeSiteMap(): boolean {
    return this.editor.EDITOR && !qz_main.SUGGESTMODE && !QZ_Permission.deny(this.editor.projectObj, 'canChangeSiteMap');
  }

  /** Pictures and other files may come into the library of the project. */
  get mayUpload(): boolean {
    return this.editor.EDITOR && !QZ_Permission.deny(this.editor.projectObj, 'canUploadImage');
  }

  /** The user decides for everybody in the project. */
  get mayManage(): boolean {
    return this.editor.EDITOR && (qz_main.PERMISSION === 'Owner' || qz_main.PERMISSION === 'Admin');
  }
}
