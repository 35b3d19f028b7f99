/*
 * Draws one start as a pressable tile, with its picture, name and detail. A click chooses it,
 * while a double click or Enter also takes it where the caller allows that. The picture is either
 * an icon or an outline in the proportions of the page.
 */
import './create.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import type { Start } from './starts.ts';

export interface TileActions {
  isChosen?: boolean;
  choose(): void;
  /** Called at a double click, and with Enter. */
  take?(): void;
}

export function startTile(start: Start, { isChosen, choose, take }: TileActions): TemplateResult {
  const press = (event: KeyboardEvent) => {
    // Key repeat is ignored so that holding Enter takes the start once. Without a take action,
    // Enter keeps its usual effect of clicking the button.
    if (event.key !== 'Enter' || event.repeat || !take) return;
    // Stops the browser's own click for Enter, which would choose a second time.
    event.preventDefault();
    choose();
    take();
  };
  return html`<button type="button" class="create-tile" aria-pressed=${isChosen ?? nothing} @click=${choose} @dblclick=${take ?? nothing} @keydown=${press}>
    ${startPicture(start, start.thumbnailURL)}<b class="qz-clip">${start.name}</b><small class="qz-clip">${start.detail}</small>
  </button>`;
}

/** A blank wireframe shows the shape of its pages, and what has no picture its icon. */
export function startPicture({ size, icon: name, tradeloft, isTemplate }: Start, address?: string): TemplateResult {
  const { width, height } = size ?? { width: 4, height: 3 };
  // The longer side is the one that is limited: 390 × 844 gets a height of 72%, 1280 × 800 a width
  // of 60%. A start without a size falls back to 4 × 3, so also 60% wide, and is marked as open.
  const shape = `aspect-ratio: ${width} / ${height}; ${width > height ? 'width: 60%' : 'height: 72%'}`;
  const sign = name ?? (tradeloft ? 'components' : isTemplate ? 'template' : undefined);
  const drawn = sign ? icon(sign, 'large') : html`<i class=${size ? '' : 'is-open'} style=${shape}></i>`;
  return html`<span class="qz-card-picture">${pictureIfAny(address)}${drawn}</span>`;
}
