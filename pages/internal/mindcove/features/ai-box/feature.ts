/*
 * Offers the AI box in two ways, by a button in the bar and by a command on the key "/", which
 * both end in the same lazily imported controller. The button is also the anchor of the box, so
 * the command depends on the button being drawn.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('aiBoxController', async () => (await import('./AIBox.ts')).AIBox);
const toggle = controller.run((box, anchor: HTMLElement) => box.toggle(anchor));

const button = () => document.getElementById('qzMindcoveAIBoxBtn');
const open = () => {
  const anchor = button();
  // Without the button nothing opens and the result is false; with it the result is undefined,
  // whatever `toggle` returns.
  return anchor ? void toggle(anchor) : false;
};

/** The AI box in the bar of a board. */
export const aiBox: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  commands: [
    {
      label: 'Create with AI',
      keys: ['/'],
      menu: 'page',
      isOffered: () => button() !== null,
      run: open,
    },
  ],
  parts: {
    barLeft: ({ isEditing }) =>
      isEditing && offersAI()
        ? html`<button id="qzMindcoveAIBoxBtn" class="qz-btn is-plain" aria-label="Create with AI" aria-haspopup="dialog" @click=${({ currentTarget }: Event) => toggle(currentTarget as HTMLElement)}>
            ${icon('wand')}<span>Create with AI</span>
          </button>`
        : nothing,
  },
};
