/*
 * Offers the palette as a panel and a search command, which both reach the list through one Lazy
 * with a dynamic import.
 */
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('componentList', async () => (await import('./ComponentList.ts')).ComponentList);

/** What can be placed on a page. */
export const palette: Feature = {
  controller,
  panel: {
    id: 'qzNavElementBtn',
    title: 'Elements',
    icon: 'category',
    key: '2',
    isOffered: (editor) => editor.isEditing,
    tools: controller.draw((list) => list.tools),
    content: controller.draw((list) => list.element),
  },
  commands: [{ label: 'Search elements', keys: ['Ctrl+k'], run: controller.run((list) => list.focusSearch()) }],
  // As long as there is no list, reconnecting has nothing to refresh.
  reconnected: () => qz_main.componentList?.refreshPacks(),
};
