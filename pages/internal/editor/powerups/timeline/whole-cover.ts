/*
 * Draws the cover of an item uncropped by any choice of its own, as one button that hands the
 * address of the file to the caller's `open`.
 */
import '../planning/item-parts.css';
import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import type { Covered, Folders } from '#contract/powerups/planning.ts';
import { getCoverMediaUrl, getCoverThumbnailUrl } from '../planning/covers.ts';

/** A cover as a button that opens it: the picture itself, or a video's thumbnail and else its first frame. */
export function wholeCover(folders: Folders, { coverType, coverFileID }: Covered, open: (url: string) => void): unknown {
  // Without a file, or with another type of cover, the address is empty and nothing is drawn.
  const url = coverFileID && (coverType === 'image' || coverType === 'video') ? getCoverMediaUrl(folders, coverFileID) : '';
  if (!url) return nothing;
  const isVideo = coverType === 'video';
  const press = (event: Event) => {
    // Keeps the click from also reaching what lies around the button, such as a card that opens on
    // a click.
    event.stopPropagation();
    open(url);
  };
  const face = isVideo
    ? html`<video src=${url} preload="metadata" poster=${getCoverThumbnailUrl(folders, coverFileID ?? '', 'video')}></video>
        <span class="item-play">${icon('player-play-filled')}</span>`
    : html`<img src=${url} alt="" draggable="false" />`;
  // A new address builds a new element, so a video does not go on with the state of the former
  // one.
  return html`<button class="item-cover is-whole is-item" aria-label=${isVideo ? 'Play video' : 'View cover'} @click=${press}>${keyed(url, face)}</button>`;
}
