/*
 * Hooks the pack code into the editor through a selection menu entry, the buttons of the mode bar
 * and a receiver for `uipackUpdate`. Each reaches the controller through one shared Lazy.
 */
import { html, nothing } from 'lit';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('packController', async () => {
  // The component list is requested alongside the import and awaited with it; a rejection of
  // either fails the load.
  const [{ PackController }] = await Promise.all([import('./PackController.ts'), qz_main.editorController?.use('componentList')]);
  return PackController;
});

const saveOption = (option: 'save' | 'new') => controller.run((packs) => packs.editSavedComponent(option));

/** Symbols, and the packs that a team makes. */
export const packs: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  notInFiles: true,
  menus: {
    selection: () => [{ label: 'Save as Component', icon: 'components', run: controller.run((packs) => packs.openAddComponentHandler()) }],
  },
  parts: {
    modeBar: ({ EDITCOMPMODE }) =>
      EDITCOMPMODE
        ? html`<button class="qz-btn" @click=${saveOption('new')}>Save as new</button>
            <button class="qz-btn is-main" @click=${saveOption('save')}>Save</button>`
        : nothing,
  },
  receivers: {
    uipackUpdate({ symbolid }: { symbolid?: string }) {
      // The refresh is not waited for. The controller is involved only when the message names a
      // symbol.
      void qz_main.componentList?.refreshPacks();
      return symbolid && controller.run((packs) => packs.followSymbol(symbolid))();
    },
  },
};
