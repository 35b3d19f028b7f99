import type { Role } from '../../../contract/records/ProjectRecord.ts';
import { EditorController } from './EditorController.ts';
import type { ProjectStore } from './store/ProjectStore.ts';
import { EditorWindow } from './window/EditorWindow.ts';

/** The main object of an editor window. The boot sets its fields, then `onLoadInterface` starts the editor. */
export class QZ_Main {
  readonly editorController = new EditorController();
  FILEMODE = false;
  OFFLINE = false;
  VIEWER = false;
  RENDER = false;
  PUBLIC = false;
  PERMISSION: Role = 'Owner';

  async onLoadInterface(store: ProjectStore): Promise<void> {
    const editor = this.editorController;
    editor.VIEWER = this.VIEWER;
    editor.EDITOR = !this.VIEWER;
    new EditorWindow(editor, document.body);
    await editor.openProject(store);
    editor.start();
  }
}
