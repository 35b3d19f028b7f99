/*
 * Offers export in the editor as a button in the bar and two commands. The controller's module
 * sits behind a dynamic import that `Lazy` holds, and each action reaches it through
 * `controller.run`.
 */
import { nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('exportController', async () => (await import('./ExportController.ts')).ExportController);

const openMenu = controller.run((exports, button: HTMLElement) => exports.openExportMenu(button));
const exportPage = controller.run((exports) => exports.exportWireframe());
const exportSelected = controller.run((exports) => exports.exportSelection());

/**
 * Nothing is offered before the page has loaded. In public view the project must also allow
 * export, and a missing project counts as a no.
 */
const isOffered = ({ projectObj, pageloaded }: EditorController) => pageloaded && !(qz_main.PUBLIC && !projectObj?.enableExport);

/** Pages and selections leave the project as pictures, documents, project files and Figma nodes. */
export const exporting: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  parts: {
    barRight: (editor) =>
      isOffered(editor) ? toolButton('Export', 'download', ({ currentTarget }) => openMenu(currentTarget as HTMLElement)) : nothing,
  },
  commands: [
    { label: 'Export selected', icon: 'download', menu: 'selection', run: exportSelected },
    {
      label: 'Export page',
      icon: 'download',
      keys: ['Ctrl+e'],
      works: 'always',
      menu: 'page',
      // The shortcut works even where the button is not drawn, so the condition is checked again
      // here.
      run: (editor) => isOffered(editor) && exportPage(),
    },
  ],
};
