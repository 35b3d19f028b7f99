import { nothing } from 'lit';
import { ctrl } from '#common/utils/platform.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('exportController', async () => (await import('./ExportController.ts')).ExportController);

const openMenu = controller.run((exports, button: HTMLElement) => exports.openExportMenu(button));
const exportPage = controller.run((exports) => exports.exportWireframe());
const exportSelected = controller.run((exports) => exports.exportSelection());

const isOffered = ({ projectObj, pageloaded }: EditorController) =>
  pageloaded && !qz_main.REVISION && !(qz_main.PUBLIC && !projectObj?.enableExport);

/** Pages and selections leave the project as pictures, documents, project files and Figma nodes. */
export const exporting: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  parts: {
    barRight: (editor) =>
      isOffered(editor) ? toolButton('Export', 'download', ({ currentTarget }) => openMenu(currentTarget as HTMLElement)) : nothing,
  },
  keys: { always: { 'Ctrl+e': (editor) => isOffered(editor) && exportPage() } },
  menus: {
    selection: () => [{ label: 'Export selected', run: exportSelected }],
    page: () => [{ label: 'Export page', shortcut: qz_main.IDEAMODE ? '' : ctrl('E'), run: exportPage }],
  },
};
