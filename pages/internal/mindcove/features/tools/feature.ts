import { html, nothing } from 'lit';
import type { IconName } from '#common/icons.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { pillButton } from '../../window/tool-pill.ts';
import type { PillMenu } from './TopbarController.ts';

const controller = new Lazy('topbarController', async () => (await import('./TopbarController.ts')).TopbarController);

const toggle = (menu: PillMenu) => controller.run((topbar) => topbar.toggleMenu(menu));
const isOffered = ({ rights }: EditorController): boolean => rights.mayAdd;
const button = (menu: PillMenu, tip: string, name: IconName) => pillButton(menu, tip, name, toggle(menu));

/** The number of files uploaded so far, if several are on their way. */
function uploadBubble(): unknown {
  const files = qz_main.imageController;
  return files && files.totalCount > 1 ? html`<span class="board-bubble" aria-hidden="true">${files.uploadCount}</span>` : nothing;
}

/** The menus of the tool pill, from which components are added. */
export const tools: Feature = {
  controller,
  parts: {
    barMiddle: () => [
      button('qzAddAnythingBtn', 'Add anything (Ctrl + 2)', 'plus'),
      button('qzStationeryBtn', 'Stationery (Ctrl + 6)', 'note'),
      button('qzShapesBtn', 'Shapes and connectors', 'shape'),
      button('qzAssetsBtn', 'Shapes, icons and images (Ctrl + 4)', 'photo'),
      uploadBubble(),
      button('qzFramesBtn', 'Frames', 'frame'),
    ],
  },
  commands: [
    { label: 'Add Component', keys: ['Ctrl+2', 'Ctrl+k'], works: 'always', menu: 'page', isOffered, run: toggle('qzAddAnythingBtn') },
    { label: 'Add Shape/Image', keys: ['Ctrl+4'], works: 'always', menu: 'page', isOffered, run: toggle('qzAssetsBtn') },
    { label: 'Stationery', keys: ['Ctrl+6'], works: 'always', menu: 'page', isOffered, run: toggle('qzStationeryBtn') },
    { label: 'Edit mode', keys: ['Ctrl+e'], works: 'always', isOffered: ({ EDITOR }) => EDITOR, run: (editor) => editor.switchMode() },
  ],
};
