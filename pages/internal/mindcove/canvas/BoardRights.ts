import { Rights } from '#editor/canvas/Rights.ts';

export class BoardRights extends Rights {
  /** The tools work in play mode too. */
  override get mayAdd(): boolean {
    const { EDITOR, pageloaded, pageEditorLocked } = this.editor;
    return EDITOR && pageloaded && !pageEditorLocked;
  }
}
