/*
 * Draws the bar over an opened prototype from its present state, and passes each press on to the
 * prototype, its view or the editor. It keeps no state, so it has to be drawn again when the
 * screen or the selecting changes.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { QZ_PrototypeLite_ID } from './QZ_PrototypeLite_ID.ts';

/** The buttons over a prototype in use: to play it, to pick what shall change, and to go from screen to screen, round and round. */
export function navigation(prototype: QZ_PrototypeLite_ID): unknown {
  const { presence, view, isPicture, isSelecting, editor } = prototype;
  if (isPicture || !presence.isOpen || !prototype.getDisplayURL()) return nothing;
  // The index counts from zero, so the first of three screens reads 1 / 3.
  const { screenIndex, screenCount } = view;
  const steps = html`${toolButton('Previous screen', 'chevron-left', () => view.navigate('prev'))}
    <span class="prototype-place">${screenIndex + 1} / ${screenCount}</span>
    ${toolButton('Next screen', 'chevron-right', () => view.navigate('next'))}`;
  const toggle = () => (isSelecting ? prototype.exitSelectMode() : prototype.startSelectFromSettings());
  // The select button stays while selecting even if canSelect answers no, since it is also the way
  // out.
  const parts = [
    screenCount >= 2 && steps,
    !presence.isFocused && toolButton('Play', 'player-play', () => void editor.enterFocusMode(prototype)),
    (isSelecting || prototype.canSelect()) &&
      html`<button class="qz-btn ${isSelecting ? 'is-main' : ''}" aria-pressed=${isSelecting} @click=${toggle}>
        ${icon('click')}${isSelecting ? 'Click what shall change' : 'Select to edit'}
      </button>`,
  ].filter(Boolean);
  // A focused prototype with one screen that cannot be selected in leaves no parts, and then no
  // empty bar is drawn.
  return parts.length > 0
    ? html`<div class="qz-float prototype-bar ${isSelecting ? 'is-selecting' : ''}" role="toolbar" aria-label="Prototype">${parts}</div>`
    : nothing;
}
