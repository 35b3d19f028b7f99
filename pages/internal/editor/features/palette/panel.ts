/*
 * Describes the side panel of the palette; its tools and content read the list from qz_main at
 * each call, so they follow a list that is replaced.
 */
import { html, nothing } from 'lit';
import { icon } from '../../../common/icons.ts';
import type { SidePanel } from '../../window/side-panels.ts';

export const palettePanel: SidePanel = {
  id: 'qzNavElementBtn',
  title: 'Elements',
  icon: 'category',
  isForEditors: true,
  tools: () => {
    const list = qz_main.componentList;
    // Folding is offered from two groups on; missing groups count as none.
    if (!list || Object.keys(list.groups ?? {}).length < 2) return nothing;
    return html`<button class="qz-tool is-small" title="Open or close all groups" aria-label="Open or close all groups" @click=${() => list.toggleCategoryHandler()}>
      ${icon('fold')}
    </button>`;
  },
  content: () => qz_main.componentList?.element,
};
