import { html, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { total } from './motion/scenes.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

const lengths = new WeakMap<DesignDocument, string>();

/** How long the whole video is. It is asked for at every step of a move. */
function videoLength(document: DesignDocument): string {
  const known = lengths.get(document) ?? formatMediaTime(total(document));
  lengths.set(document, known);
  return known;
}

/** The width of the badge at its own size, in pixels. */
const badgeWidth = 64;

/** The scale of the badge. It keeps its size on the screen, but takes no more than a third of the video. */
export const badgeScale = (width: number, zoom: number): number => Math.min(1 / zoom, Math.max(0.2, width / 3 / badgeWidth));

const scaleOf = ({ width, editor }: QZ_VideoMaker_ID) => badgeScale(width, editor.SCALE);

/** Fits the badge to another zoom, without drawing anything anew. */
export function fitBadge(video: QZ_VideoMaker_ID): void {
  video.ground.querySelector<HTMLElement>('.video-badge')?.style.setProperty('--scale', String(scaleOf(video)));
}

/**
 * The badge in a corner of the video while nobody works inside: its length, and for viewers the way to play it. A picture plays nothing.
 */
export function videoBadge(video: QZ_VideoMaker_ID): TemplateResult | '' {
  const { document, presence, player, isReadonly, isPicture, timeline, eid } = video;
  if (!document?.pages.length || isPicture || (presence.isInUse && !isReadonly) || (isReadonly && timeline)) return '';
  const place = `--scale: ${scaleOf(video)}`;
  const inside = html`${icon(player.playing ? 'player-pause-filled' : 'player-play-filled')}<span class="qzVideoLen" .textContent=${live(badgeText(video))}></span>`;
  if (!isReadonly) return html`<div class="video-badge" id="${eid}_play" style=${place}>${inside}</div>`;
  return html`<div class="video-badge" id="${eid}_play" style=${place}>
    <button class="qzVideoIco" aria-label=${player.playing ? 'Pause' : 'Play'} title="Play / Pause" @click=${() => video.togglePlaying()}>${inside}</button>
    ${toolButton('Timeline', 'keyframes', () => void video.toggleStrip())}
  </div>`;
}

/** The length of the video, with the playhead before it once that has left the start. */
export function badgeText({ document, player, isReadonly }: Pick<QZ_VideoMaker_ID, 'document' | 'player' | 'isReadonly'>): string {
  const length = document ? videoLength(document) : '';
  const hasStarted = isReadonly && player.isOn && (player.playing || player.t > 0.05);
  return hasStarted ? `${formatMediaTime(player.t)} / ${length}` : length;
}

/** Shows the time in the badge while the video plays, without drawing anything else anew. */
export function showTime(video: QZ_VideoMaker_ID): void {
  const shown = video.ground.querySelector('.qzVideoLen');
  const text = badgeText(video);
  if (shown && shown.textContent !== text) shown.textContent = text;
}
