/*
 * Draws the whole storyboard: a head, and below it the frames, one of the entry lists or the
 * settings screen. The storyboard's own state decides which, and the board supplies the content.
 * While the settings are open they replace both the view and the usual head, which then offers
 * only a way back. The functions keep no state; the controls call the storyboard.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { choice, toolButton } from '#common/widgets/fields/choices.ts';
import type { Storyboard } from '#contract/powerups/storyboard.ts';
import { viewerTools } from '../base/viewer-tools.ts';
import { drawEntries } from './draw-entries.ts';
import { drawFrames } from './draw-frames.ts';
import type { QZ_StoryBoard_ID, ViewMode } from './QZ_StoryBoard_ID.ts';

/** A title and a search over one of three views, or over the settings. */
export function drawStoryboard(storyboard: QZ_StoryBoard_ID, board: Storyboard): TemplateResult {
  const { viewMode, storyboardTheme, isFitted, settingsScreen } = storyboard;
  const theme = storyboardTheme === 'dark' ? 'dark' : 'light';
  // A function, so that the cards are not built while the settings screen takes their place.
  const view = () => (viewMode === 'frames' ? drawFrames(storyboard, board) : drawEntries(storyboard, board, viewMode));
  // Characters and scenes share one template, which lit would reuse when the view changes. The key
  // makes it discard the old elements and start afresh.
  const content = settingsScreen?.draw(board) ?? html`<div class="storyboard-scroll qz-scroll">${keyed(viewMode, view())}</div>`;
  // Clicks bubble up to the outermost element. Those on a card, button or input leave the
  // selection alone; a click anywhere else clears it.
  const deselect = ({ target }: Event) => (target as Element).closest('.storyboard-card, button, input') ?? storyboard.selectFrames([]);
  const isWhole = isFitted && viewMode === 'frames';
  // The settings come first, so a fitted board loses that look while they are open. Fitting
  // applies to the frames alone.
  const look = settingsScreen ? 'is-in-settings' : isWhole ? 'is-fitted' : '';
  return html`<div class="storyboard ${look}" data-theme=${theme} @click=${deselect}>
    <header class="powerup-head">${settingsScreen ? settingsHead(storyboard) : head(storyboard, board)}</header>
    ${content}
  </div>`;
}

const settingsHead = (storyboard: QZ_StoryBoard_ID) =>
  html`<h2 class="powerup-title qz-clip">Storyboard settings</h2>
    <button class="qz-btn" @click=${() => storyboard.closeSettings()}>${icon('check')}Done</button>`;

function head(storyboard: QZ_StoryBoard_ID, { scenes, settings }: Storyboard): TemplateResult {
  const { writing, isPicture, isReadonly, viewMode } = storyboard;
  const { boardTitle, storyboardSettings } = settings;
  const { enableCharacters, enableScenes } = storyboardSettings.features;
  const write = (boardTitle: string) => storyboard.change('setboardtitle', { boardTitle });
  const title = { label: 'Board title', text: boardTitle ?? '', write };
  // Spreading `false` adds no key, so a feature that is off has no view to choose. With both off
  // only `Frames` remains, and the chooser is left out below.
  const views = {
    frames: 'Frames',
    ...(enableCharacters && { characters: 'Characters' }),
    ...(enableScenes && { customScenes: 'Scenes' }),
  } as Record<ViewMode, string>;
  // `every` is true for an empty list, so a board without scenes is blank as well.
  const isBlank = scenes.every(({ frames }) => frames.length === 0);
  const hasViews = !isPicture && Object.keys(views).length > 1;
  return html`${writing.title('board', title, boardTitle || 'Storyboard')}
    ${hasViews ? choice('View', { value: viewMode, write: (mode) => storyboard.setViewMode(mode) }, views) : nothing}
    ${storyboard.search.field()}
    ${viewerTools(storyboard, isBlank, () => void storyboard.openExport())}
    ${isReadonly ? nothing : toolButton('Storyboard settings', 'settings', () => void storyboard.openSettings())}`;
}
