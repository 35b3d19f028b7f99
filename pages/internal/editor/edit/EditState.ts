import type { QZ_Component } from '../components/base/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { Owner } from '../model/PropertyStore.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { services } from '../model/services.ts';

/** What the topics of the edit manager share. */
export class EditState {
  /** The components copied last, as text. */
  copied = '';
  copyStylesComp: QZ_Component | null = null;

  constructor(readonly editor: EditorController) {}

  /** The open page, while the user may change it. */
  get page(): QZ_Page | null {
    const { page, pageloaded, pageEditorLocked } = this.editor;
    return pageloaded && !pageEditorLocked ? page : null;
  }

  get selected(): Owner[] {
    return this.editor.componentSelect.map(({ item }) => item);
  }

  /** The selected components, with those of selected groups, bottom first. */
  get selectedComponents(): QZ_Component[] {
    return this.page?.groupManager.componentsOf(this.selected) ?? [];
  }

  select(items: readonly Owner[]): void {
    services().editorController?.selectItems?.(items);
  }
}
