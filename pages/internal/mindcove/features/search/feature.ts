import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { ctrl } from '#common/utils/platform.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

const controller = new Lazy('boardSearch', async () => (await import('./BoardSearch.ts')).BoardSearch);
const toggle = controller.run((search) => search.toggle());

const button = () =>
  html`<button id="qzSearchBtn" class="qz-tool" aria-label="Search this board (${ctrl('F')})" aria-haspopup="dialog" @click=${toggle}>${icon('search')}</button>`;

/** Finds what stands on the board by its words. */
export const search: Feature<BoardController> = {
  controller,
  isPublic: true,
  parts: { barRight: ({ page }) => (page ? button() : nothing) },
  commands: [{ label: 'Search this board', keys: ['Ctrl+f'], works: 'always', run: toggle }],
};
