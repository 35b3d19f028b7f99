/*
 * Draws the whole board from the state of the storyboard: the head with title, views and search,
 * and below it the frames or the entries. Nothing is kept here; what the user does goes back to
 * the storyboard as a change, a view mode or a selection. The view is keyed by its mode, so lit
 * builds new elements when the mode changes instead of reusing those of the view before.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import type { Storyboard } from '../../../../../../contract/powerups/storyboard.ts';
import { choice } from '../../../../common/widgets/fields/choices.ts';
import { drawEntries } from './draw-entries.ts';
import { drawFrames } from './draw-frames.ts';
import type { QZ_StoryBoard_ID, ViewMode } from './QZ_StoryBoard_ID.ts';

/** A title and a search over one of three views, or over the settings. */
export function drawBoard(storyboard: QZ_StoryBoard_ID, board: Storyboard): TemplateResult {
  const { viewMode, storyboardTheme, isFitted } = storyboard;
  const theme = storyboardTheme === 'dark' ? 'dark' : 'light';
  const view = viewMode === 'frames' ? drawFrames(storyboard, board) : drawEntries(storyboard, board, viewMode);
  // A click on a card, button or input finds that element and stops at the ??; a click elsewhere
  // gives null and so empties the selection.
  const deselect = ({ target }: Event) => (target as Element).closest('.storyboard-card, button, input') ?? storyboard.selectFrames([]);
  return html`<div class="storyboard ${isFitted && viewMode === 'frames' ? 'is-fitted' : ''}" data-theme=${theme} @click=${deselect}>
    ${head(storyboard, board)}
    <div class="storyboard-scroll qz-scroll">${keyed(viewMode, view)}</div>
  </div>`;
}

function head(storyboard: QZ_StoryBoard_ID, { settings }: Storyboard): TemplateResult {
  const { writing, isPicture, viewMode } = storyboard;
  const { boardTitle, storyboardSettings } = settings;
  const { enableCharacters, enableScenes } = storyboardSettings.features;
  const title = {
    label: 'Board title',
    text: boardTitle ?? '',
    write: (boardTitle: string) => storyboard.change('setboardtitle', { boardTitle }),
  };
  // Frames are always there; the other two join when their feature is on. With both features off
  // one view is left, and the choice below is not drawn.
  const views = {
    frames: 'Frames',
    ...(enableCharacters && { characters: 'Characters' }),
    ...(enableScenes && { customScenes: 'Scenes' }),
  } as Record<ViewMode, string>;
  const hasViews = !isPicture && Object.keys(views).length > 1;
  return html`<header class="powerup-head">
    ${writing.title('board', title, boardTitle || 'Storyboard')}
    ${hasViews ? choice('View', { value: viewMode, write: (mode) => storyboard.setViewMode(mode) }, views) : nothing}
    ${storyboard.search.field()}
  </header>`;
}
