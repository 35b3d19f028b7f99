import { offersAI } from '#common/utils/ai.ts';
import { convertItem } from '../../components/base/converting.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

export const aiToolsPanelId = 'qzNavAIToolsBtn';

const controller = new Lazy('aiToolPanels', async () => (await import('./ToolPanels.ts')).ToolPanels);

/** The tools with which the AI writes, draws and reviews, each in its own panel; and what it can make of a component. */
export const aiTools: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  panel: {
    id: aiToolsPanelId,
    title: 'AI tools',
    icon: 'wand',
    isOffered: ({ EDITOR }) => EDITOR && offersAI(),
    content: controller.draw((panels) => panels.panel()),
  },
  commands: [
    {
      label: 'Create with AI',
      icon: 'wand',
      keys: ['/'],
      menu: 'page',
      isOffered: offersAI,
      run: (editor) => offersAI() && editor.openNavBar(aiToolsPanelId),
    },
  ],
  menus: {
    selection: (editor) => [convertItem(editor, editor.selectedItems)],
  },
};
