/*
 * Offers the library of symbols and packs in a panel and in the project menu, both just while the
 * board is being edited. One list, imported on demand, draws the panel's tools as well as its
 * content.
 */
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('componentList', async () => (await import('./BoardComponentList.ts')).BoardComponentList);

const open = (editor: EditorController) => () => editor.openNavBar('qzNavElementBtn');

/** The board's symbols and its team's packs, and where new content goes. */
export const boardLibrary: Feature = {
  controller,
  panel: {
    id: 'qzNavElementBtn',
    title: 'Symbols and packs',
    icon: 'components',
    isOffered: (editor) => editor.isEditing,
    tools: controller.draw((list) => list.tools),
    content: controller.draw((list) => list.element),
  },
  menus: { project: (editor) => [editor.isEditing && { label: 'Symbols and packs', icon: 'components', run: open(editor) }] },
  // Packs may have changed while the connection was gone. Without a list there is nothing to
  // refresh.
  reconnected: () => qz_main.componentList?.refreshPacks(),
};
