import { html, nothing } from 'lit';
import type { IconName } from '#common/icons.ts';
import { ctrl } from '#common/utils/platform.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { pillButton } from '../../window/tool-pill.ts';
import type { TopMenu } from './TopbarController.ts';

const controller = new Lazy('topbarController', async () => (await import('./TopbarController.ts')).TopbarController);

const toggle = (menu: TopMenu) => controller.run((topbar) => topbar.toggleMenu(menu));
const button = (menu: TopMenu, tip: string, name: IconName) => pillButton(menu, tip, name, toggle(menu));

const toggleAssets = toggle('qzAssetsBtn');

/** Of several files that are on their way. */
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
  keys: {
    always: {
      'Ctrl+2': toggle('qzAddAnythingBtn'),
      'Ctrl+k': toggle('qzAddAnythingBtn'),
      'Ctrl+4': toggleAssets,
      'Ctrl+6': toggle('qzStationeryBtn'),
    },
  },
  menus: {
    page: () => [
      { label: 'Add Component', shortcut: ctrl('2'), run: toggle('qzAddAnythingBtn') },
      { label: 'Add Shape/Image', shortcut: ctrl('4'), run: toggleAssets },
      { label: 'Stationery', shortcut: ctrl('6'), run: toggle('qzStationeryBtn') },
    ],
  },
};
