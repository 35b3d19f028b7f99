import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { EditorController } from '../EditorController.ts';
import type { Awaited } from './arriving.ts';

/** The state that the topics of the edit manager share. */
export class EditState {
  /** The components copied last, as text. */
  copied = '';
  /** Resolves when what the user has asked for has come to the page, or is late. */
  adding: Promise<void> | null = null;
  /** What they have asked for last, until then. */
  latest: Awaited | null = null;
  copyStylesComp: QZ_Component | null = null;

  constructor(readonly editor: EditorController) {}

  /** The open page, while the user may change it. */
  get page(): QZ_Page | null {
    const { page, pageloaded, pageEditorLocked } = this.editor;
    return pageloaded && !pageEditorLocked ? page : null;
  }

  /** The selected components and groups, while the user may change them. */
  get selected(): readonly Owner[] {
    return this.page ? this.editor.selectedItems : [];
  }
}
