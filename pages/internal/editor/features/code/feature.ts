/*
 * Describes the code mode to the editor: its button, what it draws over the canvas, its menu entry
 * and the messages it listens to. The controller is imported on demand. Entering the mode and
 * exporting go through `controller.run`, while the other paths use the controller only if it is
 * already there.
 */
import { nothing } from 'lit';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('buildController', async () => (await import('./BuildController.ts')).BuildController);

/**
 * Does nothing before the controller exists. It serves both a changed list and a restored
 * connection.
 */
const refresh = () => qz_main.buildController?.refresh();

/** Pages, and parts of them, as the source code that the AI writes. */
export const codeMode: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  notInFiles: true,
  mode: {
    id: 'qzNavBuildBtn',
    title: 'Code',
    icon: 'code',
    isOn: ({ CURRENTMODE }) => CURRENTMODE === 'build',
    enter: controller.run((build) => build.enter()),
    leave: () => qz_main.buildController?.leave(),
  },
  parts: { overCanvas: ({ CURRENTMODE }) => (CURRENTMODE === 'build' ? qz_main.buildController?.draw() : nothing) },
  menus: {
    selection: (editor: EditorController) => [
      editor.isEditing && { label: 'Export to code', icon: 'code', run: controller.run((build) => build.exportCode()) },
    ],
  },
  receivers: {
    codefiles: refresh,
    getaicredits: () => qz_main.buildController?.editor.redraw(),
    // Hands over the text of a file while it is being written.
    codepart: ({ fileid, text }: { fileid: string; text: string }) => qz_main.buildController?.showPart(fileid, text),
  },
  reconnected: refresh,
};
